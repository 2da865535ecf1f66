#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "panels/menu/view.h"

namespace qm {

// One view of the menu, and its row in the list.
struct MenuEntry {
    static constexpr int USUAL = 520, TALL = 760;

    std::string_view key;
    std::unique_ptr<MenuView> (*make)(Play& play, MenuHost& host);
    int height = USUAL; // of its panel, where the screen allows it
    int level = 0;      // below which it doesn't open
    bool listed = true; // else only another view leads to it

    // "premium skins"
    std::string words() const;
};

// All entries in the order of the list. Those without a row come last.
std::span<const MenuEntry> menu_entries();

} // namespace qm
