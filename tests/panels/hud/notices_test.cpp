// What comes from others while a panel is open.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <functional>

#include "base/text.h"
#include "play/play.h"
#include "tools/playground.h"

namespace qm {
namespace {

// Many lines of chat and a notice of two lines.
void tell_much(Guest& guest) {
    // The test finds these lines again by their ending, "of a talk", and the notice by the name
    // Cyd.
    for (int i = 1; i <= 8; ++i)
        guest.hears({{"type", "chat"}, {"player_id", "Bob"}, {"message", fmt::format("line {} of a talk", i)}});
    guest.play().show_party_message(
        "Party invite from Cyd. You can answer when you are done here, or let her wait. There is no hurry at all, "
        "for Cyd has friends who keep her company by the fire.");
    for (int i = 0; i < 2; ++i) guest.frame();
}

TEST(Notices, CoverNeitherTheKeysOfAPanelNorTheListOfQuests) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    // Words that the panel writes, and what opens it; the words also mark the place to be kept
    // free.
    const std::pair<std::string_view, std::function<void()>> CASES[] = {
        {"Up/Down: hairstyle", [&] { ann.talk_to("Odo"); }},
        {"PgDn", [&] { ann.press(Key('b')); }},
        {"[Up/Down] Move", [&] { ann.talk_to("Reke"); }},
        {"Quests", [&] { ann.press(Key('q')); }},
    };
    // Without an active quest the list would have nothing to show.
    ann.hears({{"type", "quest_state"}, {"state", {{"active", {{"story_a", json::object()}}}}}});
    for (const auto& [keys, open] : CASES) {
        open();
        tell_much(ann);
        // A slash in the picture's name would be read as a folder.
        ann.photograph("notices " + replace_all(std::string(keys), "/", " "));
        const Rect place = ann.place_of(keys).value();
        for (const Hands::Written& one : ann.written()) {
            // Leaves out the panel's own writing, which lies on that place itself.
            if (!contains(one.text, "of a talk") && !contains(one.text, "Cyd")) continue;
            EXPECT_TRUE(one.place.cut(place).empty()) << one.text << " covers " << keys;
        }
        // Leaves the panel before the next case opens another.
        ann.press(Key::escape);
    }
}

} // namespace
} // namespace qm
