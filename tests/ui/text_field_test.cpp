/*
 * Feeds a TextField with key and text events made by two small helpers and compares its text after
 * each. The events of a test act on one field in turn, so the caret that one leaves is where the
 * next one writes or deletes.
 */
#include "ui/text_field.h"

#include <gmock/gmock.h>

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
    // The caret moves along: after left it stands between ë and the exclamation mark, so backspace
    // takes both bytes of ë and the next text lands there. Line breaks, tabs, the zero-width space
    // and the stray byte leave nothing behind.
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
        // Keys that change nothing, such as backspace at the beginning, count as used all the
        // same; tab below doesn't, and is left to others.
        EXPECT_TRUE(field.handle(event));
        EXPECT_EQ(field.text(), expected);
    }
    field.handle(text(std::string(100'000, 'x')));
    EXPECT_LE(field.text().size(), 200u);
    EXPECT_FALSE(field.handle(key(Key::tab)));
}

TEST(TextField, AMessageIsCountedInCharacters) {
    TextField field(TextField::Kind::message);
    for (int i = 0; i < 2100; ++i) field.write("ë");
    // The ë has two bytes, so 4000 bytes are 2000 letters, and the last 100 were refused.
    EXPECT_EQ(field.text().size(), 4000u);

    TextField loving(TextField::Kind::message, "a\u2764\uFE0F");
    loving.handle(key(Key::backspace));
    EXPECT_EQ(loving.text(), "a") << "the heart goes with its selector";
    // The heart is two code points. Del must take both, and right must pass both, or the backspace
    // after it would leave one of them.
    for (const auto& keys : {std::vector{Key::home, Key::del}, {Key::home, Key::right, Key::backspace}}) {
        TextField before(TextField::Kind::message, "\u2764\uFE0Fa");
        for (const Key which : keys) before.handle(key(which));
        EXPECT_EQ(before.text(), "a") << "whichever way one comes to it";
    }
}

} // namespace
} // namespace qm
