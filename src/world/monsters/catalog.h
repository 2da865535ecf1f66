#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "characters/monster.h"
#include "figures/monster_sheet.h"

namespace qm {

class SheetStore;

struct MonsterKind {
    std::string key, name;
    std::int64_t tier = 0; // words such as "boss" count as 0 here
    json::object definition;

    // A monster of this kind at full strength, with an id of his own that begins as given.
    Monster make(std::string_view id_prefix = "enemy_") const;
};

// All kinds of monsters, as monsters.json lists them. A table that is missing or damaged has none.
class MonsterCatalog {
public:
    explicit MonsterCatalog(SheetStore& sheets);

    const std::vector<MonsterKind>& all() const { return kinds_; }
    // The kind with this key or name, whatever the letter case; nullptr when there is none.
    const MonsterKind* find(std::string_view name) const;
    // The kind with this key.
    const MonsterKind* find_key(std::string_view key) const;

    // The sheet of a kind of this catalogue, cut when it is first asked for.
    const MonsterSheet& sheet(const MonsterKind& kind) const;

private:
    SheetStore& sheets_;
    std::vector<MonsterKind> kinds_;
    mutable std::vector<std::optional<MonsterSheet>> cut_; // one for each kind
};

} // namespace qm
