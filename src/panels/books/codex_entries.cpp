/*
 * Builds the codex's entries from the monster catalog and from picture files that no entry claims.
 * The catalog's kinds go in first, because the search for loose pictures leaves out files named
 * after them. The sorting comes last, so that both sorts mix. kills_in() looks up an entry's count
 * in a tally.
 */
#include "panels/books/codex_entries.h"

#include <algorithm>
#include <set>

#include "base/assets.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "world/monsters/catalog.h"

namespace qm {
namespace {

std::string drop_text(const json::object& drop) {
    const json::object* item = find_object(drop, "item");
    std::string name = item ? text_or(*item, "name", "") : "";
    if (name.empty()) name = "Unknown Item";
    const json::value* told = find(drop, "chance");
    const std::optional<double> chance = told ? as_real(*told) : 1.0;
    // A drop that states no chance counts as certain and shows 100%, while one whose chance can't
    // be read as a number shows no percentage. 0.25 becomes "(25%)", and 1.5 is held at 100%.
    return chance ? fmt::format("{} ({}%)", name, round_even(std::clamp(*chance, 0.0, 1.0) * 100)) : name;
}

CodexEntry entry_of(const MonsterKind& kind) {
    CodexEntry entry{kind.key, kind.name,  int_or(kind.definition, "hp", 0), int_or(kind.definition, "mp", 0),
                     {},       kind.make()};
    if (const json::array* drops = find_array(kind.definition, "drops")) {
        for (const json::value& drop : *drops) {
            if (drop.is_object()) entry.drops.push_back(drop_text(drop.get_object()));
        }
    }
    // A kind with the key "Slime" and no picture path gets monsters/slime.png.
    if (entry.model.sprite_path.empty()) entry.model.sprite_path = fmt::format("monsters/{}.png", lower(kind.key));
    return entry;
}

void add_loose_pictures(std::vector<CodexEntry>& entries, const Assets& assets) {
    std::set<std::string> taken;
    for (const CodexEntry& entry : entries) taken.insert({lower(entry.id), lower(entry.name)});
    for (const std::string& path : assets.list("monsters")) {
        const std::filesystem::path file(path);
        const std::string stem = file.stem().string(), name = title_case(replace_all(stem, "_", " "));
        const bool is_picture = lower(file.extension().string()) == ".png" && file.parent_path() == "monsters";
        if (!is_picture || !assets.loose_file(path) || taken.contains(lower(stem))) continue;
        // Keeps out a second file whose name differs just in upper and lower case.
        taken.insert({lower(stem), lower(name)});
        entries.push_back({stem, name, 0, 0, {}, Monster(name, 0, 0, 0)});
        entries.back().model.sprite_path = path;
    }
}

} // namespace

std::int64_t CodexEntry::kills_in(const Tally& kills) const {
    // The count under the name goes before the one under the id.
    return std::clamp<std::int64_t>(kills.get(name, kills[id]), 0, KILLS_TO_KNOW);
}

std::vector<CodexEntry> codex_entries(const MonsterCatalog& catalog, const Assets& assets) {
    std::vector<CodexEntry> entries;
    for (const MonsterKind& kind : catalog.all()) entries.push_back(entry_of(kind));
    // The catalog's entries are already in the list, so trouble in the folder costs loose pictures
    // at most.
    guarded("[CODEX][WARN] failed to scan data/monsters:", [&] { add_loose_pictures(entries, assets); });
    // Names that are equal but for their case keep the order in which they were added.
    std::stable_sort(entries.begin(), entries.end(),
                     [](const CodexEntry& a, const CodexEntry& b) { return lower(a.name) < lower(b.name); });
    return entries;
}

} // namespace qm
