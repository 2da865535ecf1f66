// Game masters and moderators: user names from the settings.
#pragma once

#include <set>
#include <string>
#include <string_view>

#include "base/json.h"
#include "server/common/settings.h"

namespace qm {

class Staff {
public:
    explicit Staff(const ServerSettings& settings);

    bool is_gm(std::string_view player) const;
    bool is_mod(std::string_view player) const;
    // Game masters and moderators may do the same.
    bool is_staff(std::string_view player) const { return is_gm(player) || is_mod(player); }
    // All staff, in lower case.
    std::set<std::string> names() const;

    // The five fields by which clients show staff. Whoever is both is a game master.
    json::object identity(std::string_view player) const;

private:
    std::set<std::string, std::less<>> gms_, mods_;
};

} // namespace qm
