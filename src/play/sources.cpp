#include "play/sources.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "characters/work.h"
#include "model/item_catalogue.h"
#include "rules/recipes.h"

namespace qm {
namespace {

// The first whose stock has something that passes the test; nullptr when there is none.
template <class Test>
const Townsman* find_seller(const std::vector<Townsman>& people, const Test& test) {
    const auto seller =
        std::ranges::find_if(people, [&](const Townsman& one) { return std::ranges::any_of(one.stock, test); });
    return seller == people.end() ? nullptr : &*seller;
}

} // namespace

std::string source_of(std::string_view item, const Player& player, const std::vector<Townsman>& people) {
    std::vector<std::string> sources;
    if (const std::string_view skill = gathered_by(item); !skill.empty()) {
        const std::int64_t least = level_range_of_item(item).value_or(LevelRange()).low;
        const bool is_skilled = profession_level(player, skill) >= least;
        sources.push_back(is_skilled ? std::string(skill) : fmt::format("{} {}", skill, format_min_level(least)));
    }
    const auto is_item = [item](const std::string& name) { return name == item; };
    if (const Townsman* seller = find_seller(people, is_item)) sources.push_back(seller->name);
    for (const std::string_view skill : SKILLS) {
        if (std::ranges::count(recipes_of(skill), item, &Recipe::item) > 0) sources.emplace_back(skill);
    }
    return sources.empty() ? "monsters" : join(sources, " or ");
}

std::string seller_of_tool(const Practice& practice, const std::vector<Townsman>& people) {
    const auto is_tool = [&practice](const std::string& name) {
        const Item* item = catalogue_item(name);
        return item && practice.is_tool(*item);
    };
    const Townsman* seller = find_seller(people, is_tool);
    return seller ? fmt::format(" {} the {} sells one.", seller->name, replace_all(seller->role, "_", " ")) : "";
}

} // namespace qm
