// One player, one party, always; and every client knows which.
#include "server/table.h"

namespace qm {
namespace {

// Goes the whole way of an invitation, from asking to accepting. It does not check that it worked,
// so the tests look at the parties afterwards.
void invite(Seat& inviter, Seat& invitee) {
    inviter.says({{"type", "party_invite"}, {"target", invitee.name}});
    invitee.says({{"type", "party_invite_accept"}, {"to", inviter.name}});
}

// What a client believes of its party after all that it heard: it drops rosters with a lower revision than it has seen
// of that leader, and an empty roster, or one without itself, leaves it alone.
std::string believed_party(Seat& seat) {
    std::map<std::string, std::int64_t> seen;
    std::string party;
    for (const json::object& packet : seat.heard("party_update")) {
        // A reference, so that setting it below is remembered for this leader. One not heard of
        // before starts at 0.
        std::int64_t& revision = seen[text_or(packet, "leader", "")];
        // Only a lower revision is dropped; the same one once more is taken.
        if (packet.at("party_epoch").as_int64() < revision) continue;
        revision = packet.at("party_epoch").as_int64();
        party.clear();
        for (const json::value& member : packet.at("members").as_array())
            party += std::string(member.as_string()) + ' ';
        // The space after the name keeps it from matching the beginning of a longer one: "Ann " is
        // not in "Annabel ".
        if (party.find(seat.name + ' ') == std::string::npos) party.clear();
    }
    return party;
}

std::vector<std::string> lines(Seat& seat) {
    std::vector<std::string> texts;
    for (const json::object& packet : seat.heard("chat")) texts.push_back(text_or(packet, "message", ""));
    return texts;
}

TEST(Party, WhoeverJoinsAnotherPartyIsInThatOneAlone) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
    invite(bob, cid);
    EXPECT_EQ(believed_party(cid), "Bob Cid ");
    cid.says({{"type", "party_leave"}});
    EXPECT_EQ(believed_party(cid), "");
    // Once Cid has gone, Bob still leads a party of one, and it is from there that he joins Ann's
    // below.
    EXPECT_EQ(believed_party(bob), "Bob ");

    invite(ann, bob);
    for (Seat* seat : {&ann, &bob}) EXPECT_EQ(believed_party(*seat), "Ann Bob ") << seat->name;

    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.record().x(), 13);
    table.pass(100ms);
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.record().x(), 14);
    // Bob walks behind Ann now: he takes 13, the tile that she has just left. The 100 ms before
    // her second step keep it from coming too soon.
    EXPECT_EQ(bob.record().x(), 13);
}

TEST(Party, ALeaderWhoJoinsAnotherPartyHandsHisOwnOn) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid"), &dan = table.join("Dan");
    invite(bob, cid);
    invite(bob, dan);
    invite(ann, bob);
    EXPECT_EQ(believed_party(ann), "Ann Bob ");
    EXPECT_EQ(believed_party(bob), "Ann Bob ");
    // Cid joined before Dan, so the lead falls to him when Bob goes.
    EXPECT_EQ(believed_party(cid), "Cid Dan ");
    EXPECT_EQ(believed_party(dan), "Cid Dan ");
    EXPECT_THAT(lines(cid), testing::Contains("You are now the party leader."));
    // A follower invites into the party he is in.
    invite(dan, bob);
    // Dan does not lead, yet his invitation brings Bob into Cid's party, at the end of the row.
    // Ann is left alone in hers.
    EXPECT_EQ(believed_party(bob), "Cid Dan Bob ");
    EXPECT_EQ(believed_party(ann), "Ann ");
}

