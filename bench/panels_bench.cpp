// What the panels cost, beside the frame of the town beneath them: machines differ, ratios don't. Fails when a quiet
// frame makes an image or renders a text.
//
//     panels_bench     with the game's data in data/, or in the folder that QM_ASSET_DIR names
#include "app/client_context.h"
#include "base/log.h"
#include "best_time.h"
#include "characters/skill_points.h"
#include "model/item_catalogue.h"
#include "panels/hud/minimap.h"
#include "panels/menu/skills/skills_view.h"
#include "panels/touch/touch_controls.h"
#include "play/actions.h"
#include "play/play.h"
#include "rules/fixed_abilities.h"
#include "tools/altered_data.h"
#include "tools/playground.h"

namespace {

using namespace qm;

struct Row {
    const char* what;
    double allowed; // times the town alone
    void (*open)(Playground& ground, Guest& guest);
};

void fill_chat(Guest& guest, int messages) {
    std::string words;
    for (int i = 0; i < 12; ++i) words += " and so it went on, long :)";
    for (int i = 0; i < messages; ++i) {
        guest.hears({{"type", "chat"}, {"player_id", "Ann"}, {"message", std::to_string(i) + words}});
    }
    guest.press(Key::end);
}

void open_bag(Guest& guest, int stacks) {
    Inventory& bag = guest.net().roster().local()->inventory;
    bag = {};
    for (int i = 0; i < stacks; ++i) {
        Item item = *find_item("Oak Wand");
        item.name += fmt::format(" of the {}th kind", 100 + i);
        bag.add(item);
    }
    guest.open_menu("INVENTORY");
    guest.press(Key::right);
    guest.point({500, 260});
}

void open_skills(Guest& guest, const char* jobclass) {
    guest.net().roster().local()->jobclass = jobclass;
    guest.open_menu("SKILLS");
}

void open_auction(Guest& guest) {
    guest.net().change_character([](Player& me) {
        me.level = 10;
        me.jobclass = "Thief";
        me.inventory.add(*find_item("Potion"), 5);
    });
    if (guest.reads("Keep Class")) guest.press(Key::enter);
    guest.open_menu("INVENTORY");
    guest.press(Key::down);
    guest.press(Key('l'));
    json::array rows;
    for (int i = 0; i < 25; ++i) rows.push_back({{"auction_id", i}, {"item_id", "Oak Wand"}, {"starting_bid", i}});
    guest.hears({{"type", "auction_snapshot"}, {"auctions", rows}});
    if (!guest.shows("Draft:")) throw std::runtime_error("there is no draft");
}

// Without a time, whose seconds in the title would be new texts.
void fill_leaderboard(Guest& guest) {
    guest.delay = 1h;
    guest.press(Key('l'));
    json::array best;
    for (int i = 0; i < 100; ++i) best.push_back({{"name", fmt::format("Somebody {}", i)}, {"exp", 100'000 - i}});
    json::object professions;
    for (const std::string_view skill : SKILLS) professions[skill] = best;
    guest.hears({{"type", "leaderboard_data"}, {"data", {{"exp", best}, {"professions", professions}}}});
}

// One row for each panel. The guest is a game master, and has the bar and the minimap before him.
const Row ROWS[] = {
    {"the fixtures", 1.5, [](Playground&, Guest&) {}},
    {"a chat of 200 long messages", 1.5, [](Playground&, Guest& guest) { fill_chat(guest, 200); }},
    {"the friends", 1.5, [](Playground&, Guest& guest) { guest.press(Key('f')); }},
    {"the inn's question", 2, [](Playground&, Guest& guest) { guest.talk_to("Hesta"); }},
    {"the recipes of Crafting", 2.5,
     [](Playground&, Guest& guest) {
         guest.play().ask(Action::crafting, int(std::ranges::find(SKILLS, "Crafting") - SKILLS.begin()));
         guest.point({500, 300});
     }},
    {"the leaderboard", 2.5, [](Playground&, Guest& guest) { fill_leaderboard(guest); }},
    {"the codex", 2.5,
     [](Playground&, Guest& guest) {
         guest.net().roster().local()->monster_kills = {{"Cerberus", 100}, {"Dragon", 100}, {"Giant Flame", 100}};
         guest.press(Key('b'));
     }},
    {"the online list", 2, [](Playground&, Guest& guest) { guest.press(Key('o')); }},
    {"a banner", 1.5,
     [](Playground&, Guest& guest) {
         guest.hears({{"type", "announce"}, {"message", "Hear ye!"}});
     }},
    {"the longest shop list", 2.5,
     [](Playground&, Guest& guest) {
         guest.talk_to("Lena");
         guest.click("Buy");
         guest.go_to("wendlemoor", {12, 6}); // the room of a shop costs next to nothing
     }},
    {"the shop's question", 2.5,
     [](Playground&, Guest& guest) {
         guest.talk_to("Yva");
         guest.click("Buy");
         for (const Key key : {Key::enter, Key::enter, Key::escape}) guest.press(key);
         guest.click("Sell");
         guest.click("Potion x");
         guest.go_to("wendlemoor", {12, 6}); // the room of a shop costs next to nothing
     }},
    {"the barber", 2.5, [](Playground&, Guest& guest) { guest.talk_to("Odo"); }},
    {"the quest menu", 2.5,
     [](Playground&, Guest& guest) {
         guest.talk_to("Reke");
         guest.press(Key::right);
     }},
    {"a full quest tracker", 2.5,
     [](Playground&, Guest& guest) {
         for (char last = 'a'; last <= 'o'; ++last) {
             guest.sends({{"type", "quest_accept"}, {"quest_id", std::string("story_") + last}});
         }
         guest.press(Key('q'));
     }},
    {"aiming", 1.5,
     [](Playground&, Guest& guest) {
         guest.net().change_character([](Player& me) {
             me.jobclass = "Cleric";
             spend_skill_point(me, "Warm Hands");
         });
         guest.press(Key('4'));
         if (!guest.play().aim()) throw std::runtime_error("he doesn't aim");
     }},
    {"the menu: status", 3, [](Playground&, Guest& guest) { guest.open_menu("STATUS"); }},
    {"the menu: vanity", 3, [](Playground&, Guest& guest) { guest.open_menu("VANITY"); }},
    {"the menu: a bag and a comparison", 3, [](Playground&, Guest& guest) { open_bag(guest, 500); }},
    {"the menu: magic", 3,
     [](Playground&, Guest& guest) {
         guest.net().roster().local()->magic = fixed_abilities();
         guest.open_menu("MAGIC");
     }},
    {"the menu: an archer's skills", 3, [](Playground&, Guest& guest) { open_skills(guest, "Archer"); }},
    {"the menu: the skills of no class", 3, [](Playground&, Guest& guest) { open_skills(guest, ""); }},
    {"the menu: professions", 3, [](Playground&, Guest& guest) { guest.open_menu("PROFESSIONS"); }},
    {"the menu: party", 3, [](Playground&, Guest& guest) { guest.open_menu("PARTY"); }},
    {"the menu: skins", 3, [](Playground&, Guest& guest) { guest.open_menu("PREMIUM SKINS"); }},
    {"the menu: 25 listings and a draft", 3, [](Playground&, Guest& guest) { open_auction(guest); }},
    {"the menu: the controller", 3, [](Playground&, Guest& guest) { guest.open_menu("CONTROLS"); }},
    {"the menu: the keys", 3,
     [](Playground&, Guest& guest) {
         guest.open_menu("CONTROLS");
         guest.press(Key::tab);
     }},
    {"the menu: options", 3, [](Playground&, Guest& guest) { guest.open_menu("OPTIONS"); }},
    {"the menu: the tint", 3,
     [](Playground&, Guest& guest) {
         guest.open_menu("OPTIONS");
         for (const Key key : {Key::up, Key::up, Key::enter}) guest.press(key);
     }},
    {"the gallery of skins", 3, [](Playground&, Guest& guest) { guest.press(Key('k')); }},
    {"the party menu", 1.5,
     [](Playground& ground, Guest& guest) {
         ground.join("Bob").go_to("wendlemoor", {13, 6});
         guest.go_to("wendlemoor", {12, 6}, Direction::right);
         guest.press(Key('e'));
     }},
};

bool is_quiet(Guest& guest) {
    const auto made = [&] { return Image::made() + guest.context().fonts.rendered(); };
    const auto made_in_10_frames = [&] {
        const std::uint64_t before = made();
        for (int i = 0; i < 10; ++i) guest.frame();
        return made() - before;
    };
    // The menu's clock may step in one of two such runs.
    const std::uint64_t fewest = std::min({made_in_10_frames(), made_in_10_frames()});
    if (fewest > 0) fmt::print("    10 quiet frames made {} images and texts\n", fewest);
    return fewest == 0;
}

// Says whether its quiet frames made nothing.
bool measure(const Row& row) {
    Playground ground;
    Guest& guest = ground.join(Playground::MASTER);
    row.open(ground, guest);
    ClientContext& context = guest.context();
    Canvas& canvas = context.window.canvas();
    const auto draw_all = [&] { context.screens.draw(canvas, context.window.viewport()); };

    // The map bakes what lies just out of sight a little at a time.
    for (int i = 0; i < 60; ++i) guest.frame();
    const double town = best_time([&] { guest.play().world.draw(canvas); }, 200);
    report(row.what, best_time(draw_all, 200), "the town alone", town, row.allowed);
    return is_quiet(guest);
}

// Of a whole frame, after `fill` has given a panel so much to show.
double frame_time_with(void (*fill)(Guest& guest, int count), int count) {
    Playground ground;
    Guest& guest = ground.join("Bob");
    fill(guest, count);
    guest.frame();
    ClientContext& context = guest.context();
    const auto frame = [&] {
        context.screens.update(context.clock.tick(), context.window.canvas().size());
        context.screens.draw(context.window.canvas(), context.window.viewport());
    };
    return best_time(frame, 300);
}

void measure_long_lists() {
    report("a frame with 200 messages", frame_time_with(fill_chat, 200), "with 5", frame_time_with(fill_chat, 5), 1.2);
    report("a frame with 500 stacks", frame_time_with(open_bag, 500), "with 15", frame_time_with(open_bag, 15), 1.2);
}

// The view alone, from its opening to its first picture.
void measure_opening_of_skills() {
    struct Host final : MenuHost {
        void show(std::string_view) override {}
        void close() override {}
        void log_out() override {}
    } host;
    constexpr Rect ROOM{390, 100, 860, 660};
    double first = 1e12, second = 1e12;
    for (int run = 0; run < 5; ++run) {
        Playground ground;
        Guest& guest = ground.join("Bob", [](Player& him) { him.jobclass = "Mage"; });
        SkillsView view(guest.play(), host);
        const auto open = [&] {
            view.opened();
            view.update(guest.play().now(), ROOM);
            view.draw(guest.context().window.canvas(), ROOM, {});
            view.closed();
        };
        first = std::min(first, best_time(open, 1));
        second = std::min(second, best_time(open, 1));
    }
    report("the second opening of a tree", second, "the first", first, 0.2);
}

void measure_nodes() {
    const auto time_with = [](int trees) {
        std::vector<std::pair<Tile, json::object>> nodes;
        for (int i = 0; i < trees; ++i) nodes.push_back({{5 + i % 10 * 2, 2 + i / 10 * 2}, {{"skill", "Woodcutting"}}});
        const AlteredData data;
        data.plant(nodes);
        Playground ground;
        Guest& guest = ground.join("Bob");
        return best_time([&] { guest.play().world.draw(guest.context().window.canvas()); }, 300);
    };
    const double bare = time_with(0);
    report("a view of 100 swaying nodes", time_with(100), "without them", bare, 2);
}

// Says whether its quiet frames made nothing.
bool measure_touch_controls() {
    Playground ground;
    ground.use_phones({2400, 1080});
    Guest& guest = ground.join("Bob");
    ClientContext& context = guest.context();
    Canvas& canvas = context.window.canvas();
    for (int i = 0; i < 60; ++i) guest.frame();

    // Those of the play screen can't be left out, so a second set tells their share.
    TouchControls controls(guest.play(), {[] { return TouchControls::Situation(); }, {}, {}});
    controls.update(context.clock.tick());
    const auto draw_controls = [&] {
        controls.row().draw(canvas, {});
        controls.draw(canvas, {});
    };
    const double all = best_time([&] { context.screens.draw(canvas, context.window.viewport()); }, 200);
    report("a phone's frame", all, "without the touch controls", all - best_time(draw_controls, 200), 1.3);
    return is_quiet(guest);
}

void measure_miniature() {
    set_log_sink([](std::string_view) {});
    const Assets assets = Assets::find();
    MapPicturePtr town;
    const double load = best_time([&] { town = MapShelf(assets).get(MapId("wendlemoor"), true); }, 5);
    report("the minimap's picture",
           best_time(
               [&] {
                   miniature_of(*town, {164, 164});
               },
               5),
           "the map's first load", load, 1);
}

} // namespace

int main() {
    bool quiet = true;
    for (const Row& row : ROWS) quiet = measure(row) && quiet;
    quiet = measure_touch_controls() && quiet;
    measure_long_lists();
    measure_opening_of_skills();
    measure_nodes();
    measure_miniature();
    return quiet ? 0 : 1;
}
