#include "panels/menu/entries.h"

#include <algorithm>

#include "panels/menu/logout_view.h"

namespace qm {
namespace {

template <class View>
std::unique_ptr<MenuView> make(Play& play, MenuHost& host) {
    return std::make_unique<View>(play, host);
}

// clang-format off
constexpr MenuEntry ENTRIES[] = {
    {"logout",        make<LogoutView>},
};
// clang-format on

} // namespace

std::string MenuEntry::words() const {
    std::string text(key);
    std::replace(text.begin(), text.end(), '_', ' ');
    return text;
}

std::span<const MenuEntry> menu_entries() { return ENTRIES; }

} // namespace qm
