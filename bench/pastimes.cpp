#include "pastimes.h"

#include <fmt/format.h>

#include <cmath>

#include "base/json.h"
#include "characters/snapshot.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

constexpr int ROUNDS = 5;
constexpr std::chrono::milliseconds CHOICE_TAKES = 900ms, RECAP_SHOWS = 2500ms, FIGHT_LASTS = 60s;

constexpr std::string_view ENEMY =
    R"({"id":"enemy_1","name":"Slime","hp":60,"max_hp":60,"mp":0,"max_mp":0,"atk":0,"exp":7,"gold":9,"speed":3,)"
    R"("tier":0,"stats":{"DEF":1,"INT":1,"LCK":2,"MDEF":1,"SPD":3,"STR":0},"sprite_path":"data/monsters/slime.png",)"
    R"("battle_sprite_index":16,"battle_frame_w":64,"battle_frame_h":64,"weaknesses":[],"shield_max":0,"shield":0,)"
    R"("physical_barrier":0,"magic_barrier":0,"drops":[{"item":{"name":"Wax","type":"material","effect":0,)"
    R"("slot":null,"bonus":{},"price":10,"rarity":"common","level_req":1,"tags":[]},"chance":0.4}],"magic":[],)"
    R"("skills":[],"ai_tags":[],"ai_profile":{}})";

template <class... Values>
void say(std::string& lines, fmt::format_string<Values...> text, Values&&... values) {
    fmt::format_to(std::back_inserter(lines), text, std::forward<Values>(values)...);
    lines += '\n';
}

std::string_view value_behind(std::string_view line, std::string_view key) {
    const auto place = line.find(key);
    if (place == std::string_view::npos) return {};
    line.remove_prefix(place + key.size());
    return line.substr(0, line.find('"'));
}

} // namespace

// Counted in an hour of a player who works his way through the story; chat, lists and trade are a guess on top.
const std::vector<Pastimes::Habit>& Pastimes::habits() {
    static const std::vector<Habit> HABITS{
        {6.7, &Pastimes::report_progress},
        {3.5, &Pastimes::report_bag},
        {4.2, &Pastimes::ask_for_players},
        {2.3, &Pastimes::ask_for_nodes},
        {1.0, &Pastimes::open_door},
        {1.0, &Pastimes::chat},
        {0.2, &Pastimes::ask_for_leaderboard},
        {0.2, &Pastimes::look_at_auctions},
        {0.1, &Pastimes::sell},
        {0.7, &Pastimes::travel},
        {1.9, &Pastimes::start_fight},
    };
    return HABITS;
}

Pastimes::Pastimes(int number, const std::vector<std::string>& names, int maps)
    : name_(names[static_cast<std::size_t>(number)]),
      maps_(maps),
      here_(number / TABLE),
      player_(character(name_)),
      random_(static_cast<std::uint64_t>(number) + 1) {
    const int place = number % TABLE;
    follows_ = place == 1 || place == 2;
    for (int other = number + 1; place == 0 && other <= number + 2 && other < int(names.size()); ++other) {
        followers_.push_back(names[static_cast<std::size_t>(other)]);
    }
    due_.resize(habits().size());
}

Player Pastimes::character(const std::string& name) {
    Player player(10, 10, name);
    player.id = name;
    player.gold = 2'000;
    int kinds = 0;
    for (const CatalogueEntry& entry : item_catalogue()) {
        if (kinds < 14 && entry.item->type != "equipment" && ++kinds) player.inventory.add(*entry.item, kinds);
    }
    return player;
}

std::string Pastimes::map(int number, int maps) {
    return fmt::format("data/maps/field_{}.json", number / TABLE % maps);
}

void Pastimes::live(Tick now, std::string& lines) {
    lines += std::exchange(answers_, {});
    if (!std::exchange(has_invited_, true)) {
        for (const std::string& follower : followers_)
            say(lines, R"({{"type":"party_invite","target":"{}"}})", follower);
    }
    if (fights()) return fight(now, lines);
    for (std::size_t i = 0; i < due_.size(); ++i) {
        const Habit& habit = habits()[i];
        if (now < due_[i]) continue;
        const bool begins = due_[i] == Tick{};
        // As chance has it, and never all at once at the beginning.
        const double minutes = -std::log(1 - random_.real(0, 0.999)) / habit.a_minute;
        due_[i] = now + std::chrono::duration_cast<Tick::duration>(std::chrono::duration<double>(minutes * 60));
        if (!begins) (this->*habit.act)(lines);
        if (fights()) return;
    }
}

