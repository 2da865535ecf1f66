#pragma once

#include <compare>
#include <functional>
#include <string>
#include <string_view>

namespace qm {

// The map's name in one of its spellings, without folder, extension and blanks around it; the letter case stays.
std::string_view map_name_in(std::string_view spelling);

// One map under its many spellings: "wendlemoor", "maps\Wendlemoor.JSON" and "data/maps/wendlemoor.json" are the same.
// Held as the plain lower-case name; packets carry the wire path.
class MapId {
public:
    MapId() = default;
    explicit MapId(std::string_view spelling);

    const std::string& text() const { return text_; }
    bool empty() const { return text_.empty(); }

    std::string wire_path() const { return "data/maps/" + text_ + ".json"; }
    // The map whose document is shown in place of this one's in winter, where there is one.
    MapId winter_variant() const;

    auto operator<=>(const MapId&) const = default;

private:
    std::string text_;
};

// Where everybody's story begins.
inline const MapId STARTING_TOWN("wendlemoor");

} // namespace qm

template <>
struct std::hash<qm::MapId> {
    std::size_t operator()(const qm::MapId& id) const noexcept { return std::hash<std::string>()(id.text()); }
};
