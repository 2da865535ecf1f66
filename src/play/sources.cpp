#include "play/sources.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "characters/work.h"
#include "model/item_catalogue.h"
#include "rules/recipes.h"

namespace qm {

namespace {

// The first of them whose stock has something that passes the test: "Corl the blacksmith"; empty when there is none.
template <class Test>
std::string seller_with(const std::vector<Townsman>& people, const Test& test) {
    const auto seller =
        std::ranges::find_if(people, [&](const Townsman& one) { return std::ranges::any_of(one.stock, test); });
    return seller == people.end() ? "" : fmt::format("{} the {}", seller->name, replace_all(seller->role, "_", " "));
}

} // namespace

std::string source_of(std::string_view item, const Player& player, const std::vector<Townsman>& people) {
    std::vector<std::string> sources;
    if (const std::string_view skill = gathered_by(item); !skill.empty()) {
        const std::int64_t least = level_range_of_item(item).value_or(LevelRange()).low;
        const bool is_skilled = profession_level(player, skill) >= least;
        sources.push_back(is_skilled ? std::string(skill) : fmt::format("{} {}", skill, format_min_level(least)));
    }
    const auto sells = [item](const Townsman& one) { return std::ranges::count(one.stock, item) > 0; };
    if (const auto seller = std::ranges::find_if(people, sells); seller != people.end()) {
        sources.push_back(seller->name);
    }
    for (const std::string_view skill : SKILLS) {
        if (std::ranges::count(recipes_of(skill), item, &Recipe::item) > 0) sources.emplace_back(skill);
    }
    return sources.empty() ? "monsters" : join(sources, " or ");
}

std::string seller_of(std::string_view item, const std::vector<Townsman>& people) {
    const std::string seller = seller_with(people, [item](const std::string& name) { return name == item; });
    return seller.empty() ? "" : fmt::format(" {} has it.", seller);
}

std::string seller_of_tool(const Practice& practice, const std::vector<Townsman>& people) {
    const auto is_tool = [&practice](const std::string& name) {
        const Item* item = catalogue_item(name);
        return item && practice.is_tool(*item);
    };
    const std::string seller = seller_with(people, is_tool);
    return seller.empty() ? "" : fmt::format(" {} sells one.", seller);
}

} // namespace qm
