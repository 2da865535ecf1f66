#pragma once

#include <fmt/format.h>

#include <memory>
#include <string>
#include <vector>

#include "base/clock.h"
#include "engine/sound/mixer.h"

namespace qm {

struct NamedSound final : Mixer::Sound {
    explicit NamedSound(std::string file) : name(std::move(file)) {}
    std::string name;
};

// Notes down what it is told. In the test's pack each sound's content is its name.
struct NotedMixer : Mixer {
    explicit NotedMixer(std::vector<std::string>& list) : notes(list) {}

    void play_music(const File& file, double volume, const Entry& entry) override {
        if (*file == "damaged") throw SoundError("no music");
        notes.push_back(fmt::format("{} {:.2f}{}", *file, volume, entry.repeats ? " for ever" : ""));
        if (entry.halfway) notes.back() += " from the middle";
        if (entry.place > 0ms) notes.back() += fmt::format(" from {}", entry.place.count());
        if (entry.fade_in > 0ms) notes.back() += fmt::format(" in {}", entry.fade_in.count());
        music = true;
    }
    // The fade takes no time here.
    void stop_music(Duration fade_out) override {
        notes.push_back(fmt::format("fade {}", fade_out.count()));
        music = false;
    }
    Duration music_place() const override { return place; }
    void set_music_volume(double volume) override { notes.push_back(fmt::format("music at {:.2f}", volume)); }
    std::shared_ptr<const Sound> decode(const std::string& file) override {
        notes.push_back("decode " + file);
        if (file == "damaged") throw SoundError("no sound");
        return std::make_shared<NamedSound>(file);
    }
    void play(const std::shared_ptr<const Sound>& sound, double volume) override {
        notes.push_back(fmt::format("{} {:.2f}", static_cast<const NamedSound&>(*sound).name, volume));
    }
    void play_ambient(const std::shared_ptr<const Sound>& sound, double volume, bool) override {
        play(sound, volume);
        ambient = true;
    }
    void stop_ambient(Duration) override { notes.push_back("quiet"); }
    void set_ambient_volume(double volume) override { notes.push_back(fmt::format("ambient at {:.2f}", volume)); }
    bool music_plays() const override { return music; }
    bool ambient_plays() const override { return ambient; }
    std::string description() const override { return "noted"; }
    bool is_lost() const override { return lost; }

    std::vector<std::string>& notes;
    bool music = false, ambient = false, lost = false;
    Duration place{};
};

} // namespace qm
