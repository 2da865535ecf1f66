// Packets that no honest client sends. Whatever they hold, the server lives, and what it says stays readable.
#include "base/settings.h"
#include "base/text.h"
#include "server/game/numbered_change.h"
#include "server/handlers/quests.h"
#include "server/table.h"

namespace qm {
namespace {

const char* const PACKETS[] = {
    R"({"type":"move","dx":1,"dy":0,"x":12,"y":6,"seq":1,"map_epoch":1,"map":"data/maps/wendlemoor.json"})",
    R"({"type":"ping","seq":1,"client_ts":1440000000000})",
    R"({"type":"player_update","player_id":"Ann","seq":3,"map_epoch":1,"data":{"x":1,"y":2,"map":"data/maps/cave.json",
        "direction":1,"level":3,"exp":20,"gold":5,"hp":30,"mp":4,"total_exp":300,"stats":{"STR":5},"jobclass":"Mage",
        "inventory":[{"item":{"name":"Rope"},"quantity":2}],"magic":[],"skills":[],"professions":{"mining":{"level":1}},
        "options":{"volume":1},"status_poison":2,"hair_style":"female_hair1","hair_color":[1,2,3],"hair_explicit":true,
        "skill_tree_ranks":{"Rim Knock":1},"skill_points_total":4,"allow_position_update":true,"invis":true,
        "known_enemy_weaknesses":{"Wolf":["fire"]},"premium_owned_skins":["mage_new"],"premium_selected_skin":"mage_new",
        "vanity_head":{"name":"Party Hat"},"chat_text_color":[1,2,3],"boss_cooldowns":{"a":1}}})",
    R"({"type":"player_update","data":{"progress_only":true,"hp":0,"in_combat":false,"skill_tree_respec":true}})",
    R"({"type":"player_update","data":{"progress_only":true,"changes_seen":1,"gold":900,"stats":{"STR":5},"level":2,
        "inventory":[{"item":{"name":"Rope"},"quantity":9},{"item":"Potion","quantity":2},"Rope"]}})",
    R"({"type":"quest_list"})",
    R"({"type":"quest_accept","quest_id":"rep_slime_cleaner"})",
    R"({"type":"quest_turnin","id":"rep_slime_cleaner"})",
    R"({"type":"inn_rest","cleanse_statuses":true})",
    R"({"type":"auction_snapshot"})",
    R"({"type":"auction_list","item_id":"Rope","quantity":1,"starting_bid":5,"buyout":50,"duration_sec":30})",
    R"({"type":"auction_bid","auction_id":"NEWEST","amount":40})",
    R"({"type":"auction_bid","auction_id":"NEWEST","amount":50})",
    R"({"type":"door_state","map":"wendlemoor","x":1,"y":2,"open":true})",
    R"({"type":"chat","message":"hello","channel":"friends"})",
    R"({"type":"whisper","target":"Bob","message":"hello"})",
    R"({"type":"emote","message":"waves"})",
    R"({"type":"friend_request","target":"Bob"})",
    R"({"type":"friend_accept","from":"Bob"})",
    R"({"type":"friend_decline","from":"Bob"})",
    R"({"type":"command","text":"/help"})",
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
    R"({"type":"boss_cooldown_request"})",
    R"({"type":"boss_cooldown_set","key":"cave:king:1:2","expire_ms":1440000900000})",
    R"({"type":"level_up_fx","map":"cave","x":1,"y":2,"level":3})",
    R"({"type":"request_player_list"})",
    R"({"type":"world_time_request"})",
    R"({"type":"weather_state_request"})",
    R"({"type":"version_request"})",
    R"({"type":"login","username":"Ann","password":"secret","version":"1.0"})",
};

