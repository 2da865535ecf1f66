/*
 * Holds the table that ties the key of each menu view to the function that creates it, with the
 * panel height, the level needed and whether it has a row in the list. menu_entries() hands out
 * the table in its fixed order.
 */
#include "panels/menu/entries.h"

#include <algorithm>

#include "panels/menu/auction_view.h"
#include "panels/menu/controls_view.h"
#include "panels/menu/cosmetics_view.h"
#include "panels/menu/inventory_view.h"
#include "panels/menu/logout_view.h"
#include "panels/menu/magic_view.h"
#include "panels/menu/options_view.h"
#include "panels/menu/party_view.h"
#include "panels/menu/professions_view.h"
#include "panels/menu/skills/skills_view.h"
#include "panels/menu/status_view.h"
#include "panels/menu/tint_picker.h"
#include "panels/menu/vanity_view.h"

namespace qm {
namespace {

// Each view type gets a plain function of the same signature, which a constexpr table can hold.
// Each call builds a new view, owned by the caller.
template <class View>
std::unique_ptr<MenuView> make(Play& play, MenuHost& host) {
    return std::make_unique<View>(play, host);
}

// clang-format off
constexpr MenuEntry ENTRIES[] = {
    {"status",        make<StatusView>},
    {"vanity",        make<VanityView>},
    {"inventory",     make<InventoryView>},
    {"magic",         make<MagicView>},
    {"skills",        make<SkillsView>, MenuEntry::TALL},
    {"professions",   make<ProfessionsView>},
    {"party",         make<PartyView>},
    {"premium_skins", make<CosmeticsView>},
    {"auction",       make<AuctionView>, MenuEntry::TALL, AuctionView::LEVEL},
    {"controls",      make<ControlsView>},
    {"options",       make<OptionsView>},
    {"logout",        make<LogoutView>},
    {"color_picker",  make<TintPicker>, MenuEntry::USUAL, 0, false},
};
// clang-format on

} // namespace

std::string MenuEntry::words() const {
    std::string text(key);
    std::replace(text.begin(), text.end(), '_', ' ');
    return text;
}

// The span refers to a static array, so it may be kept as long as the program runs.
std::span<const MenuEntry> menu_entries() { return ENTRIES; }

} // namespace qm
