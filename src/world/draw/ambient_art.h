#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/effect_sheets.h"

namespace qm {

class Assets;

// The pictures of the weather and of what glitters around people. Files are read when they are first needed, and
// looked for once; flakes, mounds and drops are painted here.
class AmbientArt {
public:
    struct AuraFrame {
        Image picture;
        int lowest_row; // the lowest one that can be seen: it stands on the ground
    };

    AmbientArt(const Assets& assets, EffectSheets& effects);

    // The pictures of clouds that there are, which may be none.
    const std::vector<Image>& clouds();
    // Puffs of smoke in a square of up to a tile. Scaling them softly for each plume would cost more than all the rest
    // of a clear day.
    const std::vector<Image>& smoke(bool winter, int side, int tile_size);
    // The flames of an aura. An unknown style is yellow.
    const std::vector<AuraFrame>& aura(std::string_view style);
    // The sign of a status. It stays, whatever fights have pushed out of the store of effects since.
    const EffectSheetPtr& sign(std::string_view status);

    // Flakes, mounds, splashes and streaks are drawn with their middle on their place.
    const Image& flake(std::uint32_t traits) const { return flakes_[traits % flakes_.size()]; }
    const Image& mound(int size) const { return mounds_[std::size_t(size)]; }
    const Image& splash(int size) const { return splashes_[std::size_t(size)]; }
    const Image& streak(PointF speed) const;

private:
    Image read(const std::string& path);
    const std::vector<Image>& numbered(const std::string& stem, int count);

    const Assets& assets_;
    EffectSheets& effects_;
    std::map<std::string, Image> files_;
    std::map<std::string, std::vector<Image>> series_;
    std::map<std::pair<bool, int>, std::vector<Image>> smoke_; // by winter and side
    std::map<std::string_view, std::vector<AuraFrame>> auras_;
    std::map<std::string, EffectSheetPtr, std::less<>> signs_;
    std::vector<Image> flakes_, mounds_, splashes_, streaks_;
};

} // namespace qm
