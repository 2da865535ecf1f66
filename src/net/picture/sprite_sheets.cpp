#include "net/picture/sprite_sheets.h"

#include "base/digest.h"
#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::string_view SHEETS = "psprites/";
constexpr std::string_view PNG_SIGNATURE = "\x89PNG\r\n\x1a\n";

// A plain name that ends in .png, without a folder, a drive or a stream.
bool is_sheet_name(std::string_view name) {
    return safe_asset_path(name) == name && name.find_first_of("/:") == std::string_view::npos && name.size() > 4 &&
           equal_ignoring_case(name.substr(name.size() - 4), ".png");
}

// Of a disk, on which the smallest file has a block of its own.
std::int64_t room_for(std::uintmax_t bytes) {
    constexpr std::uintmax_t BLOCK = 4'096;
    return static_cast<std::int64_t>((bytes + BLOCK - 1) / BLOCK * BLOCK);
}

} // namespace

std::optional<fs::path> SpriteSheets::file(std::string_view sprite_path) const {
    const std::string path = replace_all(std::string(sprite_path), "\\", "/");
    if (folder_.empty() || !lower(path).starts_with(SHEETS)) return std::nullopt;
    const std::string name = path.substr(SHEETS.size());
    return is_sheet_name(name) ? std::optional(folder_ / name) : std::nullopt;
}

std::optional<json::object> SpriteSheets::request(std::string_view sprite_path, bool newer, Tick now) {
    const auto place = file(sprite_path);
    std::error_code ignored;
    if (!place || (!newer && fs::exists(*place, ignored))) return std::nullopt;
    const std::string path(sprite_path);
    if (asked_.find(path, now)) return std::nullopt;
    asked_.put(path, true, now);
    return json::object{{"type", "sprite_request"}, {"sprite_path", path}};
}

std::optional<std::string> SpriteSheets::store(const json::object& packet) {
    const json::value* named = first_of(packet, {"filename", "name"});
    const std::string name = named ? as_text(*named).value_or("") : "";
    const json::value* data = find(packet, "data");
    if (name.empty() || !data || !data->is_string()) return std::nullopt;
    const auto place = file(std::string(SHEETS) + name);
    const auto bytes = data->get_string().size() <= 2 * MAX_BYTES ? from_base64(data->get_string()) : std::nullopt;
    if (!place || !bytes || bytes->size() > MAX_BYTES || !bytes->starts_with(PNG_SIGNATURE)) {
        log_line("[SPRITE][ASSET][ERR] \"{}\" is no sheet", name);
        return std::nullopt;
    }
    // Each login brings the same ones again.
    std::error_code is_new;
    const std::uintmax_t before = fs::file_size(*place, is_new);
    const std::int64_t growth = growth_ + room_for(bytes->size()) - (is_new ? 0 : room_for(before));
    if (growth > MOST_GROWTH) {
        log_line("[SPRITE][ASSET][WARN] no more sheets are kept in {}", folder_.string());
        return std::nullopt;
    }
    fs::create_directories(folder_);
    write_atomically(*place, *bytes);
    growth_ = growth;

    std::string path = text_or(packet, "sprite_path", "");
    if (path.empty()) path = std::string(SHEETS) + name;
    asked_.erase(path);
    return path;
}

} // namespace qm
