// Tells the life of a character from level 1 to 20: fights, levels, the choice of a class, skills, gear, and a night at
// the inn after each level, in which he is saved and loaded. The quickest way to see what a change of the rules does.
//
//   build/tools/life [--seed N]      the same seed tells the same life
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cstring>
#include <map>
#include <set>

#include "base/log.h"
#include "base/text.h"
#include "characters/actions.h"
#include "characters/class_choice.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/monster.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"
#include "model/item_catalogue.h"
#include "rules/skilltree_system.h"

namespace {

using namespace qm;

constexpr std::int64_t LAST_LEVEL = 20;

struct Beast {
    std::string_view name;
    std::int64_t level, hp, strength, defence, magic_defence, speed, exp, gold;
    // Has to be a name that find_item knows, since the result is dereferenced as it comes.
    std::string_view loot; // one time in three
};
// Keep these in rising order of level and begin with level 1: choose_beast takes the last one that
// fits for the strongest, and falls back on the first.
constexpr Beast BEASTS[] = {
    // clang-format off
    {"Slime",          1,  20,  0,  1,  1,  3,   7,   9, "Wax"},
    {"Rabbit",         1,  20,  0,  0,  0,  9,   6,   7, "Bunny Fur"},
    {"Snake",          2,  34,  2,  1,  1,  6,  12,  13, "Antidote"},
    {"Wolf",           3,  44,  4,  3,  2,  8,  19,  18, "Leather"},
    {"Goblin",         4,  46,  5,  5,  2,  5,  26,  28, "Shiny Pebble"},
    {"Bat",            6,  58,  8,  3,  5, 11,  40,  32, "Bone Shard"},
    {"Spider",         8,  80, 10,  7,  4,  7,  56,  40, "Silk Scrap"},
    {"Orc",           12, 150, 18, 13,  6,  6,  98,  68, "Thick Hide"},
    {"Imp",           14, 140, 18,  8, 12, 12, 118,  76, "Enchanted Dust"},
    {"Scorpion",      16, 185, 20, 20,  4,  8, 146,  90, "Horn Fragment"},
    {"Treant",        18, 270, 25, 20, 10,  3, 176, 104, "Resin"},
    // clang-format on
};

// The server, as far as a character notices it: it keeps what he reports.
struct Innkeeper : CharacterLink {
    bool is_local(const Player&) const override { return true; }
    // Keeps the data of the latest packet only, whatever its kind. sleep() therefore reads the
    // ledger straight after its own send.
    void send(json::object packet) override { ledger = write_json(packet["data"]); }
    void celebrate_level_up(Player&, json::object) override {}
    std::string ledger;
};

// Only notes the question. The answer waits until the fights of the level are over, so that the
// growth from the level and that from the class are told apart.
struct Thoughts : ClassChooser {
    void ask_for_class(Player&, std::string_view) override { asked = true; }
    bool asked = false;
};

// The map sorts by name, so three Slimes and a Bat become "Bat, Slime x3".
std::string list_of(const std::map<std::string, int>& counts) {
    std::vector<std::string> parts;
    for (const auto& [name, count] : counts) parts.push_back(count == 1 ? name : fmt::format("{} x{}", name, count));
    return join(parts, ", ");
}

class Life {
public:
    explicit Life(std::uint64_t seed) : random_(seed) {
        constexpr std::string_view NAMES[] = {"Mira", "Tam", "Oswin", "Hedda", "Corvin", "Jorun", "Pell", "Ysolde"};
        // whole() takes in both ends, so 0 to 7 covers the eight names. Change the 7 along with
        // the list.
        hero_.name = hero_.id = std::string(NAMES[static_cast<std::size_t>(random_.whole(0, 7))]);
        hero_.gold = 150;
        hero_.map = "data/maps/wendlemoor.json";
        hero_.inventory.add(*find_item("Potion"), 2);
        fmt::print("The life of {}, seed {}\n", hero_.name, seed);
    }

