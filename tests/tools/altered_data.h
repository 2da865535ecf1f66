#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "base/assets.h"
#include "base/settings.h"
#include "base/temp_folder.h"
#include "checkout.h"
#include "model/tile.h"

namespace qm {

// The game's data with some files changed. Every Playground that begins while this lives plays with it.
class AlteredData {
public:
    AlteredData() : usual_(text_setting("QM_ASSET_DIR", QM_SOURCE_DIR "/data")) {
        fs::copy(usual_, folder_.path(), fs::copy_options::recursive);
        setenv("QM_ASSET_DIR", folder_.path().c_str(), 1);
    }
    ~AlteredData() { setenv("QM_ASSET_DIR", usual_.c_str(), 1); }

    void write(std::string_view path, std::string_view bytes) const { folder_.write(path, bytes); }

    // Puts cells into the interactive layer of the starting town, which is then the same in all seasons. Each looks
    // like the town's own first node of its skill.
    void plant(const std::vector<std::pair<Tile, json::object>>& nodes) const {
        json::value town = Assets(folder_.path()).read_json("maps/wendlemoor.json");
        json::array& rows = town.at("interactive").as_array();
        for (auto [tile, node] : nodes) {
            if (const json::value* sprites = sprites_of(rows, node.at("skill"))) node["sprites"] = *sprites;
            json::array& row = rows.at(std::size_t(tile.y)).as_array();
            row.resize(std::max(row.size(), std::size_t(tile.x) + 1), 0); // rows end with their last cell
            row[std::size_t(tile.x)] = std::move(node);
        }
        write("maps/wendlemoor.json", write_json(town));
        write("maps/wendlemoor_winter.json", write_json(town));
    }

private:
    static const json::value* sprites_of(const json::array& rows, const json::value& skill) {
        for (const json::value& row : rows) {
            for (const json::value& cell : row.as_array()) {
                const json::value* own = cell.is_object() ? find(cell.get_object(), "skill") : nullptr;
                if (own && *own == skill) return find(cell.get_object(), "sprites");
            }
        }
        return nullptr;
    }

    const std::string usual_;
    const test::TempFolder folder_;
};

} // namespace qm