TEST(Party, WhoeverAcceptsInVainReadsWhy) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    const auto accept = [&](const char* inviter) {
        bob.clear();
        bob.says({{"type", "party_invite_accept"}, {"to", inviter}});
        return lines(bob);
    };
    EXPECT_THAT(accept("Ann"), testing::ElementsAre("Ann's party invite has run out."));
    // Cid has never joined this table, and that is said before anything about an invitation.
    EXPECT_THAT(accept("Cid"), testing::ElementsAre("Cid is not online."));
    ann.says({{"type", "party_invite"}, {"target", "Bob"}});
    // An invitation holds for 30 seconds, so one more ends it.
    table.pass(31s);
    EXPECT_THAT(accept("Ann"), testing::ElementsAre("Ann's party invite has run out."));
    invite(ann, bob);
    // The invitation was used up by joining, but the answer is that he is in the party already and
    // not that it has run out.
    EXPECT_THAT(accept("Ann"), testing::ElementsAre("You are already in Ann's party."));
}

TEST(Party, EveryWayOutReachesEverybody) {
    struct Case {
        const char *who, *type, *target;
        const char *ann, *bob, *cid; // believed afterwards
    };
    // The party is always Ann, Bob and Cid in this order, and each row ends with what the three of
    // them believe. When Ann goes, Bob is next. Names may be written in any case. Only the leader
    // can kick or disband, she cannot kick herself, and kicking somebody who is not in the party
    // changes nothing. Promoting moves Cid to the front and leaves the order of the others.
    for (const Case& c : {Case{"Ann", "party_leave", "", "", "Bob Cid ", "Bob Cid "},
                          Case{"Bob", "party_leave", "", "Ann Cid ", "", "Ann Cid "},
                          Case{"Ann", "party_kick", "bob", "Ann Cid ", "", "Ann Cid "},
                          Case{"Ann", "party_kick", "Ann", "Ann Bob Cid ", "Ann Bob Cid ", "Ann Bob Cid "},
                          Case{"Bob", "party_kick", "Cid", "Ann Bob Cid ", "Ann Bob Cid ", "Ann Bob Cid "},
                          Case{"Ann", "party_kick", "Dan", "Ann Bob Cid ", "Ann Bob Cid ", "Ann Bob Cid "},
                          Case{"Ann", "party_promote", "Cid", "Cid Ann Bob ", "Cid Ann Bob ", "Cid Ann Bob "},
                          Case{"Ann", "party_disband", "", "", "", ""},
                          Case{"Bob", "party_disband", "", "Ann Bob Cid ", "Ann Bob Cid ", "Ann Bob Cid "}}) {
        // A new table for each case, since most of them change the party.
        Table table;
        Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
        table.join("Dan");
        invite(ann, bob);
        invite(ann, cid);
        // Compares the text, because one side is a std::string. Whoever is not Ann is taken to be
        // Bob, so a row with another name would need a change here.
        Seat& actor = c.who == ann.name ? ann : bob;
        actor.says({{"type", c.type}, {"target", c.target}});
        const std::string what = std::string(c.who) + " " + c.type + " " + c.target;
        EXPECT_EQ(believed_party(ann), c.ann) << what;
        EXPECT_EQ(believed_party(bob), c.bob) << what;
        EXPECT_EQ(believed_party(cid), c.cid) << what;
    }
}

TEST(Party, WhoeverLeadsReadsOneLineAboutWhoeverGoes) {
    // Each way out, with the lines that Ann and Bob read afterwards. Where somebody loses the
    // line, nothing is expected for the one who has gone.
    const struct {
        const char* how;
        std::function<void(Seat& ann, Seat& bob)> go;
        const char *ann, *bob;
    } WAYS[] = {
        {"a wish",
         [](Seat&, Seat& bob) {
             bob.says({{"type", "party_leave"}});
         },
         "Bob has left your party.", "You left the party."},
        {"a lost line", [](Seat&, Seat& bob) { bob.leaves(); }, "Bob has left your party.", ""},
        {"another's invitation",
         [](Seat&, Seat& bob) {
             bob.says({{"type", "party_invite_accept"}, {"to", "Dan"}});
         },
         "Bob has left your party.", "You have joined Dan's party."},
        {"a kick",
         [](Seat& ann, Seat&) {
             ann.says({{"type", "party_kick"}, {"target", "Bob"}});
         },
         "Bob has been removed from your party.", "You have been removed from Ann's party."},
        {"the leader's lost line", [](Seat& ann, Seat&) { ann.leaves(); }, "", "You are now the party leader."},
    };
    for (const auto& way : WAYS) {
        Table table;
        Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid"), &dan = table.join("Dan");
        invite(ann, bob);
        invite(ann, cid);
        // Given in every case, though only one of them uses it, so that the party looks the same
        // before each way out.
        dan.says({{"type", "party_invite"}, {"target", "Bob"}});
        for (Seat* seat : {&ann, &bob, &cid}) seat->clear();
        way.go(ann, bob);
        // Joined into one text, so that a second line about the same thing fails as surely as a
        // wrong one.
        EXPECT_EQ(join(lines(ann), "|"), way.ann) << way.how;
        EXPECT_EQ(join(lines(bob), "|"), way.bob) << way.how;
        // Cid is still a member but does not lead, so he reads nothing, whichever way the other
        // one went.
        EXPECT_EQ(join(lines(cid), "|"), "") << way.how;
    }
}