    void tell() {
        while (hero_.level < LAST_LEVEL) {
            introduce();
            learn();
            go_shopping();
            fight_for_a_level();
            sleep();
        }
        introduce();
        fmt::print("\nAfter {} monsters and {} experience, {} hangs up the {} and tells this story.\n", victories_,
                   hero_.total_exp, hero_.name,
                   hero_.gear[GearSlot::weapon] ? hero_.gear[GearSlot::weapon]->name : "boots");
    }

private:
    void introduce() const {
        fmt::print("\nLevel {}, {}: {}/{} HP, {}/{} MP, {}, {} gold, {} of {} exp\n", hero_.level,
                   hero_.jobclass.empty() ? "no class" : hero_.jobclass, hero_.hp, hero_.max_hp, hero_.mp, hero_.max_mp,
                   stats_text(hero_.stats), hero_.gold, hero_.exp, exp_to_next_level(hero_));
    }

    static std::string stats_text(const Tally& stats) {
        std::vector<std::string> parts;
        for (const std::string_view stat : {"STR", "INT", "SPD", "LCK", "DEF", "MDEF"}) {
            parts.push_back(fmt::format("{} {}", stat, stats[stat]));
        }
        return join(parts, " ");
    }

    // Buys whatever can be bought, in the order of a random wish list.
    void learn() {
        std::vector<const SkillTreeNode*> wishes = list_nodes();
        std::erase_if(wishes, [&](const SkillTreeNode* node) {
            return !section_allowed_for_jobclass(node->section, hero_.jobclass);
        });
        // Shuffles from the back: of the i wishes not yet placed, one is drawn and swapped into
        // place i - 1. With three wishes the draws are from 0 to 2, then from 0 to 1.
        for (std::size_t i = wishes.size(); i > 1; --i) {
            std::swap(wishes[i - 1], wishes[static_cast<std::size_t>(random_.whole(0, static_cast<int>(i) - 1))]);
        }
        for (const SkillTreeNode* node : wishes) {
            if (get_skill_points_available(hero_) < 1) return;
            const ActionResult result = spend_skill_point(hero_, node->id);
            // Without a skill tree in the answer the wish counts as refused, and the next one gets
            // its turn. The list is gone through once, so a refused wish waits for the next level
            // even if a later purchase would have opened the way to it.
            if (!result.extras.skill_tree) continue;
            fmt::print("  {} {} SP left. \"{}\"\n", result.text, result.extras.skill_tree->points_left,
                       ability(node->name)->facts().description);
        }
    }

    AbilityPtr ability(std::string_view name) const {
        for (const AbilityPtr& known : get_all_abilities(hero_)) {
            if (known->name() == name) return known;
        }
        // A skill that was paid for but is not among his abilities means that the tree and the
        // abilities disagree, so the story stops here instead of going on with a wrong character.
        throw std::logic_error(fmt::format("{} paid for {} and can't do it", hero_.name, name));
    }

    bool casts() const { return hero_.jobclass == "Mage" || hero_.jobclass == "Cleric"; }

    // How much a character of this class would like these stats.
    std::int64_t worth(const Tally& stats) const {
        // The main stat counts double and the other class's main stat not at all: STR 5, INT 4 and
        // DEF 3 are worth 13 to a fighter and 11 to a Mage.
        return 2 * stats[casts() ? "INT" : "STR"] + stats["DEF"] + stats["MDEF"] + stats["SPD"] + stats["LCK"];
    }

    // Him with one more thing on.
    Player wearing(const Item& item) const {
        // Tries the item on a copy, so that equip_item itself settles what it does to the stats,
        // including the loss of what it replaces. The copy's bag holds nothing else, which makes
        // the index 0 right.
        Player customer = hero_;
        customer.inventory.stacks = {{item, 1}};
        equip_item(customer, 0);
        return customer;
    }

