/*
 * Puts a party and its enemies in a Sparring ring and paints the leader's view of the fight on a
 * canvas. Call gather first, since leader() and battle() read the champion who joined first, then
 * fight or fight_against, which make the battle that the waiting loops, report and draw work on.
 * Time goes through pass, so that the view follows the ring frame by frame. The view is updated
 * with the shared screen size and surroundings, which a test may change between calls.
 */
#include "tools/ringside.h"

#include <stdexcept>

#include "characters/skill_points.h"
#include "checkout.h"
#include "net/network_client.h"
#include "rules/skilltree_system.h"
#include "tools/outfit.h"

namespace qm {
namespace {

constexpr std::string_view FONT = "fonts/joystix_monospace.ttf";

struct Hero {
    const char *name, *jobclass, *hair;
    Rgb hair_colour;
    const char* skin; // without one he shows his gear
};
// The order counts: gather takes the first `members` of these, so there may be at most four, and
// Mira, who joins first, leads.
constexpr Hero HEROES[] = {
    {"Mira", "Mage", "female_hair2", {176, 70, 36}, "mage_new"},
    {"Bram", "Warrior", "2-Tousled-Hair", {72, 42, 24}, nullptr},
    {"Wren", "Archer", "female_hair1", {230, 200, 120}, nullptr},
    {"Osric", "Cleric", "4-Curly-Hair", {60, 90, 160}, "cleric_new"},
};

// In the gear of his class, which is here for its looks alone: the fights were balanced without it.
void dress(Player& player, const Hero& hero) {
    player.look.hair_style = hero.hair;
    player.look.hair_color = hero.hair_colour;
    // The outfit goes on a copy, so whatever else it changes stays off the real player. He gets
    // bare items with a name and a type; a slot that the outfit leaves empty keeps what he had
    // there.
    Player model = player;
    put_on_outfit(model);
    for (std::size_t i = 0; i < GAMEPLAY_SLOT_COUNT; ++i) {
        const auto slot = static_cast<GearSlot>(i);
        if (model.gear[slot]) player.gear[slot] = Item{.name = model.gear[slot]->name, .type = "equipment"};
    }
}

// What no report of progress carries.
void choose_look(Champion& champion, const Hero& hero) {
    // Set here for the leader's own picture and sent below for the server, as changing the local
    // player sends nothing.
    champion.me().look.color_overlay = Appearance::Overlay{236, 180, 140, 220};
    champion.net().send({{"type", "player_update"},
                         {"player_id", champion.name()},
                         {"data", {{"progress_only", true}, {"color_overlay", json::array{236, 180, 140, 220}}}}});
    if (hero.skin) champion.net().send({{"type", "shop_select_premium_skin"}, {"skin_id", hero.skin}});
}

} // namespace

Assets Ringside::games_data() { return Assets(QM_SOURCE_DIR "/data"); }

// Members are built in the order of the header: the art after the fonts, sheets, wardrobe and
// effects it draws on, then the view. The ring comes last and so goes first, while the view that
// its leader's client was given still stands.
Ringside::Ringside(Assets data, std::uint64_t seed)
    : assets(std::move(data)), art{fonts.get(14, FONT), fonts.get(12, FONT), sheets, wardrobe, effects}, ring(seed) {}

Ringside::~Ringside() = default;

void Ringside::gather(std::size_t members, const Preparation& prepare) {
    for (const Hero& hero : std::span(HEROES).first(members)) {
        // Asked before join, which puts the new champion in the ring and would make this false for
        // everybody.
        const bool leads = ring.champions().empty();
        Champion& champion = ring.join(hero.name, [&](Player& player) {
            veteran(hero.jobclass, 20)(player);
            dress(player, hero);
            if (leads && prepare) prepare(player);
        });
        choose_look(champion, hero);
        if (!leads) ring.join_party(leader(), champion);
    }
    // The looks and the last party packets may still be on their way. The view is given to the
    // leader before a fight begins, and there must be a leader, so `members` is at least one.
    ring.let_lines_settle();
    leader().net().watch_fights(&view);
}

std::vector<Monster> Ringside::monsters(const std::vector<std::string>& names) {
    std::vector<Monster> enemies;
    for (const std::string& name : names) {
        enemies.push_back(ring.monster(name));
        enemies.back().speed = 1;
        enemies.back().stats.set("SPD", 1);
    }
    return enemies;
}

const Battle& Ringside::fight(const std::vector<std::string>& names, std::string_view map) {
    return fight_against(monsters(names), map);
}

const Battle& Ringside::fight_against(const std::vector<Monster>& enemies, std::string_view map) {
    leader().me().map = MapId(map).wire_path();
    const Battle& begun = ring.fight(leader(), enemies);
    view.update(ring.now(), screen, surroundings);
    return begun;
}

// The condition is tested before each frame, so nothing is pressed if it holds already. The limit
// is about 20,000 frames of 50 ms, some 1,000 seconds on the ring's clock.
void Ringside::attack_until(const std::function<bool()>& done) {
    for (int frames = 0; !done(); ++frames) {
        if (frames > 20'000) throw std::logic_error("the fight never gets there");
        for (Champion* one : ring.champions()) {
            if (one->may_choose()) one->choose({"Attack"});
        }
        pass(Sparring::FRAME);
    }
}

// Returns at once while his menu is open; to reach his next turn, let him choose first.
void Ringside::until_leaders_turn() {
    attack_until([this] { return leader().may_choose(); });
}

void Ringside::until_victory() {
    attack_until([this] { return battle().recap() != nullptr; });
}

// Goes straight into each client's battle, past the server and the lines, so every champion must
// be in a fight. All get the same id, such as "ringside_1" for the first report of the process.
void Ringside::report(Report report) {
    static int reports = 0; // without an id of its own, one that is like the last counts as its repeat
    report.action_id = "ringside_" + std::to_string(++reports);
    report.turn_continues = true;
    for (Champion* one : ring.champions()) one->net().battle()->take(report, ring.now());
    view.update(ring.now(), screen, surroundings);
}

void Ringside::charge(const std::string& id, std::int64_t turns) {
    report({.actor_id = id,
            .action_type = std::string(Report::CHARGING),
            .charge = Charge{{.type = ActionType::spell, .name = "Fireball"}, turns, "Fireball"}});
}

// Goes in whole frames and rounds up: 120 ms takes three frames, 150 ms in all.
void Ringside::pass(std::chrono::milliseconds time) {
    for (; time > 0ms; time -= Sparring::FRAME) {
        ring.pass(Sparring::FRAME);
        view.update(ring.now(), screen, surroundings);
    }
}

void Ringside::draw(Canvas& canvas) {
    // The canvas's size is kept in `screen`, so later updates reckon with it too.
    view.update(ring.now(), screen = canvas.size(), surroundings);
    view.draw(canvas);
}

void teach_all_spells(Player& player) {
    std::vector<std::string> names;
    for (const std::string& section : sections_for_jobclass(player.jobclass)) {
        if (!section_allowed_for_jobclass(section, player.jobclass)) continue;
        for (const SkillTreeNode* node : list_nodes(section)) names.push_back(node->id);
    }
    teach(player, names);
}

} // namespace qm
