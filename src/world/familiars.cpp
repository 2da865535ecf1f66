#include "world/familiars.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "characters/cosmetics.h"
#include "net/picture/place.h"

namespace qm {
namespace {

constexpr Milliseconds FRAME_TIME{140}, LONGEST_STEP{50};
constexpr float DAMPING = 11;

// It keeps closer to an owner who walks, and settles softly beside one who stands.
struct Manner {
    std::chrono::milliseconds looks_every, lags;
    float stiffness, tiles_a_second;
};
constexpr Manner FOLLOWING{22ms, 95ms, 34, 10.5f}, SETTLING{36ms, 75ms, 28, 7};

float length(PointF way) { return std::hypot(way.x, way.y); }

PointF behind(Direction facing, int tile_size) {
    const Tile ahead = next_tile({0, 0}, facing);
    return PointF{float(ahead.x), float(ahead.y)} * float(-tile_size);
}

} // namespace

void Familiar::update(const Player& owner, PointF centre, bool owner_moves, int tile_size, Tick now,
                      SheetStore& sheets) {
    const bool is_another = owner.look.premium_selected_familiar != chosen_;
    if (is_another) {
        chosen_ = owner.look.premium_selected_familiar;
        const Cosmetic* kind = chosen_.empty() ? nullptr : premium_familiars().find(chosen_);
        sheet_ = kind ? sheets.get(kind->sprite_path, SheetPlan::familiar, ActorSheet::FAMILIAR_SIDE) : nullptr;
    }
    if (!sheet_) return way_.clear();

    facing_ = owner.direction;
    const Milliseconds passed = std::clamp<Milliseconds>(now - std::exchange(updated_, now), {}, LONGEST_STEP);
    const bool has_travelled = owner.map != map_ && MapId(std::exchange(map_, owner.map)) != MapId(owner.map);
    if (is_another || has_travelled || way_.empty()) {
        way_ = {{now, centre}};
        noted_ = now;
        place_ = centre + behind(facing_, tile_size);
        speed_ = {};
        moves_ = false;
        walked_ = {};
        return;
    }
    note(centre, owner_moves, now);
    const PointF aim = owner_at(now - (owner_moves ? FOLLOWING : SETTLING).lags) + behind(facing_, tile_size);
    spring_to(aim, owner_moves, tile_size, passed);
}

Pose Familiar::pose() const {
    return {.facing = facing_, .frame = moves_ ? int(std::fmod(walked_ / FRAME_TIME, 4)) : 1};
}

void Familiar::note(PointF centre, bool owner_moves, Tick now) {
    if (now - noted_ < (owner_moves ? FOLLOWING : SETTLING).looks_every) return;
    noted_ = now;
    if (length(centre - way_.back().place) >= 0.18f) way_.push_back({now, centre});
    while (way_.size() > 1 && way_[1].time < now - FOLLOWING.lags) way_.erase(way_.begin());
}

PointF Familiar::owner_at(Tick time) const {
    const auto later = std::ranges::lower_bound(way_, time, {}, &Footprint::time);
    if (later == way_.end()) return way_.back().place;
    if (later == way_.begin()) return later->place;
    const Footprint& earlier = *std::prev(later);
    const auto part = float(Milliseconds(time - earlier.time) / Milliseconds(later->time - earlier.time));
    return earlier.place + (later->place - earlier.place) * part;
}

void Familiar::spring_to(PointF aim, bool owner_moves, int tile_size, Milliseconds passed) {
    const Manner& manner = owner_moves ? FOLLOWING : SETTLING;
    const auto seconds = float(passed.count() / 1000);
    speed_ = speed_ + ((aim - place_) * manner.stiffness - speed_ * DAMPING) * seconds;
    const float fastest = float(tile_size) * manner.tiles_a_second;
    if (length(speed_) > fastest) speed_ = speed_ * (fastest / length(speed_));
    place_ = place_ + speed_ * seconds;
    if (length(aim - place_) < 0.06f && length(speed_) < 1.5f) {
        place_ = aim;
        speed_ = {};
    }
    moves_ = owner_moves || length(aim - place_) > 0.1f || length(speed_) > 1;
    if (moves_) walked_ += passed;
}

} // namespace qm