    void go_shopping() {
        // Buys the one best improvement he can afford, then looks again with the gold and gear he
        // has now, until nothing improves him.
        while (true) {
            const Item* best = nullptr;
            std::int64_t best_worth = worth(hero_.stats);
            for (const CatalogueEntry& entry : item_catalogue()) {
                const Item& item = *entry.item;
                if (item.type != "equipment" || item.price > hero_.gold) continue;
                const std::int64_t new_worth = worth(wearing(item).stats);
                // Has to be strictly better: an item that leaves him as he is would otherwise be
                // bought again and again. Among equals the first in the catalogue wins.
                if (new_worth > best_worth) best = &item, best_worth = new_worth;
            }
            if (!best) break;
            const Tally before = hero_.stats;
            hero_.gold -= best->price;
            hero_.inventory.add(*best);
            // Expects the new piece in the last stack, so it has to be put on before anything else
            // is added to the bag.
            const std::string text = equip_item(hero_, hero_.inventory.stacks.size() - 1).text;
            fmt::print("  Pays {} gold. {} {}.{}\n", best->price, text, difference(before, hero_.stats),
                       sell_old_gear());
        }
        const Item& potion = *find_item("Potion");
        // Gear comes first, and potions are bought with what is left. The aim is 2 plus half the
        // level: at level 9 with 1 in the bag he wants 5, but with gold for 3 he packs 3. At level
        // 1 the 2 he starts with are enough.
        const auto wanted =
            bound<std::int64_t>(hero_.gold / potion.price, 0, 2 + hero_.level / 2 - count_of(potion.name));
        if (wanted <= 0) return;
        hero_.gold -= wanted * potion.price;
        hero_.inventory.add(potion, wanted);
        fmt::print("  Packs {} Potion{} for {} gold.\n", wanted, wanted > 1 ? "s" : "", wanted * potion.price);
    }

    // Shops pay half.
    std::string sell_old_gear() {
        std::string text;
        auto& stacks = hero_.inventory.stacks;
        // Goes backwards, because a stack that is used up may leave the list, and then only stacks
        // already seen move down.
        for (std::size_t i = stacks.size(); i-- > 0;) {
            if (stacks[i].item.type != "equipment") continue;
            text += fmt::format(" Sells the {} for {}.", stacks[i].item.name, stacks[i].item.price / 2);
            // Half is rounded down, so a price of 25 brings 12.
            hero_.gold += stacks[i].item.price / 2;
            hero_.inventory.take_one(i);
        }
        return text;
    }

    static std::string difference(const Tally& before, const Tally& after) {
        std::vector<std::string> changes;
        // Walks over the later stats only and shows each change with its sign: STR from 5 to 7
        // gives "STR +2".
        for (const auto& [stat, value] : after) {
            if (value != before[stat]) changes.push_back(fmt::format("{} {:+}", stat, value - before[stat]));
        }
        return changes.empty() ? "no stat changes" : join(changes, " ");
    }

    static std::string growth(const Player& before, const Player& after) {
        return fmt::format("{} -> {} HP, {} -> {} MP, {}", before.max_hp, after.max_hp, before.max_mp, after.max_mp,
                           difference(before.stats, after.stats));
    }

    std::int64_t count_of(std::string_view name) const {
        for (const StackedItem& stack : hero_.inventory.stacks) {
            // Answers with the first stack of that name and does not add up several.
            if (stack.item.name == name) return stack.quantity;
        }
        return 0;
    }

