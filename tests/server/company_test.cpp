// Parties and fights by chance: whatever people do to each other, nobody is left in something that is over.
#include <map>

#include "server/table.h"

namespace qm {
namespace {

// Five people act by chance at one table. After each step fault() compares what the parties, the
// fights and the player records say about each of them.
class Company {
public:
    explicit Company(std::uint64_t seed) : chance_(seed) {}

    void do_something() {
        // Both draws may give the same person, so somebody may also invite or kick himself.
        const std::string &name = somebody(), &other = somebody();
        // The lookup enters a null seat for a new name, so null means not here yet or gone again.
        // Joining uses up the step.
        if (!seats_[name]) {
            seats_[name] = &table_.join(name);
            return;
        }
        Seat& seat = *seats_[name];
        seat.clear();
        const Fight* fight = table_.server->fights.of(name);
        // Draws 15 to 19 fall to the default, so a quarter of the steps are blows for those who
        // are in a fight.
        switch (chance_.whole(0, 19)) {
            case 0:
                // seat refers to the Seat itself and not to the pointer in the map, so it can
                // still leave once the entry is empty.
                seats_[name] = nullptr;
                return seat.leaves();
            case 1:
                return table_.pass(std::chrono::milliseconds(chance_.whole(0, 2'000)));
            case 2:
                return seat.says({{"type", "move"}, {"dx", 1}});
            case 3:
                return seat.says({{"type", "inn_rest"}, {"cleanse_statuses", true}});
            case 4:
                return seat.says({{"type", "player_update"}, {"data", json::object{{"map", other}}}});
            case 5:
            case 6:
            case 7:
                // The invitation goes first so that the acceptance has something to answer. With
                // the host away, the acceptance goes out alone.
                if (Seat* host = seats_[other]) host->says({{"type", "party_invite"}, {"target", name}});
                return seat.says({{"type", "party_invite_accept"}, {"to", other}});
            case 8:
                return seat.says({{"type", one_of({"party_leave", "party_disband"})}});
            case 9:
                return seat.says({{"type", one_of({"party_kick", "party_promote"})}, {"target", other}});
            case 10:
            case 11:
                // The id grows by 0 or 1, so about half of the starts name the last fight again,
                // which may be somebody else's.
                return seat.says({{"type", "battle_start"}, {"battle_id", fights_ += chance_.whole(0, 1)}, FOES});
            case 12:
                return seat.says({{"type", one_of({"battle_flee", "victory_dismiss", "battle_victory"})}, FOES});
            case 13:
                return seat.says({{"type", "battle_end"}, {"defeat", true}});
            case 14:
                return seat.says({{"type", "battle_reinforce"}, FOES});
            default:
                if (!fight) return;
                const auto place = chance_.whole(0, std::ssize(fight->members()) - 1);
                return seat.says({{"type", "battle_resolved_action"},
                                  {"actor_id", fight->actor()},
                                  {"target_id", fight->members()[static_cast<std::size_t>(place)]},
                                  {"damage", chance_.whole(0, 60)}});
        }
    }

    // Empty while all is well.
    std::string fault() {
        const GameServer& server = *table_.server;
        for (const auto& [name, seat] : seats_) {
            const std::vector<std::string>& party = server.parties.members(name);
            const Fight* fight = server.fights.of(name);
            if (!seat) {
                if (fight || !party.empty()) return name + " has gone and is still in company";
                continue;
            }
            const PlayerRecord& record = seat->record();
            // Outside a fight, both the mark in_combat and 0 hp are leftovers of one that should
            // have ended cleanly.
            if (!fight && (record.flag("in_combat") || record.hp() <= 0))
                return name + " can't get out of a past fight";
            if (!fight) continue;
            if (fight->member_named(name).empty()) return name + " is in a fight that doesn't know him";
            if (fight->won()) continue; // each reads his recap for himself
            if (!record.flag("in_combat")) return name + " fights and may walk";
            // Who has no party counts as his own leader; otherwise the first member leads, and the
            // fight must name the same person.
            const std::string leader = party.empty() ? name : party.front();
            if (leader != fight->leader()) return name + " fights for another party";
        }
        return {};
    }

private:
    // The slime brings a reward but no hp, the wolf hp but no reward, so the server has to cope
    // with gaps in both.
    const std::pair<std::string_view, json::value> FOES{
        "enemies", {{{"id", "slime"}, {"exp", 10}, {"gold", 4}}, {{"id", "wolf"}, {"hp", 5}}}};

    const std::string& somebody() { return names_[static_cast<std::size_t>(chance_.whole(0, std::ssize(names_) - 1))]; }
    // The list ends with the call, but its pointers lead to string literals, which stay.
    const char* one_of(std::initializer_list<const char*> words) {
        return words.begin()[chance_.whole(0, std::ssize(words) - 1)];
    }

    Random chance_;
    Table table_;
    const std::vector<std::string> names_{"Ann", "Ben", "Cid", "Dee", "Eve"};
    std::map<std::string, Seat*> seats_;
    std::int64_t fights_ = 0;
};

TEST(Company, NobodyIsLeftInWhatIsOver) {
    for (const std::uint64_t seed : {1, 2, 3, 4}) {
        Company company(seed);
        for (int step = 0; step < 700; ++step) {
            company.do_something();
            ASSERT_EQ(company.fault(), "") << "in step " << step << " with seed " << seed;
        }
    }
}

} // namespace
} // namespace qm