constexpr std::string_view COMMANDS =
    "/link status;/friend Bob;/textcolor 1 2 3;/bubblecolor #ff8800;/whisper Bob hi;/emote waves;/aura on red;"
    "/teleport Bob 1 2 cave;/goto Ann;/gotonpc Tam;/findnpc a;/reload_npcs;/bring Bob;/kick Bob why;/season fall;"
    "/seasontimer 1;/ban Ann why;/unban 10.0.0.1;/mute Bob;/unmute Bob;/invis;/announce hi;/approve_sprite Ann;"
    "/reject_sprite Bob;/reload;/give Bob Potion 2;/take Bob Potion 1;/setlevel Ann 5;/setexp Ann 5;/respec Ann;"
    "/summonall;/jail Bob;/unjail Bob;/godmode;/encounter";

class Damage {
public:
    explicit Damage(std::uint64_t seed) : random_(seed) {}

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
        return parse_json(texts[pick(texts.size())]);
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
    std::string command() {
        static const std::vector<std::string> commands = split(COMMANDS, ';');
        std::vector<std::string> words = split(commands[pick(commands.size())], ' ');
        if (random_.chance(0.2)) words.pop_back();
        if (random_.chance(0.2)) words.emplace_back("1");
        for (std::size_t i = 1; i < words.size(); ++i) {
            if (random_.chance(0.4)) words[i] = as_text(strange_value()).value_or("nan");
        }
        return write_json(json::object{{"type", "command"}, {"text", join(words, " ")}});
    }
    std::string packet() {
        if (random_.chance(0.25)) return command();
        json::value packet = parse_json(PACKETS[pick(std::size(PACKETS))]);
        for (std::int64_t i = random_.whole(0, 4); i > 0; --i) damage(packet);
        return write_json(packet);
    }
    std::size_t pick(std::size_t count) {
        return static_cast<std::size_t>(random_.whole(0, static_cast<std::int64_t>(count) - 1));
    }

private:
    Random random_;
};

TEST(DamagedPackets, HurtNobody) {
    ServerSettings settings;
    settings.server_drives_followers = true;
    settings.gm_ids = "Cid";
    Table table(settings);
    const std::vector<std::string> names{"Ann", "Bob", "Cid"};
    std::vector<Seat*> seats;
    for (const std::string& name : names) seats.push_back(&table.join(name));

    const std::int64_t rounds = int_setting("QM_FUZZ_ROUNDS", 4000);
    std::string newest_listing;
    Damage damage(20'260'101);
    for (std::int64_t round = 0; round < rounds; ++round) {
        const std::size_t who = damage.pick(seats.size());
        const std::string packet = replace_all(damage.packet(), "NEWEST", newest_listing);
        SCOPED_TRACE(packet);
        seats[who]->writes(packet);
        for (const json::object& result : seats[who]->heard("auction_result")) {
            newest_listing = *as_text(result.at("auction").at("auction_id"));
        }
        if (round % 10 == 0) { // something to turn in, to list and to bid with
            credit_kills(*table.server, seats[who]->record(), {{"Slime", 10}}, table.now);
            apply_change(*table.server, seats[who]->record(),
                         {.gold = 50, .items = {{{{"name", "Rope"}, {"effect", 0}}, 1}}});
        }
        if (round % 500 == 499) table.now = table.now + 40s; // listings run out
        if (round % 7 == 0) table.pass(30ms);

        for (std::size_t i = 0; i < seats.size(); ++i) {
            for (const json::object& heard : seats[i]->heard()) EXPECT_FALSE(text_or(heard, "type", "").empty());
            seats[i]->clear();
            if (seats[i]->closed()) { // a packet that is no object ends the connection
                seats[i]->leaves();
                seats[i] = &table.join(names[i]);
            }
        }
        if (HasFailure()) break;
    }
    EXPECT_NE(newest_listing, "") << "the bids have met no listing";
    // Everybody can come back and play.
    for (std::size_t i = 0; i < seats.size(); ++i) {
        seats[i]->leaves();
        Seat& again = table.join(names[i]);
        table.server->parties.remove(again.name);
        again.record().set("hp", 10);
        table.server->players.go_to_map(again.record(), "data/maps/wendlemoor.json", 10, 10);
        table.pass(1s);
        again.says({{"type", "move"}, {"dx", 1}});
        EXPECT_EQ(again.record().x(), 11);
    }
}

} // namespace
} // namespace qm
