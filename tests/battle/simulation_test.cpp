// Whole fights in a row between real clients and the real server, with all that can go wrong on the way.
// QM_FUZZ_ROUNDS=50000 plays 5000 of them; QM_FIGHT_SEED=7 plays the evening of that seed alone, and tells its story.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <iostream>
#include <map>

#include "base/mutations.h"
#include "base/text.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "characters/class_choice.h"
#include "characters/snapshot.h"
#include "model/patience.h"
#include "net/network_client.h"
#include "server/handlers/sky.h"
#include "server/table.h"
#include "tools/sparring.h"

namespace qm {
namespace {

using std::chrono::milliseconds;

// The number of evenings is the number of fights divided by this, so changing it changes how many
// seeds are played.
constexpr int FIGHTS_AN_EVENING = 10;
// STALL and HANG are how long a mishap cuts a line. LONGEST_THOUGHT is used twice: play draws a
// thought up to it, and demand_progress waits that long for an actor who is there.
constexpr milliseconds LONGEST_THOUGHT = 1s, STALL = 9s, HANG = 1min;

struct Broken : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Throws instead of noting a gtest failure, so a fight is given up at its first breach, however
// deep the helper. The test catches it and adds the seed.
void demand(bool holds, const std::string& what) {
    if (!holds) throw Broken(what);
}

void demand_same(const std::string& one, const std::string& other, const std::string& what) {
    if (one != other) throw Broken(fmt::format("{}:\n  {}\n  {}", what, one, other));
}

// What a fight may change of a character, and each thing only once.
struct Account {
    std::int64_t total_exp = 0, gold = 0, kills = 0, deaths = 0;
    std::map<std::string, std::int64_t> bag;

    // Experience, gold and bag come from the player given, kills and deaths from the record. So
    // the same constructor reads the client's character and the one stored on the server.
    Account(const Player& player, const PlayerRecord& record)
        : total_exp(player.total_exp), gold(player.gold), kills(record.whole("kills")), deaths(record.whole("deaths")) {
        // Stacks of one name are added up, so it doesn't matter how the same quantity is divided
        // among stacks.
        for (const StackedItem& stack : player.inventory.stacks) bag[stack.item.name] += stack.quantity;
    }
    std::string text() const {
        std::string all = fmt::format("exp {} gold {} kills {} deaths {}", total_exp, gold, kills, deaths);
        // An item used up stays in the booked bag with 0, while a bag read afresh has no entry for
        // it. Leaving out the zeros makes both texts equal. A negative quantity is still shown.
        for (const auto& [name, quantity] : bag) all += quantity == 0 ? "" : fmt::format(", {} {}", quantity, name);
        return all;
    }
};

// A status with no turns left is treated like one that isn't there, so a side that keeps it at 0
// agrees with one that has removed it.
std::string running_statuses(const Actor& actor) {
    std::string text;
    for (const auto& [status, turns] : actor.statuses) text += turns > 0 ? fmt::format(" {} {}", status, turns) : "";
    return text;
}

// Puts all that the screens must agree on into one text, so that a difference can be read straight
// from the failure. Fighters come in the order in which the battle holds them, so another line-up
// counts as a difference too.
std::string picture_of(const Battle& battle) {
    std::string text = join(battle.fighters().order(), " ");
    for (const auto* side : {&battle.fighters().members(), &battle.fighters().enemies()}) {
        for (const Fighter& one : *side) {
            if (!one.is_member() && !one->is_alive()) continue; // each screen lets him fade in its own time
            text += fmt::format(" | {} {}/{} {}/{} bp {} charge {}{}", one->name, one->hp, one->mp,
                                one->barriers.physical, one->barriers.magic, one.boost_points,
                                one.charge ? one.charge->remaining : 0, running_statuses(*one));
        }
    }
    return text;
}

// One to four friends on one server, who fight again and again.
class Evening {
public:
    // The seed alone fixes the evening: odd ones play with a pause of 650 ms, and seed / 2 % 4 is
    // the number of friends beyond the first. Seed 7 is odd and 7 / 2 % 4 is 3, so four friends
    // play with the pause.
    explicit Evening(std::uint64_t seed) : random_(seed), pause_(seed % 2 ? 650ms : 0ms), ring_(seed, pause_) {
        const std::int64_t level = random_.whole(1, 18);
        for (const char* name : {"Ann", "Ben", "Cid", "Dot"}) {
            if (std::ssize(names_) > static_cast<std::int64_t>(seed / 2 % 4)) break;
            const std::string jobclass(OFFERED_CLASSES[static_cast<std::size_t>(random_.whole(0, 5))]);
            // The friends share one base level and each adds a little of his own, so a party is
            // mixed but never far apart.
            ring_.join(names_.emplace_back(name), veteran(jobclass, level + random_.whole(0, 3), seed));
        }
    }

