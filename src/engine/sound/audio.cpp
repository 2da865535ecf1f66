#include "engine/sound/audio.h"

#include <algorithm>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"

namespace qm {

namespace {

bool is_sound(std::string_view path) {
    constexpr std::string_view ENDINGS[] = {".ogg", ".mp3", ".wav", ".mid", ".mp4"};
    return path.starts_with("sounds/") &&
           std::any_of(std::begin(ENDINGS), std::end(ENDINGS), [&](auto ending) { return path.ends_with(ending); });
}

std::unique_ptr<Mixer> open_own_mixer() {
    std::unique_ptr<Mixer> mixer;
    if (guarded("[AUDIO][ERR] mixer.init() failed:", [&] { mixer = open_mixer(); })) {
        log_line("[AUDIO] mixer initialized: {}", mixer->description());
    }
    return mixer;
}

} // namespace

AudioManager::AudioManager(const Assets& assets, std::unique_ptr<Mixer> mixer)
    : assets_(assets), mixer_(std::move(mixer)) {
    rescan();
}

AudioManager::AudioManager(const Assets& assets) : AudioManager(assets, open_own_mixer()) {}

void AudioManager::rescan() {
    files_.clear();
    missing_.clear();
    std::erase_if(sounds_, [](const auto& entry) { return entry.second == nullptr; });
    if (!assets_.pack()) return log_line("[AUDIO][ERR] rescan: no pack available.");
    for (const std::string& path : assets_.pack()->list()) {
        const std::string lower_path = lower(path);
        if (is_sound(lower_path)) files_.emplace(lower_path.substr(lower_path.rfind('/') + 1), path);
    }
    log_line("[AUDIO] indexed {} sound file(s) from pack.", files_.size());
}

void AudioManager::set_volumes(const Volumes& volumes) {
    const auto held = [](double value) { return value > 0 ? std::min(value, 1.0) : 0.0; };
    volumes_ = {held(volumes.master), held(volumes.music), held(volumes.sfx), volumes.muted};
    if (!mixer_) return;
    mixer_->set_music_volume(music_volume());
    mixer_->set_ambient_volume(sfx_volume());
    log_line("[AUDIO] applied vols -> music:{:.2f} sfx:{:.2f}", music_volume(), sfx_volume());
}

void AudioManager::update_from_options(const json::object& options) {
    set_volumes({real_or(options, "Master Volume", volumes_.master), real_or(options, "Music Volume", volumes_.music),
                 real_or(options, "SFX Volume", volumes_.sfx), bool_or(options, "Mute All", volumes_.muted)});
    log_line("[AUDIO] from options: master={:.2f} music={:.2f} sfx={:.2f} muted={}", volumes_.master, volumes_.music,
             volumes_.sfx, volumes_.muted ? "True" : "False");
}

double AudioManager::music_volume() const { return volumes_.muted ? 0 : volumes_.master * volumes_.music; }
double AudioManager::sfx_volume() const { return volumes_.muted ? 0 : volumes_.master * volumes_.sfx; }

// A name of exactly this stem wins. Among several the first in the alphabet does.
std::string AudioManager::find(std::string_view stem) const {
    const std::string asked = lower(stem);
    if (asked.empty()) return {};
    std::string longer, with_ending;
    for (auto file = files_.lower_bound(asked); file != files_.end() && file->first.starts_with(asked); ++file) {
        const std::size_t length = file->first.rfind('.');
        if (length == asked.size()) return file->first;
        std::string& kind = length > asked.size() ? longer : with_ending;
        if (kind.empty()) kind = file->first;
    }
    return longer.empty() ? with_ending : longer;
}

std::string AudioManager::find_bgm(std::string_view stem) const {
    std::string file = find(stem);
    if (file.empty()) log_line("[AUDIO][INFO] No BGM matching stem '{}' in pack.", stem);
    return file;
}

std::string AudioManager::find_bgm_for_map(std::string_view map) const {
    std::string file = find(fmt::format("map_{}_bgm", map));
    if (file.empty()) file = find("world_bgm");
    if (file.empty()) log_line("[AUDIO][INFO] No BGM for map '{}', and no world_bgm fallback in pack.", map);
    return file;
}

void AudioManager::play_login_bgm(Duration fade_in) { play_bgm(find_bgm("login_bgm"), fade_in); }
void AudioManager::play_battle_bgm(Duration fade_in) { play_bgm(find_bgm("battle_bgm"), fade_in); }
void AudioManager::play_bgm_for_map(std::string_view map, Duration fade_in) {
    play_bgm(find_bgm_for_map(map), fade_in);
}

void AudioManager::play_bgm(const std::string& file, Duration fade_in) {
    if (!mixer_ || file.empty()) return;
    guarded(fmt::format("[AUDIO][ERR] music_load/play failed for '{}':", file), [&] {
        mixer_->play_music(assets_.read_bytes(files_.at(file)), music_volume(), fade_in);
        transition_.reset(); // or an older wish would soon take this one's place
        log_line("[AUDIO][BGM] Playing '{}' vol={:.2f} fade={}ms", file, music_volume(), fade_in.count());
    });
}

void AudioManager::transition_bgm_for_map(std::string_view map, Tick now, Duration fade_out, Duration fade_in) {
    std::string file = find_bgm_for_map(map);
    if (!mixer_) return;
    transition_.reset();
    if (!mixer_->music_plays()) {
        log_line("[AUDIO][XFADE] nothing playing; starting map '{}' immediately", map);
        return play_bgm(file, fade_in);
    }
    mixer_->stop_music(fade_out);
    log_line("[AUDIO][XFADE] fade-out {}ms -> map '{}'", fade_out.count(), map);
    transition_ = {std::move(file), now + fade_out, fade_in};
}

void AudioManager::update(Tick now) {
    if (!transition_ || now < transition_->ready_at) return;
    const Transition due = *std::exchange(transition_, std::nullopt);
    play_bgm(due.file, due.fade_in);
}

std::string AudioManager::find_sfx(std::string_view stem) {
    std::string file = find(stem);
    if (file.empty() && !missing_.contains(stem)) {
        missing_.emplace(stem);
        log_line("[AUDIO][SFX][INFO] no sfx for '{}' in pack.", stem);
    }
    return file;
}

std::shared_ptr<const Mixer::Sound> AudioManager::load(const std::string& file) {
    const auto [place, is_new] = sounds_.try_emplace(file);
    if (is_new) {
        guarded(fmt::format("[AUDIO][SFX][ERR] load failed '{}':", file), [&, &sound = place->second] {
            sound = mixer_->decode(assets_.read_bytes(files_.at(file)));
            log_line("[AUDIO][SFX] cached '{}'", file);
        });
    }
    return place->second;
}

void AudioManager::play_sfx(std::string_view stem) {
    if (!mixer_) return;
    const std::string file = find_sfx(stem);
    if (file.empty()) return;
    const auto sound = load(file);
    if (!sound) return;
    mixer_->play(sound, sfx_volume());
    log_line("[AUDIO][SFX] play '{}' vol={:.2f}", file, sfx_volume());
}

void AudioManager::play_ambient(std::string_view stem, bool loop) {
    if (!mixer_ || (equal_ignoring_case(stem, ambient_) && mixer_->ambient_plays())) return;
    const std::string file = find_sfx(stem);
    if (file.empty()) return;
    const auto sound = load(file);
    if (!sound) return;
    mixer_->play_ambient(sound, sfx_volume(), loop);
    ambient_ = stem;
    log_line("[AUDIO][AMBIENT] play '{}' loop={}", file, loop);
}

void AudioManager::stop_ambient(Duration fade_out) {
    ambient_.clear();
    if (mixer_) mixer_->stop_ambient(fade_out);
}

} // namespace qm
