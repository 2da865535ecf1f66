// Mira sits at her screen and does nothing, among strangers who send whatever they like. She must not notice.
//
// QM_FUZZ_ROUNDS=1000000 has them send so many packets; QM_FUZZ_SEED=7 begins with that evening, which repeats it.
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <ctime>
#include <map>
#include <set>

#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "base/words.h"
#include "net/screen.h"
#include "server/common/kept_memory.h"
#include "server/strange_packets.h"
#include "server/table.h"
#include "tools/seeded_chance.h"

namespace qm {
namespace {

constexpr std::size_t PACKETS_OF_AN_EVENING = 300;

// ---- What a packet costs --------------------------------------------------------------------------------------------

// Of this thread alone, so that other programs on the machine don't count.
double cpu_ms() {
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

template <class Work>
void add_time(double& ms, Work&& work) {
    const double before = cpu_ms();
    work();
    ms += cpu_ms() - before;
}

std::string shortened(const std::string& line) {
    constexpr std::size_t SHOWN = 300;
    if (line.size() <= SHOWN) return line;
    return fmt::format("{} ... ({} bytes)", first_characters(line, SHOWN), line.size());
}

// The third dearest packet of each type: what the machine does meanwhile makes some look dear that are not.
class Costs {
public:
    void note(const std::string& type, const std::string& line, double ms) {
        std::array<Cost, 3>& dearest = costs_[std::string(first_characters(type, 30))];
        if (ms <= dearest.back().ms) return;
        dearest.back() = {ms, shortened(line)};
        std::sort(dearest.begin(), dearest.end(), [](const Cost& a, const Cost& b) { return a.ms > b.ms; });
    }
    void print(std::string_view whom) const {
        std::vector<std::pair<std::string, Cost>> sorted;
        for (const auto& [type, dearest] : costs_) sorted.emplace_back(type, dearest.back());
        std::sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.second.ms > b.second.ms; });
        fmt::print("The dearest packets for {}, in milliseconds:\n", whom);
        for (std::size_t i = 0; i < std::min<std::size_t>(10, sorted.size()); ++i) {
            fmt::print("{:8.2f}  {}  {}\n", sorted[i].second.ms, sorted[i].first, sorted[i].second.line);
        }
    }

private:
    struct Cost {
        double ms = 0;
        std::string line;
    };
    std::map<std::string, std::array<Cost, 3>> costs_;
};

// ---- The evening ----------------------------------------------------------------------------------------------------

// What one of them does. Without a line he drops his connection and comes back.
struct Deed {
    std::size_t who = 0;
    std::string line;
    int times = 1;
    std::chrono::milliseconds pause{0}; // afterwards
};

class Evening {
public:
    Evening(std::uint64_t seed, Costs& for_server, Costs& for_client)
        : chance_(seed), for_server_(for_server), for_client_(for_client) {
        json::object mira{{"type", "register"}, {"username", MIRA}, {"password", PASSWORD}, {"version", "1.0"}};
        seat_.says(mira);
        mira["type"] = "login";
        seat_.says(mira);
        seat_.name = MIRA;
        screen_.client.enter(seat_.last("login_result"), MIRA);
        screen_.client.bind(screen_.world, true);
        for (const char* name : {"Ann", "Bob", "Cid"}) strangers_.push_back(&table_.join(name, PASSWORD));
        strangers_.push_back(&table_.connect(another_address())); // who stays at the form
        pass(1s);
        record_ = seat_.record().fields();
        place_ = place();
        to_be_read_ = 0;
    }

    void play(const Deed& deed) {
        Seat*& stranger = strangers_[deed.who];
        const std::string line = replace_all(deed.line, "NEWEST", newest_listing_);
        for (int i = 0; i < deed.times && !stranger->closed(); ++i) {
            while (!table_.reception->may_speak(stranger->id)) pass(100ms);
            if (line.empty()) {
                come_back(stranger);
                continue;
            }
            const std::string type = text_or(decode_line(line, BadBytes::drop).packet, "type", "");
            note_costs(type, line, [&] { stranger->writes(line); });
            note_what_he_hears(*stranger); // or to keep hundreds of answers would seem the server's work
        }
        pass(deed.pause);
        for (Seat*& one : strangers_) {
            note_what_he_hears(*one);
            if (one->closed()) come_back(one);
        }
    }

