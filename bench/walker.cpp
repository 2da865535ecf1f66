/*
 * Plays the client's side of a connection at little cost and counts what the server sends. The
 * constructor logs in, and from then on the owner calls live() to send and read() to receive.
 * read() cuts the bytes into lines for line(), which looks only at how they begin. step() notes
 * the time under a sequence number, and line() finds it again when the walker's own move comes
 * back, which gives one entry of echo_ms. No lock guards this, so a walker and its Counts belong
 * to one thread at a time.
 */
#include "walker.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

namespace qm {

void Counts::count(std::string_view line) {
    ++lines;
    constexpr std::string_view HEAD = R"({"type":")";
    if (!line.starts_with(HEAD)) return;
    // For {"type":"pong"} the head is 9 characters long and the next quote is at 13, so 4
    // characters are taken. Without a closing quote, substr stops at the end of the line.
    const std::string_view type = line.substr(HEAD.size(), line.find('"', HEAD.size()) - HEAD.size());
    // The map compares with a string_view directly, so a std::string is made only for the first
    // line of a type. The 1 added to the size is the newline that read() has cut off.
    const auto known = bytes_of.find(type);
    (known == bytes_of.end() ? bytes_of[std::string(type)] : known->second) += line.size() + 1;
    if (type == "battle_active_turn") ++turns;
}

void Counts::add(const Counts& other) {
    bytes += other.bytes, lines += other.lines, moves += other.moves, steps += other.steps, turns += other.turns;
    // The single times are joined rather than averaged, since a median of several threads can't be
    // had from their medians.
    echo_ms.insert(echo_ms.end(), other.echo_ms.begin(), other.echo_ms.end());
    for (const auto& [type, size] : other.bytes_of) bytes_of[type] += size;
}

// Of 5 times, 0.5 gives place 0.5 * 4 = 2, the third smallest. Works on a copy, because
// nth_element changes the order. Gives 0 if no step was answered.
double Counts::echo(double part) const {
    if (echo_ms.empty()) return 0;
    std::vector<double> all = echo_ms;
    const auto place = all.begin() + static_cast<std::ptrdiff_t>(part * static_cast<double>(all.size() - 1));
    std::nth_element(all.begin(), place, all.end());
    return *place;
}

Walker::Walker(const std::string& name, const MeasuredServer& server, const TlsContext& context,
               const std::string& own_ip)
    : link(server.port(), context, own_ip),
      own_start_(fmt::format(R"({{"type":"player_move","player_id":"{}",)", name)) {
    link.write(fmt::format(R"({{"type":"login","username":"{}","password":"{}","version":"9999"}})"
                           "\n",
                           name, MeasuredServer::PASSWORD));
}

// Pastimes come first, and a fight holds back the steps. next_step_ stands still meanwhile, so
// afterwards each call makes up one missed step until the walker is on time again.
void Walker::live(Tick now, Tick::duration pause, std::minstd_rand& chance, Counts& counts) {
    if (pastimes) {
        std::string lines;
        pastimes->live(now, lines);
        if (!lines.empty()) link.write(lines);
        if (pastimes->fights()) return;
    }
    // The first step falls at a random point within one pause, so that walkers who begin together
    // don't step together: with 250 ms and a remainder of 400 it comes after 100 ms.
    if (next_step_ == Tick{}) next_step_ = now + pause * (chance() % 1000) / 1000;
    if (now < next_step_) return;
    // Counted from when the step was due, not from now, so late calls don't lower the rate.
    next_step_ += pause;
    step(now, chance);
    ++counts.steps;
}

void Walker::step(Tick now, std::minstd_rand& chance) {
    const int direction = static_cast<int>(chance() % 4);
    // The times lie in a ring of 512 places: step 513 takes the place of step 1. An echo is
    // measured rightly as long as it comes before 512 further steps are sent.
    sent_[++seq_ % sent_.size()] = now;
    link.write(fmt::format(R"({{"type":"move","dx":{},"dy":{},"seq":{}}})"
                           "\n",
                           direction == 0   ? 1
                           : direction == 1 ? -1
                                            : 0,
                           direction == 2   ? 1
                           : direction == 3 ? -1
                                            : 0,
                           seq_));
}

void Walker::ask() {
    asks_ = true;
    link.write("{\"type\":\"ping\"}\n");
}

// The limit is checked between reads only, so the result can exceed it by up to one buffer. A read
// that yields nothing ends the loop.
std::size_t Walker::read(std::vector<char>& buffer, Counts& counts, std::size_t most) {
    std::size_t taken = 0;
    while (taken < most) {
        const std::size_t count = link.read(buffer.data(), buffer.size());
        if (count == 0) break;
        taken += count;
        std::string_view bytes(buffer.data(), count);
        for (auto end = bytes.find('\n'); end != std::string_view::npos; end = bytes.find('\n')) {
            if (rest_.empty()) {
                // A line that lies whole in the buffer is looked at in place; only one split
                // between two reads is put together in rest_.
                line(bytes.substr(0, end), counts);
            } else {
                rest_.append(bytes, 0, end);
                line(rest_, counts);
                rest_.clear();
            }
            bytes.remove_prefix(end + 1);
        }
        // What follows the last newline is the beginning of a line, and waits for the next read,
        // which may also be in a later call.
        rest_.append(bytes);
    }
    counts.bytes += taken;
    return taken;
}

void Walker::line(std::string_view text, Counts& counts) {
    counts.count(text);
    if (pastimes) pastimes->hear(text, tick_now());
    if (!text.starts_with(R"({"type":"player_move")")) {
        if (text.starts_with(R"({"type":"login_result","success":true)")) in_game = true;
        if (text.starts_with(R"({"type":"pong")")) asks_ = false;
        return;
    }
    ++counts.moves;
    constexpr std::string_view KEY = "\"client_seq\":";
    // own_start_ includes the quote and comma after the name, so walker_1 doesn't take a move of
    // walker_10 for his own. Moves of others are counted, but not timed.
    const auto place = text.starts_with(own_start_) ? text.find(KEY) : std::string_view::npos;
    if (place == std::string_view::npos) return;
    std::uint64_t seq = 0;
    // Reading stops at the first character that isn't a digit, so the end of the line serves as
    // the limit.
    std::from_chars(text.data() + place + KEY.size(), text.data() + text.size(), seq);
    counts.echo_ms.push_back(std::chrono::duration<double, std::milli>(tick_now() - sent_[seq % sent_.size()]).count());
}

} // namespace qm
