#include "model/item.h"

#include <gmock/gmock.h>

#include "dummy.h"
#include "model/item_catalogue.h"

using qm::Item;
using qm::StackedItem;
using testing::ElementsAre;
namespace json = qm::json;

TEST(ItemUse, RestoresUpToTheCapAndNeverTakesAnythingAway) {
    struct Case {
        const char* item;
        Dummy target;
        std::int64_t hp_after, damage;
        const char* text;
    };
    for (const Case& c : {
             Case{"Potion", {20, 134, 10, "Warrior"}, 70, -50, "Mira heals 50 HP!"},
             Case{"Potion", {50, 50}, 50, 0, "Mira heals 0 HP!"},
             Case{"Potion", {20, 0}, 50, -30, "Mira heals 30 HP!"}, // no maximum known: that of level 1
             Case{"Potion", {60, 50}, 60, 0, "Mira heals 0 HP!"},   // a stale maximum
             Case{"Hearty Stew", {0, 50}, 50, -50, "Mira heals 50 HP!"},
             Case{"Phoenix Down", {0, 50}, 8, -8, "Mira is revived with 8 HP!"},
             Case{"Phoenix Down", {0, 134, 10, "Warrior"}, 21, -21, "Mira is revived with 21 HP!"},
             Case{"Phoenix Down", {1, 50}, 1, 0, "Mira is not KO'd."},
             Case{"Iron Ore", {1, 50}, 1, 0, "Nothing happens."},
         }) {
        Dummy target = c.target;
        const qm::ActionResult result = qm::catalogue_item(c.item)->use(target);
        EXPECT_EQ(result.text, c.text) << c.item;
        EXPECT_EQ(result.damage, c.damage) << c.text;
        EXPECT_EQ(target.hp, c.hp_after) << c.text;
    }
}

TEST(ItemUse, ManaIsNoHealing) {
    Dummy target(30, 50);
    target.mp = 3;
    target.max_mp = 16;
    const qm::ActionResult result = qm::catalogue_item("Elixir")->use(target);
    EXPECT_EQ(result.text, "Mira restores 13 MP!");
    EXPECT_EQ(result.damage, 0);
    EXPECT_EQ(target.mp, 16);
    EXPECT_EQ(target.hp, 30);
}

TEST(ItemUse, CuresOnlyWhatItNamesAndWhatIsThere) {
    Item cure;
    cure.type = "status_cure";
    cure.bonus = {{"cure", "Blind "}};
    Dummy target(30, 50);
    target.statuses.set("blind", 2);
    target.statuses.set("poison", 3);
    EXPECT_EQ(cure.use(target).text, "Mira is cured of Blind!");
    EXPECT_EQ(cure.use(target).text, "Mira has no debuffs to cure.");
    EXPECT_EQ(target.statuses["poison"], 3);

    target.statuses.set("blind", 1);
    cure.bonus = {{"cures", json::array{"poison", "", "sleep", "blind"}}, {"cure", "stun"}};
    const qm::ActionResult result = cure.use(target);
    EXPECT_EQ(result.text, "Mira is cured of Poison, Blind!");
    EXPECT_THAT(result.extras.cleared_statuses, ElementsAre("poison", "blind"));
}

TEST(ItemUse, SkillTomeNeedsATree) {
    const Item& tome = *qm::catalogue_item("Skill Respec Tome");
    Dummy target(30, 50);
    EXPECT_EQ(tome.use(target).text, "Nothing happens.");
    target.has_tree = true;
    EXPECT_EQ(tome.use(target).text, "The tree is bare.");
    target.tree_is_broken = true;
    EXPECT_EQ(tome.use(target).text, "Mira failed to reset skills.");
}

TEST(ItemDict, WritesTwelveKeysInOrderAndReadsThemBack) {
    const Item& helm = *qm::catalogue_item("Vanguard Helm");
    const StackedItem stack{helm, 3};
    EXPECT_EQ(qm::write_json(stack.to_dict()),
              R"({"item":{"name":"Vanguard Helm","type":"equipment","effect":3,"slot":"helmet",)"
              R"("bonus":{"DEF":3,"STR":1},"price":450,"rarity":"rare","level_req":10,"set_id":"Vanguard",)"
              R"("set_size":4,"set_bonus":{"DEF":8,"STR":5},"tags":["warrior","set"]},"quantity":3})");
    EXPECT_EQ(StackedItem::from_dict(stack.to_dict()), stack);
    EXPECT_TRUE(qm::catalogue_item("Potion")->to_dict().at("slot").is_null());
}

TEST(ItemDict, ReadsWhatOthersLeaveOut) {
    const auto read = [](std::string_view text) { return Item::from_dict(qm::parse_json(text).as_object()); };
    const Item plain = read(R"({"name":"Odd Stone","type":"material","effect":0,"bonus":null,"tags":null,"level":7})");
    EXPECT_EQ(plain.level_req, 7);
    EXPECT_EQ(plain.rarity, "common");
    EXPECT_EQ(read(R"({"name":"a","type":"b","effect":"4","level_req":-2})").level_req, 1);

    const Item cape = read(R"({"name":"Cape","type":"equipment","effect":0,"bonus":{"LCK":1,"paperdoll":"red_cape"}})");
    EXPECT_EQ(cape.stat_bonus(), (qm::Tally{{"LCK", 1}}));
    EXPECT_EQ(cape.to_dict().at("bonus").at("paperdoll"), "red_cape");

    for (const char* bad : {R"({"type":"b","effect":0})", R"({"name":"a","effect":0})", R"({"name":"a","type":"b"})",
                            R"({"name":"a","type":"b","effect":0,"level_req":"high"})",
                            R"({"name":"a","type":"b","effect":0,"set_size":[4]})"}) {
        EXPECT_THROW(read(bad), std::invalid_argument) << bad;
    }
    EXPECT_THROW(StackedItem::from_dict({{"quantity", 2}}), std::invalid_argument);
    EXPECT_EQ(StackedItem::from_dict({{"item", plain.to_dict()}}).quantity, 1);
}

TEST(ItemDict, NumbersOfAnySizeDoNoHarm) {
    Item flask = *qm::catalogue_item("Potion");
    for (const std::int64_t huge : {std::int64_t{1} << 53, -(std::int64_t{1} << 53)}) {
        flask.effect = huge;
        for (const char* type : {"healing", "revive", "mana"}) {
            flask.type = type;
            Dummy target(-huge, huge, huge, "Mage");
            const std::int64_t before = target.hp;
            flask.use(target);
            EXPECT_GE(target.hp, before) << type << ' ' << huge;
        }
    }
}

TEST(Items, AreTheSameThingWhenTheyDoTheSame) {
    const Item& sword = *qm::catalogue_item("Iron Longsword");
    Item other = sword;
    other.price = 1;
    other.tags.clear();
    EXPECT_TRUE(qm::items_equivalent(sword, other));
    other.bonus["STR"] = 9;
    EXPECT_FALSE(qm::items_equivalent(sword, other));
}
