#include "characters/equipment.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "characters/veteran.h"

namespace qm {
namespace {

class Equipment : public testing::Test {
protected:
    static void SetUpTestSuite() {
        set_log_sink([](std::string_view) {});
    }
    static void TearDownTestSuite() { set_log_sink({}); }

    Equipment() { hero.level = 20; }

    bool wear(std::string_view name, const PaperDoll* paper_doll = nullptr) {
        return test::wear(hero, name, paper_doll);
    }
    std::string worn(GearSlot slot) const { return hero.gear[slot] ? hero.gear[slot]->name : ""; }
    std::int64_t carried(std::string_view name) const {
        std::int64_t count = 0;
        for (const StackedItem& stack : hero.inventory.stacks) count += stack.item.name == name ? stack.quantity : 0;
        return count;
    }
    // Everything that the character has, in his bag and on him, by name.
    Tally belongings() const {
        Tally all;
        for (const StackedItem& stack : hero.inventory.stacks) all.add(stack.item.name, stack.quantity);
        for (std::size_t i = 0; i < GEAR_SLOT_COUNT; ++i) {
            const auto slot = static_cast<GearSlot>(i);
            const bool counted = slot == GearSlot::weapon && hero.gear.weapon_is_vanity_weapon();
            if (hero.gear[slot] && !counted) all.add(hero.gear[slot]->name, 1);
        }
        return all;
    }
    void undress() {
        for (std::size_t i = 0; i < GEAR_SLOT_COUNT; ++i) {
            while (unequip_slot(hero, static_cast<GearSlot>(i)).done) {
            }
        }
    }

