#pragma once

#include <fmt/format.h>

#include <array>
#include <cmath>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/random.h"
#include "base/text.h"

namespace qm {

// One of each that a client can send, with all that the server reads of it, and more of some. Ann and Bob stand for
// anybody, and NEWEST for the newest listing of the auction house.
inline constexpr const char* PACKETS[] = {
    R"({"type":"move","dx":1,"dy":0,"x":12,"y":6,"seq":1,"map_epoch":1,"map":"data/maps/wendlemoor.json"})",
    R"({"type":"ping","seq":1,"client_ts":1440000000000})",
    R"({"type":"player_update","player_id":"Ann","seq":3,"map_epoch":1,"data":{"x":1,"y":2,"map":"data/maps/cave.json",
        "direction":1,"level":3,"exp":20,"gold":5,"hp":30,"mp":4,"total_exp":300,"stats":{"STR":5},"jobclass":"Mage",
        "inventory":[{"item":{"name":"Twine"},"quantity":2}],"magic":[],"skills":[],"professions":{"mining":{"level":1}},
        "options":{"volume":1},"status_poison":2,"hair_style":"female_hair1","hair_color":[1,2,3],"hair_explicit":true,
        "skill_tree_ranks":{"Rim Knock":1},"skill_points_total":4,"allow_position_update":true,"invis":true,
        "known_enemy_weaknesses":{"Wolf":["fire"]},"premium_owned_skins":["mage_new"],"premium_selected_skin":"mage_new",
        "vanity_head":{"name":"Party Hat"},"chat_text_color":[1,2,3],"boss_cooldowns":{"a":1}}})",
    R"({"type":"player_update","data":{"progress_only":true,"hp":0,"in_combat":false,"skill_tree_respec":true}})",
    R"({"type":"player_update","data":{"progress_only":true,"changes_seen":1,"gold":900,"stats":{"STR":5},"level":2,
        "inventory":[{"item":{"name":"Twine"},"quantity":9},{"item":"Potion","quantity":2},"Twine"]}})",
    R"({"type":"quest_list"})",
    R"({"type":"quest_accept","quest_id":"rep_slime_cleaner"})",
    R"({"type":"quest_turnin","id":"rep_slime_cleaner"})",
    R"({"type":"inn_rest","cleanse_statuses":true})",
    R"({"type":"auction_snapshot"})",
    R"({"type":"auction_list","item_id":"Twine","quantity":1,"starting_bid":5,"buyout":50,"duration_sec":30})",
    R"({"type":"auction_bid","auction_id":"NEWEST","amount":40})",
    R"({"type":"auction_bid","auction_id":"NEWEST","amount":50})",
    R"({"type":"door_state","map":"wendlemoor","x":1,"y":2,"open":true})",
    R"({"type":"chat","message":"hello","channel":"friends"})",
    R"({"type":"whisper","target":"Bob","message":"hello"})",
    R"({"type":"emote","message":"waves"})",
    R"({"type":"friend_request","target":"Bob"})",
    R"({"type":"friend_accept","from":"Bob"})",
    R"({"type":"friend_decline","from":"Bob"})",
    R"({"type":"leaderboard_request","player_id":"Ann"})",
    R"({"type":"sprite_upload","data":"iVBORw0KGgoAAAANSUhEUgAAAQAAAAIA"})",
    R"({"type":"sprite_request","filename":"cid_sheet.png","sprite_path":"psprites/ann_sheet.png","player_id":"Bob"})",
    R"({"type":"shop_select_premium_skin","skin_id":"mage_new"})",
    R"({"type":"shop_select_premium_familiar","familiar_id":"boar"})",
    R"({"type":"prof_anim","skill":"Mining","tool":"pickaxe","duration":900,"direction":1})",
    R"({"type":"prof_spark","map":"wendlemoor","tx":1,"ty":2,"strength":3})",
    R"({"type":"prof_fall","map":"wendlemoor","tx":1,"ty":2,"angle":0.5,"vx":1,"vy":2,"duration":9,"icon_idx":1})",
    R"({"type":"prof_cooldown","key":"oak","duration":900,"until":1440000009000})",
    R"({"type":"prof_lock","map":"wendlemoor","key":"oak","duration":900,"until":1440000009000})",
    R"({"type":"prof_cooldown_req","map":"wendlemoor"})",
    R"({"type":"party_invite","target":"Bob"})",
    R"({"type":"party_invite_accept","to":"Bob","from":"Ann"})",
    R"({"type":"party_invite_decline","to":"Bob"})",
    R"({"type":"party_kick","target":"Bob"})",
    R"({"type":"party_leave"})",
    R"({"type":"party_promote","target":"Bob"})",
    R"({"type":"party_disband"})",
    R"({"type":"party_sync_request"})",
    R"({"type":"field_spell","target_id":"Bob","spell_name":"Heal"})",
    R"({"type":"battle_enemies","enemies":[{"id":"wolf","name":"Wolf"}]})",
    R"({"type":"battle_start","enemies":[{"id":"wolf","hp":9,"stats":{"SPD":9}},{"id":"rat","speed":2}],
        "party_members":[{"id":"Ann","hp":30,"mp":4,"max_hp":50,"max_mp":9},{"id":"Bob","hp":5}]})",
    R"({"type":"battle_reinforce","enemies":[{"id":"cub"}],"all_enemies":[{"id":"wolf"},{"id":"cub","speed":3}]})",
    R"({"type":"battle_active_turn","current_actor":"Ann"})",
    R"({"type":"battle_action","actor_id":"wolf","action":{"target_id":"Bob","target_hp":0,"drop_ids":["rat"]}})",
    R"({"type":"battle_action_forward","actor_id":"Bob","action":{"type":"attack","action_id":"1"}})",
    R"({"type":"battle_resolved_action","actor_id":"Ann","action_id":"2","action_type":"attack","target_id":"Ann",
        "damage":7,"target_hp":3,"result_text":"heals -7","gold_delta":4,"drop_ids":["rat"],"turn_continues":false,
        "action":{"amount":1},"status":{}})",
    R"({"type":"battle_resolved_action","actor_id":"Bob","target_id":"Bob","target_hp":0})",
    R"({"type":"status_update","actor_id":"wolf","effects":{"poison":2},"clear":["stun"]})",
    R"({"type":"battle_sync","enemies":[]})",
    R"({"type":"battle_log","message":"hello"})",
    R"({"type":"battle_ally_finished","actor_id":"Ann"})",
    R"({"type":"battle_victory","final_enemies":[{"name":"Wolf","exp":5,"gold":3,"tier":3,"ai_tags":["boss"],
        "is_reinforcement":true,"drops":[{"item":{"name":"Fang"},"chance":0.5},"Bone"]}]})",
    R"({"type":"victory_dismiss"})",
    R"({"type":"battle_end","defeat":true})",
    R"({"type":"battle_flee"})",
    R"({"type":"battle_leave"})",
    R"({"type":"boss_cooldown_request"})",
    R"({"type":"boss_cooldown_set","key":"cave:king:1:2","expire_ms":1440000900000})",
    R"({"type":"level_up_fx","map":"cave","x":1,"y":2,"level":3})",
    R"({"type":"request_player_list"})",
    R"({"type":"world_time_request"})",
    R"({"type":"weather_state_request"})",
    R"({"type":"version_request"})",
    R"({"type":"download_request"})",
    R"({"type":"register","username":"Eve","password":"secret","jobclass":"Mage","hair_style":"female_hair1",
        "hair_color":[1,2,3]})",
    R"({"type":"login","username":"Ann","password":"secret","version":"1.0"})",
};

