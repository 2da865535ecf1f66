// A life from level 1 on, with a night after each level. What somebody has in the evening he has in the morning, on his
// screen as on the server.
#include <gtest/gtest.h>

#include "characters/class_choice.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/snapshot.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "play/play.h"
#include "server/game/numbered_change.h"
#include "server/realm/experience.h"
#include "server/store/record_rules.h"
#include "server/table.h"
#include "tools/playground.h"

namespace qm {
namespace {

Maxima maxima(const Player& player) { return {player.max_hp, player.max_mp}; }

class WholeLife : public testing::TestWithParam<const char*> {
protected:
    // Looked up at each call, so that no reference is kept across a new login.
    PlayerRecord& record() { return *ground.table().server->players.find("Ann"); }

    // In a fight and by a quest, in turns.
    void reach_next_level() {
        const std::int64_t missing = exp_to_next_level(ann.me()) - ann.me().exp;
        if (ann.me().level % 3 == 0) {
            GameServer& server = *ground.table().server;
            apply_change(server, record(), change_by_exp(record(), missing, server.random));
        } else {
            ann.net().change_character([&](Player& her) { gain_exp(her, missing, alone); });
        }
        ground.pass(1s);
    }
    void wear(const char* item) {
        ann.net().change_character([&](Player& her) {
            her.inventory.add(*find_item(item));
            // Relies on the new item being the last stack in the bag.
            EXPECT_TRUE(equip_item(her, her.inventory.stacks.size() - 1).done) << item;
        });
    }

    Playground ground;
    Guest& ann = ground.join("Ann");
    Random random{5};
    // Built from random, so it must be declared after it.
    const Surroundings alone{random};
};

TEST_P(WholeLife, EveryMorningFindsWhatTheEveningHad) {
    // Raised after each level, so that a level is held against the one before it and not just
    // against the start.
    Maxima least = maxima(ann.me());
    while (ann.me().level < 16) {
        reach_next_level();
        const std::int64_t level = ann.me().level;
        SCOPED_TRACE(level);
        if (level == CLASS_CHOICE_LEVEL) {
            ann.net().change_character([&](Player& her) { adopt_class(her, GetParam(), alone); });
        }
        if (level == 5) wear("Mana Ring");
        if (level == 9) wear("Focus Pendant");
        ground.pass(1s);

        const Maxima evening = maxima(ann.me()), own = own_maxima(ann.me());
        EXPECT_TRUE(own.hp >= least.hp && own.mp >= least.mp);
        least = own;
        EXPECT_EQ(maxima_of(record()), evening) << "on the server";
        // The table's clock moves on by eight hours before she logs in again, so whatever depends
        // on the time away takes effect at that login.
        ground.table().now = ground.table().now + 8h;
        ann.log_in_again();
        // Stops the life here, since later levels would only build on the wrong values.
        ASSERT_EQ(maxima(ann.me()), evening);
        EXPECT_EQ(maxima_of(record()), evening) << "on the server, after the night";
    }
}

INSTANTIATE_TEST_SUITE_P(Of, WholeLife, testing::Values("Warrior", "Mage"));

} // namespace
} // namespace qm