    void fight() {
        story.push_back("--- A new fight ---");
        gather();
        // Accounts open after the gathering has settled, so its packets aren't booked, and before
        // the encounter starts, so the fight's packets are.
        open_accounts();
        begin();
        while (somebody_fights()) play_frame();
        // Packets still under way would make client, server and account differ, so the books are
        // closed only when the lines are still.
        ring_.let_lines_settle();
        close_accounts();
    }

    std::vector<std::string> story;
    std::map<std::string, int> counts; // of what has happened

private:
    // Gives null for a friend whose connection was dropped, until gather lets him join again.
    // After a mishap this can be the leader too.
    Champion* champion(const std::string& name) {
        for (Champion* one : ring_.champions()) {
            if (one->name() == name) return one;
        }
        return nullptr;
    }
    Champion* leader() { return champion(leader_); }
    GameServer& server() { return *ring_.table().server; }
    void note(const std::string& what, const std::string& who) {
        ++counts[what];
        story.push_back(fmt::format("({}: {})", what, who));
    }

    void gather() {
        for (const std::string& name : names_) {
            // Who was dropped in the last fight joins again by name alone, without a new veteran.
            // Everybody then leaves his party, so that any of them can lead the next one.
            if (!champion(name)) ring_.join(name);
            champion(name)->net().send({{"type", "party_leave"}});
        }
        // The old parties have to be gone before anyone joins the new leader.
        ring_.let_lines_settle();
        leader_ = one_of(names_, random_);
        for (Champion* one : ring_.champions()) {
            if (one != leader()) ring_.join_party(*leader(), *one);
            // About three in ten aren't healed and carry their wounds into the next fight. The
            // healing is done on the client, so it must be reported, or the server's hit points
            // would differ.
            if (random_.chance(0.7)) {
                one->me().hp = one->me().max_hp;
                one->me().mp = one->me().max_mp;
                one->net().report_progress({.stats = true});
            }
        }
        ring_.let_lines_settle();
        demand(names_.size() == 1 || leader()->net().party().members().size() == names_.size(),
               "the party doesn't come together");
        for (Champion* one : ring_.champions()) {
            // The delays are set only when the party stands. With the longest delay of 400 ms the
            // jitter is 200 ms, which gives the 600 ms that demand_progress reckons for one way.
            one->line.delay = milliseconds(random_.chance(0.3) ? 0 : random_.whole(0, 400));
            one->line.jitter = one->line.delay / 2;
        }
    }

