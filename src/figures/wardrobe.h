#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/lru_cache.h"
#include "characters/hair.h"
#include "characters/player.h"
#include "characters/surroundings.h"
#include "figures/sheet_store.h"

namespace qm {

// Knows which sheet shows an item, a hair style, a tool or a whole character, and keeps what all figures share. There
// is one for the program.
class Wardrobe final : public PaperDoll {
public:
    explicit Wardrobe(SheetStore& sheets);

    struct Body {
        ActorSheetPtr sheet; // nullptr only when the data has no player at all
        ActorSheetPtr tint;  // the parts of it that take the character's tint; nullptr: all of it does
    };
    // The character's own sheet or his skin, else the one that all classes share.
    Body body(const Player& player);
    Body common_body();

    // The sheet of something worn; nullptr when there is no art for it, or none for that place. Boots and gloves have
    // theirs, all else is drawn where the vanity slots are.
    ActorSheetPtr worn(const Player& wearer, const Item& item, GearSlot slot) const;
    ActorSheetPtr hair(std::string_view style);
    // What shows of a hair style below a hat.
    ActorSheetPtr hair_under_hat(std::string_view style);
    ActorSheetPtr tool(std::string_view jobclass, std::string_view name);

    bool has_art(const Player& wearer, const Item& item, GearSlot slot) const override;

    // The styles that there are pictures of, for whoever lets a player choose one.
    const HairStyles& hair_styles();

    // Figures flattened into one picture, by what they are made of; ActorLook fills it.
    LruCache<std::string, Image>& pictures() { return pictures_; }
    std::uint64_t generation() const { return sheets_.generation(); }

private:
    Body body_from(const std::string& path);
    ActorSheetPtr accessory(const Player& wearer, const Item& item, GearSlot slot) const;
    void follow_reload();

    SheetStore& sheets_;
    HairStyles hair_styles_;
    std::uint64_t generation_;
    LruCache<std::string, ActorSheetPtr> tools_{64};
    LruCache<std::string, Image> pictures_{1024};
};

} // namespace qm
