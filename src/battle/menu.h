#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/fighters.h"
#include "model/item.h"

namespace qm {

enum class MenuKey { confirm, back, up, down, left, right, other };

// Where a member makes his choice: what to do, with what, and to whom. It is open for one turn.
class BattleMenu {
public:
    enum class Page { actions, spells, skills, items, target };

    // What a key came to.
    struct Answer {
        std::string_view sound;
        std::string line; // why something can't be done
        std::optional<Choice> choice;
        bool flees = false;
    };

    // Where a member left each list, by the name of the entry. It outlasts the menu, so that his lists open there
    // again.
    using Places = std::map<Page, std::string>;

    // The actor has to be among the fighters for as long as the menu lives.
    BattleMenu(const Fighters& fighters, std::string actor_id, Places* places = nullptr);

    Answer press(MenuKey key);

    const Fighter& actor() const { return *fighters_.find(actor_id_); }
    Page page() const { return aiming_ ? Page::target : list_; }
    // "Attack", "Fireball (15 MP)", "Potion x3". While a target is chosen, the list that led there.
    const std::vector<std::string>& entries() const { return entries_; }
    std::size_t cursor() const { return cursor_; }
    // Who is under the arrow on the page of targets; nullptr on every other page.
    const Fighter* aimed_at() const;
    // The boost points that the action is to spend.
    std::int64_t boost() const { return boost_; }
    // What one should know where the cursor stands: how the target fares, or what the ability does. Empty while there
    // is nothing to tell.
    std::string advice() const;

private:
    Answer move(int by);
    Answer change_boost(int by);
    Answer back();
    Answer open(Page list);
    Answer pick();
    Answer aim(Choice choice);
    Answer decide(Choice choice) const;
    // The name of an ability or item, without what else its entry tells.
    std::string name_of(std::size_t entry) const;
    void return_to_place();
    void keep_place();

    const Fighters& fighters_;
    std::string actor_id_;
    Places* places_;

    Page list_ = Page::actions;
    std::vector<std::string> entries_;
    std::vector<AbilityPtr> abilities_; // what the entries of a list stand for: abilities or items
    std::vector<Item> items_;
    std::size_t cursor_ = 0;
    std::optional<Choice> aiming_;
    std::int64_t boost_ = 0;
};

} // namespace qm