    Player hero{0, 0, "mira"};
};

// Draws every sword, and hats.
struct SwordPainter : PaperDoll {
    bool has_art(const Player&, const Item& item, GearSlot slot) const override {
        return (slot == GearSlot::vanity_weapon && item.name.ends_with("sword")) ||
               (slot == GearSlot::vanity_head && item.name.ends_with("Hat"));
    }
};

// For show alone: it has no stats.
const Item TOY{.name = "Toy Longsword", .type = "equipment", .slot = "weapon"};

TEST_F(Equipment, NeitherMakesNorLosesAnItemInALongLifeOfDressing) {
    Random random(7);
    const SwordPainter paper_doll;
    for (const CatalogueEntry& entry : item_catalogue()) {
        if (entry.item->type == "equipment" && hero.inventory.stacks.size() < 60) {
            hero.inventory.add(*entry.item, random.whole(1, 3));
        }
    }
    hero.inventory.add(TOY, 2);
    const Tally base = hero.stats;
    const Tally before = belongings();
    std::int64_t changes = 0;
    for (int step = 0; step < 100'000; ++step) {
        if (random.chance(0.6)) {
            const auto last = static_cast<std::int64_t>(hero.inventory.stacks.size()) - 1;
            const auto index = static_cast<std::size_t>(random.whole(0, last));
            // Art comes and goes, as when the data folder changes: so shown and real weapons meet in all ways.
            changes += equip_item(hero, index, random.chance(0.5) ? &paper_doll : nullptr).done;
        } else {
            changes += unequip_slot(hero, static_cast<GearSlot>(random.whole(0, GEAR_SLOT_COUNT - 1))).done;
        }
        if (step % 100 == 0) {
            ASSERT_EQ(belongings(), before) << "after step " << step;
        }
    }
    EXPECT_GT(changes, 60'000);
    undress();
    EXPECT_EQ(belongings(), before);
    for (const auto& [stat, value] : hero.stats) EXPECT_EQ(value, base[stat]) << stat;
    EXPECT_TRUE(hero.active_set_bonuses.empty());
}

TEST_F(Equipment, GivesASetBonusOnceForFourPieces) {
    for (const std::string_view piece : {"Vanguard Helm", "Vanguard Cuirass", "Vanguard Gauntlets"}) wear(piece);
    EXPECT_EQ(hero.stats["STR"], 5 + 1 + 2 + 2);
    wear("Vanguard Sabatons");
    EXPECT_EQ(hero.stats["STR"], 10 + 5);
    EXPECT_EQ(hero.stats["DEF"], 5 + 3 + 4 + 2 + 3 + 8);
    wear("Vanguard Sabatons");
    EXPECT_EQ(hero.stats["STR"], 15) << "the same piece again";
    unequip_slot(hero, GearSlot::helmet);
    EXPECT_EQ(hero.stats["STR"], 9);
}

TEST_F(Equipment, FindsAPlaceForRingsNecklacesAndWhatCannotBeWorn) {
    wear("Mana Ring");
    EXPECT_EQ(worn(GearSlot::accessory2), "Mana Ring");
    wear("Focus Pendant");
    EXPECT_EQ(worn(GearSlot::accessory1), "Focus Pendant");
    wear("Arcane Ring");
    EXPECT_EQ(worn(GearSlot::accessory2), "Arcane Ring");
    EXPECT_EQ(carried("Mana Ring"), 1);
    wear("Old Jacket");
    EXPECT_EQ(worn(GearSlot::chest), "Old Jacket");

    hero.level = 9;
    hero.inventory.stacks = {{*find_item("Potion"), 1},
                             {*find_item("Vanguard Helm"), 1},
                             {{.name = "Odd Tail", .type = "equipment", .slot = "tail"}, 1}};
    EXPECT_EQ(equip_item(hero, 0).text, "Potion can't be equipped.");
    EXPECT_EQ(equip_item(hero, 1).text, "Vanguard Helm requires level 10.");
    EXPECT_EQ(equip_item(hero, 2).text, "Odd Tail can't be equipped to tail.");
    EXPECT_FALSE(equip_item(hero, 3).done);
    EXPECT_EQ(unequip_slot(hero, GearSlot::boots).text, "No item equipped in boots.");
}

TEST_F(Equipment, HoldsAVanityWeaponInBothPlacesAsOneItem) {
    const SwordPainter paper_doll;
    wear("Oak Wand");
    EXPECT_EQ(hero.stats["INT"], 8);
    test::wear(hero, TOY, &paper_doll);
    EXPECT_EQ(worn(GearSlot::weapon), TOY.name);
    EXPECT_EQ(worn(GearSlot::vanity_weapon), TOY.name);
    EXPECT_EQ(hero.stats["INT"], 5);

    for (const GearSlot slot : {GearSlot::weapon, GearSlot::vanity_weapon}) {
        EXPECT_TRUE(unequip_slot(hero, slot).done);
        EXPECT_EQ(worn(GearSlot::weapon) + worn(GearSlot::vanity_weapon), "");
        EXPECT_EQ(carried(TOY.name), 1) << gear_slot_name(slot);
        hero.inventory.stacks.clear();
        test::wear(hero, TOY, &paper_doll);
    }
    wear("Oak Wand");
    EXPECT_EQ(worn(GearSlot::vanity_weapon), "");
    EXPECT_EQ(carried(TOY.name), 1);

    // A real sword gives way to another one of its kind that is shown, and isn't lost.
    hero.inventory.stacks.clear();
    test::wear(hero, TOY);
    test::wear(hero, TOY, &paper_doll);
    EXPECT_EQ(carried(TOY.name), 1);
    EXPECT_EQ(carried("Oak Wand"), 1);
}

TEST_F(Equipment, WhatCountsIsWornWhereItCountsThoughItCanBeDrawn) {
    const SwordPainter paper_doll;
    for (const std::string_view piece : {"Scout Hat", "Party Hat", "Iron Longsword"}) wear(piece, &paper_doll);
    EXPECT_EQ(worn(GearSlot::helmet), "Scout Hat");
    EXPECT_EQ(worn(GearSlot::vanity_head), "Party Hat");
    EXPECT_EQ(worn(GearSlot::weapon), "Iron Longsword");
    EXPECT_EQ(worn(GearSlot::vanity_weapon), "");
    EXPECT_EQ(hero.stats["STR"], 5 + 2 + 2);
}

TEST_F(Equipment, GearWornForShowByOlderCharactersCountsWhereNothingElseIsWorn) {
    for (const auto& [slot, item] : {std::pair{GearSlot::vanity_head, "Scout Hat"},
                                     {GearSlot::vanity_body, "Scout Poncho"},
                                     {GearSlot::vanity_cape, "Scout Quiver"},
                                     {GearSlot::gloves, "Scout Gloves"},
                                     {GearSlot::vanity_legs, "Legwear Archer Pants"},
                                     {GearSlot::legs, "Iron Greaves"}}) {
        hero.gear[slot] = *find_item(item);
    }
    hero.stats.add_all(gear_bonus(hero.gear));
    const Tally before = belongings();
    EXPECT_TRUE(put_shown_gear_to_use(hero));
    EXPECT_EQ(belongings(), before);
    EXPECT_EQ(worn(GearSlot::offhand), "Scout Quiver");
    EXPECT_EQ(worn(GearSlot::vanity_legs), "Legwear Archer Pants") << "over the greaves";
    EXPECT_TRUE(hero.active_set_bonuses.contains("Scout"));
    Tally stats = BASE_STATS;
    stats.add_all(gear_bonus(hero.gear));
    EXPECT_EQ(hero.stats, stats);
    EXPECT_FALSE(put_shown_gear_to_use(hero));
}

TEST_F(Equipment, ManaThatIsWornAddsToTheMaximumAndNothingElseChangesIt) {
    hero.jobclass = "Mage";
    hero.max_hp = 333; // by what he has been given
    hero.max_mp = 444;
    hero.hp = hero.mp = 1;
    const Tally stats = hero.stats;
    const auto maxima = [&] { return Maxima{hero.max_hp, hero.max_mp}; };
    wear("Iron Helm");
    EXPECT_EQ(maxima(), (Maxima{333, 444}));
    wear("Mana Ring");
    wear("Focus Pendant");
    EXPECT_EQ(maxima(), (Maxima{333, 444 + 4 + 4}));
    for (const std::string_view piece : {"Arcanist Hat", "Arcanist Robes", "Arcanist Mitts", "Arcanist Sandals"}) {
        wear(piece);
    }
    EXPECT_EQ(maxima(), (Maxima{333, 444 + 4 + 4 + 12})) << "a set";
    hero.mp = hero.max_mp;
    undress();
    EXPECT_EQ(maxima(), (Maxima{333, 444}));
    EXPECT_EQ(hero.mp, 444);
    EXPECT_EQ(hero.stats, stats) << "and MP is none of them any more";
}

TEST(Gear, KnowsItsSlotsUnderTheNamesThatMenusAndOldRecordsUse) {
    struct Case {
        const char* name;
        std::optional<GearSlot> vanity, worn;
    };
    for (const Case& c :
         {Case{"Weapon Cosmetic", GearSlot::vanity_weapon, GearSlot::vanity_weapon},
          Case{" cloak ", GearSlot::vanity_cape, GearSlot::vanity_cape},
          Case{"vanity-legs", GearSlot::vanity_legs, GearSlot::vanity_legs}, Case{"legs", std::nullopt, GearSlot::legs},
          Case{"armor", std::nullopt, GearSlot::chest}, Case{"accessory", std::nullopt, GearSlot::accessory1},
          Case{"", std::nullopt, std::nullopt}, Case{"tail", std::nullopt, std::nullopt}}) {
        EXPECT_EQ(canonical_vanity_slot(c.name), c.vanity) << c.name;
        EXPECT_EQ(worn_slot_named(c.name), c.worn) << c.name;
    }
}

} // namespace
} // namespace qm
