// The gallery's pages of fights, each played by the real rules and a server up to the moment that it shows.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace qm {

class Ringside;

struct FightPage {
    std::string name;
    std::function<void(Ringside&)> play;
};
// Together the pages show every backdrop, every monster, one to four members and each panel.
std::vector<FightPage> fight_pages();

} // namespace qm
