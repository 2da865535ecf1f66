#include "figures/actor_look.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "characters/cosmetics.h"
#include "engine/software/software_canvas.h"

namespace qm {
namespace {

bool never_behind(Direction) { return false; }
bool weapon_behind(Direction facing) { return facing == Direction::up || facing == Direction::left; }
bool offhand_behind(Direction facing) { return facing == Direction::up || facing == Direction::right; }
bool cape_behind(Direction facing) { return facing == Direction::down; }

// Somewhere on the body where one thing shows.
struct WornLayer {
    GearSlot place;
    GearSlot gear; // shows there, as long as nothing is worn in its place for show alone
    bool (*is_behind)(Direction facing);
    enum { HAIR, CLOTHES, THINGS } kind = THINGS;
};
// The layers from the body outwards. The row of the hair names the headgear, which may hide some. A quiver is held like
// a shield, and hangs on the back.
// clang-format off
constexpr WornLayer LAYERS[] = {
    {GearSlot::vanity_legs,    GearSlot::legs,    never_behind,   WornLayer::CLOTHES},
    {GearSlot::boots,          GearSlot::boots,   never_behind,   WornLayer::CLOTHES},
    {GearSlot::vanity_body,    GearSlot::chest,   never_behind,   WornLayer::CLOTHES},
    {GearSlot::gloves,         GearSlot::gloves,  never_behind,   WornLayer::CLOTHES},
    {GearSlot::vanity_head,    GearSlot::helmet,  never_behind,   WornLayer::HAIR},
    {GearSlot::vanity_cape,    GearSlot::offhand, cape_behind},
    {GearSlot::vanity_head,    GearSlot::helmet,  never_behind},
    {GearSlot::vanity_offhand, GearSlot::offhand, offhand_behind},
    {GearSlot::vanity_weapon,  GearSlot::weapon,  weapon_behind},
};
// clang-format on

// The sheet of what a player has chosen for show, else of his gear, else of what every new character wears. A skin has
// clothes of its own, which give way only to what is chosen for show.
ActorSheetPtr sheet_at(const WornLayer& layer, const Player& player, const Wardrobe& wardrobe, bool in_skin) {
    const auto art = [&](const std::optional<Item>& item) {
        return item ? wardrobe.worn(player, *item, layer.place) : nullptr;
    };
    const std::optional<Item>& shown = player.gear[layer.place];
    const bool is_chosen = shown && is_vanity(layer.place) && !shown->has_tag("starter");
    if (ActorSheetPtr sheet = is_chosen ? art(shown) : nullptr) return sheet;
    if (in_skin && layer.kind == WornLayer::CLOTHES) return nullptr;
    if (ActorSheetPtr sheet = art(player.gear[layer.gear])) return sheet;
    return art(shown);
}

// A hat covers the head, and a band or a small cone on top of the hair doesn't.
bool covers_head(const ActorSheet& headgear, const ActorSheet& body) {
    const Image figure = body.frame({});
    const Rect crown{0, figure.visible().y, figure.width(), 4};
    return headgear.frame({}).part(crown).visible().w >= figure.part(crown).visible().w;
}

// Only what is drawn on the head hides hair, and only above its brim.
ActorSheetPtr hair_below(const ActorSheetPtr& headgear, const ActorSheet& body, const Player& player,
                         Wardrobe& wardrobe) {
    const std::string& style = player.look.hair_style;
    return headgear && covers_head(*headgear, body) ? wardrobe.hair_under_hat(style) : wardrobe.hair(style);
}

std::string_view name_of(const std::optional<Item>& item) { return item ? std::string_view(item->name) : ""; }

// The colour that has the effect of the whole tint laid over the figure at its strength.
std::optional<Rgb> effective_tint(const std::optional<Appearance::Overlay>& tint) {
    if (!tint || tint->a <= 0) return std::nullopt;
    const auto strength = bound<std::int64_t>(tint->a, 0, 255);
    const auto channel = [strength](std::int64_t value) {
        return std::uint8_t((255 * (255 - strength) + bound<std::int64_t>(value, 0, 255) * strength + 127) / 255);
    };
    return Rgb{channel(tint->r), channel(tint->g), channel(tint->b)};
}

Rgb multiplied(Rgb a, Rgb b) {
    return {std::uint8_t(scale_byte(a.r, b.r)), std::uint8_t(scale_byte(a.g, b.g)), std::uint8_t(scale_byte(a.b, b.b))};
}

bool wears_skin(const Player& player) {
    return std::ranges::count(premium_skins().offers(), player.look.sprite_path, &Cosmetic::sprite_path) > 0;
}

constexpr Rgb UNCHANGED{255, 255, 255};

} // namespace

// The pictures of one pose from back to front.
class ActorLook::Parts {
public:
    struct Part {
        Image image;
        Rgb colour;
    };

    Parts(const ActorLook& figure, const Pose& pose, bool tinted) {
        const Wardrobe::Body& body = pose.common_body ? figure.common_body_ : figure.body_;
        if (!body.sheet) return;
        const ActorSheetPtr tool = pose.working ? figure.wardrobe_->tool(figure.source_.jobclass, pose.tool) : nullptr;
        const bool tool_behind = weapon_behind(pose.facing);

        const auto add_worn = [&](bool behind) {
            for (const Layer& layer : figure.layers_) {
                if (layer.is_behind(pose.facing) != behind || (layer.is_weapon && tool)) continue;
                add(layer.sheet->frame(pose), layer.colour.value_or(UNCHANGED));
            }
        };
        if (tool && tool_behind) add(tool->frame(pose));
        add_worn(true);
        std::optional<Rgb> tint;
        if (tinted) tint = figure.tried_tint_ ? effective_tint(figure.tried_tint_) : figure.tint_;
        add(body.sheet->frame(pose), body.tint ? UNCHANGED : tint.value_or(UNCHANGED));
        if (body.tint && tint) add(body.tint->frame(pose), *tint);
        add_worn(false);
        if (tool && !tool_behind) add(tool->frame(pose));
    }

