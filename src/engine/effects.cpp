#include "engine/effects.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/numbers.h"

namespace qm {
namespace {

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

bool same_place(const EffectOptions& a, const EffectOptions& b) {
    if (a.fixed_pos || b.fixed_pos) return a.fixed_pos == b.fixed_pos;
    return !a.target.empty() && a.target == b.target && a.anchor == b.anchor && a.offset == b.offset;
}

std::optional<Point> anchor_of(const EffectOptions& options, const EffectManager::Places& places) {
    if (options.fixed_pos) return options.fixed_pos;
    if (options.anchor == EffectAnchor::point) return options.offset;
    return places(options.anchor == EffectAnchor::source ? options.source : options.target);
}

} // namespace

std::optional<EffectManager::Id> EffectManager::trigger(std::string_view name, Tick now, EffectOptions options) {
    const bool debug = sheets_.debug_level() > 0;
    EffectSheetPtr sheet = sheets_.get(name);
    if (!sheet) {
        if (debug) log_line("[FX] trigger '{}' -> NO FRAMES (skipped)", name);
        return std::nullopt;
    }
    complete(options, *sheet);
    if (const Effect* twin = just_begun(name, now, options)) {
        if (debug) log_line("[FX] skip dup '{}' on target '{}'", name, options.target);
        return twin->id;
    }
    if (debug) {
        log_line("[FX] TRIGGER '{}': frames={} fps={} dur={}ms loop={} scale={} src={} tgt={} active={}", name,
                 sheet->frames.size(), sheet->fps, options.duration->count(), *options.loop, *options.scale,
                 options.source, options.target, active_.size() + 1);
    }
    active_.push_back({++last_id_, std::string(name), std::move(sheet), std::move(options), now});
    return last_id_;
}

const EffectManager::Effect* EffectManager::just_begun(std::string_view name, Tick now,
                                                       const EffectOptions& options) const {
    for (auto effect = active_.rbegin(); effect != active_.rend() && now - effect->start <= SAME_BLOW; ++effect) {
        if (effect->name == name && same_place(effect->options, options)) return &*effect;
    }
    return nullptr;
}

bool EffectManager::exists(Id id) const { return std::ranges::find(active_, id, &Effect::id) != active_.end(); }

void EffectManager::stop(Id id) {
    const auto effect = std::ranges::find(active_, id, &Effect::id);
    if (effect == active_.end()) {
        return log_line("[FX][STOP][MISS] fx_id={} not found among {} active FX", id, active_.size());
    }
    log_line("[FX][STOP] stopped '{}' fx_id={} active={}", effect->name, id, active_.size() - 1);
    active_.erase(effect);
}

void EffectManager::preload(std::span<const std::string> names) {
    for (const std::string& name : names) sheets_.get(name);
}

void EffectManager::update(Tick now) {
    std::erase_if(active_, [now](const Effect& effect) {
        const bool over = !*effect.options.loop && now - effect.start >= *effect.options.duration;
        if (over) log_line("[FX][UPDATE] '{}' expired and removed.", effect.name);
        return over;
    });
    for (Effect& effect : active_) {
        const Tick::duration pass = *effect.options.duration;
        const Tick::duration into = std::max(now - effect.start, Tick::duration()) % pass;
        effect.frame = std::size_t(into * std::ssize(effect.sheet->frames) / pass);
    }
}

void EffectManager::draw(Canvas& canvas, const Places& places) const {
    for (const Effect& effect : active_) draw(canvas, places, effect);
}

void EffectManager::draw_for_targets(Canvas& canvas, const Places& places, std::span<const std::string> targets) const {
    for (const Effect& effect : active_) {
        if (std::ranges::find(targets, effect.options.target) != targets.end()) draw(canvas, places, effect);
    }
}

void EffectManager::draw(Canvas& canvas, const Places& places, const Effect& effect) const {
    const EffectOptions& options = effect.options;
    const std::optional<Point> anchor = anchor_of(options, places);
    if (!anchor) return;
    const Image& frame = effect.sheet->frames[effect.frame];
    const auto scaled = [&](int side) {
        return int(bound<double>(std::round(side * *options.scale), 0, MAX_IMAGE_SIDE));
    };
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
    if (sheets_.debug_level() < 2) return;
    canvas.fill_circle({float(anchor->x), float(anchor->y)}, 4, {255, 0, 0});
    canvas.frame(place, {0, 255, 0});
}

} // namespace qm
