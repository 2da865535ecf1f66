/*
 * Plays effects over time: trigger starts one, update moves all of them on, and draw paints the
 * frames that update chose. The list of active effects is shared by all three and stays in the
 * order of starting, which the search for duplicates relies on. Options that the caller left open
 * are filled in from the sheet before an effect joins the list, so later steps read them without
 * asking. Where an effect lies is worked out anew at each drawing, so it follows a moving target.
 */
#include "engine/effects.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/numbers.h"

namespace qm {
namespace {

// Afterwards duration, scale, blend, loop and both flips have a value, which update, draw and the
// log rely on. The duration is at least 1 ms because update divides by it. An offset can't be left
// open, so (0, 0) counts as not given and takes the sheet's.
void complete(EffectOptions& options, const EffectSheet& sheet) {
    options.duration = std::max(options.duration.value_or(sheet.duration()), 1ms);
    options.scale = options.scale.value_or(sheet.scale);
    if (options.scale == 0) options.scale = 1;
    options.blend = options.blend.value_or(sheet.blend);
    options.loop = options.loop.value_or(sheet.loop);
    options.flip_h = options.flip_h.value_or(sheet.flip_h);
    options.flip_v = options.flip_v.value_or(sheet.flip_v);
    if (options.offset == Point{}) options.offset = sheet.offset;
}

// A fixed position on either side decides alone. Otherwise an empty target matches nothing, not
// even another empty one. Offsets are compared as complete() left them.
bool same_place(const EffectOptions& a, const EffectOptions& b) {
    if (a.fixed_pos || b.fixed_pos) return a.fixed_pos == b.fixed_pos;
    return !a.target.empty() && a.target == b.target && a.anchor == b.anchor && a.offset == b.offset;
}

// A fixed position goes before the anchor. For EffectAnchor::point the offset is itself the place.
// In the other cases the caller's function is asked, and may know no place.
std::optional<Point> anchor_of(const EffectOptions& options, const EffectManager::Places& places) {
    if (options.fixed_pos) return options.fixed_pos;
    if (options.anchor == EffectAnchor::point) return options.offset;
    return places(options.anchor == EffectAnchor::source ? options.source : options.target);
}

// These two are for the log.
std::string text_of(std::optional<Point> point) { return point ? fmt::format("({}, {})", point->x, point->y) : "none"; }

// Needs options that went through complete(), since it reads them without a check.
std::string text_of(const EffectOptions& options) {
    constexpr std::string_view ANCHORS[] = {"target", "source", "point"};
    return fmt::format("dur={}ms loop={} scale={} anchor={} offset={}", options.duration->count(), *options.loop,
                       *options.scale, ANCHORS[std::size_t(options.anchor)], text_of(options.offset));
}

} // namespace

std::optional<EffectManager::Id> EffectManager::trigger(std::string_view name, Tick now, EffectOptions options) {
    EffectSheetPtr sheet = sheets_.get(name);
    if (!sheet) {
        log_.step("trigger '{}' -> NO FRAMES (skipped)", name);
        return std::nullopt;
    }
    complete(options, *sheet);
    // The caller gets the id of the effect that already runs. Both callers then share it, and a
    // stop by one ends it for the other.
    if (const Effect* twin = just_begun(name, now, options)) {
        log_.step("skip dup '{}' {}", name,
                  options.fixed_pos ? "at " + text_of(options.fixed_pos) : "on target '" + options.target + "'");
        return twin->id;
    }
    log_.detail("Effect init '{}' frames={} {}", name, sheet->frames.size(), text_of(options));
    log_.step("TRIGGER '{}': frames={} fps={} {} blend={} src={} tgt={} fixed_pos={} active={}", name,
              sheet->frames.size(), sheet->fps, text_of(options), options.blend == Blend::alpha ? "normal" : "add",
              options.source, options.target, text_of(options.fixed_pos), active_.size() + 1);
    // Comes after the log lines, which still need the sheet and the options that are moved here.
    active_.push_back({++last_id_, std::string(name), std::move(sheet), std::move(options), now});
    return last_id_;
}

const EffectManager::Effect* EffectManager::just_begun(std::string_view name, Tick now,
                                                       const EffectOptions& options) const {
    // Goes from the newest back and ends at the first effect older than SAME_BLOW, since those
    // before it began no later.
    for (auto effect = active_.rbegin(); effect != active_.rend() && now - effect->start <= SAME_BLOW; ++effect) {
        if (effect->name == name && same_place(effect->options, options)) return &*effect;
    }
    return nullptr;
}

bool EffectManager::exists(Id id) const { return std::ranges::find(active_, id, &Effect::id) != active_.end(); }

// An id may be unknown simply because its effect has run out; that is logged and changes nothing.
// These lines appear at any debug level.
void EffectManager::stop(Id id) {
    const auto effect = std::ranges::find(active_, id, &Effect::id);
    if (effect == active_.end()) {
        return log_line("[FX][STOP][MISS] fx_id={} not found among {} active FX", id, active_.size());
    }
    log_line("[FX][STOP] stopped '{}' fx_id={} active={}", effect->name, id, active_.size() - 1);
    active_.erase(effect);
}

// The counter of ids goes on, so an id from before doesn't come to mean a later effect.
void EffectManager::clear() {
    log_.step("clear all effects");
    active_.clear();
}

void EffectManager::preload(std::span<const std::string> names) {
    // Only the cache holds the result, so a preloaded effect can be pushed out again before it is
    // used.
    for (const std::string& name : names) sheets_.get(name);
    log_.step("preload done: {}", fmt::join(names, ", "));
}

void EffectManager::update(Tick now) {
    const std::size_t before = active_.size();
    std::erase_if(active_, [now](const Effect& effect) {
        // A looping effect never runs out; it stays until stop() or clear().
        const bool over = !*effect.options.loop && now - effect.start >= *effect.options.duration;
        if (over) log_line("[FX][UPDATE] '{}' expired and removed.", effect.name);
        return over;
    });
    for (Effect& effect : active_) {
        const Tick::duration pass = *effect.options.duration;
        // A time before the start counts as 0: a negative remainder would turn into a huge index.
        const Tick::duration into = std::max(now - effect.start, Tick::duration()) % pass;
        // The remainder is less than a pass, so the index stays below the number of frames. With 5
        // frames in 500 ms, a loop at 1270 ms is 270 ms into its pass, and 270 * 5 / 500 gives
        // frame 2.
        effect.frame = std::size_t(into * std::ssize(effect.sheet->frames) / pass);
        log_.detail("[FX_FRAME] '{}' idx={}/{} elapsed={} loop={}", effect.name, effect.frame,
                    effect.sheet->frames.size() - 1, (now - effect.start) / 1ms, *effect.options.loop);
    }
    log_.detail("update tick: dt={0} before={1} after={2} active={2}", (now - updated_.value_or(now)) / 1ms, before,
                active_.size());
    updated_ = now;
}

void EffectManager::draw(Canvas& canvas, const Places& places) const {
    for (const Effect& effect : active_) draw(canvas, places, effect);
}

void EffectManager::draw(Canvas& canvas, const Places& places, const Effect& effect) const {
    const EffectOptions& options = effect.options;
    const std::optional<Point> anchor = anchor_of(options, places);
    // Without a place the effect isn't drawn this time, but it stays active and its time runs on.
    if (!anchor) return;
    const Image& frame = effect.sheet->frames[effect.frame];
    const auto scaled = [&](int side) {
        // Limited before the conversion, because a double beyond the range of int has no defined
        // result. A side of 48 at scale 1.5 becomes 72.
        return int(bound<double>(std::round(side * *options.scale), 0, MAX_IMAGE_SIDE));
    };
    // For EffectAnchor::point the offset already served as the place, or gave way to a fixed
    // position, so it isn't added.
    const Point middle = options.anchor == EffectAnchor::point ? *anchor : *anchor + options.offset;
    const Rect place = centred({scaled(frame.width()), scaled(frame.height())}, middle);
    // The effect is turned and then mirrored; the canvas does it the other way round.
    const bool mirrored = *options.flip_h != *options.flip_v;
    canvas.draw(frame, place,
                {.blend = *options.blend,
                 .flip_x = *options.flip_h,
                 .flip_y = *options.flip_v,
                 .smooth = true,
                 .angle = mirrored ? options.rotation : -options.rotation});
    if (log_.level < 2) return;
    // Red marks the anchor, and green the target rectangle as it lies before the turn.
    canvas.fill_circle({float(anchor->x), float(anchor->y)}, 4, {255, 0, 0});
    canvas.frame(place, {0, 255, 0});
}

} // namespace qm