    // Empty while she has none.
    std::string complaint() {
        if (seat_.closed()) return "her line was closed";
        if (on_her_line_ > Outbox::MAX_WAITING) return "her line is too slow for what she gets";
        if (to_be_read_ > MOST_TO_READ) return "so many lines and requests that nobody can read them";
        if (!said_in_her_name_.empty()) return "somebody heard in her name: " + said_in_her_name_;
        if (!locked_out_.empty()) return "somebody can't come back: " + locked_out_;
        if (place() != place_) return "she stands elsewhere: " + place();
        const json::object& record = seat_.record().fields();
        for (const auto& [key, value] : record) {
            if (!record_.contains(key) || record_.at(key) != value) return "her record changed: " + std::string(key);
        }
        return record.size() == record_.size() ? "" : "her record lost something";
    }

private:
    static constexpr const char *MIRA = "Mira", *PASSWORD = "which no packet names";
    static constexpr auto LONGEST_WAIT = 20s;
    static constexpr std::size_t LINE_BYTES_A_SECOND = 1'000'000; // of an ordinary one
    // What four strangers may have her read: their talk, and their requests.
    static constexpr double MOST_TO_READ = 80, READ_A_SECOND = 9;

    std::string place() {
        const PlayerRecord& record = seat_.record();
        return fmt::format("{},{} on {}", record.x(), record.y(), record.map());
    }

    template <class Work>
    void note_costs(const std::string& what, const std::string& line, Work&& work) {
        double server_ms = 0, client_ms = 0;
        add_time(server_ms, work);
        add_time(client_ms, [&] { hear(); });
        while (!screen_.sent.empty()) { // her client asks something in its turn
            add_time(server_ms, [&] {
                for (const json::object& packet : std::exchange(screen_.sent, {})) seat_.says(packet);
            });
            add_time(client_ms, [&] { hear(); });
        }
        // Some tables are loaded when they are first asked for. A server pays that once in its life.
        if (asked_for_.insert(what).second) return;
        for_server_.note(what, line, server_ms);
        for_client_.note(what, line, client_ms);
    }

    void pass(std::chrono::milliseconds time) {
        for (; time > 0ms; time -= 100ms) {
            const std::chrono::milliseconds step = std::min(time, 100ms);
            note_costs("(passing time)", "", [&] { table_.pass(step); });
            screen_.pass(step);
            screen_.client.update();
            const std::size_t sent = LINE_BYTES_A_SECOND * static_cast<std::size_t>(step.count()) / 1000;
            on_her_line_ -= std::min(on_her_line_, sent);
            to_be_read_ = std::max(0.0, to_be_read_ - READ_A_SECOND * static_cast<double>(step.count()) / 1000);
        }
    }

    void hear() {
        LineReader lines;
        lines.feed(*seat_.bytes);
        on_her_line_ += seat_.bytes->size();
        seat_.clear();
        while (const auto heard = lines.next()) {
            const json::object packet = decode_line(heard->text, BadBytes::replace).packet;
            screen_.client.receive(packet);
            const std::string type = text_or(packet, "type", "");
            if (is_one_of(type, {"chat", "friend_request", "party_invite_request"})) ++to_be_read_;
        }
    }

    // Who guesses passwords, or talks nonsense, holds up his neighbours at one address.
    std::string another_address() { return fmt::format("10.0.0.{}", ++visits_); }

    void come_back(Seat*& stranger) {
        const std::string name = stranger->name;
        stranger->leaves();
        stranger = &table_.connect(name.empty() ? another_address() : "127.0.0.1");
        if (name.empty()) return;
        stranger->name = name;
        const json::object login{{"type", "login"}, {"username", name}, {"password", PASSWORD}, {"version", "1.0"}};
        const auto gets_in = [&] {
            note_costs("(coming back)", "", [&] { stranger->says(login); });
            return bool_or(stranger->last("login_result"), "success", false);
        };
        if (gets_in()) return;
        pass(LONGEST_WAIT); // that the server asks of whoever comes again and again
        if (!gets_in()) locked_out_ = write_json(stranger->last("login_result"));
    }