TEST(Party, OutlivesALeaderWhoLosesHisConnection) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
    invite(ann, bob);
    invite(ann, cid);
    ann.leaves();
    EXPECT_EQ(believed_party(cid), "Bob Cid ");
    // Nothing may be left under her name, or she would come back into a party that has gone on
    // without her.
    EXPECT_TRUE(table.server->parties.members("Ann").empty());
    // Back again and invited anew, he is believed although he once led a party with many revisions.
    Seat& again = table.join("Ann");
    invite(bob, again);
    // A client believes a roster only if its revision is not lower than the last it saw of that
    // leader. She joins at the end, behind those who stayed.
    EXPECT_EQ(believed_party(again), "Bob Cid Ann ");
}

TEST(Party, RevisionsOnlyRise) {
    PartyTable parties;
    std::map<std::string, std::int64_t> seen;
    // The seed is fixed, so a failure comes again in the same round.
    Random random(7);
    const std::vector<std::string> names{"Ann", "Bob", "Cid", "Dan"};
    const auto anybody = [&] { return names[static_cast<std::size_t>(random.whole(0, 3))]; };
    for (int i = 0; i < 5000; ++i) {
        // Both may be the same name, so joining oneself is tried as well.
        const std::string a = anybody(), b = anybody();
        switch (random.whole(0, 4)) {
            case 0:
                parties.remove(a);
                break;
            case 1:
                parties.promote(a);
                break;
            case 2:
                parties.disband(a);
                break;
            // Takes both 3 and 4, so joining comes up more often than each way out and there are
            // parties to take apart.
            default:
                parties.join(a, b);
                break;
        }
        for (const std::string& name : names) {
            // Checked for every name after every step, also for those it did not touch, because
            // clients would drop a roster with a lower number.
            EXPECT_GE(parties.revision(name), seen[name]) << name << " in round " << i;
            seen[name] = parties.revision(name);
            const auto& members = parties.members(name);
            // A set drops duplicates, so the sizes agree only if nobody stands in the list twice.
            EXPECT_EQ(std::set<std::string>(members.begin(), members.end()).size(), members.size());
            for (const std::string& member : members) {
                // The first in the list is the leader. If each member's leader is that one, nobody
                // can be in a second party.
                EXPECT_EQ(parties.leader_of(member), members.front()) << member << " is in two parties, round " << i;
            }
        }
    }
}

