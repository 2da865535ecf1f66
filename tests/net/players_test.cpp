/*
 * Sends a client lists, joins, updates, moves and party rosters, and checks whom it knows, where
 * they stand and who is in the party. Several kinds of packet can name a place and contradict each
 * other, so the tests settle which one wins: steps before lists, newer epochs before older ones,
 * and the local player's unanswered steps before the server's echo. Notes are used up by reading
 * them, and some tests read them just to be rid of what the setup left.
 */
#include <gmock/gmock.h>

#include "characters/snapshot.h"
#include "net/screen.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

using Notes = std::vector<std::string>;

// Gives the ids in the roster's own order, so a check with ElementsAre depends on that order too.
std::vector<std::string> names(const Screen& screen) {
    std::vector<std::string> names;
    for (const auto& [id, known] : screen.client.roster().all()) names.push_back(id);
    return names;
}

// The first list has three entries that add nobody: one with empty data, one without an id and one
// that is just a number. The second leaves Ben out, and that alone makes him leave.
TEST(Players, AListIsCompleteAndNamesTheSamePeopleWithoutReplacingThem) {
    Screen screen;
    screen.hear(R"({"type":"player_list","players":[
        {"player_id":"Ann","data":{"username":"Ann","level":3,"x":4,"y":5,"map":"data/maps/town.json"}},
        {"player_id":"Ben","data":{"username":"Ben","x":1,"y":1,"map":"town","in_combat":true}},
        {"player_id":"Empty","data":{}}, {"data":{"x":1}}, 7]})");
    EXPECT_THAT(names(screen), ElementsAre("Ann", "Ben"));
    EXPECT_TRUE(screen.client.roster().find("Ben")->in_combat) << "also for who comes while he fights";
    const PlayerPtr ann = screen.client.roster().find("Ann");
    EXPECT_EQ(ann->level, 3);

    // From here on there is a local player. "cid " in the next list means him in spite of case and
    // space, so it must not add a third person.
    screen.log_in("Cid");
    screen.hear(R"({"type":"player_list","players":[{"player_id":"Ann","data":{"level":4,"x":9,"y":9}},
                                                    {"player_id":"cid ","data":{"level":50}}]})");
    EXPECT_THAT(names(screen), ElementsAre("Ann", "Cid")) << "Ben has gone; the local player is never in the list";
    // The pointer is compared, not the contents: whoever holds Ann from before must go on seeing
    // her current state.
    EXPECT_EQ(screen.client.roster().find("Ann"), ann);
    EXPECT_EQ(ann->level, 4);
    EXPECT_EQ(tile_of(*ann), (Tile{4, 5})) << "in play, only steps move somebody about a map";
    EXPECT_THAT(screen.world.notes(), ElementsAre("Ben leaves"));

    screen.hear(R"({"type":"player_left","player_id":"Ann"})");
    // The local player can't be sent away by such a packet, so Cid stays in the roster.
    screen.hear(R"({"type":"player_left","player_id":"Cid"})");
    EXPECT_THAT(names(screen), ElementsAre("Cid"));
}

TEST(Players, BehindTheFormTheListMovesPeopleToo) {
    Screen screen;
    // Bound with false, the client takes places from lists. The first list brings Ann in without a
    // note, the second is one tile away and so a walk, and the third names another map, where she
    // is simply placed.
    screen.client.bind(screen.world, false);
    for (const char* where :
         {R"("x":4,"y":5,"map":"town")", R"("x":5,"y":5,"map":"town")", R"("x":1,"y":2,"map":"inn")"}) {
        screen.hear(fmt::format(R"({{"type":"player_list","players":[{{"player_id":"Ann","data":{{{}}}}}]}})", where));
    }
    EXPECT_THAT(screen.world.notes(), ElementsAre("Ann walks to 5,5", "Ann stands on inn 1,2"));
}

