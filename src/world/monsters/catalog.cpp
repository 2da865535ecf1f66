#include "world/monsters/catalog.h"

#include <algorithm>

#include "base/log.h"
#include "base/random.h"
#include "base/text.h"
#include "figures/sheet_store.h"

namespace qm {

Monster MonsterKind::make(std::string_view id_prefix) const {
    Monster monster = Monster::from_dict(definition);
    monster.id = std::string(id_prefix) + new_uuid();
    if (monster.name.empty()) monster.name = name;
    if (monster.max_hp != 0) monster.hp = monster.max_hp;
    return monster;
}

MonsterCatalog::MonsterCatalog(SheetStore& sheets) : sheets_(sheets) {
    guarded("[WORLD][MONSTER_CATALOG][ERR] Failed to load monsters:", [&] {
        json::value table = sheets.assets().read_json("monsters.json");
        if (!table.is_object()) return log_line("[WORLD][MONSTER_CATALOG][WARN] Unexpected format in monsters.json");
        for (auto& entry : table.get_object()) {
            json::object* definition = entry.value().if_object();
            const std::string key(trim(entry.key()));
            if (!definition || key.empty()) continue;
            const std::string name(trim(text_or(*definition, "name", "")));
            kinds_.push_back({key, name.empty() ? key : name, int_or(*definition, "tier", 0), std::move(*definition)});
        }
        log_line("[WORLD][MONSTER_CATALOG] Loaded {} entries from monsters.json", kinds_.size());
    });
    cut_.resize(kinds_.size());
}

const MonsterKind* MonsterCatalog::find(std::string_view name) const {
    const auto last = std::find_if(kinds_.rbegin(), kinds_.rend(), [wanted = trim(name)](const MonsterKind& kind) {
        return equal_ignoring_case(kind.key, wanted) || equal_ignoring_case(kind.name, wanted);
    });
    return last == kinds_.rend() ? nullptr : &*last;
}

const MonsterKind* MonsterCatalog::find_key(std::string_view key) const {
    const MonsterKind* similar = nullptr;
    for (const MonsterKind& kind : kinds_) {
        if (kind.key == key) return &kind;
        if (!similar && equal_ignoring_case(kind.key, key)) similar = &kind;
    }
    return similar;
}

const MonsterSheet& MonsterCatalog::sheet(const MonsterKind& kind) const {
    std::optional<MonsterSheet>& sheet = cut_.at(static_cast<std::size_t>(&kind - kinds_.data()));
    if (!sheet) {
        std::string path = text_or(kind.definition, "sprite_path", "");
        if (path.empty()) path = text_or(kind.definition, "sprite", "");
        sheet.emplace(sheets_.read(trim(path)), kind.definition);
    }
    return *sheet;
}

} // namespace qm
