/*
 * Checks the parts that the forms are built of: a text field that is fed with events as if
 * somebody typed, the labels and order of the hair styles, and the layout of the login form. The
 * field is driven through a chain of events and compared after each of them, while the other two
 * are plain computations.
 */
#include "front/widgets.h"

#include <gmock/gmock.h>

#include "front/login_form.h"
#include "front/new_character.h"

namespace qm {
namespace {

Event key(Key key) {
    Event event;
    event.kind = Event::Kind::key_down;
    event.key = key;
    return event;
}

Event text(std::string text) {
    Event event;
    event.kind = Event::Kind::text;
    event.text = std::move(text);
    return event;
}

TEST(TextField, WritesWhereTheCaretIs) {
    TextField field(TextField::Kind::plain, "Zoë");
    // The steps build on each other, as the field keeps its text and caret. Backspace removes a
    // whole character, such as the two bytes of ë, and line breaks, tabs, the invisible space and
    // the broken byte are left out.
    const std::vector<std::pair<Event, const char*>> steps{
        {text("!"), "Zoë!"},
        {key(Key::left), "Zoë!"},
        {key(Key::backspace), "Zo!"},
        {text("r\r\n\ta\0"), "Zora!"},
        {text("\xE2\x80\x8B\xFF"), "Zora!"},
        {key(Key::home), "Zora!"},
        {key(Key::backspace), "Zora!"},
        {key(Key::del), "ora!"},
        {key(Key::end), "ora!"},
        {key(Key::del), "ora!"},
        {text("日本"), "ora!日本"},
        {key(Key::backspace), "ora!日"},
    };
    for (const auto& [event, expected] : steps) {
        // True also when nothing changes, as for backspace at the beginning: the key still belongs
        // to the field.
        EXPECT_TRUE(field.handle(event));
        EXPECT_EQ(field.text(), expected);
    }
    field.handle(text(std::string(100'000, 'x')));
    // The size counts bytes, not characters. Too long a text must not get past this limit, even
    // when it comes in one event.
    EXPECT_LE(field.text().size(), 200u);
    // Tab is not taken, so the caller can use it for something else.
    EXPECT_FALSE(field.handle(key(Key::tab)));
}

TEST(NewCharacter, HairIsNamedAndSortedForPeople) {
    // A digit is set apart from the letters next to it, and the word after it gets a capital:
    // "ponytail2b" becomes "Ponytail 2 B", while "(2)" stays together.
    EXPECT_EQ(hair_label("data/tiles/player/hair/1-Buzz-Cut-Hair.png"), "1 Buzz Cut Hair");
    EXPECT_EQ(hair_label("Long  Wavy (2).PNG"), "Long Wavy (2)");
    EXPECT_EQ(hair_label("ponytail2b.png"), "Ponytail 2 B");
    EXPECT_EQ(hair_label("_.png"), "Default Hair");

    std::vector<std::string> order;
    for (const OfferedHair& hair : offered_hair(
             HairStyles({"Female_Hair2.png", "Mohawk-Hair.png", "10-Wild.png", "2-Spiky.png", "Female_Hair1.png"}))) {
        order.push_back(hair.style);
    }
    // The styles carry lower case names with underscores and without an ending, not the names of
    // their files.
    EXPECT_THAT(order, testing::ElementsAre("2_spiky", "10_wild", "mohawk_hair", "female_hair1", "female_hair2"));
}

TEST(FormLayout, FitsScreensOfAllShapes) {
    const Assets no_data{{}};
    Fonts fonts(no_data);
    const FormLayout form({1280, 768}, fonts.get(18));
    EXPECT_EQ(form.name, Rect(420, 398, 440, 40));
    EXPECT_EQ(form.password, Rect(420, 470, 440, 40));
    // The two buttons and the 32 between them are centred as one: 170 + 32 + 170 = 372, and (1280
    // - 372) / 2 = 454.
    EXPECT_EQ(form.login, Rect(454, 560, 170, 44));
    EXPECT_EQ(form.sign_up, Rect(656, 560, 170, 44));
    EXPECT_EQ(form.panel, Rect(380, 360, 520, 302));
    EXPECT_EQ(FormLayout({960, 768}, fonts.get(18)).panel, Rect(224, 360, 512, 302));
    EXPECT_EQ(FormLayout({1920, 1080}, fonts.get(18)).name, Rect(740, 582, 440, 40));
}

} // namespace
} // namespace qm