TEST(Players, AnUpdateKeepsAllThatAnItemHas) {
    Screen screen;
    screen.log_in("Ann");
    screen.hear(R"({"type":"player_joined","player_id":"Ben","data":{"level":1}})");
    const PlayerPtr ben = screen.client.roster().find("Ben");
    const json::value inventory =
        parse_json(R"([{"item":{"name":"Old Axe","type":"equipment","effect":0,"slot":"weapon",
        "bonus":{"STR":2},"price":9,"rarity":"rare","level_req":7,"set_id":"woods","set_size":3,"set_bonus":{"SPD":1},
        "tags":["axe","tool"]},"quantity":2}])");
    // Only the first round sends the original inventory; each later one sends back what the client
    // made of the round before. A field that is lost or altered on the way in or out would
    // therefore show in the final comparison.
    for (int i = 0; i < 20; ++i) {
        screen.client.receive({{"type", "player_update"},
                               {"player_id", "Ben"},
                               {"data", json::object{{"inventory", i == 0 ? inventory : to_dict(*ben)["inventory"]},
                                                     {"progress_only", true}}}});
    }
    EXPECT_EQ(to_dict(*ben)["inventory"], inventory);
}

// Who hears of what, by epoch, and when a place counts.
TEST(Players, UpdatesMoveOnlyWhomTheyMay) {
    // The hp of 7 shows whether an update was taken at all, the notes whether its place was.
    struct Case {
        const char* who;
        const char* data;
        bool applied;
        Notes notes;
    };
    // Ben's place is ignored on the map where he already is but taken on another one. From epoch
    // 4, older than his 5, the whole update is dropped, unless it is progress_only, when hp alone
    // is taken. Ann's place is taken on her own map as well, but not from a progress_only update,
    // nor from one that brings nothing besides the place.
    for (const Case& c : std::vector<Case>{
             {"Ben", R"({"hp":7,"x":1,"y":1,"map":"town","map_epoch":5})", true, {}},
             {"Ben", R"({"hp":7,"x":1,"y":2,"map":"inn","map_epoch":5})", true, {"Ben stands on inn 1,2"}},
             {"Ben", R"({"hp":7,"x":1,"y":2,"map":"inn","map_epoch":4})", false, {}},
             {"Ben", R"({"hp":7,"x":1,"y":2,"map":"inn","map_epoch":4,"progress_only":true})", true, {}},
             {"Ann", R"({"hp":7,"x":1,"y":2,"map":"inn","progress_only":true,"in_combat":true})", true, {}},
             {"Ann", R"({"hp":7,"x":3,"y":2,"map":"town","map_epoch":1})", true, {"Ann stands on town 3,2"}},
             {"Ann", R"({"hp":7,"x":3,"y":2,"map":"inn"})", true, {"goes to inn", "Ann stands on inn 3,2"}},
             {"Ann", R"({"hp":7,"x":3,"y":2,"map":"nowhere"})", true, {"goes to nowhere"}},
             {"Ann", R"({"x":3,"y":2,"map":"inn","map_epoch":9})", false, {}},
         }) {
        Screen screen;
        screen.log_in("Ann");
        screen.hear(R"({"type":"player_joined","player_id":"Ben","data":{"x":5,"y":5,"map":"town"}})");
        // This move teaches the client that Ben is in epoch 5, against which the cases are
        // measured.
        screen.hear(R"({"type":"player_move","player_id":"Ben","x":5,"y":5,"map":"town","seq":1,"map_epoch":5})");
        // Throws away the notes of the setup, so that only those of the update are compared.
        screen.world.notes();
        screen.hear(fmt::format(R"({{"type":"player_update","player_id":"{}","data":{}}})", c.who, c.data));
        EXPECT_EQ(screen.client.roster().find(c.who)->hp == 7, c.applied) << c.who << ' ' << c.data;
        EXPECT_EQ(screen.world.notes(), c.notes) << c.who << ' ' << c.data;
        // When the map can't be entered, hp is still taken, but the local player stays where he
        // logged in.
        if (c.notes.size() == 1 && c.notes[0] == "goes to nowhere") {
            EXPECT_EQ(place_of(*screen.client.roster().local()), (Place{MapId("town"), {10, 10}}));
        }
    }
}

