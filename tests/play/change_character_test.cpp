#include <gmock/gmock.h>

#include "characters/snapshot.h"
#include "net/network_client.h"
#include "rules/skilltree_system.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

std::vector<std::string> keys_of(const json::object& report) {
    std::vector<std::string> keys;
    for (const auto& [key, value] : report.at("data").as_object()) {
        if (key != "progress_only" && key != "changes_seen" && key != "map_epoch") keys.emplace_back(key);
    }
    return keys;
}

TEST(ChangeCharacter, ReportsWhatDiffersAndTheServerKeepsIt) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.statuses.set("burn", 2);
        her.look.hair_color = Rgb{9, 9, 9};
    });
    const struct {
        const char* what;
        void (*change)(Player&);
        std::vector<std::string> keys;
    } CASES[] = {
        {"gold", [](Player& me) { me.gold += 7; }, {"gold"}},
        {"a status that is gone", [](Player& me) { me.statuses.erase("burn"); }, {"status_burn"}},
        {"hair",
         [](Player& me) {
             me.look.hair_color = Rgb{1, 2, 3};
         },
         {"hair_style", "hair_color", "hair_explicit"}},
    };
    for (const auto& one : CASES) {
        SCOPED_TRACE(one.what);
        ann.sent("player_update");
        ann.net().change_character(one.change);
        ann.frame();
        const auto reports = ann.sent("player_update");
        ASSERT_EQ(reports.size(), 1u);
        EXPECT_THAT(keys_of(reports[0]), UnorderedElementsAreArray(one.keys));
        EXPECT_EQ(ann.record().at(one.keys[0]), reports[0].at("data").at(one.keys[0]));
    }
}

TEST(ChangeCharacter, ASaleOutOfAFullBagCostsWhatOneStackCosts) {
    Playground ground;
    ground.play_unseen(50ms);
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.inventory = {};
        for (int kind = 0; kind < 300; ++kind) {
            her.inventory.add({.name = fmt::format("Thing {}", kind), .type = "material", .price = 10}, 2);
        }
    });
    ann.sent("player_update");
    for (std::size_t press = 0; press < 300; ++press) {
        ann.net().change_character([&](Player& me) {
            me.gold += 10;
            me.inventory.take_one(press % me.inventory.stacks.size());
        });
        ground.pass(200ms);
    }
    for (const json::object& report : ann.sent("player_update")) ASSERT_LT(written_size(report), 1'000U);
    EXPECT_EQ(ann.record().at("inventory"), to_dict(ann.me()).at("inventory"));

    ann.net().change_character([](Player& me) { std::ranges::reverse(me.inventory.stacks); });
    ann.frame();
    EXPECT_EQ(ann.record().at("inventory"), to_dict(ann.me()).at("inventory"));
}

TEST(ChangeCharacter, SkillsThatAreGivenBackStayGone) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.jobclass = "Warrior";
        her.skill_tree_ranks.set(list_nodes().front()->id, 1);
    });
    ASSERT_FALSE(ann.me().skill_tree_ranks.empty());
    ann.net().change_character([](Player& me) { me.respec_skill_tree(); });
    ann.frame();
    ann.log_in_again();
    EXPECT_TRUE(ann.me().skill_tree_ranks.empty());
}

TEST(ChangeCharacter, NothingIsSentForNoChangeOrOneThatFails) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.gold = 50; });
    ann.sent("player_update");
    ann.net().change_character([](Player&) {});
    const auto pays_and_fails = [](Player& me) {
        me.gold = 0;
        throw std::runtime_error("no such ware");
    };
    EXPECT_THROW(ann.net().change_character(pays_and_fails), std::runtime_error);
    EXPECT_EQ(ann.me().gold, 50);
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());
}

} // namespace
} // namespace qm
