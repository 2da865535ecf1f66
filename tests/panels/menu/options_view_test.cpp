/*
 * Drives the menu's OPTIONS view and its colour picker by keys, pointer and a simulated clock, and
 * checks the outcome on the screen, in the packets sent, in the stored record and in other guests'
 * sight. The fixture joins Ann and opens the view. Ordinary options are saved after a short rest,
 * so a test must let time pass before it looks for packets. A confirmed tint goes out at once,
 * while an unconfirmed one changes just the figure on her own screen.
 */
#include <gmock/gmock.h>

#include "figures/actor_look.h"
#include "panels/menu/layout_check.h"
#include "play/play.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

class OptionsInPlay : public testing::Test {
protected:
    OptionsInPlay() {
        ann.open_menu("OPTIONS");
        // Reading the packets also takes them away, so later counts hold just what the test itself
        // caused.
        ann.sent("player_update");
    }
    void press(std::initializer_list<Key> keys) {
        for (const Key key : keys) ann.press(key);
    }
    json::value stored(const char* name) { return ann.record().at("options").at(name); }
    void open_picker() {
        ann.click("OPTIONS");
        // Two steps up from the first row go round the end to the tint's row. The view keeps its
        // row when it is left, so a second call must not step again.
        if (!std::exchange(on_tint_, true)) press({Key::up, Key::up});
        press({Key::enter});
    }
    // As the world draws her.
    Pixels figure() {
        const Image picture = ann.play().world.crowd().find("Ann")->look.picture({});
        Pixels pixels(picture.size());
        for (int y = 0; y < picture.height(); ++y) std::copy_n(picture.row(y), picture.width(), pixels.row(y));
        return pixels;
    }

    // Full red lies to the right of the wheel's centre. The bar runs from no strength at its left
    // end to full strength at its right.
    static constexpr Point WHEEL{560, 270}, STRENGTH_BAR{760, 331};
    Playground ground;
    Guest& ann = ground.join("Ann");

private:
    bool on_tint_ = false;
};

TEST_F(OptionsInPlay, TenQuickChangesMakeOnePacketAndOneWrite) {
    const int writes = ground.logged("[OPT][SAVE]");
    press({Key::down, Key::left});
    EXPECT_TRUE(ann.shows("Music Volume: 55%"));
    EXPECT_NEAR(ann.context().audio.volumes().music, 0.55, 1e-6);
    // Nine steps of 5% bring 55% down to 10%. They take 2.7 s without a packet, though other tests
    // find a change sent within 1 s, so each change has to start the wait anew.
    for (int i = 0; i < 9; ++i) {
        ann.key_repeats(Key::left);
        ground.pass(300ms);
    }
    EXPECT_TRUE(ann.shows("Music Volume: 10%"));
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());
    ground.pass(2s);
    EXPECT_THAT(ann.sent("player_update"), SizeIs(1));
    EXPECT_EQ(ground.logged("[OPT][SAVE]"), writes + 1);
    EXPECT_NEAR(stored("Music Volume").as_double(), 0.1, 1e-9);
    test::expect_tidy(ann, "OPTIONS", 580);
    ann.photograph("options");
}

TEST_F(OptionsInPlay, SwitchesFlipOnceForAPressAndVolumesStopAtTheirEnds) {
    press({Key::enter, Key::space});
    EXPECT_TRUE(ann.shows("Master Volume: 100%"));
    ground.pass(1s);
    ann.sent("player_update");
    // The volume stands at 100% already, so Right changes nothing and nothing may be sent.
    press({Key::right});
    ground.pass(1s);
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());

    press({Key::up, Key::keypad_enter}); // round to the last
    ann.key_down(Key('d'));
    ann.key_repeats(Key('d'));
    EXPECT_TRUE(ann.shows("Tint Overlay: OFF"));
    press({Key::f3});
    EXPECT_TRUE(ann.shows("Show FPS: ON") && ann.shows(" fps"));
    EXPECT_FALSE(ann.shows("_intro"));
    ground.pass(1s);
    EXPECT_EQ(stored("Show FPS"), true);
}

TEST_F(OptionsInPlay, WhoSwitchesHisTintOffIsPlainToEverybody) {
    Guest& bob = ground.join("Bob");
    const auto is_tinted = [](Guest& viewer) { return shows_tint(*viewer.net().roster().find("Ann"), true); };
    press({Key::up}); // round to the last
    for (const bool tinted : {false, true, false}) {
        press({Key::enter});
        ground.pass(1s);
        EXPECT_EQ(is_tinted(bob), tinted);
    }
    // Cat was not there for the change, so she must learn of it at her own login.
    EXPECT_FALSE(is_tinted(ground.join("Cat"))) << "also to who comes later";
}