    void fight_for_a_level() {
        const std::int64_t level = hero_.level;
        std::map<std::string, int> beaten, loot;
        std::int64_t exp = 0, gold = 0;
        // Lives as long as one level does, so at the next he dares to meet every kind again.
        std::set<std::string_view> feared;
        while (hero_.level == level) {
            const Beast& beast = choose_beast(feared);
            const Fight fight = meet(beast);
            if (!fight.won) {
                // Rounded down: 57 gold cost him 5, and fewer than 10 cost nothing.
                const std::int64_t lost = hero_.gold / 10;
                hero_.gold -= lost;
                feared.insert(beast.name);
                // He comes out of a lost fight with no life left. Without the rest, the next one
                // would be over before the first blow.
                rest();
                fmt::print("  {} and loses. Wakes up at the inn, {} gold poorer, and keeps away from that kind.\n",
                           fight.story, lost);
                continue;
            }
            // Only the first victory of a level is told blow by blow. The others appear in the
            // summary when the level is reached.
            if (beaten.empty()) fmt::print("  {} and wins with {} HP left.\n", fight.story, hero_.hp);
            ++beaten[std::string(beast.name)];
            ++victories_;
            hero_.gold += beast.gold;
            gold += beast.gold;
            exp += beast.exp;
            if (random_.chance(1.0 / 3)) {
                hero_.inventory.add(*find_item(beast.loot));
                ++loot[std::string(beast.loot)];
            }
            // gain_exp changes him in place, so the comparison needs a copy from before. It is
            // empty-handed unless a level was gained.
            const Player before = hero_;
            if (const auto risen = gain_exp(hero_, beast.exp, around_)) {
                fmt::print("  Beats {}: {} exp, {} gold{}{}.\n", list_of(beaten), exp, gold, loot.empty() ? "" : ", ",
                           list_of(loot));
                fmt::print("  {} {}.\n", risen->text, growth(before, hero_));
            }
            // Whole numbers for "below three quarters": of 40 HP, 30 is still enough and 29 sends
            // him to bed. MP come back by the same rest.
            if (hero_.hp * 4 < hero_.max_hp * 3) rest();
        }
        if (thoughts_.asked) choose_class();
    }

    const Beast& choose_beast(const std::set<std::string_view>& feared) {
        std::vector<const Beast*> around;
        const Beast* easier = &BEASTS[0];
        for (const Beast& beast : BEASTS) {
            // What is left are the kinds up to his own level that he doesn't fear. Those less than
            // 6 levels below him go into the draw: at level 12 that is Spider and Orc, while Bat,
            // at 6, is just too low.
            if (beast.level > hero_.level || feared.contains(beast.name)) continue;
            easier = &beast;
            if (beast.level + 6 > hero_.level) around.push_back(&beast);
        }
        // With Spider and Orc both feared at level 12 he falls back on Bat, the strongest of the
        // rest. If he fears them all, it is Slime after all, so there is always somebody to fight.
        if (around.empty()) return *easier;
        return *around[static_cast<std::size_t>(random_.whole(0, static_cast<int>(around.size()) - 1))];
    }

    struct Fight {
        bool won;
        std::string story;
    };

    Fight meet(const Beast& beast) {
        Monster monster(std::string(beast.name), beast.hp, 0, beast.strength, beast.speed);
        monster.stats.set("DEF", beast.defence);
        monster.stats.set("MDEF", beast.magic_defence);
        std::vector<std::string> blows;
        // The faster one begins, and he does when they are equally fast. The loop looks at both
        // after each blow, so a beaten one doesn't strike back.
        for (bool turn = hero_.stats["SPD"] >= beast.speed; hero_.is_alive() && monster.is_alive(); turn = !turn) {
            if (turn) {
                blows.push_back(act(monster));
            } else {
                blows.push_back(blow("takes", monster.attack(hero_, random_)));
            }
        }
        return {hero_.is_alive(), fmt::format("Meets {} {} ({} HP, STR {}, DEF {}): {}",
                                              contains("AEIOU", beast.name.substr(0, 1)) ? "an" : "a", beast.name,
                                              beast.hp, beast.strength, beast.defence, join(blows, ", "))};
    }

    static std::string blow(std::string_view what, const ActionResult& result) {
        // Tells a critical hit by the end of the rules' text. If that wording changes, the
        // exclamation mark is lost here without an error.
        return fmt::format("{} {}{}", what, result.damage, result.text.ends_with("(CRITICAL!)") ? "!" : "");
    }

