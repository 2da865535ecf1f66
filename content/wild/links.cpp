#include "wild/links.h"

#include <array>

#include "output/json.h"

namespace wild {

const std::vector<Way>& ways() {
    static const std::vector<Way> ALL{
        // the town's doors
        {{"wendlemoor", 22, 9}, {"wendlemoorinn", 10, 11}},
        {{"wendlemoor", 31, 9}, {"potion", 10, 11}},
        {{"wendlemoor", 6, 19}, {"weapons", 10, 11}},
        {{"wendlemoor", 14, 19}, {"armor", 10, 11}},
        {{"wendlemoor", 24, 19}, {"wm_blacksmith", 10, 11}},
        {{"wendlemoor", 34, 19}, {"wm_crafting", 10, 11}},
        // the roads
        {{"wendlemoor", 63, 21}, {"route1", 0, 15}, 1},
        {{"wendlemoor", 63, 22}, {"route1", 0, 16}, 2},
        {{"wendlemoor", 63, 23}, {"route1", 0, 17}, 3},
        {{"route1", 55, 15}, {"route2", 0, 19}, 1},
        {{"route1", 55, 16}, {"route2", 0, 20}, 2},
        {{"route1", 55, 17}, {"route2", 0, 21}, 3},
        {{"route2", 27, 0}, {"forest", 27, 43}, 1},
        {{"route2", 28, 0}, {"forest", 28, 43}, 2},
        {{"route2", 29, 0}, {"forest", 29, 43}, 3},
        {{"forest", 27, 0}, {"route3", 23, 47}, 1},
        {{"forest", 28, 0}, {"route3", 24, 47}, 2},
        {{"forest", 29, 0}, {"route3", 25, 47}, 3},
        // the way below the mountain
        {{"route2", 46, 8}, {"cave1", 24, 35}},
        {{"cave1", 42, 3}, {"caveroute1", 20, 35}},
        {{"caveroute1", 20, 0}, {"caveroute2", 20, 35}},
        {{"caveroute2", 20, 0}, {"caveroute3", 10, 35}},
        {{"caveroute3", 38, 35}, {"route3", 8, 10}},
    };
    return ALL;
}

std::string link_name(const Place& from, const Place& to, int lane) {
    return std::string(from.map) + '_' + std::string(to.map) + (lane ? '_' + std::to_string(lane) : "");
}

void write_links(const output::Place& data) {
    using output::joined, output::listed, output::object, output::in_quotes;
    const auto link = [](const Place& from, const Place& to, int lane) {
        const std::string position = listed(std::array{to.x, to.y}, [](int value) { return std::to_string(value); });
        return in_quotes(link_name(from, to, lane)) + ':' +
               object({{"target", object({{"map", in_quotes(to.map)}, {"position", position}})}});
    };
    (data / "teleport_links.json").write("{\n" + joined(ways(), ",\n", [&](const Way& way) {
        return link(way.one, way.other, way.lane) + ",\n" + link(way.other, way.one, way.lane);
    }) + "\n}\n");
}

}  // namespace wild
