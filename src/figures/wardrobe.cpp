/*
 * Turns what a character is, wears and holds into sheets, by building file names and asking the
 * SheetStore for one after another until a sheet comes back. Bodies, worn things and hair are
 * asked of the store each time; tools are kept here too, by class and name, along with the
 * searches that found nothing. Hair styles and tools can be out of date after a reload, so
 * hair_styles() and tool() call follow_reload() before they look at them.
 */
#include "figures/wardrobe.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "base/log.h"
#include "base/text.h"
#include "model/job_class.h"

namespace qm {
namespace {

const std::string PLAYER_ART = "data/tiles/player/";

// The beginning of the names of files that are meant for one class only.
std::string class_prefix(std::string_view jobclass) {
    // " Knight " becomes "knight"; a character without a class looks for the art that is there for
    // all.
    const std::string name = lower(trim(jobclass));
    return name.empty() ? "player" : name;
}

// The folder of what is drawn at this slot; empty for none.
std::string_view art_folder(GearSlot slot) {
    // Cutting off these seven characters turns "vanity_weapon" into "weapon". The name of a vanity
    // slot must be at least that long, or substr throws.
    constexpr std::string_view PREFIX = "vanity_";
    const std::string_view name = gear_slot_name(slot);
    if (is_vanity(slot)) return name.substr(PREFIX.size());
    return slot == GearSlot::boots || slot == GearSlot::gloves ? name : "";
}

// The names under which an item's art may be stored: its own, and those that its bonus gives.
std::vector<std::string> art_names(const Item& item) {
    // The order here is the order of the search: the item's own name, then the bonus keys as
    // listed below. Names that sprite_token makes equal are kept once, so their paths aren't tried
    // again.
    std::vector<std::string> names;
    const auto add = [&names](std::string_view text) {
        std::string name = sprite_token(text);
        if (!name.empty() && std::find(names.begin(), names.end(), name) == names.end()) {
            names.push_back(std::move(name));
        }
    };
    add(item.name);
    for (const std::string_view key : {"vanity", "paperdoll", "overlay", "sprite", "sprite_path"}) {
        if (const json::value* name = find(item.bonus, key)) add(as_text(*name).value_or(""));
    }
    return names;
}

} // namespace

// The store is held by reference and has to outlive the wardrobe.
Wardrobe::Wardrobe(SheetStore& sheets)
    : sheets_(sheets), hair_styles_(sheets.assets().list("tiles/player/hair")), generation_(sheets.generation()) {}

// Nobody reports a reload; it shows when the store's generation differs from the one noted here.
// The kept tools must go then, because they are sheets, or misses, of the old data.
void Wardrobe::follow_reload() {
    if (generation_ == sheets_.generation()) return;
    generation_ = sheets_.generation();
    hair_styles_ = HairStyles(sheets_.assets().list("tiles/player/hair"));
    tools_.clear();
}

// The tint's file is named after the sheet's: "knight.png" goes with "knight_gray.png". A path
// without a dot gets "_gray" at its end. A missing tint stays nullptr, which is a valid answer.
Wardrobe::Body Wardrobe::body_from(const std::string& path) {
    Body body{sheets_.get(path, SheetPlan::body), nullptr};
    if (!body.sheet) return body;
    const std::size_t dot = std::min(path.rfind('.'), path.size());
    body.tint = sheets_.get(path.substr(0, dot) + "_gray" + path.substr(dot), SheetPlan::body);
    return body;
}

Wardrobe::Body Wardrobe::body(const Player& player) {
    // The sheets of the classes have given way to one that all share. What may not be replaced is the player's choice.
    if (!can_autoset_class_sprite(player.look.sprite_path)) {
        // When the player's own sheet can't be had, the search goes on to the common body.
        if (Body own = body_from(player.look.sprite_path); own.sheet) return own;
    }
    return common_body();
}

// The sheet can still be nullptr, when the fallback is missing as well.
Wardrobe::Body Wardrobe::common_body() {
    Body body = body_from(std::string(BASE_PLAYER_SPRITE_PATH));
    return body.sheet ? body : body_from(PLAYER_ART + "player.png");
}

ActorSheetPtr Wardrobe::accessory(const Player& wearer, const Item& item, GearSlot slot) const {
    const std::string_view place = art_folder(slot);
    if (place.empty()) return nullptr;
    const std::string prefix = class_prefix(wearer.jobclass);
    // One name is tried in all places before the next name has its turn. For a knight's boots
    // called "swift" that is boots/knight_swift, boots/swift, knight_swift and swift under
    // "accessories", then the same under "vanity". So a class's own art goes before the shared one
    // in the same folder.
    for (const std::string& name : art_names(item)) {
        for (const std::string& path : {
                 fmt::format("accessories/{}/{}_{}", place, prefix, name),
                 fmt::format("accessories/{}/{}", place, name), fmt::format("accessories/{}_{}", prefix, name),
                 fmt::format("accessories/{}", name), fmt::format("vanity/{}/{}_{}", place, prefix, name),
                 fmt::format("vanity/{}/{}", place, name), fmt::format("vanity/{}_{}", prefix, name),
                 fmt::format("vanity/{}", name),
                 fmt::format("acessories/{}", name), // so spelt where the first clothes lie
             }) {
            if (auto sheet = sheets_.get(PLAYER_ART + path + ".png", SheetPlan::layer)) return sheet;
        }
    }
    return nullptr;
}

ActorSheetPtr Wardrobe::worn(const Player& wearer, const Item& item, GearSlot slot) const {
    if (auto sheet = accessory(wearer, item, slot)) return sheet;
    if (slot != GearSlot::vanity_weapon) return nullptr;
    // A weapon worn for its looks may borrow the sheet of a tool. It is read with the plan for
    // layers here, while tool() reads the same files with the plan for tools.
    for (const std::string& name : art_names(item)) {
        for (const std::string& prefix : {class_prefix(wearer.jobclass), std::string("player")}) {
            const std::string path = fmt::format("{}tools/{}_{}.png", PLAYER_ART, prefix, name);
            if (auto sheet = sheets_.get(path, SheetPlan::layer)) return sheet;
        }
    }
    return nullptr;
}

// A pickaxe has a sheet for working with it. That doesn't make it a thing to be worn for its looks.
bool Wardrobe::has_art(const Player& wearer, const Item& item, GearSlot slot) const {
    return accessory(wearer, item, slot) != nullptr;
}

const HairStyles& Wardrobe::hair_styles() {
    follow_reload();
    return hair_styles_;
}

ActorSheetPtr Wardrobe::hair(std::string_view style) {
    // hair_styles() may replace the styles, so it has to come first: a reference taken before it
    // could point to pictures that are gone.
    const auto& pictures = hair_styles().pictures();
    const auto picture = pictures.find(hair_styles_.canonical(style));
    return picture == pictures.end() ? nullptr : sheets_.get(picture->second, SheetPlan::layer);
}

ActorSheetPtr Wardrobe::hair_under_hat(std::string_view style) {
    const auto& pictures = hair_styles().pictures();
    const auto picture = pictures.find(hair_styles_.canonical(style));
    if (picture == pictures.end()) return nullptr;
    // Without a slash, rfind gives npos, and adding 1 wraps round to 0: the whole text is the file
    // name.
    const std::string_view file = std::string_view(picture->second).substr(picture->second.rfind('/') + 1);
    return sheets_.get(fmt::format("{}hair_under_hats/{}", PLAYER_ART, file), SheetPlan::layer);
}

ActorSheetPtr Wardrobe::tool(std::string_view jobclass, std::string_view name) {
    if (name.empty()) return nullptr;
    follow_reload();
    const std::string wanted = lower(name), prefix = class_prefix(jobclass);
    const std::string key = prefix + '_' + wanted;
    // The pointer tells whether the search was made, the sheet behind it whether it found
    // anything. A kept nullptr is thus returned at once, without another search or log line.
    if (const ActorSheetPtr* kept = tools_.find(key)) return *kept;

    std::vector<std::string> names{wanted};
    if (wanted == "axe") names.insert(names.end(), {"hatchet", "pickaxe"});
    if (wanted == "rod") names.insert(names.end(), {"fishingrod", "fishing_rod", "pole", "pickaxe"});
    // For a miner's "axe" this tries miner_axe, player_axe, miner_hatchet, player_hatchet,
    // miner_pickaxe and player_pickaxe. A closer name for everybody beats a more distant one for
    // the class.
    for (const std::string& like : names) {
        for (const std::string& owner : {prefix, std::string("player")}) {
            const std::string path = fmt::format("{}tools/{}_{}.png", PLAYER_ART, owner, like);
            auto sheet = sheets_.get(path, SheetPlan::tool);
            if (!sheet) continue;
            log_line("[PROF][TOOL][LOAD] {}", path);
            // Kept under the name that was asked for, not the one that was found: "axe" stays
            // "axe" even when a pickaxe is shown.
            return tools_.put(key, std::move(sheet));
        }
    }
    log_line("[PROF][TOOL][MISS] no sheet for {}", wanted);
    return tools_.put(key, nullptr);
}

} // namespace qm