// Whoever has invited him pays for it, and nobody who only stands by.
TEST(Party, WhatManyMembersHaveMadeUpSilencesNoNewcomer) {
    json::object tale;
    // 185 entries of 900 characters each are more than 166'000 for one player.
    for (int i = 0; i < 185; ++i) tale[fmt::format("p{}", i)] = json::object{{"t", std::string(900, 'x')}};
    Table table;
    Seat &eve = table.join("Eve"), &ann = table.join("Ann"), &bob = table.join("Bob");
    invite(eve, bob);
    Seat* pal = nullptr;
    for (int i = 0; i < 30; ++i) {
        pal = &table.join(fmt::format("Pal{}", i));
        // Joins the party directly, so that no invitation costs Eve anything before the measuring
        // begins.
        table.server->parties.join(pal->name, "Eve");
        pal->record().set("professions", tale);
    }
    // Gives the allowances time to recover from all the joining before they are read.
    table.pass(1min);
    const auto left = [&](const Seat& seat) { return table.server->sessions.find(seat.id)->allowance.left(); };
    const double bobs = left(bob), eves = left(eve);
    ann.clear();
    invite(eve, ann);
    EXPECT_EQ(ann.heard("player_update").size(), 32U) << "each member, and herself";
    // The limit is 1'200'000 bytes. The tales of thirty members alone would come to about
    // 5'000'000, so they cannot have been sent to her in full.
    EXPECT_LT(ann.bytes->size(), 40 * 30'000U);
    EXPECT_GT(left(ann), 0.5);
    // Compared exactly: Bob only stands by, so nothing at all may be taken from him, while Eve,
    // who invited, has less than before.
    EXPECT_EQ(left(bob), bobs);
    EXPECT_LT(left(eve), eves);

    // Nor does anybody hear it when one of them reports it.
    pal->says({{"type", "player_update"}, {"data", {{"progress_only", true}, {"gold", 9}, {"professions", tale}}}});
    // The gold of the same report does come through, so only the part that is too large is left
    // out.
    EXPECT_FALSE(ann.last("player_update").at("data").as_object().contains("professions"));
    EXPECT_EQ(ann.last("player_update").at("data").at("gold"), 9);

    // What was left out of it comes when it changes.
    ann.clear();
    pal->says({{"type", "player_update"}, {"data", {{"progress_only", true}, {"professions", {{"Mining", 2}}}}}});
    // The same field is passed on once it is small, so it is not held back by its name.
    EXPECT_TRUE(ann.last("player_update").at("data").as_object().contains("professions"));
}

TEST(Party, InvitationsAreCheckedAndEnd) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid"), &dan = table.join("Dan");
    bob.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    EXPECT_EQ(believed_party(bob), "") << "joined without an invitation";

    // Returns the last line that Ann reads after inviting, or nothing if she reads none.
    const auto answer = [&](std::string_view target) {
        ann.clear();
        ann.says({{"type", "party_invite"}, {"target", target}});
        return lines(ann).empty() ? "" : lines(ann).back();
    };
    cid.record().set("in_combat", true);
    dan.record().set("jailed", true);
    EXPECT_EQ(answer(""), "No target specified.");
    // She wrote her name in lower case and is still recognised.
    EXPECT_EQ(answer("ann"), "You can’t invite yourself.");
    EXPECT_EQ(answer("Eve"), "Eve is not online.");
    EXPECT_EQ(answer("Cid"), "Cid is in combat.");
    EXPECT_EQ(answer("Dan"), "Dan is jailed.");
    EXPECT_EQ(answer("bob"), "Invite sent to Bob.");
    const json::object request = bob.last("party_invite_request");
    EXPECT_EQ(write_json(request.at("members")), R"(["Ann"])");
    table.pass(10'500ms);
    // 10.5 of the 30 seconds are over, and the 19.5 that remain are shown without their fraction.
    // Asking again does not start the time anew.
    EXPECT_EQ(answer("Bob"), "Invite already sent to Bob. (19s)");
    // Makes exactly 30 seconds since the invitation, and at that moment it no longer holds.
    table.pass(19'500ms);
    bob.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    EXPECT_EQ(believed_party(bob), "") << "the invitation was too old";
    EXPECT_EQ(answer("Bob"), "Invite sent to Bob.");
    bob.says({{"type", "party_invite_accept"}, {"to", "ANN"}});
    EXPECT_EQ(believed_party(bob), "Ann Bob ");
    EXPECT_EQ(answer("Bob"), "Bob is already in your party.");
    ann.record().set("muted", true);
    // Bob is still in her party, so being muted is looked at before that.
    EXPECT_EQ(answer("Bob"), "You are muted.");
}

} // namespace
} // namespace qm
