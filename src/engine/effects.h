#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "engine/effect_log.h"
#include "engine/effect_sheets.h"

namespace qm {

enum class EffectAnchor { target, source, point };

// Where and how an effect plays. What is left out comes from its sheet.
struct EffectOptions {
    std::string source{}, target{}; // ids, which mean something only to whoever draws
    EffectAnchor anchor = EffectAnchor::target;
    std::optional<Point> fixed_pos{}; // in place of the anchor: the effect stays there when its target moves on
    Point offset{};                   // from the anchor; with the anchor `point` it is the place itself
    std::optional<std::chrono::milliseconds> duration{};
    std::optional<double> scale{};
    float rotation = 0; // degrees, clockwise
    std::optional<Blend> blend{};
    std::optional<bool> loop{}, flip_h{}, flip_v{};
};

// The animations that play at the moment: slashes, spells, and the signs of statuses. The manager knows no actor and no
// status: it asks where an id is when it draws, and an effect that loops goes on until its owner stops it.
//
//     effects.trigger("slash", now, {.source = hero.id, .target = wolf.id});
//     effects.update(now);
//     effects.draw(canvas, [&](std::string_view id) { return middle_of(id); });
class EffectManager {
public:
    using Id = std::uint64_t; // never used again
    // The middle of somebody on the screen. Nothing when he is gone: his effects are not drawn then.
    using Places = std::function<std::optional<Point>(std::string_view id)>;

    // The same effect at the same place within this time is one blow that was told twice.
    static constexpr std::chrono::milliseconds SAME_BLOW{150};

    explicit EffectManager(EffectSheets& sheets) : sheets_(sheets), log_{sheets.debug_level()} {}

    // The new effect, or the same one when it has just begun there. Nothing when there is no effect of this name.
    std::optional<Id> trigger(std::string_view name, Tick now, EffectOptions options = {});
    bool exists(Id id) const;
    void stop(Id id);
    void clear();
    bool is_busy() const { return !active_.empty(); } // looping effects count
    // Reads these effects in advance, so that the first blow of a fight reads no file.
    void preload(std::span<const std::string> names);

    // Moves all effects to their frame, and ends those that are over.
    void update(Tick now);
    // Draws the effects in the order in which they began.
    void draw(Canvas& canvas, const Places& places) const;

private:
    struct Effect {
        Id id;
        std::string name;
        EffectSheetPtr sheet;
        EffectOptions options; // with nothing left out but `fixed_pos`
        Tick start;
        std::size_t frame = 0;
    };

    const Effect* just_begun(std::string_view name, Tick now, const EffectOptions& options) const;
    void draw(Canvas& canvas, const Places& places, const Effect& effect) const;

    EffectSheets& sheets_;
    EffectLog log_;
    std::vector<Effect> active_;
    Id last_id_ = 0;
    std::optional<Tick> updated_;
};

} // namespace qm
