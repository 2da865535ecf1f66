// Skins and familiars, which every player may choose: a skin takes the place of the body's sheet, a familiar walks
// beside its owner.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace qm {

struct Cosmetic {
    std::string id, name, sprite_path;
    bool operator==(const Cosmetic&) const = default;
};

class CosmeticCatalogue {
public:
    explicit CosmeticCatalogue(std::vector<Cosmetic> offers) : offers_(std::move(offers)) {}

    const std::vector<Cosmetic>& offers() const { return offers_; }
    // Ids are found in any letter case and with blanks around them; nullptr when there is none.
    const Cosmetic* find(std::string_view id) const;
    // The id as the catalogue writes it; empty when it is not there.
    std::string normalize(std::string_view id) const;
    // The known ids of a list, each once. Anything but a list is an empty one.
    std::vector<std::string> normalize_owned(const json::value& ids) const;

private:
    std::vector<Cosmetic> offers_;
};

const CosmeticCatalogue& premium_skins();
// One familiar for each picture in the data. They are looked up once, at the first call.
const CosmeticCatalogue& premium_familiars();

// "Dwende-Blue.png" becomes "dwende_blue", named "Dwende Blue". Without any picture there are those that the game
// always had.
CosmeticCatalogue familiars_from(std::vector<std::string> pictures);

} // namespace qm