inline constexpr std::string_view COMMANDS =
    "/link status;/friend Bob;/textcolor 1 2 3;/bubblecolor #ff8800;/whisper Bob hi;/emote waves;/aura on red;"
    "/teleport Bob 1 2 cave;/goto Ann;/gotonpc Tam;/findnpc a;/reload_npcs;/bring Bob;/kick Bob why;/season fall;"
    "/seasontimer 1;/ban Ann why;/unban 10.0.0.1;/mute Bob;/unmute Bob;/invis;/announce hi;/approve_sprite Ann;"
    "/reject_sprite Bob;/reload;/give Bob Potion 2;/take Bob Potion 1;/setlevel Ann 5;/setexp Ann 5;/respec Ann;"
    "/summonall;/jail Bob;/unjail Bob;/godmode;/encounter";

// What comes from a client or a server that somebody has written to see what happens: any packet, whole, damaged or so
// large that it hurts, about anybody. The same seed says the same.
class StrangePackets {
public:
    explicit StrangePackets(std::uint64_t seed, std::vector<std::string> names = {"Ann", "Bob"},
                            std::span<const char* const> packets = PACKETS)
        : random_(seed), names_(std::move(names)), packets_(packets) {
        for (std::size_t& favourite : favourites_) favourite = pick(packets_.size());
    }

    std::string packet() {
        if (packets_.data() == PACKETS && random_.chance(0.2)) return command();
        std::string text =
            packets_[random_.chance(0.5) ? favourites_[pick(favourites_.size())] : pick(packets_.size())];
        for (const char* somebody : {"\"Ann\"", "\"Bob\""}) text = replace_all(text, somebody, '"' + anybody() + '"');
        json::value packet = parse_json(text);
        if (random_.chance(0.1)) {
            swell(part_of(packet));
        } else if (random_.chance(0.6)) {
            for (std::int64_t i = random_.whole(1, 4); i > 0; --i) damage(packet);
        }
        return write_json(packet);
    }
    std::size_t pick(std::size_t count) {
        return static_cast<std::size_t>(random_.whole(0, static_cast<std::int64_t>(count) - 1));
    }
    bool chance(double probability) { return random_.chance(probability); }

private:
    const std::string& anybody() { return names_[pick(names_.size())]; }

