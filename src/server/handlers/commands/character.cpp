#include "server/handlers/commands/character.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/words.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"
#include "characters/stored_bag.h"
#include "model/item_catalogue.h"
#include "model/job_class.h"
#include "server/game/numbered_change.h"
#include "server/handlers/chat.h"
#include "server/handlers/commands/command.h"
#include "server/realm/experience.h"

namespace qm {
namespace {

// What /give and /take are asked for.
struct Parcel {
    PlayerRecord& player;
    std::string query;
    std::int64_t quantity;
};

// When the words make no sense, the sender has been told why.
std::optional<Parcel> read_parcel(const Command& command, std::string_view name) {
    std::vector<std::string> item(command.words.begin() + 1, command.words.end());
    const std::optional<std::int64_t> quantity = whole_number(item.back());
    if (quantity) item.pop_back();
    if (item.empty()) {
        command.report(fmt::format("Usage: /{} <player> <item_id or item name> [qty]", name));
    } else if (quantity && *quantity <= 0) {
        command.report("Quantity must be greater than 0.");
    } else {
        const std::string& who = command.words[0];
        PlayerRecord* player = is_one_of(lower(who), {"me", "self"}) ? &command.player : command.target(who);
        if (player) return Parcel{*player, join(item, " "), quantity.value_or(1)};
    }
    return std::nullopt;
}

void change_bag(const Command& command, PlayerRecord& player, json::object item, std::int64_t quantity) {
    apply_change(command.server, player, {.items = {{std::move(item), quantity}}});
}

// Returns what the flag is afterwards.
bool flip(PlayerRecord& player, std::string_view flag, bool when_missing = false) {
    player.set(flag, !bool_or(player.fields(), flag, when_missing));
    return player.flag(flag);
}

std::string_view state_word(bool enabled) { return enabled ? "ENABLED" : "DISABLED"; }

} // namespace

void run_give(const Command& command) {
    const std::optional<Parcel> parcel = read_parcel(command, "give");
    if (!parcel) return;
    const Item* item = find_item(parcel->query);
    if (!item) return command.report("Unknown item '" + parcel->query + "'.");
    change_bag(command, parcel->player, item->to_dict(), parcel->quantity);
    const std::string what = fmt::format("{} x {}", parcel->quantity, item->name);
    command.report(fmt::format("Gave {} to {}.", what, parcel->player.name()));
    command.notify(parcel->player, "You received " + what + ".");
}

void run_take(const Command& command) {
    const std::optional<Parcel> parcel = read_parcel(command, "take");
    if (!parcel) return;
    PlayerRecord& player = parcel->player;
    const Item* known = find_item(parcel->query);
    const std::string name = known ? known->name : parcel->query;
    const std::string what = fmt::format("{} x {}", parcel->quantity, name);
    const json::array* bag = find_array(player.fields(), "inventory");
    if (!bag || count_in_bag(*bag, name) < parcel->quantity) {
        return command.report(fmt::format("{} does not have {}.", player.name(), what));
    }
    change_bag(command, player, item_in_bag(*bag, name).value(), -parcel->quantity);
    command.report(fmt::format("Removed {} from {}.", what, player.name()));
    command.notify(player, what + " was removed by staff.");
}

void run_set_level(const Command& command) {
    PlayerRecord& target = command.named_player(0);
    const std::int64_t level = bound<std::int64_t>(command.number(1), 1, MAX_LEVEL);
    apply_change(command.server, target, change_to_level(target, level));
    command.report(fmt::format("Set {}'s level to {}.", target.name(), level));
}

void run_set_exp(const Command& command) {
    PlayerRecord& target = command.named_player(0);
    const std::int64_t exp = bound<std::int64_t>(command.number(1), 0, MAX_EXP);
    // A client works his total out from level and experience, so the record's follows them too.
    const std::int64_t total = total_exp_from_level_exp(target.whole("level", 1), exp);
    apply_change(command.server, target, {.set = {{"exp", exp}, {"total_exp", total}}});
    command.report(fmt::format("Set {}'s EXP to {}.", target.name(), exp));
}

void run_respec(const Command& command) {
    PlayerRecord* target = command.words.empty() ? &command.player : command.target(command.rest());
    if (!target) return;
    Player character = player_from_dict(target->fields());
    respec_skill_tree(character);
    const json::object snapshot = to_dict(character);
    json::object tree;
    for (const char* key : {"skill_tree_ranks", "skill_points_total", "magic", "skills"}) {
        target->set(key, tree[key] = snapshot.at(key));
    }
    tree["skill_points_available"] = get_skill_points_available(character);
    command.server.respec_locks.lock(target->name(), command.now.tick);

    command.server.outbox.send_to(target->name(), command.server.progress_update(*target, std::move(tree)));
    command.notify(*target, "Your skill tree has been reset by an admin.");
    command.report(fmt::format("Skill tree reset for {}. Total SP: {}.", target->name(), character.skill_points_total));
}

void run_invis(const Command& command) {
    GameServer& server = command.server;
    const bool invisible = !command.player.flag("invis");
    apply_change(server, command.player, {.set = {{"invis", invisible}}}, Onlookers::told_by_caller);
    const std::string_view state = invisible ? "now invisible" : "now visible";
    server.outbox.broadcast(server_line(fmt::format("{} is {}.", command.id(), state)));
    server.outbox.broadcast(server.progress_update(command.player, {{"invis", invisible}, {"seq", 0}}));
    command.report(fmt::format("You are {}.", state));
}

void run_godmode(const Command& command) {
    const bool enabled = flip(command.player, "godmode");
    command.server.outbox.broadcast(command.server.progress_update(command.player, json::object{{"godmode", enabled}}));
    command.report(fmt::format("GODMODE {}.", state_word(enabled)));
}

void run_encounter(const Command& command) {
    const bool enabled = flip(command.player, "encounters_enabled", true);
    command.reply({{"type", "encounter_state"}, {"enabled", enabled}});
    command.report(fmt::format("Random encounters {} for you.", state_word(enabled)));
}

} // namespace qm
