#include "model/map_id.h"

#include "base/text.h"

namespace qm {

MapId::MapId(std::string_view spelling) : text_(lower(trim(spelling))) {
    if (const auto slash = text_.find_last_of("/\\"); slash != std::string::npos) text_.erase(0, slash + 1);
    if (text_.ends_with(".json")) text_.resize(text_.size() - 5);
    if (const auto dot = text_.rfind('.'); dot != std::string::npos && dot > 0) text_.resize(dot);
}

MapId MapId::winter_variant() const {
    MapId variant;
    variant.text_ = text_ + "_winter";
    return variant;
}

} // namespace qm