    void begin() {
        std::vector<Monster> enemies{ring_.monster(one_of(Sparring::monster_names(), random_))}, reserves;
        // A boss drawn first fights alone. Otherwise up to one more monster for each friend is
        // drawn, and bosses among these are passed over, so fewer may come than were drawn.
        for (std::int64_t more = enemies[0].is_boss() ? 0 : random_.whole(0, std::ssize(names_)); more > 0; --more) {
            Monster next = ring_.monster(one_of(Sparring::monster_names(), random_));
            if (!next.is_boss()) enemies.push_back(std::move(next));
        }
        for (const char* name : {"Slime", "Bat", "Dragon"}) reserves.push_back(ring_.monster(name));
        for (const Monster& enemy : enemies) note("met", enemy.name);
        demand(leader()->net().start_encounter(enemies, reserves), "the leader can't start a fight");

        // Only a party can have an absent member, who makes no choices during this fight. It may
        // be the leader.
        absent_ = names_.size() > 1 && random_.chance(0.12) ? one_of(names_, random_) : "";
        if (!absent_.empty()) note(absent_ == leader_ ? "leader is absent" : "follower is absent", absent_);
        // Each further mishap has a chance of 45 in 100, so more than half of the fights have
        // none. In those the server must not step in, unless someone leaves his fight on his own;
        // book holds it to that.
        mishaps_.clear();
        while (random_.chance(0.45)) mishaps_.push_back(ring_.now() + milliseconds(random_.whole(0, 20'000)));
        disturbed_ = !mishaps_.empty();
        last_progress_ = ring_.now();
        began_ = ring_.now();
        thinks_until_.clear();
    }

    // A fight is over only when no packet is under way, the server has no fight left and no client
    // believes itself in one. A client left behind therefore keeps the loop going until
    // demand_progress breaks it off.
    bool somebody_fights() {
        return !ring_.lines_are_quiet() || !server().fights.empty() ||
               std::ranges::any_of(ring_.champions(), [](Champion* one) { return one->net().in_fight(); });
    }

    void play_frame() {
        ring_.pass(Sparring::FRAME);
        count_standing();
        for (Champion* one : ring_.champions()) play(*one);
        // While packets are under way the screens may rightly differ, so they are compared only on
        // quiet lines, and only if something has arrived since the last time.
        if (news_ && ring_.lines_are_quiet()) compare_screens();
        demand_progress();
        // Mishaps that fall due within the same frame are erased together and make a single one.
        if (std::erase_if(mishaps_, [this](Tick at) { return at <= ring_.now(); }) > 0) have_mishap();
    }

    void play(Champion& one) {
        if (!one.battle() || is_absent(one)) return;
        // The fallen wait for the others as long as there is hope.
        const bool despairs = one.battle()->local()->is_alive() || contains(one.battle()->message(), "doesn't answer");
        if (one.battle()->may_be_left() && !one.may_choose() && despairs) {
            disturbed_ = true; // what his leader reports for him comes too late
            return one.press(MenuKey::back);
        }
        if (!one.may_choose() && !one.battle()->recap()) return;
        const auto thought = milliseconds(random_.whole(0, LONGEST_THOUGHT.count()));
        // A new thought is drawn in each frame, but try_emplace keeps the first. Who drew 700 ms
        // at second 10 acts in the first frame from 10.7 s on.
        if (ring_.now() < thinks_until_.try_emplace(one.name(), ring_.now() + thought).first->second) return;
        one.battle()->recap() ? one.press(MenuKey::other) : one.choose_at_random(random_);
        // The thought is forgotten only when he has nothing left to choose. If a choice takes
        // several frames, he goes on without thinking anew.
        if (!one.may_choose() && !one.battle()->recap()) thinks_until_.erase(one.name());
    }

    // Who is left alone comes back: nothing else would move his fight.
    bool is_absent(Champion& one) const { return one.name() == absent_ && one.net().party().members().size() > 1; }

    void have_mishap() {
        if (ring_.champions().empty()) return;
        Champion& victim = *one_of(ring_.champions(), random_);
        const std::string role = victim.name() == leader_ ? "leader " : "follower ";
        // The numbers without a case of their own all stall the line, so a stall is the likeliest
        // mishap.
        switch (random_.whole(0, 7)) {
            case 0:
                note(role + "disconnects", victim.name());
                // Who is dropped is out of the ring, so close_accounts doesn't ask for his account
                // any more.
                accounts_.erase(victim.name());
                last_progress_ = ring_.now(); // the others may have waited for him alone
                return ring_.drop(victim);
            case 1:
                note(role + "leaves", victim.name());
                return victim.net().send({{"type", "party_leave"}});
            case 2: {
                const char* order = random_.chance(0.5) ? "party_kick" : "party_promote";
                note(order, victim.name());
                // The order comes from the leader, so without him nothing is sent. The victim may
                // be the leader himself.
                if (leader()) leader()->net().send({{"type", order}, {"target", victim.name()}});
                return;
            }
            case 3:
                note("new season", "");
                // The weather is updated for a time ahead of the table's clock, which itself stays
                // where it is. The count runs on through the evening: the first new season lies 4
                // hours ahead, the second 8.
                return update_weather(server(), ring_.table().now + ++seasons_ * milliseconds(4h));
            case 4:
                note(role + "hangs", victim.name());
                return cut(victim, HANG);
            default:
                note(role + "stalls", victim.name());
                cut(victim, STALL);
        }
    }

    void cut(Champion& victim, milliseconds time) {
        // A new cut never shortens an older one. A line hung at second 10 is silent until 70, and
        // a stall at second 20, which would end at 29, leaves it so.
        victim.line.cut_until(std::max(victim.line.silent_until(), ring_.now() + time));
    }

    // No turn takes longer than its own waits, and the ways of its packets. And whoever is there himself is held up by
    // nobody.
    void demand_progress() {
        const Fight* fight = server().fights.of(leader_);
        Champion* actor = fight ? champion(fight->actor()) : nullptr;
        // Room for the pause, six packets one after the other at 600 ms each, and the transition.
        const milliseconds ways = pause_ + 6 * 600ms + balance::TRANSITION;
        Tick since = last_progress_;
        for (Champion* one : ring_.champions()) {
            // The clock for each one starts at the last progress or at the end of his silence,
            // whichever is later. While his line is cut that end lies ahead, and he can't count as
            // held.
            const Tick there_since = std::max(last_progress_, one->line.silent_until());
            // During a fight only the leader's silence puts off the common clock. Once the server
            // has no fight, everyone's does, for each may still have his own end to learn of.
            if (!fight || one == leader()) since = std::max(since, there_since);
            if (one->battle() && !is_absent(*one) && ring_.now() - there_since > STANDSTILL + ways)
                throw Broken(one->name() + " is held");
        }
        milliseconds waits = ways;
        // A fight that is won, or gone from the server, waits for the recap to be closed.
        if (!fight || fight->won()) {
            waits += LONGEST_RECAP + 1s;
        } else if (!actor) {
            // No champion has the actor's name: it is an enemy's turn, or that of someone who was
            // dropped.
            waits += balance::ENEMY_ACTION_DELAY;
        } else {
            // A cut that reached beyond the last progress counts even if it is over by now, since
            // part of this turn passed in silence. The server then gets its full patience for a
            // silent member.
            const bool silent = is_absent(*actor) || actor->line.silent_until() >= last_progress_;
            waits += silent ? balance::SILENT_MEMBER : LONGEST_THOUGHT;
        }
        if (ring_.now() - since > waits)
            throw Broken("the fight stands still at " + (fight ? fight->actor() : "its end"));
        // Catches a fight that makes progress all the time and still doesn't end, which the check
        // above would let pass.
        if (ring_.now() - began_ > 3h) throw Broken("the fight never ends");
    }

    void compare_screens() {
        // Taken back before the comparison, so that one batch of packets is compared once and not
        // in every quiet frame after it.
        news_ = false;
        const Fight* fight = server().fights.of(leader_);
        if (!fight || fight->won()) return;
        // The leader's battle is the measure: it is held against the server's order and number of
        // members, and then each follower's screen against it.
        const Battle* truth = leader()->battle();
        demand(truth, "the leader doesn't know of his fight");
        demand_same(join(truth->fighters().order(), " "), join(fight->order(), " "), "the server has another order");
        demand(truth->fighters().members().size() == fight->members().size(), "the server has other members");
        const std::string picture = picture_of(*truth);
        for (const std::string& name : fight->members()) {
            Champion& one = *champion(name);
            demand(one.battle() && one.me().in_combat, name + " doesn't know of the fight");
            if (&one != leader()) demand_same(picture, picture_of(*one.battle()), name + " sees another fight");
            // The server's record is compared with what each client holds of himself, not with the
            // leader's view of him.
            demand(one.record().hp() == one.battle()->local()->hp, "the server has other hit points for " + name);
        }
        ++counts["screens compared"];
    }

    // What each one is owed is read from what the server sends him, not from what his client makes of it.
    void open_accounts() {
        // All three belong to one fight. An old name in rewarded_ would keep the next victory out
        // of the books.
        accounts_.clear();
        rewarded_.clear();
        reports_.clear();
        for (Champion* one : ring_.champions()) {
            accounts_.emplace(one->name(), Account(one->me(), one->record()));
            one->on_down = [this, one](const json::object& packet) { book(one->name(), packet); };
            // A packet from a client can win the fight between two frames, so the standing are
            // counted whenever one is sent and not only in play_frame.
            one->on_up = [this](const json::object&) { count_standing(); };
        }
    }

    // The next packet, or the next second, may win the fight.
    void count_standing() {
        const Fight* fight = server().fights.of(leader_);
        // Once the fight is won the number stays as it was, and book divides the gold by it.
        if (!fight || fight->won()) return;
        standing_ =
            std::ranges::count_if(fight->members(), [&](auto& name) { return champion(name)->record().hp() > 0; });
        // If nobody stands, all members count. That also keeps the divisor in book above 0.
        if (standing_ == 0) standing_ = std::ssize(fight->members());
    }

    void book(const std::string& name, const json::object& packet) {
        const std::string type = text_or(packet, "type", "");
        const bool leads = name == leader_;
        Account& account = accounts_.at(name);
        news_ = true;
        demand(type != "error", "the server answers " + write_json(packet));
        if (type == "battle_active_turn") {
            // These marks mean that the server had to settle something itself. That is allowed
            // only in a fight with mishaps, or after someone has left it on his own.
            const bool set_right = packet.contains("watchdog") || packet.contains("stale_resolve");
            demand(!set_right || disturbed_, "the server has to step in: " + write_json(packet));
            if (leads && packet.contains("watchdog")) note("watchdog", text_or(packet, "actor_id", ""));
            // A turn announced again because of something stale is no progress, or an endless
            // round of such answers would look like a moving fight.
            if (!packet.contains("stale_action") && !packet.contains("stale_resolve")) last_progress_ = ring_.now();
        } else if (type == "battle_resolved_action") {
            // The key holds the receiver's name, since every member may get the same report once.
            demand(reports_.insert(name + text_or(packet, "action_id", "")).second, "a report comes twice");
            if (read_report_packet(packet).spends_turn()) last_progress_ = ring_.now();
            if (leads) tell(packet);
            // A used item is taken from the account of the one who acted, and only when the report
            // reaches him. The others get the same packet.
            if (text_or(packet, "actor_id", "") == name && packet.contains("item_name")) {
                --account.bag[text_or(packet, "item_name", "")];
            }
        } else if (type == "broadcast_battle_victory" && rewarded_.insert(name).second) {
            const std::int64_t gold = int_or(packet, "gold", 0);
            account.total_exp += int_or(packet.at("exp_by_member").as_object(), name, 0);
            // Whole shares, and the leader takes what is left over: of 50 gold with three standing
            // each gets 16 and the leader 18.
            account.gold += gold / standing_ + (leads ? gold % standing_ : 0);
            // Each receiver is credited with all the enemies and, below, with the whole loot.
            // Neither is divided.
            account.kills += std::ssize(packet.at("enemies").as_array());
            for (const json::value& item : packet.at("loot").as_array())
                ++account.bag[text_or(item.as_object(), "name", "")];
            end("victory", leads);
        } else if (type == "battle_end") {
            account.deaths += bool_or(packet, "defeat", false);
            end(bool_or(packet, "defeat", false) ? "defeat" : "recap closed", leads);
        } else if (type == "broadcast_battle_flee") {
            end("flight", leads);
        } else if (type == "battle_turn_queue" && leads && packet.contains("battle_id") &&
                   !packet.contains("party_members")) {
            note("reinforcement", "");
        }
    }

    void tell(const json::object& report) {
        ++counts[text_or(report, "action_type", "")];
        story.push_back(text_or(report, "result_text", ""));
        if (contains(story.back(), "revived")) ++counts["revival"];
        // A report without target_hp counts as 1, so it is never taken for a fall.
        if (text_or(report, "target_id", "") == leader_ && int_or(report, "target_hp", 1) == 0)
            ++counts["leader falls"];
    }

    // Each member's ending counts as progress, but only the leader's is noted. Otherwise a victory
    // of four would be counted four times.
    void end(const std::string& how, bool counts_once) {
        last_progress_ = ring_.now();
        if (counts_once) note(how, "");
    }

    void close_accounts() {
        for (Champion* one : ring_.champions()) {
            // The handlers go first, so that nothing sent between the fights is booked on these
            // accounts.
            one->on_down = one->on_up = {};
            const std::string& name = one->name();
            // The character is built anew from the server's record, so the account is held against
            // both what the client has and what has been stored.
            const Player stored = player_from_dict(one->record().fields());
            const std::string owed = accounts_.at(name).text();
            demand_same(owed, Account(one->me(), one->record()).text(), name + " hasn't what he is owed");
            demand_same(owed, Account(stored, one->record()).text(), name + "'s record hasn't what he is owed");
            demand(!one->me().in_combat && !one->record().flag("in_combat"), name + " is left in combat");
            demand(one->me().is_alive(), name + " is left lying");
            // Hit points, magic and statuses aren't in the account, as the packets aren't booked
            // for them. Here client and server need only agree with each other.
            demand_same(fmt::format("{} {}{}", one->me().hp, one->me().mp, running_statuses(one->me())),
                        fmt::format("{} {}{}", one->record().hp(), one->record().whole("mp"), running_statuses(stored)),
                        name + " has another strength on the server");
            demand(place_of(one->me()) == Place{MapId(one->record().map()), {one->record().x(), one->record().y()}},
                   name + " stands elsewhere on the server");
        }
        demand(ring_.errors().empty(), "logged: " + join(ring_.errors(), "\n"));
    }

    Random random_;
    // Must stay above ring_, which is built with it: members are initialised in the order of their
    // declaration, not of the initialiser list.
    const milliseconds pause_;
    Sparring ring_;
    // Everyone who belongs to the evening, also while he is dropped. The ring's champions are only
    // those connected.
    std::vector<std::string> names_;
    int seasons_ = 0;

    // Of the running fight.
    std::string leader_, absent_;
    std::vector<Tick> mishaps_;
    // disturbed_ allows the server to step in for the rest of the fight. news_ says that a packet
    // has arrived since the screens were last compared.
    bool disturbed_ = false, news_ = false;
    Tick began_, last_progress_;
    std::map<std::string, Tick> thinks_until_;
    std::map<std::string, Account> accounts_;
    std::set<std::string> rewarded_, reports_;
    std::int64_t standing_ = 1;
};

// In several parts, which run side by side.
class Simulation : public testing::TestWithParam<std::int64_t> {};
constexpr std::int64_t PARTS = 3;

TEST_P(Simulation, EveryFightEndsAndAllScreensTellTheSameStory) {
    const std::int64_t only = int_setting("QM_FIGHT_SEED", 0, 0);
    // 50000 rounds give 500 evenings of ten fights, with the seeds 1 to 500. With a seed given,
    // the loop starts and ends at it.
    const std::int64_t evenings = only > 0 ? only : test::fuzz_rounds() / 10 / FIGHTS_AN_EVENING;
    std::map<std::string, int> counts;
    for (std::int64_t seed = std::max<std::int64_t>(1, only); seed <= evenings && !HasFailure(); ++seed) {
        // The seeds are dealt out by their remainder: part 0 plays 3, 6, 9 and so on. A single
        // seed 7 falls to part 1, and the other two play nothing.
        if (seed % PARTS != GetParam()) continue;
        Evening evening(static_cast<std::uint64_t>(seed));
        try {
            // A fight is counted after it has come through, so the one that breaks isn't. The rest
            // of its evening is not played.
            for (int i = 0; i < FIGHTS_AN_EVENING; ++i, ++counts["fights"]) evening.fight();
        } catch (const Broken& fault) {
            ADD_FAILURE() << "QM_FIGHT_SEED=" << seed << ": " << fault.what();
        }
        if (only > 0) std::cout << join(evening.story, "\n") << "\n";
        for (const auto& [what, count] : evening.counts) counts[what] += count;
    }
    for (const auto& [what, count] : counts) std::cout << what << " " << count << "; ";
    std::cout << "\n";
    // Rare events can be expected only after many fights, so a part with fewer than 100 of its own
    // doesn't ask for them.
    if (only > 0 || HasFailure() || counts["fights"] < 100) return;
    for (const char* what : {"victory", "defeat", "flight", "item", "status_tick", "skip_charge", "leader falls"}) {
        EXPECT_GT(counts[what], 0) << "so many fights, and no " << what;
    }
}

// The end of the range isn't included, so the parameters are 0, 1 and 2, the possible remainders
// of a seed.
INSTANTIATE_TEST_SUITE_P(Part, Simulation, testing::Range<std::int64_t>(0, PARTS));

} // namespace
} // namespace qm