    std::string act(Monster& monster) {
        // Below a third of his life he drinks instead of striking: of 40 HP, 13 is low enough and
        // 14 is not. Without a Potion in the bag he fights on.
        for (std::size_t i = 0; hero_.hp * 3 < hero_.max_hp && i < hero_.inventory.stacks.size(); ++i) {
            if (hero_.inventory.stacks[i].item.name != "Potion") continue;
            // Healing is reported as negative damage, hence the minus sign.
            return fmt::format("drinks a Potion for {}", -use_item(hero_, i).damage);
        }
        const Ability* best = nullptr;
        for (const AbilityPtr& known : get_all_abilities(hero_)) {
            const AbilityFacts& facts = known->facts();
            // A skill has to be affordable and its damage no lower than his STR, or the plain blow
            // is preferred. Of those left the one with the highest damage is used, the first among
            // equals.
            if (facts.passive || facts.cost > hero_.mp || facts.damage < hero_.stats["STR"]) continue;
            if (!best || facts.damage > best->facts().damage) best = known.get();
        }
        return best ? blow(best->name(), best->use(hero_, &monster, random_))
                    : blow("hits for", hero_.attack(monster, random_));
    }

    void choose_class() {
        // Cleared before he answers, or the next level would end with another choice.
        thoughts_.asked = false;
        const Player before = hero_;
        const auto choice = static_cast<std::size_t>(random_.whole(0, OFFERED_CLASSES.size() - 1));
        const ActionResult result = adopt_class(hero_, OFFERED_CLASSES[choice], around_);
        fmt::print("  Thinks about it by the fire. {} {}.\n", result.text, growth(before, hero_));
        // Points that are free now but weren't before the change come from skills given up.
        // learn() spends them at the start of the next round.
        if (const auto points = get_skill_points_available(hero_) - get_skill_points_available(before); points > 0) {
            fmt::print("  Forgets what only others learn, and has {} SP back.\n", points);
        }
    }

    void rest() {
        hero_.hp = hero_.max_hp;
        hero_.mp = hero_.max_mp;
    }

    // What wakes up is the character that the server kept.
    void sleep() {
        // Comes before the saving, so that the ledger holds him with full HP and MP.
        rest();
        innkeeper_.send({{"data", to_dict(hero_)}});
        // From here to the next line hero_ is an emptied shell that nothing may read. The old
        // state lives on in before, for the comparison.
        const Player before = std::move(hero_);
        hero_ = player_from_dict(parse_json(innkeeper_.ledger).as_object());
        std::vector<std::string> changes;
        const json::object now = to_dict(hero_);
        // Saves both again and compares them entry by entry, so whatever the way through the
        // ledger loses or alters is named in the story. Entries that only the new one has go
        // unnoticed.
        for (const auto& [key, value] : to_dict(before)) {
            if (now.at(key) != value)
                changes.push_back(
                    fmt::format("{} {} -> {}", std::string_view(key), write_json(value), write_json(now.at(key))));
        }
        fmt::print("  Sleeps at the inn, {} bytes in the ledger, and wakes up {}.\n", innkeeper_.ledger.size(),
                   changes.empty() ? "the same" : "with " + join(changes, ", "));
    }

    Random random_;
    Innkeeper innkeeper_;
    Thoughts thoughts_;
    // Holds the addresses of its neighbours, so they are declared above it, and a Life can't be
    // copied or moved without pointing into the old one.
    Surroundings around_{random_, &thoughts_, nullptr, &innkeeper_};
    Player hero_{12, 34};
    int victories_ = 0;
};

} // namespace

int main(int count, char** words) {
    // A number from 0 to 999, short enough to type again. The first line of the story names it, so
    // a life drawn by chance can be repeated.
    std::uint64_t seed = std::random_device{}() % 1000;
    if (count == 3 && std::strcmp(words[1], "--seed") == 0) {
        // from_chars leaves the seed as it was drawn if the word doesn't begin with a number, and
        // stops at the first character that isn't a digit: "12x" gives 12.
        std::from_chars(words[2], words[2] + std::strlen(words[2]), seed);
    } else if (count != 1) {
        fmt::print("usage: life [--seed N]\n");
        return 2;
    }
    qm::set_log_sink([](std::string_view) {}); // the story has the standard output
    Life(seed).tell();
}