TEST(Players, HisOwnPlaceWaitsForTheAnswersToHisSteps) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    // This step is still unanswered when the echo arrives, so the echo's 10,10 and its direction
    // must not pull him back from 11,10.
    screen.client.step({10, 10}, Direction::right);
    ann->x = 11;
    ann->direction = Direction::right;
    const char* echo =
        R"({"type":"player_update","player_id":"Ann","data":{"gold":1,"x":10,"y":10,"map":"town","direction":1}})";
    screen.hear(echo);
    EXPECT_EQ(tile_of(*ann), (Tile{11, 10}));
    EXPECT_EQ(ann->direction, Direction::right);

    // The answer names the tile he is on. It settles the step and leaves nothing to correct.
    screen.hear(
        R"({"type":"player_move","player_id":"Ann","x":11,"y":10,"map":"town","seq":1,"map_epoch":1,"client_seq":1})");
    EXPECT_THAT(screen.world.notes(), IsEmpty());

    // Through a door: whatever the server said before it heard of that is void.
    ann->map = "data/maps/inn.json";
    ann->x = ann->y = 2;
    // Reports the new map to the server and makes the client distrust places until the server is
    // seen to know of it. The character has to be on the new map before this call, since the
    // report is made from him.
    screen.client.report_arrival();
    const json::object report = screen.last_sent("player_update")["data"].as_object();
    EXPECT_EQ(report.at("map"), "data/maps/inn.json");
    EXPECT_EQ(report.at("allow_position_update"), true);
    screen.hear(echo);
    EXPECT_THAT(screen.world.notes(), IsEmpty());
    // The server names inn 2,2, just where he stands, so it has heard of the door. Only after this
    // does the next update, with 7,2, move him.
    screen.hear(R"({"type":"player_update","player_id":"Ann","data":{"seq":1,"x":2,"y":2,"map":"inn","gold":1}})");
    screen.hear(
        R"({"type":"player_update","player_id":"Ann","data":{"gold":1,"x":7,"y":2,"map":"data/maps/inn.json"}})");
    EXPECT_THAT(screen.world.notes(), ElementsAre("Ann stands on inn 7,2"));
}

TEST(Players, ChosenHairOutlastsTheDefault) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    const auto update = [&](std::string_view data) {
        screen.hear(fmt::format(R"({{"type":"player_update","player_id":"Ann","data":{}}})", data));
    };
    update(R"({"hair_style":"female_hair1"})");
    // A later update with this style must not replace the one chosen before.
    update(R"({"hair_style":"1_buzz_cut_hair","progress_only":true})");
    EXPECT_EQ(ann->look.hair_style, "female_hair1");
    update(R"({"max_hp":77,"hp":70})");
    EXPECT_EQ(ann->hp, 70);
    EXPECT_EQ(ann->max_hp, 77);
}

TEST(Players, OnAnotherMapTheListSaysWhoIsWhere) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    for (const char* name : {"Ben", "Cid"}) {
        screen.hear(
            fmt::format(R"({{"type":"player_joined","player_id":"{}","data":{{"x":5,"y":5,"map":"inn"}}}})", name));
    }
    ann->map = "data/maps/inn.json";
    // The arrival also asks for a new list, because the places known for people on this map may be
    // old.
    screen.client.report_arrival();
    EXPECT_FALSE(screen.last_sent("request_player_list").empty());
    screen.world.notes();

    // Ben was last known at 5,5, three tiles away, so he is placed at 8,5; the move after it is a
    // single tile and a walk.
    screen.hear(R"({"type":"player_move","player_id":"Ben","x":8,"y":5,"map":"inn","seq":9})");
    screen.hear(R"({"type":"player_move","player_id":"Ben","x":9,"y":5,"map":"inn","seq":10})");
    const char* list = R"({"type":"player_list","players":[{"player_id":"Ben","data":{"x":8,"y":5,"map":"inn"}},
                                                           {"player_id":"Cid","data":{"x":3,"y":3,"map":"inn"}}]})";
    // The list still has Ben at 8,5, but he has stepped since the arrival and stays at 9,5. Cid
    // hasn't, so the list places him. Hearing it a second time changes nothing.
    screen.hear(list);
    screen.hear(list);
    EXPECT_THAT(screen.world.notes(),
                ElementsAre("Ben stands on inn 8,5", "Ben walks to 9,5", "Cid stands on inn 3,3"));
}

