/*
 * Works out from the clock which part of which piece has been heard, without making a sound. The
 * speakers keep the present piece as a start, a place and an end, and settling hands the stretch
 * since the last reckoning to the listener, who counts it second by second for each tune. So they
 * have to settle before a new piece replaces the old one, and before the counts are read.
 */
#include "pilgrim/listener.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/assets.h"
#include "base/little_endian.h"

namespace qm {
namespace {

using Duration = Mixer::Duration;

// An Ogg file's last page names the number of samples up to its end.
Duration length_of(const std::string& ogg) {
    // The number takes eight bytes from there, so a page cut off before its end falls back to ten
    // seconds, as does a file without any page.
    constexpr std::size_t COUNT = 6; // where it stands in a page
    const std::size_t page = ogg.rfind("OggS");
    if (page == std::string::npos || ogg.size() < page + COUNT + 8) return 10s;
    // Samples become milliseconds at 44,100 a second: 441,000 of them are 10,000 ms.
    return Duration(from_little_endian<std::uint64_t>(ogg.data() + page + COUNT) * 1000 / 44'100);
}

bool is_jingle(std::string_view name) { return name == "victory" || name == "level_up"; }
// These begin anew each time.
bool is_of_a_map(std::string_view name) { return !is_jingle(name) && name != "login_bgm" && name != "battle_bgm"; }

// Parts of a second are cut off, so 125.9 seconds give 2:05.
std::string minutes(Duration time) {
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(time).count();
    return fmt::format("{}:{:02}", seconds / 60, seconds % 60);
}

// Nothing is decoded. The name is all that play() needs, and its cast relies on each sound coming
// from decode() here.
struct NamedSound final : Mixer::Sound {
    explicit NamedSound(std::string its_name) : name(std::move(its_name)) {}
    const std::string name;
};

} // namespace

class Loudspeakers final : public Mixer {
public:
    explicit Loudspeakers(Listener& listener) : listener_(listener) {}

    void play_music(const File& file, double, const Entry& entry) override {
        // Has to come first: the lines below overwrite the name, place and end that the old piece
        // is reckoned by.
        settle();
        name_ = listener_.name_of(*file);
        begun_ = heard_until_ = listener_.clock_();
        length_ = length_of(*file);
        place_ = entry.halfway ? length_ / 2 : entry.place;
        // A piece of 60 seconds that begins at 20 ends after 40. One that repeats plays until
        // stop_music() sets an end.
        ends_ = entry.repeats ? Tick::max() : begun_ + length_ - place_;
        listener_.begins(name_, place_, length_);
    }
    Duration music_place() const override { return place_at(listener_.clock_()); }
    // The earlier end wins, so a stop can't prolong a piece that is nearly over or already fading.
    void stop_music(Duration fade_out) override { ends_ = std::min(ends_, listener_.clock_() + fade_out); }
    bool music_plays() const override { return listener_.clock_() < ends_; }
    void set_music_volume(double) override {}

    std::shared_ptr<const Sound> decode(const std::string& file) override {
        return std::make_shared<NamedSound>(listener_.name_of(file));
    }
    void play(const std::shared_ptr<const Sound>& sound, double) override {
        const std::string& name = static_cast<const NamedSound&>(*sound).name;
        // A new level of somebody else is no more than a sound.
        if (name == "victory" && music_plays()) listener_.clashes_.push_back(name + " over " + name_);
    }
    void play_ambient(const std::shared_ptr<const Sound>&, double, bool) override { rains_ = true; }
    void stop_ambient(Duration) override { rains_ = false; }
    bool ambient_plays() const override { return rains_; }
    void set_ambient_volume(double) override {}
    std::string description() const override { return "a pilgrim's"; }

