// Packets that no honest client sends. Whatever they hold, the server lives, and what it says stays readable.
#include <set>

#include "base/settings.h"
#include "server/dispatch.h"
#include "server/game/numbered_change.h"
#include "server/handlers/quests.h"
#include "server/strange_packets.h"
#include "server/table.h"

namespace qm {
namespace {

// Keeps the next test complete: a packet type that the server learns must also be made in
// strange_packets.h, or this fails.
TEST(DamagedPackets, AreMadeOfAllThatTheServerKnows) {
    std::set<std::string> made;
    for (const char* packet : PACKETS) made.insert(text_or(parse_json(packet).as_object(), "type", ""));
    made.insert("command");
    for (const std::string_view type : known_packets()) {
        EXPECT_TRUE(made.contains(std::string(type))) << "strange_packets.h makes no \"" << type << '"';
    }
}

TEST(DamagedPackets, HurtNobody) {
    ServerSettings settings;
    settings.server_drives_followers = true;
    // Only Cid is named here, so packets come from somebody with these rights and from two
    // without.
    settings.gm_ids = "Cid";
    Table table(settings);
    const std::vector<std::string> names{"Ann", "Bob", "Cid"};
    std::vector<Seat*> seats;
    for (const std::string& name : names) seats.push_back(&table.join(name));

    const std::int64_t rounds = int_setting("QM_FUZZ_ROUNDS", 4000);
    std::string newest_listing;
    StrangePackets strange(20'260'101, names);
    for (std::int64_t round = 0; round < rounds; ++round) {
        const std::size_t who = strange.pick(seats.size());
        // The maker of packets can't know the ids that the server gives out. It writes NEWEST
        // instead, and the id of the last listing that was heard of takes its place, so that bids
        // can meet a real listing.
        const std::string packet = replace_all(strange.packet(), "NEWEST", newest_listing);
        SCOPED_TRACE(first_characters(packet, 1000));
        seats[who]->writes(packet);
        for (const json::object& result : seats[who]->heard("auction_result")) {
            newest_listing = *as_text(result.at("auction").at("auction_id"));
        }
        if (round % 10 == 0) { // something to turn in, to list and to bid with
            credit_kills(*table.server, seats[who]->record(), {{"Slime", 10}}, table.now);
            apply_change(*table.server, seats[who]->record(),
                         {.gold = 50, .items = {{{{"name", "Twine"}, {"type", "material"}, {"effect", 0}}, 1}}});
        }
        // In rounds 499, 999 and so on the clock jumps by 40 seconds.
        if (round % 500 == 499) table.now = table.now + 40s; // listings run out
        if (round % 7 == 0) table.pass(30ms);

        for (std::size_t i = 0; i < seats.size(); ++i) {
            // text_or() gives "" where the type is missing, so every packet that anybody hears
            // must name one.
            for (const json::object& heard : seats[i]->heard()) EXPECT_FALSE(text_or(heard, "type", "").empty());
            seats[i]->clear();
            if (seats[i]->closed()) { // a packet that is no object ends the connection
                seats[i]->leaves();
                table.now = table.now + 20s; // or he would come too often
                // The new seat takes the old one's place, as later rounds write to whatever stands
                // here.
                seats[i] = &table.join(names[i]);
            }
        }
        // EXPECT goes on after a failure. Stopping here keeps the packet that caused it from
        // drowning among thousands of others.
        if (HasFailure()) break;
    }
    // Without any listing every NEWEST would have become an empty text, and the test would have
    // tried far less than it seems to.
    EXPECT_NE(newest_listing, "") << "the bids have met no listing";
    // Everybody can come back and play.
    for (std::size_t i = 0; i < seats.size(); ++i) {
        seats[i]->leaves();
        Seat& again = table.join(names[i]);
        // Party, health and place may be anything by now. Set afresh, they leave one plain
        // question: does a step from x=10 end at 11?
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