    std::string command() {
        static const std::vector<std::string> commands = split(COMMANDS, ';');
        std::vector<std::string> words = split(commands[pick(commands.size())], ' ');
        if (random_.chance(0.2)) words.pop_back();
        if (random_.chance(0.2)) words.emplace_back("1");
        for (std::size_t i = 1; i < words.size(); ++i) {
            if (words[i] == "Ann" || words[i] == "Bob") words[i] = anybody();
            if (random_.chance(0.4)) words[i] = as_text(strange_value()).value_or("nan");
        }
        return write_json(json::object{{"type", "command"}, {"text", join(words, " ")}});
    }

    json::value strange_value() {
        static const std::vector<std::string> texts{"null",
                                                    "true",
                                                    "-1",
                                                    "0",
                                                    "9223372036854775807",
                                                    "-9223372036854775808",
                                                    "18446744073709551615",
                                                    "9007199254740992",
                                                    "-9007199254740992",
                                                    "1e308",
                                                    "-0.0",
                                                    "NaN",
                                                    "-Infinity",
                                                    "\"\"",
                                                    "\"-1\"",
                                                    "\"Ann\"",
                                                    "\"BOB\"",
                                                    "\"../../users\"",
                                                    "\"\\u0000\\ud83d\"",
                                                    "[]",
                                                    "{}",
                                                    "[[[[[[1]]]]]]",
                                                    "{\"\":{\"\":null}}",
                                                    "[null,1,\"x\",{\"name\":5,\"quantity\":-1e300}]",
                                                    "\"data/maps/.json\"",
                                                    "\"%s{}%n\""};
        return random_.chance(0.1) ? json::value(anybody()) : parse_json(texts[pick(texts.size())]);
    }

    void damage(json::value& value) {
        if (value.is_object() && !value.get_object().empty() && !random_.chance(0.1)) {
            json::object& object = value.get_object();
            const auto member = object.begin() + pick(object.size());
            if (member->key() == "type" && random_.chance(0.95)) return;
            if (random_.chance(0.15)) {
                const std::string key(member->key());
                object.erase(key);
                object[random_.chance(0.5) ? key + "_" : "status_" + key] = strange_value();
                return;
            }
            return damage(member->value());
        }
        if (value.is_array() && !value.get_array().empty() && random_.chance(0.7)) {
            return damage(value.get_array()[pick(value.get_array().size())]);
        }
        value = strange_value();
    }

    // Any value in it, and its type only when it says nothing else.
    json::value& part_of(json::value& value) {
        if (json::object* object = value.if_object(); object && !object->empty()) {
            const auto member = object->begin() + pick(object->size());
            if (member->key() == "type" && object->size() > 1) return part_of(value);
            return random_.chance(0.3) ? member->value() : part_of(member->value());
        }
        if (json::array* array = value.if_array(); array && !array->empty() && random_.chance(0.5)) {
            return part_of((*array)[pick(array->size())]);
        }
        return value;
    }

    // Another one of the same kind: the first text in it gets a number.
    static bool renumber(json::value& value, std::size_t number) {
        if (json::string* text = value.if_string()) {
            text->append(fmt::format("{:x}", number));
            return true;
        }
        if (json::object* object = value.if_object()) {
            for (auto& member : *object) {
                if (renumber(member.value(), number)) return true;
            }
        }
        return false;
    }

    // More of what it holds, up to half of what a line may have, and not in the order in which it is kept.
    void swell(json::value& value) {
        constexpr std::size_t MOST_BYTES = 1'000'000;
        const auto many = static_cast<std::size_t>(std::pow(10, random_.real(1, 5)));
        if (json::array* array = value.if_array()) {
            const json::value one = array->empty() || random_.chance(0.3) ? strange_value() : array->front();
            const std::size_t count = std::min(many, MOST_BYTES / write_json(one).size());
            const bool all_differ = random_.chance(0.7);
            for (std::size_t i = 0; i < count; ++i) {
                array->push_back(one);
                if (all_differ) renumber(array->back(), i * 7919 % count);
            }
        } else if (json::object* object = value.if_object()) {
            const json::value one = object->empty() ? strange_value() : object->begin()->value();
            const std::size_t count = std::min(many, MOST_BYTES / (write_json(one).size() + 12));
            for (std::size_t i = 0; i < count; ++i) (*object)[fmt::format("key {}", i * 7919 % count)] = one;
        } else if (random_.chance(0.2)) {
            for (std::int64_t depth = random_.whole(10, 60); depth > 0; --depth) value = json::array{std::move(value)};
        } else if (random_.chance(0.5)) {
            value = join(std::vector<std::string>(many, as_text(value).value_or("x")), " ").substr(0, MOST_BYTES);
        } else {
            value = json::array();
            for (std::size_t i = 0; i < many; ++i) value.get_array().emplace_back(fmt::format("{:x}", i * 7919 % many));
        }
    }

    Random random_;
    std::vector<std::string> names_;
    std::span<const char* const> packets_;
    // Said again and again: some harm only comes of the same few packets in many orders.
    std::array<std::size_t, 5> favourites_{};
};

} // namespace qm