    // Tells the listener what he has heard by now.
    void settle() {
        // What lies after the end isn't heard. Before the first piece both the end and
        // heard_until_ are at zero, so nothing is reported.
        const Tick now = std::min(listener_.clock_(), ends_);
        if (now <= heard_until_) return;
        listener_.has_heard(name_, place_at(heard_until_), std::chrono::duration_cast<Duration>(now - heard_until_));
        heard_until_ = now;
    }

private:
    // Wraps around at the end: a piece of 60 seconds begun at 50 is at 20 half a minute later. A
    // length of zero is kept away from the modulo.
    Duration place_at(Tick now) const {
        return length_ > 0ms ? (place_ + std::chrono::duration_cast<Duration>(now - begun_)) % length_ : 0ms;
    }

    Listener& listener_;
    std::string name_;
    Tick begun_{}, heard_until_{}, ends_{};
    Duration place_{}, length_{};
    bool rains_ = false;
};

// The caller owns the mixer and the listener keeps a bare pointer to it, so it must still live
// when print() or complaints() settles the last piece.
std::unique_ptr<Mixer> Listener::loudspeakers(std::function<Tick()> clock) {
    clock_ = std::move(clock);
    started_ = clock_();
    auto made = std::make_unique<Loudspeakers>(*this);
    speakers_ = made.get();
    return made;
}

// The mixer is handed bytes and no path, so the whole content is the key. The table is filled at
// the first call, and content that isn't among the sounds throws std::out_of_range.
std::string Listener::name_of(const std::string& file) {
    if (names_.empty()) {
        const Assets assets = Assets::find();
        for (const std::string& path : assets.list("sounds")) {
            const std::size_t start = path.rfind('/') + 1;
            names_.emplace(assets.read_bytes(path), path.substr(start, path.rfind('.') - start));
        }
    }
    return names_.at(file);
}

void Listener::begins(const std::string& name, Duration place, Duration length) {
    Tune& tune = tunes_[name];
    ++tune.begins;
    tune.length = length;
    // One more than the whole seconds, for the part that is left over: 90.5 seconds need 91
    // places. So the list is never empty, which the modulo in has_heard() and the minmax in
    // print() depend on.
    tune.heard.resize(static_cast<std::size_t>(length / 1s) + 1);
    if (!tells_) return;
    const auto now = std::chrono::duration_cast<Duration>(clock_() - started_);
    fmt::print("{:>14} {} from {}\n", minutes(now), name, minutes(place));
}

void Listener::has_heard(const std::string& name, Duration from, Duration time) {
    Tune& tune = tunes_[name];
    tune.time += time;
    // Seconds that are only touched count too: 2 seconds from 3.5 on mark the third, fourth and
    // fifth. Past the last place it goes on at the first.
    for (auto second = from / 1s; second <= (from + time) / 1s; ++second) {
        ++tune.heard[static_cast<std::size_t>(second) % tune.heard.size()];
    }
}

void Listener::print() {
    if (speakers_) speakers_->settle();
    fmt::print("{:<20}{:>7}{:>8}{:>8}  {}\n", "music", "length", "begins", "heard", "each second");
    for (const auto& [name, tune] : tunes_) {
        const auto [least, most] = std::ranges::minmax(tune.heard);
        fmt::print("{:<20}{:>7}{:>8}{:>8}  {} to {} times\n", name, minutes(tune.length), tune.begins,
                   minutes(tune.time), least, most);
    }
}

std::vector<std::string> Listener::complaints() {
    if (speakers_) speakers_->settle();
    if (tunes_.empty()) return {"he hears nothing"};
    std::vector<std::string> found = clashes_;
    for (const auto& [name, tune] : tunes_) {
        // Each second counts once here, however often it was heard.
        const auto known = Duration(1s) * std::ranges::count_if(tune.heard, [](int times) { return times > 0; });
        const auto faded = 500ms * tune.begins; // what sounds during a fade is heard again after it
        // A tune of 90 seconds that began twice and was heard for 60 should have shown 59
        // different ones. With the 2 seconds of tolerance, fewer than 57 are a complaint.
        if (is_of_a_map(name) && known + 2s < std::min(tune.time - faded, tune.length))
            found.push_back(
                fmt::format("in {} of {} only {} different ones were heard", minutes(tune.time), name, minutes(known)));
    }
    return found;
}

} // namespace qm
