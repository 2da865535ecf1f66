// What each ability does beside the attack that costs nothing, as a class grows: the hit points that a turn of it
// takes, for each that an attack takes. What is for all enemies meets as many as come together there. Above 1 it is
// worth its mana; below, only for what stands behind it. Who has just learned his first one wants to feel it, so that
// should do 1.6 and more at level 2.
//
//   build/tests/arsenal [CLASS]
#include <fmt/format.h>

#include "base/text.h"
#include "characters/class_choice.h"
#include "tools/yardstick.h"

namespace qm {
namespace {

constexpr Meeting MEETINGS[] = {
    {2, "Snake", 1}, {5, "Goblin", 3}, {10, "Poison Spider", 2}, {15, "Scorpion", 2}, {20, "Troll", 2}};

std::string besides(const AbilityWording& does) {
    std::vector<std::string> all;
    for (const AppliedStatus& status : does.statuses) all.push_back(fmt::format("{} {}", status.name, status.duration));
    if (does.barrier_break.any()) all.emplace_back("breaks barriers");
    if (does.barrier_gain.any()) all.emplace_back("gives barriers");
    if (!does.cleansed.empty()) all.emplace_back("cleanses");
    return join(all, ", ");
}

void print_class(Sparring& ring, std::string_view jobclass) {
    std::vector<Yardstick> yardsticks;
    for (const Meeting& meeting : MEETINGS) yardsticks.emplace_back(ring, jobclass, meeting);
    fmt::print("\n{:<24}", jobclass);
    for (const Meeting& meeting : MEETINGS) fmt::print("{:>9}", fmt::format("level {}", meeting.level));
    fmt::print("\n{:<24}", "an attack takes");
    for (const Yardstick& one : yardsticks) fmt::print("{:>9.0f}", one.attack());
    fmt::print("\n{:<24}", "mana");
    for (const Yardstick& one : yardsticks) fmt::print("{:>9}", one.mana());
    fmt::print("\n");
    for (const AbilitySpec& spec : load_skilltree_catalog()->abilities) {
        if (spec.tree_owner != jobclass || spec.passive) continue;
        fmt::print("{:<19}{:>3}  ", spec.name, spec.resource_cost);
        for (Yardstick& one : yardsticks) {
            const double worth = one.measure(spec);
            fmt::print("{:>9}", worth > 0 ? fmt::format("{:.2f}", worth) : "");
        }
        fmt::print("  {}{}\n", spec.target_group.starts_with("all") ? "all: " : "", besides(spec.wording));
    }
}

} // namespace
} // namespace qm

int main(int count, char** words) {
    qm::Sparring ring;
    for (const std::string_view jobclass : qm::OFFERED_CLASSES) {
        if (count < 2 || qm::equal_ignoring_case(words[1], jobclass)) qm::print_class(ring, jobclass);
    }
}
