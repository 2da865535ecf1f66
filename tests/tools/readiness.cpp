/*
 * Finds what helps a character against a monster by trying it on copies of him: each copy learns
 * or wears something, the outlook of the fight gives its hardship, and what lowers that is kept.
 * get_ready first spends skill points star by star through next_star, then goes once through the
 * shops' gear, and fills up health and bottles last. The gear is judged with the abilities that he
 * has learned by then.
 */
#include "tools/readiness.h"

#include <limits>
#include <set>

#include "base/files.h"
#include "base/text.h"
#include "characters/actions.h"
#include "characters/equipment.h"
#include "characters/skill_points.h"
#include "checkout.h"
#include "model/item_catalogue.h"
#include "rules/constellation.h"

namespace qm {
namespace {

// The ranks that he has to buy for it, the star itself last.
void list_missing(const Constellation& sky, const Tally& ranks, std::size_t star, std::vector<std::size_t>& missing) {
    // A star that is already listed ends the walk as well, so a requirement shared by two branches
    // is paid only once.
    if (ranks[sky.stars[star].node.id] > 0 || std::ranges::find(missing, star) != missing.end()) return;
    for (const Constellation::Edge& edge : sky.edges) {
        if (edge.to == star) list_missing(sky, ranks, edge.from, missing);
    }
    // Comes after its requirements, so the list can be bought from front to back: if C needs B and
    // B needs A, it reads A, B, C.
    missing.push_back(star);
}

// Goes by the description, which has to speak of healing; passive abilities and those aimed at
// others than allies or himself don't count.
bool heals(const Player& player) {
    const auto does = [](const AbilityPtr& ability) {
        const std::string& group = ability->facts().target_group;
        return !ability->facts().passive && (group == "ally" || group == "self") &&
               contains(lower(ability->facts().description), "heal");
    };
    return std::ranges::any_of(player.magic, does) || std::ranges::any_of(player.skills, does);
}

// Throws if the file can't be read. Names that the catalogue doesn't know are passed over, and
// what two people sell is listed twice.
std::vector<const Item*> read_stocks() {
    std::vector<const Item*> gear;
    const json::value people = parse_json(read_file(QM_SOURCE_DIR "/data/npcs.json").value());
    for (const json::value& person : people.as_array()) {
        const json::value* stock = person.as_object().if_contains("inventory");
        if (!stock) continue;
        for (const json::value& name : stock->as_array()) {
            const Item* item = catalogue_item(std::string_view(name.as_string()));
            if (item && item->type == "equipment") gear.push_back(item);
        }
    }
    return gear;
}

const std::vector<const Item*>& gear_in_the_shops() {
    static const std::vector<const Item*> gear = read_stocks();
    return gear;
}

} // namespace

double hardship(const Player& player, const Monster& monster) {
    const Outlook ahead = outlook(player, monster);
    // The turns weigh little: 0.3 suffered in 20 turns makes 0.32, so they mostly decide between
    // fights that hurt about the same.
    return ahead.suffers + 0.001 * ahead.turns;
}

double hardship_wearing(const Player& player, const Item& item, const PaperDoll* paper_doll, const Monster& monster) {
    Player customer = player;
    // The item is alone in the bag, so index 0 is sure to mean it.
    customer.inventory.stacks = {{item, 1}};
    if (!equip_item(customer, 0, paper_doll).done) return std::numeric_limits<double>::infinity();
    return hardship(customer, monster);
}

// Weighs each star, together with all it still requires, by the gain for each point spent. A gain
// is the share of hardship that goes away: from 0.5 to 0.4 is 0.2, and at a price of 4 that makes
// 0.05.
std::optional<std::size_t> next_star(const Player& player, const Constellation& sky, const Monster& against) {
    const Tally ranks = normalize_tree_ranks(player.skill_tree_ranks);
    const double before = hardship(player, against);
    const bool needs_healing = !heals(player);
    std::optional<std::size_t> best;
    double most = 0;
    for (std::size_t star = 0; star < sky.stars.size(); ++star) {
        if (!section_allowed_for_jobclass(sky.stars[star].node.section, player.jobclass)) continue;
        std::vector<std::size_t> missing;
        list_missing(sky, ranks, star, missing);
        if (missing.empty()) continue;
        Player pupil = player;
        // Lets the copy buy the whole chain, also where the player can't pay for it yet; the price
        // is added up apart from that.
        pupil.skill_points_total += 100;
        std::int64_t price = 0;
        for (const std::size_t step : missing) {
            price += next_rank_cost(sky.stars[step].node, 0);
            spend_skill_point(pupil, sky.stars[step].node.id);
        }
        double gain = (before - hardship(pupil, against)) / before;
        // The first ability that heals counts as if it also took away half of the hardship.
        if (needs_healing && heals(pupil)) gain += 0.5;
        // Starting from 0, a star without gain is never taken, and among equals the earlier one
        // stays. What is kept is the first step towards the star, as the star itself may not be
        // open yet.
        if (gain / static_cast<double>(price) > most) most = gain / static_cast<double>(price), best = missing.front();
    }
    if (!best || next_rank_cost(sky.stars[*best].node, 0) > get_skill_points_available(player)) return std::nullopt;
    return best;
}

std::int64_t points_for(const Player& player, std::string_view ability) {
    const Constellation sky = constellation_of(player.jobclass);
    std::vector<std::size_t> missing;
    // Starts from no ranks at all, so of the player only the class matters. One list serves all
    // stars of that name, which keeps common requirements from being counted twice.
    for (const std::size_t star : sky.called(ability)) list_missing(sky, {}, star, missing);
    std::int64_t price = 0;
    for (const std::size_t step : missing) price += next_rank_cost(sky.stars[step].node, 0);
    return price;
}

std::vector<std::string> cures_for(const Monster& monster) {
    constexpr std::pair<std::string_view, std::string_view> CURES[] = {{"blind", "Cure Blind"}, {"poison", "Antidote"}};
    const std::set<std::string> curses = curses_of(monster);
    std::vector<std::string> cures;
    for (const auto& [status, item] : CURES) {
        if (curses.contains(std::string(status))) cures.emplace_back(item);
    }
    return cures;
}

void get_ready(Player& player, const Monster& against) {
    player.skill_tree_ranks.clear();
    rebuild_skill_tree_abilities(player);
    const Constellation sky = constellation_of(player.jobclass);
    while (const auto star = next_star(player, sky, against)) spend_skill_point(player, sky.stars[*star].node.id);

    for (const Item* item : gear_in_the_shops()) {
        // Each piece is compared with what he wears by now, and one that is merely as good is
        // left. One that he can't wear is infinitely hard and drops out here.
        if (hardship_wearing(player, *item, nullptr, against) >= hardship(player, against)) continue;
        player.inventory.stacks = {{*item, 1}};
        equip_item(player, 0);
    }
    // Only after the gear, which may change the maxima.
    player.hp = player.max_hp;
    player.mp = player.max_mp;
    player.inventory.stacks = {{*find_item("Potion"), 10}, {*find_item("Elixir"), 3}};
    for (const std::string& cure : cures_for(against)) player.inventory.add(*find_item(cure), 2);
}

void put_on_armour(Player& player) {
    for (const Item* item : gear_in_the_shops()) {
        Player wearer = player;
        wearer.inventory.stacks = {{*item, 1}};
        if (item->rarity == "epic" || !equip_item(wearer, 0).done) continue;
        if (wearer.stats["DEF"] <= player.stats["DEF"]) continue;
        // Gives him back his own bag, which the trying on had replaced.
        wearer.inventory = player.inventory;
        player = wearer;
    }
}

} // namespace qm