TEST_F(OptionsInPlay, WhatTheServerKeptIsRepairedAndWornAtTheLogin) {
    const auto with_tint = [](int code) {
        // The inner function is called after with_tint() has returned, so it keeps the code by
        // value.
        return [code](Player& player) {
            player.options = {
                {"Master Volume", "loud"}, {"Mute All", "no"}, {"Character Tint", code}, {"Rain Volume", 7}};
        };
    };
    Guest &bob = ground.join("Bob", with_tint(3)), &cat = ground.join("Cat", with_tint(8));
    bob.open_menu("OPTIONS");
    EXPECT_THAT(bob.texts(), testing::IsSupersetOf({"Master Volume: 80%", "Mute All: ON", "Rain Volume: 100%",
                                                    "Character Tint: #5A8CFF (86%)"}));
    // 5A, 8C and FF are 90, 140 and 255, and 220 of 255 is the 86% in the text.
    EXPECT_EQ(ann.net().roster().find("Bob")->look.color_overlay, (Appearance::Overlay{90, 140, 255, 220}));
    EXPECT_FALSE(cat.me().look.color_overlay);
}

TEST_F(OptionsInPlay, ATintShowsWhileItIsDraggedAndReachesOthersOnlyWhenConfirmed) {
    Guest& bob = ground.join("Bob");
    const auto seen = [&] { return bob.net().roster().find("Ann")->look.color_overlay; };
    const Pixels plain = figure();
    open_picker();
    EXPECT_TRUE(ann.shows("#FFFFFF  86%"));
    ann.button_down(WHEEL);
    ann.point(WHEEL + Point{160, 0});
    ann.point(ann.place_of("STATUS").value().centre()); // beyond the rim it stays as it was
    ann.button_up({100, 110});
    EXPECT_TRUE(ann.shows("#FF0000  86%"));
    EXPECT_NE(figure().data, plain.data);
    test::expect_tidy(ann, "COLOR PICKER", 580);
    ann.photograph("color_picker");
    ground.pass(1s);
    // Her own character has no overlay yet either: until it is confirmed, the tint is just on the
    // drawn figure.
    EXPECT_FALSE(seen() || ann.me().look.color_overlay);

    ann.drag(STRENGTH_BAR + Point{20, 0}, {1270, 10});
    press({Key::down, Key::enter});
    EXPECT_TRUE(ann.shows("Character Tint: #F20000"));
    // No time has passed since Enter, so the tint doesn't wait as the other options do. 242 is F2,
    // and 255 is the full strength that the drag reached.
    EXPECT_EQ(seen(), (Appearance::Overlay{242, 0, 0, 255}));
    ann.log_in_again(); // before the options were saved
    EXPECT_EQ(ann.me().look.color_overlay, (Appearance::Overlay{242, 0, 0, 255}));
}

TEST_F(OptionsInPlay, EveryOtherWayOutOfThePickerForgetsTheTint) {
    const Pixels plain = figure();
    const std::function<void()> WAYS[] = {[&] { press({Key::escape}); }, [&] { press({Key::backspace}); },
                                          [&] { ann.click("STATUS"); },
                                          [&] {
                                              ann.click({20, 20});
                                          }};
    for (const auto& leave : WAYS) {
        open_picker();
        ann.click(WHEEL + Point{0, 100});
        EXPECT_NE(figure().data, plain.data);
        leave();
        EXPECT_FALSE(ann.shows("COLOR PICKER"));
        EXPECT_EQ(figure().data, plain.data);
    }
    // Long enough for a delayed save, so an empty list means that none was waiting.
    ground.pass(1s);
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());
}

TEST_F(OptionsInPlay, ATintWithoutStrengthIsNoneAndStaysNone) {
    open_picker();
    // A real tint is confirmed first, so that there is something for a strength of zero to remove.
    press({Key::down, Key::enter});
    ground.pass(1s);
    open_picker();
    ann.drag(STRENGTH_BAR + Point{20, 0}, {0, 0});
    press({Key::enter});
    EXPECT_TRUE(ann.shows("Character Tint: Default"));
    EXPECT_EQ(ann.record().at("color_overlay"), nullptr);
    ground.pass(1s);
    ann.log_in_again();
    EXPECT_FALSE(ann.me().look.color_overlay);
}

} // namespace
} // namespace qm
