// What the panels cost, beside the frame of the town beneath them: machines differ, ratios don't. Fails when a quiet
// frame makes an image or renders a text.
//
//     panels_bench     with the game's data in data/, or in the folder that QM_ASSET_DIR names
#include "app/client_context.h"
#include "base/log.h"
#include "best_time.h"
#include "characters/skill_points.h"
#include "panels/hud/minimap.h"
#include "play/play.h"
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

// One row for each panel. The guest is a game master, and has the bar and the minimap before him.
const Row ROWS[] = {
    {"the fixtures", 1.5, [](Playground&, Guest&) {}},
    {"a chat of 200 long messages", 1.5, [](Playground&, Guest& guest) { fill_chat(guest, 200); }},
    {"the friends", 1.5, [](Playground&, Guest& guest) { guest.press(Key('f')); }},
    {"the inn's question", 2, [](Playground&, Guest& guest) { guest.talk_to("Hesta"); }},
    {"the online list", 2, [](Playground&, Guest& guest) { guest.press(Key('o')); }},
    {"a banner", 1.5,
     [](Playground&, Guest& guest) {
         guest.hears({{"type", "announce"}, {"message", "Hear ye!"}});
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
    {"the party menu", 1.5,
     [](Playground& ground, Guest& guest) {
         ground.join("Bob").go_to("wendlemoor", {13, 6});
         guest.go_to("wendlemoor", {12, 6}, Direction::right);
         guest.press(Key('e'));
     }},
};

// Says whether its quiet frames made nothing.
bool measure(const Row& row) {
    Playground ground;
    Guest& guest = ground.join(Playground::MASTER);
    row.open(ground, guest);
    ClientContext& context = guest.context();
    Canvas& canvas = context.window.canvas();
    const auto draw_all = [&] { context.screens.draw(canvas, context.window.viewport()); };
    const auto made = [&] { return Image::made() + context.fonts.rendered(); };

    // The map bakes what lies just out of sight a little at a time.
    for (int i = 0; i < 60; ++i) guest.frame();
    const double town = best_time([&] { guest.play().world.draw(canvas); }, 200);
    report(row.what, best_time(draw_all, 200), "the town alone", town, row.allowed);
    const std::uint64_t before = made();
    for (int i = 0; i < 10; ++i) guest.frame();
    if (made() != before) fmt::print("    10 quiet frames made {} images and texts\n", made() - before);
    return made() == before;
}

void measure_long_chat() {
    const auto time_with = [](int messages) {
        Playground ground;
        Guest& guest = ground.join("Bob");
        fill_chat(guest, messages);
        ClientContext& context = guest.context();
        const auto frame = [&] {
            context.screens.update(context.clock.tick(), context.window.canvas().size());
            context.screens.draw(context.window.canvas(), context.window.viewport());
        };
        return best_time(frame, 300);
    };
    const double few = time_with(5);
    report("a frame with 200 messages", time_with(200), "with 5", few, 1.2);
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
    measure_long_chat();
    measure_miniature();
    return quiet ? 0 : 1;
}