void Pastimes::hear(std::string_view line, Tick now) {
    if (line.starts_with(R"({"type":"party_invite_request")")) {
        say(answers_, R"({{"type":"party_invite_accept","to":"{}"}})", value_behind(line, R"("from":")"));
    } else if (stage_ == Stage::waits_for_turn && line.starts_with(R"({"type":"battle_active_turn")")) {
        actor_ = value_behind(line, R"("current_actor":")");
        stage_ = Stage::chooses;
        next_ = now + CHOICE_TAKES;
    } else if (line.starts_with(R"({"type":"battle_end")")) {
        stage_ = Stage::none;
    }
}

// ---- Lists and reports ----------------------------------------------------------------------------------------------

void Pastimes::report(std::string& lines, const json::object& data) const {
    lines += write_json(json::object{{"type", "player_update"}, {"player_id", name_}, {"data", data}});
    lines += '\n';
}

void Pastimes::report_progress(std::string& lines) {
    ++player_.gold;
    json::object data{{"progress_only", true}};
    for (const auto& [key, value] : to_dict(player_)) {
        const bool told = key.starts_with("status_") || key == "level" || key == "exp" || key == "total_exp" ||
                          key == "gold" || key == "hp" || key == "mp" || key == "stats" || key == "jobclass";
        if (told) data[key] = value;
    }
    report(lines, data);
}

void Pastimes::report_bag(std::string& lines) {
    const json::object all = to_dict(player_);
    report(lines, {{"progress_only", true}, {"gold", all.at("gold")}, {"inventory", all.at("inventory")}});
}

void Pastimes::report_all(std::string& lines) {
    json::object all = to_dict(player_);
    all["map"] = fmt::format("data/maps/field_{}.json", here_ % maps_);
    report(lines, all);
}

void Pastimes::ask_for_players(std::string& lines) { say(lines, R"({{"type":"request_player_list","brief":true}})"); }
void Pastimes::ask_for_nodes(std::string& lines) {
    say(lines, R"({{"type":"prof_cooldown_req","map":"data/maps/field_{}.json"}})", here_ % maps_);
}
void Pastimes::open_door(std::string& lines) {
    say(lines, R"({{"type":"door_state","map":"field_{}","x":4,"y":9,"open":{}}})", here_ % maps_, random_.chance(0.5));
}
void Pastimes::chat(std::string& lines) {
    say(lines, R"({{"type":"chat","message":"Does anybody sell bat wings? I have {} gil."}})", player_.gold);
}
void Pastimes::ask_for_leaderboard(std::string& lines) { say(lines, R"({{"type":"leaderboard_request"}})"); }
void Pastimes::look_at_auctions(std::string& lines) { say(lines, R"({{"type":"auction_snapshot"}})"); }
void Pastimes::sell(std::string& lines) {
    say(lines, R"({{"type":"auction_list","item_id":"{}","quantity":1,"starting_bid":20,"duration_sec":300}})",
        player_.inventory.stacks.front().item.name);
}

// Followers go where their leader goes; here they stay.
void Pastimes::travel(std::string& lines) {
    if (follows_ || maps_ < 2) return;
    ++here_;
    report_all(lines);
}

// ---- A fight --------------------------------------------------------------------------------------------------------

void Pastimes::start_fight(std::string& lines) {
    if (follows_) return;
    report_all(lines);
    ++fight_number_;
    rounds_left_ = ROUNDS;
    stage_ = Stage::waits_for_turn;
    fight_ends_ = {};
    say(lines, R"({{"type":"battle_enemies","enemies":[{}]}})", ENEMY);
    say(lines,
        R"({{"type":"battle_start","force":true,"battle_id":"b_{}_{}","player_id":"{}","leader_id":"{}","enemies":[{}]}})",
        name_, fight_number_, name_, name_, ENEMY);
}

void Pastimes::fight(Tick now, std::string& lines) {
    if (fight_ends_ == Tick{}) fight_ends_ = now + FIGHT_LASTS;
    if (now > fight_ends_) {
        stage_ = Stage::none;
        return say(lines, R"({{"type":"battle_end","defeat":false}})");
    }
    if (stage_ == Stage::waits_for_turn || now < next_) return;
    if (stage_ == Stage::has_won) {
        stage_ = Stage::none;
        say(lines, R"({{"type":"victory_dismiss","battle_id":"b_{}_{}","player_id":"{}"}})", name_, fight_number_,
            name_);
        return report_bag(lines);
    }
    if (rounds_left_-- == 0) {
        stage_ = Stage::has_won;
        next_ = now + RECAP_SHOWS;
        say(lines, R"({{"type":"battle_resolved_action","actor_id":"{}","drop_ids":["enemy_1"]}})", actor_);
        return say(lines, R"({{"type":"battle_victory","battle_id":"b_{}_{}","final_enemies":[{}]}})", name_,
                   fight_number_, ENEMY);
    }
    const std::string action = fmt::format("{}:{}:{}", name_, fight_number_, rounds_left_);
    const bool is_own = actor_ == name_;
    if (is_own) {
        say(lines,
            R"({{"type":"battle_action","actor_id":"{}","action":{{"type":"attack","action_id":"{}","target":0,)"
            R"("boost":0,"target_id":"enemy_1","target_group":"enemy"}}}})",
            actor_, action);
    }
    say(lines,
        R"({{"type":"battle_resolved_action","actor_id":"{}","action_type":"attack","action_id":"{}","result_text":)"
        R"("{} misses!","damage":0,"target_id":"{}","target_mp":0,"actor_mp":16,"actor_bp":1,"status_fields":)"
        R"({{"status_blind":0,"status_poison":0,"status_sleep":0,"status_stun":0}}}})",
        actor_, action, actor_, actor_ == "enemy_1" ? name_ : "enemy_1");
    say(lines,
        R"({{"type":"battle_sync","battle_id":"b_{}_{}","player_id":"{}","victory":false,"enemies":[{{"id":"enemy_1",)"
        R"("hp":60,"mp":0}}],"party":[{{"player_id":"{}","hp":50,"mp":16,"max_hp":50,"max_mp":16}}]}})",
        name_, fight_number_, name_, name_);
    stage_ = Stage::waits_for_turn;
}

} // namespace qm