TEST(Players, ALeaderTakesHisPartyThroughTheDoor) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    for (const char* name : {"Ben", "Cid"}) {
        screen.hear(
            fmt::format(R"({{"type":"player_joined","player_id":"{}","data":{{"x":5,"y":5,"map":"town"}}}})", name));
    }
    // Empties the notes first, so that what it returns comes from this one update.
    const auto go = [&](std::string_view name, std::string_view map) {
        screen.world.notes();
        screen.hear(fmt::format(
            R"({{"type":"player_update","player_id":"{}","data":{{"x":2,"y":3,"map":"data/maps/{}.json"}}}})", name,
            map));
        return screen.world.notes();
    };
    screen.hear(R"({"type":"party_update","leader":"Ben","members":["Ben","Ann","Cid"],"party_epoch":4})");
    // Cid is a member but not the leader, so nobody follows him.
    EXPECT_THAT(go("Cid", "inn"), ElementsAre("Cid stands on inn 2,3"));
    // The leader's change of map takes Ann along, onto the very tile he arrives at.
    EXPECT_THAT(go("Ben", "inn"),
                ElementsAre("Ben stands on inn 2,3", "goes to inn with the leader", "Ann stands on inn 2,3"));
    EXPECT_EQ(screen.last_sent("player_update")["player_id"], "Ann") << "the server must know where he is";

    // A roster without members ends the party, and Ben then goes back to town alone.
    screen.hear(R"({"type":"party_update","leader":"Ben","members":[],"party_epoch":5})");
    EXPECT_THAT(go("Ben", "town"), ElementsAre("Ben stands on town 2,3"));
}

TEST(Players, ThePartyFollowsItsNewestRoster) {
    Screen screen;
    screen.log_in("Ann");
    screen.hear(R"({"type":"player_joined","player_id":"Ben","data":{"level":2}})");
    // Returns the ids in party order with a space after each, which is why the expected texts end
    // in one.
    const auto party = [&](std::string_view packet) {
        if (!packet.empty()) screen.hear(packet);
        std::string names;
        for (const PlayerPtr& member : screen.client.party().members()) names += member->id + ' ';
        return names;
    };
    // The leader comes first, though he is listed only once. Cid and Dan are in the roster, one as
    // an object and one as a name, but don't show until the client knows them.
    EXPECT_EQ(party(R"({"type":"party_update","leader":"Ben","members":["Ann",{"player_id":"Cid"},"Dan"],
                        "party_epoch":4})"),
              "Ben Ann ");
    EXPECT_EQ(party(R"({"type":"player_joined","player_id":"Cid","data":{"level":2}})"), "Ben Ann Cid ");
    // A move is enough to make Dan known, and he takes the place that the roster kept for him.
    EXPECT_EQ(party(R"({"type":"player_move","player_id":"Dan","x":1,"y":1,"seq":1})"), "Ben Ann Cid Dan ");
    // Epoch 3 is older than 4 under the same leader, so this roster is dropped.
    EXPECT_EQ(party(R"({"type":"party_update","leader":"Ben","members":["Ann"],"party_epoch":3})"), "Ben Ann Cid Dan ");
    // Epoch 0 is lower still, yet this roster is taken: it names Ann as leader in place of Ben.
    EXPECT_EQ(party(R"({"type":"party_update","leader":"Ann","members":["Ann","Cid"],"party_epoch":0})"), "Ann Cid ");
    // A leader missing from the members still belongs to the party.
    EXPECT_EQ(party(R"({"type":"party_update","leader":"Ann","members":["Cid"],"party_epoch":1})"), "Ann Cid ");
    // The local player isn't in this roster, so it is not his party, and he is left with himself
    // alone.
    EXPECT_EQ(party(R"({"type":"party_update","leader":"Cid","members":["Cid","Ben"],"party_epoch":1})"), "Ann ");
}

} // namespace
} // namespace qm
