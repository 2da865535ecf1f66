#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/lru_cache.h"
#include "engine/canvas.h"

namespace qm {

class Assets;

// The frames of one animated effect, and how its painter wants them shown.
struct EffectSheet {
    std::vector<Image> frames; // at least one
    int fps = 24;
    double scale = 1;
    bool loop = false;
    Point offset{}; // of a frame's middle from the point where the effect plays
    Blend blend = Blend::alpha;
    bool flip_h = false, flip_v = false;

    // How long one pass through the frames takes; at least a millisecond.
    std::chrono::milliseconds duration() const;
};

using EffectSheetPtr = std::shared_ptr<const EffectSheet>;

// Reads the effects of the game's data, each once, for fights and the map alike. An effect is a folder
// effects/<name>/ of two frames or more, or else a sheet effects/<name>.png with its settings in effects/<name>.json.
//
// All effects together are too large to be kept, so those used last stay. Names come from packets too: nothing outside
// the data is opened, and what is missing or damaged is looked for once.
class EffectSheets {
public:
    static constexpr std::size_t KEPT_PIXELS = 8 << 20;

    // Reads the setting QM_DEBUG_FX.
    explicit EffectSheets(const Assets& assets);

    // nullptr when there is no such effect. The signs of the five commonest statuses are never missing: without their
    // files they are a coloured dot.
    EffectSheetPtr get(std::string_view name);

    // 0 is silent, 1 logs what is read and started, 2 also marks each effect's place on the screen.
    int debug_level() const { return debug_level_; }

private:
    EffectSheet read(const std::string& name) const;

    const Assets& assets_;
    int debug_level_;
    LruCache<std::string, EffectSheetPtr> sheets_{KEPT_PIXELS};
};

} // namespace qm
