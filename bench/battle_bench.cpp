// What the picture of a fight costs in software, beside one full-screen blend of SDL in the same run.
#include <fmt/format.h>
#include <malloc.h>

#include "battle/balance.h"
#include "battle_view/intro.h"
#include "best_time.h"
#include "engine/software/software_canvas.h"
#include "net/network_client.h"
#include "sdl_blend.h"
#include "tools/ringside.h"

namespace {

using namespace qm;

constexpr Size SCREEN{1280, 768};
constexpr const char* BESIDE = "a full-screen blend of SDL";

struct Bench {
    Ringside side;
    SoftwareCanvas canvas{SCREEN};

    void tell(const char* what, double time, double allowed) {
        report(what, time, BESIDE, sdl_blend_time(SCREEN), allowed);
    }

    // The fight stands still, and the picture goes through the same few frames again and again.
    double frame_time() {
        int frame = 0;
        return best_time(
            [&] {
                side.view.update(side.ring.now() + frame++ % 10 * 16ms, SCREEN);
                side.view.draw(canvas);
            },
            300);
    }

    void menu_open() { tell("four against six, the menu open", frame_time(), 0.6); }

    void all_at_once() {
        for (std::size_t i = 0; i < 4; ++i) side.charge(side.member(i), 2);
        side.pass(300ms);
        for (std::size_t i = 0; i < 10; ++i) {
            const std::string& id = i < 4 ? side.member(i) : side.enemy(i - 4);
            side.view.action_begins({side.member(0), id, ActionType::spell, "fireball"});
            side.view.pops_up({id, Popup::Kind::damage, 128});
        }
        tell("four charging, ten effects, ten popups", frame_time(), 1.5);
    }

    // Each of its frames at its best, and of those the slowest.
    void intro(const char* what, BattleIntro::Mode mode) {
        std::vector<double> frames(std::size_t(balance::TRANSITION / 16ms) + 1, 1e12);
        Random random(1);
        for (int run = 0; run < 12; ++run) {
            side.view.draw(canvas);
            BattleIntro shown(mode, Tick(), balance::TRANSITION, random);
            Tick now;
            for (double& best : frames) {
                shown.update(now += 16ms, SCREEN);
                best = std::min(best, best_time([&] { shown.draw(canvas, {}); }, 1));
            }
        }
        tell(what, std::ranges::max(frames), 4);
    }

    void second_fight() {
        const auto first_frame = [&] {
            side.leader().net().watch_fights(&side.view);
            side.draw(canvas);
        };
        tell("the first frame of a second fight", best_time(first_frame), 4);
    }
};

// All that the program holds, the server of the fights included.
void many_fights() {
    Bench bench;
    Ringside& side = bench.side;
    side.gather(1);
    for (int fights = 1; fights <= 200; ++fights) {
        side.leader().me().hp = side.leader().me().max_hp;
        side.fight({"Slime", "Wolf"});
        while (!side.battle().recap()) {
            if (side.leader().may_choose()) side.leader().choose({"Attack"});
            side.pass(400ms);
            side.draw(bench.canvas);
        }
        const bool left = side.ring.pass_until([&] {
            side.leader().press(MenuKey::confirm); // the recap closes when he has had the time to read it
            return !side.leader().battle();
        });
        if (!left) throw std::logic_error("the recap never closes");
        side.view.close();
        if (fights != 20 && fights != 200) continue;
        // The store of texts fills slowly, with each new number, up to its bound. Both times it is full of the same.
        for (int i = 0; i < 2000; ++i) side.art.font.picture(fmt::to_string(i));
        const auto heap = mallinfo2();
        fmt::print("after {:3} fights: {} kB in use\n", fights, (heap.uordblks + heap.hblkhd) / 1024);
    }
}

} // namespace

int main() {
    Bench bench;
    bench.side.gather(4);
    std::vector<Monster> enemies = bench.side.monsters({"Wolf", "Goblin", "Wolf", "Hawk", "Wolf", "Goblin"});
    for (Monster& enemy : enemies) enemy.hp = enemy.max_hp = 5000;
    bench.side.fight_against(enemies, "route2");
    bench.side.until_leaders_turn();
    bench.side.pass(1500ms);

    bench.menu_open();
    bench.second_fight();
    bench.all_at_once();
    bench.intro("the slowest frame of the spin", BattleIntro::Mode::blur_spin);
    bench.intro("the slowest frame of the chequer", BattleIntro::Mode::checker);
    many_fights();
}
