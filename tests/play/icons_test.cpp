/*
 * Checks how an item gets its inventory category and its icon. The first test takes the key
 * functions through a table. The second paints small files into a temporary folder and asks Icons
 * for them by way of Assets, telling the pictures apart by their widths.
 */
#include "play/icons.h"

#include <gtest/gtest.h>

#include "base/assets.h"
#include "base/files.h"
#include "base/temp_folder.h"
#include "model/item_kinds.h"

namespace qm {
namespace {

TEST(Icons, ItemsAreSortedAndPicturedByTypeSlotAndName) {
    using enum ItemCategory;
    // " Guard's Charm!" gives guard_s_charm_icon: what isn't a letter becomes an underscore inside
    // the name and falls away at its ends. "?!" leaves nothing, so not even the suffix is added.
    // The belt has no type and is equipment by its slot.
    const struct {
        Item item;
        ItemCategory category;
        const char *own, *generic;
    } CASES[] = {
        {{"Arcane Ring", "equipment", 0, "accessory"}, equipment, "arcane_ring_icon", "accessory2"},
        {{" Guard's Charm!", "equipment", 0, "accessory2"}, equipment, "guard_s_charm_icon", "accessory1"},
        {{"Potion Belt", "", 0, "armor"}, equipment, "potion_belt_icon", "chest"},
        {{"Stew", "Healing"}, consumables, "stew_icon", "potion"},
        {{"Wild Berry", "material"}, consumables, "wild_berry_icon", "potion"},
        {{"Fur", "material"}, crafting, "fur_icon", "crafting"},
        {{"Pine Log", "junk"}, crafting, "pine_log_icon", "junk"},
        {{"?!", "junk"}, all, "", "junk"},
    };
    for (const auto& one : CASES) {
        SCOPED_TRACE(one.item.name);
        EXPECT_EQ(inv_category(one.item), one.category);
        EXPECT_EQ(item_name_icon_key(one.item.name), one.own);
        EXPECT_EQ(generic_icon_key(one.item), one.generic);
    }
}

TEST(Icons, WhatIsMissingOrDamagedFallsBackAndIsLookedForOnce) {
    const test::TempFolder folder;
    fs::create_directories(folder / "data/tiles/menu");
    const auto paint = [&](const char* file, int width) {
        write_atomically(folder / file, encode_png(Image(Pixels({width, 1}))));
    };
    paint("data/tiles/menu/potion.png", 1);
    paint("data/tiles/menu/elixir_icon.png", 2);
    paint("data/tiles/menu/staff.png", 3);
    paint("secret.png", 4);
    // The file exists but can't be decoded, so the stew below must get the potion of width 1.
    write_atomically(folder / "data/tiles/menu/stew_icon.png", "no picture");
    const Assets assets(folder / "data");
    Icons icons(assets);

    EXPECT_EQ(icons.of_item({"Elixir", "mana"}).width(), 2);
    EXPECT_EQ(icons.of_item({"Stew", "healing"}).width(), 1);
    EXPECT_EQ(icons.get_menu_icon("spell_purify").width(), 3);
    // From data/tiles/menu this slot leads up to the secret.png painted above. The file is really
    // there, so an empty result shows that the slot wasn't followed as a path.
    EXPECT_FALSE(icons.of_item({"Hat", "equipment", 0, "../../../secret"}));
    EXPECT_FALSE(icons.get_menu_icon("axe"));
    // The picture comes after the first failed search. That it still isn't found shows that a miss
    // is remembered.
    paint("data/tiles/menu/axe.png", 5);
    EXPECT_FALSE(icons.get_menu_icon("axe"));
}

} // namespace
} // namespace qm