    const Part* begin() const { return parts_.data(); }
    const Part* end() const { return parts_.data() + count_; }

private:
    void add(const Image& image, Rgb colour = UNCHANGED) {
        if (image) parts_[count_++] = {image, colour};
    }

    std::array<Part, std::size(LAYERS) + 3> parts_; // with the body, its tint and a tool
    std::size_t count_ = 0;
};

bool ActorLook::is_current(const Player& player) const {
    if (source_.generation != wardrobe_->generation() || source_.jobclass != player.jobclass ||
        source_.look != player.look) {
        return false;
    }
    for (std::size_t i = 0; i < source_.gear.size(); ++i) {
        if (source_.gear[i] != name_of(player.gear[GearSlot(i)])) return false;
    }
    for (std::size_t i = 0; i < source_.vanity.size(); ++i) {
        if (source_.vanity[i] != player.gear[GearSlot(GAMEPLAY_SLOT_COUNT + i)]) return false;
    }
    return true;
}

void ActorLook::refresh(const Player& player) {
    if (is_current(player)) return;
    source_ = {.look = player.look, .jobclass = player.jobclass, .generation = wardrobe_->generation()};
    for (std::size_t i = 0; i < source_.gear.size(); ++i) source_.gear[i] = name_of(player.gear[GearSlot(i)]);
    for (std::size_t i = 0; i < source_.vanity.size(); ++i) {
        source_.vanity[i] = player.gear[GearSlot(GAMEPLAY_SLOT_COUNT + i)];
    }

    tint_ = effective_tint(player.look.color_overlay);
    layers_.clear();
    body_ = wardrobe_->body(player);
    const bool in_skin = wears_skin(player);
    common_body_ = in_skin ? body_ : wardrobe_->common_body();
    if (!body_.sheet) {
        log_line("[WARN] Failed to load sprite for class '{}': no player base sprite found", player.jobclass);
        return;
    }

    for (const WornLayer& layer : LAYERS) {
        const bool is_hair = layer.kind == WornLayer::HAIR;
        ActorSheetPtr sheet = sheet_at(layer, player, *wardrobe_, in_skin);
        if (is_hair) sheet = hair_below(sheet, *body_.sheet, player, *wardrobe_);
        if (!sheet) continue;
        layers_.push_back({.is_behind = layer.is_behind,
                           .is_weapon = layer.place == GearSlot::vanity_weapon,
                           .colour = is_hair ? player.look.hair_color : std::nullopt,
                           .sheet = std::move(sheet)});
    }
}

Point ActorLook::feet(const Pose& pose) const {
    const ActorSheetPtr& sheet = pose.common_body ? common_body_.sheet : body_.sheet;
    // Without a sheet, the stand-in covers the tile on which the player stands.
    return sheet ? sheet->feet(pose) : Point{ActorSheet::SIDE / 2, 51};
}

void ActorLook::draw(Canvas& canvas, Point ground, const Pose& pose, const FigureOptions& options) const {
    const Point corner = ground - feet(pose);
    draw(canvas, Rect{corner.x, corner.y, ActorSheet::SIDE, ActorSheet::SIDE}, pose, options);
}

void ActorLook::draw(Canvas& canvas, const Rect& square, const Pose& pose, const FigureOptions& options) const {
    if (!has_body()) {
        canvas.fill({square.x + square.w / 4, square.y + square.h / 2, square.w / 2, square.h / 2}, options.stand_in);
        return;
    }
    DrawOptions layer = options.layers;
    for (const auto& [image, colour] : Parts(*this, pose, options.tinted)) {
        if (!layer.silhouette) layer.tint = multiplied(options.layers.tint, colour);
        canvas.draw(image, square, layer);
    }
}

Image ActorLook::flattened(const Pose& pose, bool tinted, bool coloured) const {
    const Parts parts(*this, pose, tinted);
    if (parts.begin() == parts.end()) return {};
    std::string key = coloured ? "picture" : "shape";
    for (const auto& [image, colour] : parts) {
        key += fmt::format(" {}", image.id());
        if (coloured) key += fmt::format(":{},{},{}", colour.r, colour.g, colour.b);
    }
    if (const Image* kept = wardrobe_->pictures().find(key)) return *kept;

    SoftwareCanvas canvas({ActorSheet::SIDE, ActorSheet::SIDE});
    for (const auto& [image, colour] : parts) {
        canvas.draw(image, Point{}, {.tint = coloured ? colour : UNCHANGED, .silhouette = !coloured});
    }
    return wardrobe_->pictures().put(key, canvas.take());
}

Image ActorLook::picture(const Pose& pose, bool tinted) const { return flattened(pose, tinted, true); }
Image ActorLook::shape(const Pose& pose) const { return flattened(pose, false, false); }

bool shows_tint(const Player& player, bool by_default) {
    const json::value* own = player.options ? find(*player.options, TINT_OVERLAY) : nullptr;
    return own ? as_bool(*own) : by_default;
}

} // namespace qm