    void note_what_he_hears(Seat& stranger) {
        if (contains(*stranger.bytes, MIRA) || contains(*stranger.bytes, "auction_result")) {
            for (const json::object& packet : stranger.heard()) {
                if (text_or(packet, "type", "") == "player_joined") continue; // so newcomers hear who is there
                for (const char* key : {"player_id", "username", "from", "from_name", "sender"}) {
                    const std::string speaker = text_or(packet, key, "");
                    if (equal_ignoring_case(trim(speaker), MIRA)) said_in_her_name_ = write_json(packet);
                }
                if (const json::object* listing = find_object(packet, "auction")) {
                    newest_listing_ = text_or(*listing, "auction_id", "");
                }
            }
        }
        stranger.clear();
    }

    const SeededChance chance_;
    Table table_;
    Screen screen_;
    Seat& seat_ = table_.connect();
    std::vector<Seat*> strangers_;
    int visits_ = 0;
    std::string newest_listing_;

    json::object record_;
    std::string place_, said_in_her_name_, locked_out_;
    double to_be_read_ = 0;
    std::size_t on_her_line_ = 0; // bytes that would wait there
    Costs &for_server_, &for_client_;
    std::set<std::string, std::less<>> asked_for_; // the types of packets so far
};

std::vector<Deed> plan(std::uint64_t seed) {
    StrangePackets strange(seed, {"Ann", "Bob", "Cid", "Eve", "Mira", "Mira", "Mira"});
    std::vector<Deed> deeds(PACKETS_OF_AN_EVENING);
    for (Deed& deed : deeds) {
        deed.who = strange.pick(4);
        if (strange.chance(0.5)) deed.pause = std::chrono::milliseconds(strange.pick(200));
        if (strange.chance(0.02)) deed.pause = std::chrono::seconds(strange.pick(60));
        if (strange.chance(0.01)) continue;
        deed.line = strange.packet();
        if (strange.chance(0.1) && deed.line.size() < 2000) deed.times = static_cast<int>(strange.pick(400));
    }
    return deeds;
}

// Plays the deeds up to her first complaint, and forgets the others.
std::string complaint_about(std::vector<Deed>& deeds, std::uint64_t seed, Costs& for_server, Costs& for_client) {
    Evening evening(seed, for_server, for_client);
    for (std::size_t i = 0; i < deeds.size(); ++i) {
        evening.play(deeds[i]);
        if (std::string complaint = evening.complaint(); !complaint.empty()) {
            deeds.resize(i + 1);
            return complaint;
        }
    }
    return {};
}

// Leaves out whatever she complains without: halves first, single deeds at last.
void shorten(std::vector<Deed>& deeds, std::uint64_t seed) {
    Costs ignored;
    for (std::size_t part = deeds.size() / 2; part > 0; part /= 2) {
        for (std::size_t start = 0; start < deeds.size();) {
            std::vector<Deed> fewer = deeds;
            const auto from = fewer.begin() + static_cast<std::ptrdiff_t>(start);
            fewer.erase(from, from + static_cast<std::ptrdiff_t>(std::min(part, deeds.size() - start)));
            if (complaint_about(fewer, seed, ignored, ignored).empty()) {
                start += part;
            } else {
                deeds = std::move(fewer);
            }
        }
    }
}

TEST(Strangers, DoNothingToWhoSitsIdle) {
    keep_freed_memory(); // as the server's program does
    set_log_sink([](std::string_view) {});
    Costs for_server, for_client;
    // Some tables are made when they are first needed, and draw from chance, which no evening's seed would repeat.
    Evening(0, for_server, for_client);
    const std::int64_t packets = int_setting("QM_FUZZ_ROUNDS", 3000, 1);
    const auto first = static_cast<std::uint64_t>(int_setting("QM_FUZZ_SEED", 1, 1));
    for (std::uint64_t evening = 0; evening * PACKETS_OF_AN_EVENING < static_cast<std::uint64_t>(packets); ++evening) {
        const std::uint64_t seed = first + evening;
        fmt::print(stderr, "QM_FUZZ_SEED={}\n", seed); // the last one, should the program die
        std::vector<Deed> deeds = plan(seed);
        std::string complaint = complaint_about(deeds, seed, for_server, for_client);
        if (complaint.empty()) continue;
        shorten(deeds, seed);
        for (const Deed& deed : deeds) {
            complaint += fmt::format("\n{} times from {}, then {} ms: {}", deed.times, deed.who, deed.pause.count(),
                                     shortened(deed.line));
        }
        ADD_FAILURE() << "QM_FUZZ_SEED=" << seed << ": " << complaint;
        break;
    }
    set_log_sink({});
    for_server.print("the server");
    for_client.print("a client");
}

} // namespace
} // namespace qm
