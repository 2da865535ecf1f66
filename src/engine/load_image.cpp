/*
 * Reads and decodes a picture; a failure of either step is noted in the assets under its path,
 * then thrown on unchanged.
 */
#include "engine/load_image.h"

#include "base/assets.h"

namespace qm {

Image load_image(const Assets& assets, std::string_view path) {
    try {
        return decode_image(assets.read_bytes(path));
    } catch (const AssetError& error) {
        assets.note_failure(path, describe(error));
        throw;
    } catch (const ImageError& error) {
        assets.note_failure(path, std::string("ImageError: ") + error.what());
        throw;
    }
}

} // namespace qm
