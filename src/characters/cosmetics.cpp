/*
 * Builds the two catalogues of skins and familiars and looks ids up in them. The skins are a fixed
 * list; the familiars come from the picture files, whose names yield both the id and the shown
 * name. Each catalogue is made at its first use and then shared by reference. Lookups turn the
 * wanted id to lower case, so the ids in a catalogue must be in lower case themselves.
 */
#include "characters/cosmetics.h"

#include <algorithm>
#include <map>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"
#include "base/words.h"
#include "rules/scan.h"

namespace qm {
namespace {

// Stands in when no picture is found. These names go through the same steps as listed files, so
// the ids follow the same rules.
constexpr std::string_view USUAL_FAMILIARS[] = {
    "Aghoy.png",         "Amaranhig.png",  "Amomongo.png",      "Boar.png",        "Boar2.png",
    "Bungisngis.png",    "Busaw.png",      "Buwaya.png",        "Chicken.png",     "Dwende-Blue.png",
    "Dwende-Orange.png", "Dwende-Red.png", "Dwende-Yellow.png", "Ek-ek.png",       "Evil-Dwende.png",
    "Kapre.png",         "Kolyog.png",     "Malakat.png",       "Manananggal.png", "Nuno-Sa-Punso.png",
    "Rooster.png",       "Santelmo.png",   "Sigbin'.png",       "Sirena.png",      "Syokoy.png",
    "Taong-Tuod.png",    "Tiburones.png",  "Tikbalang.png",     "Tiyanak.png",     "Witch.png"};

// The id keeps letters and digits alone, the shown name below also other signs: "Sigbin'" has the
// id "sigbin" but the name "Sigbin'".
std::string id_of(std::string_view stem) {
    const std::string id = joined_words(lower(stem), '_', is_letter_or_digit);
    return id.empty() ? "familiar" : id;
}

std::string name_of(std::string_view stem) {
    // Only underscores, hyphens and blanks part the words, and the letter case stays. `trim` of a
    // single character is the test for a blank.
    const std::string name = joined_words(stem, ' ', [](char c) {
        return c != '_' && c != '-' && !trim({&c, 1}).empty();
    });
    return name.empty() ? "Familiar" : name;
}

} // namespace

const Cosmetic* CosmeticCatalogue::find(std::string_view id) const {
    const std::string wanted = lower(trim(id));
    // The first match wins. The pointer leads into the catalogue and is good only as long as that
    // lives.
    const auto offer =
        std::find_if(offers_.begin(), offers_.end(), [&wanted](const Cosmetic& c) { return c.id == wanted; });
    return offer == offers_.end() ? nullptr : &*offer;
}

std::string CosmeticCatalogue::normalize(std::string_view id) const {
    const Cosmetic* offer = find(id);
    return offer ? offer->id : std::string();
}

std::vector<std::string> CosmeticCatalogue::normalize_owned(const json::value& ids) const {
    std::vector<std::string> owned;
    const json::array* list = ids.if_array();
    if (!list) return owned;
    for (const json::value& entry : *list) {
        // An entry without text is looked up as an empty id. Repeats are found after normalizing:
        // with the skins, "Mage_New", " mage_new" and "nobody" leave one "mage_new". The order of
        // the first mentions stays.
        std::string id = normalize(as_text(entry).value_or(""));
        if (!id.empty() && std::find(owned.begin(), owned.end(), id) == owned.end()) owned.push_back(std::move(id));
    }
    return owned;
}

const CosmeticCatalogue& premium_skins() {
    static const CosmeticCatalogue skins({
        {"warrior_new", "Warrior", "data/tiles/player/warrior_new.png"},
        {"cleric_new", "Cleric", "data/tiles/player/cleric_new.png"},
        {"mage_new", "Mage", "data/tiles/player/mage_new.png"},
        {"thief_new", "Thief", "data/tiles/player/thief_new.png"},
    });
    return skins;
}

const CosmeticCatalogue& premium_familiars() {
    static const CosmeticCatalogue familiars = [] {
        std::vector<std::string> pictures;
        // If the listing fails, `pictures` stays empty and `familiars_from` takes the usual ones.
        guarded("[FAMILIARS][WARN]", [&pictures] { pictures = Assets::find().list("tiles/familiars"); });
        return familiars_from(std::move(pictures));
    }();
    return familiars;
}

CosmeticCatalogue familiars_from(std::vector<std::string> pictures) {
    // Leaves the bare file name. Without a slash `rfind` gives `npos`, and `npos + 1` is 0, so
    // nothing is cut.
    for (std::string& picture : pictures) picture.erase(0, picture.rfind('/') + 1);
    // Must come before the loop below, which cuts four characters off each name without looking at
    // them.
    std::erase_if(pictures, [](const std::string& picture) { return !lower(picture).ends_with(".png"); });
    if (pictures.empty()) pictures.assign(std::begin(USUAL_FAMILIARS), std::end(USUAL_FAMILIARS));
    // The order decides who gets a number when two ids are alike, so it is settled before they are
    // counted. Names that differ in letter case alone keep the order of the listing.
    std::stable_sort(pictures.begin(), pictures.end(),
                     [](const std::string& a, const std::string& b) { return lower(a) < lower(b); });

    std::vector<Cosmetic> familiars;
    std::map<std::string, int> same_id;
    for (const std::string& picture : pictures) {
        const std::string_view stem = std::string_view(picture).substr(0, picture.size() - 4);
        std::string id = id_of(stem);
        // The first of its id stays plain, later ones are numbered from 2: "A-b.png" becomes "a_b"
        // and "A_b.png" after it "a_b_2".
        if (const int count = ++same_id[id]; count > 1) id += fmt::format("_{}", count);
        familiars.push_back({std::move(id), name_of(stem), "data/tiles/familiars/" + picture});
    }
    return CosmeticCatalogue(std::move(familiars));
}

} // namespace qm
