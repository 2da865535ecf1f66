#include <gtest/gtest.h>

#include "base/log.h"
#include "base/mutations.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "net/screen.h"
#include "wire/wire.h"

namespace qm {
namespace {

// Whatever comes, the client goes on, and its own character stays who he is.
TEST(DamagedPackets, ChangeNothingButWhatTheySay) {
    const std::vector<std::string> packets{
        R"({"type":"player_list","players":[{"player_id":"Ben","data":{"username":"Ben","level":3,"x":4,"y":5,
            "map":"data/maps/town.json"}}]})",
        R"({"type":"player_joined","player_id":"Cid","data":{"username":"Cid",
            "inventory":[{"item":{"name":"Axe","type":"equipment","effect":0},"quantity":2}],"hp":9}})",
        R"({"type":"player_update","player_id":"Ann","data":{"gold":7,"x":1,"y":2,"map":"inn","map_epoch":4,
            "max_hp":60,"hair_color":[1,2,3],"sprite_path":"psprites/x.png"}})",
        R"({"type":"player_move","player_id":"Ben","x":5,"y":5,"direction":2,"map":"data/maps/town.json",
            "seq":11,"map_epoch":2})",
        R"({"type":"player_move","player_id":"Ann","x":10,"y":11,"map":"town","seq":1,"client_seq":3,
            "server_drive":true})",
        R"({"type":"teleport","player_id":"Ann","x":2,"y":3,"map":"data/maps/inn.json","map_epoch":5,
            "reason":"respawn"})",
        R"({"type":"party_update","leader":"Ben","members":["Ben",{"player_id":"Ann"}],"party_epoch":4})",
        R"({"type":"door_state","map":"inn","x":3,"y":4,"open":true})",
        R"({"type":"npc_snapshot","npcs":[{"id":"Orla","x":3,"y":4,"map_id":"town","rev":5,"direction":1}]})",
        R"({"type":"npc_state","npc":{"id":"Orla","x":3,"y":5,"map":"data/maps/town.json","rev":6,"hidden":true}})",
        R"({"type":"weather_state","season":"fall","mode":"rain","next_change_ms":1900000000000,
            "forecast":[{"mode":"rain","duration_ms":5}]})",
        R"({"type":"world_time_update","time":3600,"seq":4,"server_ts":1.5})",
        R"({"type":"prof_cooldown","map":"town","key":"town:1:1","until":1900000000000,"duration":3000})",
        R"({"type":"prof_cooldown_snapshot","map":"town","cooldowns":{"town:1:1":1900000000000},"locks":{"a":2}})",
        R"({"type":"prof_fall","map":"town","tx":1,"ty":2,"angle":0.5,"vx":1.5,"vy":-2,"duration":800,"icon_idx":1})",
        R"({"type":"sprite_asset","filename":"ann.png","data":"iVBORw0KGgoAAAA=","sprite_path":"psprites/ann.png"})",
        R"({"type":"quest_state","state":{"active":{"q":{}},"completed":{}}})",
        R"({"type":"announce","message":"Hello","duration_ms":6000,"color":[1,2,3]})",
        R"({"type":"boss_cooldown_sync","cooldowns":{"cave1:Skeleton King:10:6":1440000300000}})",
        R"({"type":"pong","seq":1,"client_ts":1440000000000})",
        R"({"type":"level_up_fx","player_id":"Ben","level":4,"map":"town","x":1,"y":2})",
    };
    set_log_sink([](std::string_view) {});
    const test::TempFolder folder;
    test::Mutator damage(
        7, {"null", "-1", "1e308", "9007199254740993", "NaN", "[]", "{}", "\"../../x.png\"", "\"Ann\"", "true"});
    Screen screen({.save_folder = folder / "saves"});
    const PlayerPtr ann = screen.log_in("Ann");
    for (std::int64_t round = 0; round < test::fuzz_rounds(); ++round) {
        const std::string line = damage(packets[static_cast<std::size_t>(round) % packets.size()]);
        const DecodedLine decoded = decode_line(line, BadBytes::replace);
        if (decoded.kind == DecodedLine::Kind::packet) screen.client.receive(decoded.packet);
        screen.pass(7ms);
        screen.client.step(tile_of(*ann), Direction::left);
    }
    set_log_sink({});
    EXPECT_EQ(screen.client.roster().local(), ann);
    EXPECT_EQ(ann->id, "Ann");
    EXPECT_LE(ann->hp, ann->max_hp);
    for (const std::string& file : files_below(folder.path())) {
        EXPECT_TRUE(file.starts_with("saves/psprites/") && lower(file).ends_with(".png")) << file;
    }
}

} // namespace
} // namespace qm
