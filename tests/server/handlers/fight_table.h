#pragma once

#include "base/text.h"
#include "server/table.h"

namespace qm {

// Ann leads Bob and Cid, each with 40 hit points, against a fast wolf and a slow slime. Dan is a stranger. The order is
// Ann, wolf, Bob, Cid, slime.
struct FightTable : Table {
    static constexpr std::chrono::milliseconds PAUSE{650};

    explicit FightTable(ServerSettings settings = {})
        : Table(std::move(settings)), ann(join("Ann")), bob(join("Bob")), cid(join("Cid")), dan(join("Dan")) {
        server->random = Random(7);
        write("monsters.json", R"({"Slime": {"exp": 60, "gold": 9}, "Wolf": {"exp": 41, "gold": 4}})");
        for (Seat* follower : {&bob, &cid}) {
            ann.says({{"type", "party_invite"}, {"target", follower->name}});
            follower->says({{"type", "party_invite_accept"}, {"to", "Ann"}});
        }
        for (Seat* member : {&ann, &bob, &cid}) member->record().set("max_hp", 100);
        ann.says(start_packet("b_1"));
    }

    static json::array enemies() {
        return parse_json(R"([{"id": "slime", "name": "Slime", "speed": 3, "exp": 60, "gold": 9},
                              {"id": "wolf", "name": "Wolf", "stats": {"SPD": 9}, "exp": 41, "gold": 4}])")
            .as_array();
    }
    static json::object start_packet(std::string_view id, const json::array& foes = enemies()) {
        json::array members;
        for (const char* name : {"Ann", "Bob", "Cid"}) {
            members.push_back(json::object{{"id", name}, {"hp", 40}, {"max_hp", 100}});
        }
        return {{"type", "battle_start"}, {"battle_id", id}, {"enemies", foes}, {"party_members", members}};
    }

    // A file of the server's data. It reads the monsters at the first victory.
    void write(std::string_view file, std::string_view text) {
        const fs::path path = folder / "data" / file;
        fs::create_directories(path.parent_path());
        write_atomically(path, text);
    }

    // The leader's report, with these fields.
    void report(std::string_view actor, std::string_view fields = "") {
        json::object packet = parse_json("{" + std::string(fields) + "}").as_object();
        packet["type"] = "battle_resolved_action";
        packet["actor_id"] = actor;
        ann.says(packet);
    }
    // The same, and the pause after it.
    void turn(std::string_view actor, std::string_view fields = "") {
        report(actor, fields);
        pass(PAUSE);
    }
    // One blow fells all who stand against them, and their leader says so.
    void win() {
        if (const Fight* fight = server->fights.of("Ann")) {
            report(fight->actor(), R"("drop_ids":)" + write_json(json::value_from(fight->order())));
        }
        ann.says({{"type", "battle_victory"}});
    }
    void forget() {
        for (Seat* seat : {&ann, &bob, &cid, &dan}) seat->clear();
    }

    // What somebody has last been told, as "Ann [wolf] Bob": the order, and in brackets whose turn it is.
    static std::string order(Seat& seat) {
        std::vector<std::string> ids;
        std::string actor;
        for (const json::object& packet : seat.heard()) {
            if (find(packet, "turn_queue")) ids = json::value_to<std::vector<std::string>>(packet.at("turn_queue"));
            actor = text_or(packet, "current_actor", actor);
        }
        for (std::string& id : ids) id = id == actor ? '[' + id + ']' : id;
        return qm::join(ids, " ");
    }

    Seat &ann, &bob, &cid, &dan;
};

} // namespace qm
