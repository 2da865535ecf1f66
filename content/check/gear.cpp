#include "characters/equipment.h"
#include "characters/hair.h"
#include "characters/levelling.h"
#include "check/world.h"
#include "model/item_catalogue.h"

namespace check {
namespace {

using Pieces = std::vector<const qm::Item*>;

// Where the pictures of what is worn lie, by the item's slot.
struct Place {
    std::string_view slot;
    std::vector<std::string_view> folders;
};
const Place PLACES[] = {
    {"weapon", {"weapon"}}, {"offhand", {"offhand", "cape"}}, {"helmet", {"head"}}, {"chest", {"body"}},
    {"armor", {"body"}},    {"gloves", {"gloves"}},           {"legs", {"legs"}},   {"boots", {"boots"}},
};

bool is_drawn(const World& world, const qm::Item& item, std::string_view folder) {
    return world.has("tiles/player/accessories/" + std::string(folder) + "/" + qm::sprite_token(item.name) + ".png");
}

// As in the game, where what can be drawn may be worn for show alone.
struct Drawn : qm::PaperDoll {
    explicit Drawn(const World& world) : world(world) {}
    bool has_art(const qm::Player&, const qm::Item& item, qm::GearSlot slot) const override {
        constexpr std::string_view PREFIX = "vanity_";
        return qm::is_vanity(slot) && is_drawn(world, item, qm::gear_slot_name(slot).substr(PREFIX.size()));
    }
    const World& world;
};

// What somebody gains who puts all of this on. What can't be worn is reported.
qm::Tally gains_of(const World& world, const Pieces& pieces, Report& report) {
    qm::Player wearer(0, 0);
    wearer.level = 99;
    qm::set_own_maxima(wearer, {});
    const qm::Player before = wearer;
    const Drawn paper_doll(world);
    for (const qm::Item* piece : pieces) {
        wearer.inventory.stacks = {{*piece, 1}};
        const qm::GearChange change = qm::equip_item(wearer, 0, &paper_doll);
        if (!change.done) report.add("nobody can wear ", piece->name, ": ", change.text);
    }
    qm::Tally gains = wearer.stats;
    gains.add_all(before.stats, -1);
    gains.set("HP", wearer.max_hp - before.max_hp);
    gains.set("MP", wearer.max_mp - before.max_mp);
    return gains;
}

void check_promise(const World& world, const std::string& name, const Pieces& pieces, qm::Tally promised,
                   Report& report) {
    for (const qm::Item* piece : pieces) promised.add_all(piece->stat_bonus());
    const qm::Tally gains = gains_of(world, pieces, report);
    for (const auto& [stat, amount] : promised)
        if (gains[stat] != amount)
            report.add(name, " promises ", static_cast<int>(amount), " ", stat, " and gives ",
                       static_cast<int>(gains[stat]));
}

} // namespace

void check_gear(const World& world, Report& report) {
    std::map<std::string, Pieces> sets;
    std::set<const qm::Item*> seen; // under another key
    for (const qm::CatalogueEntry& entry : qm::item_catalogue()) {
        const qm::Item& item = *entry.item;
        if (item.type != "equipment" || !seen.insert(&item).second) continue;
        check_promise(world, item.name, {&item}, {}, report);
        if (!item.set_id.empty()) sets[item.set_id].push_back(&item);
        for (const auto& [slot, folders] : PLACES)
            if (slot == item.slot && std::none_of(folders.begin(), folders.end(), [&](std::string_view folder) {
                    return is_drawn(world, item, folder);
                }))
                report.add(item.name, " can't be seen on who wears it");
    }
    for (const auto& [file, bytes] : world.data().all())
        if (constexpr std::string_view HAIR = "tiles/player/hair/";
            file.starts_with(HAIR) && !world.has("tiles/player/hair_under_hats/" + file.substr(HAIR.size())))
            report.add("a hat makes who wears ", file, " bald");
    for (const auto& [name, pieces] : sets)
        check_promise(world, "the set " + name, pieces, pieces.front()->set_bonus, report);
}

} // namespace check
