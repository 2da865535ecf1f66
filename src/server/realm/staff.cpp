#include "server/realm/staff.h"

#include "base/text.h"

namespace qm {
namespace {

std::set<std::string, std::less<>> names_in(std::string_view list) {
    std::set<std::string, std::less<>> names;
    for (const std::string& entry : split(list, ',')) {
        if (const std::string name = lower(trim(entry)); !name.empty()) names.insert(name);
    }
    return names;
}

} // namespace

Staff::Staff(const ServerSettings& settings) : gms_(names_in(settings.gm_ids)), mods_(names_in(settings.mod_ids)) {}

bool Staff::is_gm(std::string_view player) const { return gms_.contains(lower(trim(player))); }

bool Staff::is_mod(std::string_view player) const { return mods_.contains(lower(trim(player))); }

std::set<std::string> Staff::names() const {
    std::set<std::string> names(gms_.begin(), gms_.end());
    names.insert(mods_.begin(), mods_.end());
    return names;
}

json::object Staff::identity(std::string_view player) const {
    const bool gm = is_gm(player);
    const bool mod = !gm && is_mod(player);
    return {{"is_gm", gm},
            {"is_mod", mod},
            {"staff_role", gm    ? "gm"
                           : mod ? "mod"
                                 : ""},
            {"title", gm    ? "Game Master"
                      : mod ? "Moderator"
                            : ""},
            {"chat_tag", gm    ? "[GM]"
                         : mod ? "[MOD]"
                               : ""}};
}

} // namespace qm
