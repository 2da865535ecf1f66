#include "engine/sound/audio.h"

#include <algorithm>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"

namespace qm {

namespace {

constexpr auto FADE_OUT = 250ms, FADE_FOR_JINGLE = 150ms;
constexpr auto FADE_FOR_FIGHT = 360ms; // while the map whirls away

bool is_sound(std::string_view path) {
    constexpr std::string_view ENDINGS[] = {".ogg", ".mp3", ".wav", ".mid", ".mp4"};
    return path.starts_with("sounds/") &&
           std::any_of(std::begin(ENDINGS), std::end(ENDINGS), [&](auto ending) { return path.ends_with(ending); });
}

} // namespace

AudioManager::AudioManager(const Assets& assets, Loudspeakers loudspeakers)
    : assets_(assets), loudspeakers_(std::move(loudspeakers)) {
    rescan();
    update({});
}

AudioManager::~AudioManager() {
    if (mixer_) let_go();
}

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
    for (const char* soon : {"login_bgm", "battle_bgm"}) read_ahead(find(soon)); // nothing announces a fight
}

void AudioManager::set_volumes(const Volumes& volumes) {
    const auto held = [](double value) { return value > 0 ? std::min(value, 1.0) : 0.0; };
    volumes_ = {held(volumes.master), held(volumes.music), held(volumes.sfx), volumes.muted};
    if (!mixer_) return;
    mixer_->set_music_volume(playing_.is_jingle ? sfx_volume() : music_volume());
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

// "caveroute1" has its own, or shares that of the caves.
std::string AudioManager::find_bgm_for_map(std::string_view map) const {
    for (std::string_view name = map; !name.empty(); name.remove_suffix(1)) {
        if (std::string file = find(fmt::format("map_{}_bgm", name)); !file.empty()) return file;
    }
    std::string file = find("world_bgm");
    if (file.empty()) log_line("[AUDIO][INFO] No BGM for map '{}', and no world_bgm fallback in pack.", map);
    return file;
}

void AudioManager::play_login_bgm() {
    change_music({.file = find_bgm("login_bgm"), .kind = "stem", .asked = "login_bgm", .fade_in = 800ms}, FADE_OUT);
}
void AudioManager::play_battle_bgm() {
    const bool halfway = fights_++ % 2 == 1;
    change_music(
        {.file = find_bgm("battle_bgm"), .kind = "stem", .asked = "battle_bgm", .fade_in = 400ms, .halfway = halfway},
        FADE_FOR_FIGHT);
}
void AudioManager::play_bgm_for_map(std::string_view map, Duration fade_in) {
    change_music(
        {.file = find_bgm_for_map(map), .kind = "map", .asked = lower(map), .fade_in = fade_in, .goes_on = true},
        FADE_OUT);
}
void AudioManager::stop_bgm() { change_music({}, FADE_OUT); }

void AudioManager::play_jingle(std::string_view stem) {
    std::string file = find_sfx(stem);
    if (!mixer_ || file.empty()) return;
    read_ahead(file);
    interrupt_tune();
    jingle_ = {.file = std::move(file), .kind = "stem", .asked = std::string(stem), .is_jingle = true};
    make_room_for(jingle_, FADE_FOR_JINGLE);
}

// What plays comes next, from the place that it has reached.
void AudioManager::interrupt_tune() {
    if (tune_ || playing_.file.empty() || playing_.is_jingle) return;
    tune_ = playing_;
    tune_->goes_on = true;
    tune_->follows = tune_->halfway = false;
}

void AudioManager::read_ahead(const std::string& file) {
    if (is_silent() || file.empty() || music_files_.contains(file)) return;
    const auto read = [this, path = files_.at(file)] {
        return std::make_shared<const std::string>(assets_.read_bytes(path));
    };
    music_files_.emplace(file, std::async(std::launch::async, read));
}

void AudioManager::change_music(Piece tune, Duration fade_out) {
    if (is_silent()) return;
    tune_.reset();
    if (tune.goes_on && tune.file == playing_.file) return;
    read_ahead(tune.file);
    const bool waits = tune.goes_on && (jingle_ || playing_.is_jingle); // a jingle is heard to its end
    if (!tune.file.empty()) tune_ = std::move(tune);
    if (waits) return;
    jingle_.reset();
    if (mixer_) make_room_for(tune_, fade_out);
}

void AudioManager::make_room_for(std::optional<Piece>& next, Duration fade_out) {
    const bool plays = mixer_->music_plays();
    if (!playing_.file.empty()) {
        leave_music();
        mixer_->stop_music(fade_out);
    }
    if (next) next->follows = plays;
    if (!next) {
        log_line("[AUDIO][BGM] fadeout {}ms", fade_out.count());
    } else if (plays) {
        log_line("[AUDIO][XFADE] fade-out {}ms -> {} '{}'", fade_out.count(), next->kind, next->asked);
    } else {
        log_line("[AUDIO][XFADE] nothing playing; starting {} '{}' immediately", next->kind, next->asked);
    }
}

void AudioManager::leave_music() {
    if (!playing_.file.empty() && !playing_.is_jingle) places_[playing_.file] = mixer_->music_place();
    playing_ = {};
}

void AudioManager::update(Tick now) {
    if (mixer_ && mixer_->is_lost()) {
        log_line("[AUDIO][WARN] the loudspeakers are gone.");
        let_go();
    }
    if (!mixer_) take_up(loudspeakers_.look(now));
    std::optional<Piece>& next = jingle_ ? jingle_ : tune_;
    if (!mixer_ || !next || mixer_->music_plays()) return;
    read_ahead(next->file);
    const bool is_read = music_files_.at(next->file).wait_for(0s) == std::future_status::ready;
    if (is_read) start(*std::exchange(next, std::nullopt));
}

void AudioManager::take_up(std::unique_ptr<Mixer> mixer) {
    mixer_ = std::move(mixer);
    if (mixer_ && !ambient_.empty()) play_ambient(std::exchange(ambient_, {}));
}

void AudioManager::let_go() {
    interrupt_tune();
    leave_music();
    jingle_.reset();
    if (!ambient_loops_) ambient_.clear();
    loudspeakers_.close(std::move(mixer_));
}

void AudioManager::start(const Piece& piece) {
    const bool plays = guarded(fmt::format("[AUDIO][ERR] music_load/play failed for '{}':", piece.file), [&] {
        const double volume = piece.is_jingle ? sfx_volume() : music_volume();
        const Duration place = piece.goes_on ? places_[piece.file] : 0ms;
        if (piece.follows) {
            log_line("[AUDIO][XFADE] fade-out done; starting {}='{}' (fade-in={}ms)", piece.kind, piece.asked,
                     piece.fade_in.count());
        }
        mixer_->play_music(
            music_files_.at(piece.file).get(), volume,
            {.place = place, .fade_in = piece.fade_in, .halfway = piece.halfway, .repeats = !piece.is_jingle});
        playing_ = piece;
        log_line("[AUDIO][BGM] Playing '{}' from {:.1f}s vol={:.2f}", piece.file, double(place.count()) / 1000, volume);
    });
    if (!plays) music_files_.erase(piece.file); // maybe the disk was away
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
    if (!mixer_) {
        ambient_ = loop ? stem : std::string_view();
        ambient_loops_ = loop;
        return;
    }
    if (equal_ignoring_case(stem, ambient_) && mixer_->ambient_plays()) return;
    const std::string file = find_sfx(stem);
    if (file.empty()) return;
    const auto sound = load(file);
    if (!sound) return;
    mixer_->play_ambient(sound, sfx_volume(), loop);
    ambient_ = stem;
    ambient_loops_ = loop;
    log_line("[AUDIO][AMBIENT] play '{}' loop={}", file, loop);
}

void AudioManager::stop_ambient(Duration fade_out) {
    ambient_.clear();
    if (mixer_) mixer_->stop_ambient(fade_out);
}

} // namespace qm
