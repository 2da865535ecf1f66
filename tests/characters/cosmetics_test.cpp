#include "characters/cosmetics.h"

#include <gmock/gmock.h>

#include <map>

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Cosmetics, AcceptOnlyIdsOfTheCatalogue) {
    const qm::CosmeticCatalogue& skins = qm::premium_skins();
    EXPECT_EQ(skins.normalize(" Mage_New "), "mage_new");
    EXPECT_EQ(skins.normalize("mage"), "");
    EXPECT_EQ(skins.find(""), nullptr);
    const auto owned = qm::parse_json(R"(["thief_new","THIEF_NEW",null,7,"crown",["mage_new"],"cleric_new"])");
    EXPECT_THAT(skins.normalize_owned(owned), ElementsAre("thief_new", "cleric_new"));
    EXPECT_THAT(skins.normalize_owned("thief_new"), IsEmpty());
}

TEST(Cosmetics, FamiliarsAreNamedAfterTheirPictures) {
    const qm::CosmeticCatalogue usual = qm::familiars_from({});
    EXPECT_EQ(usual.offers().size(), 30u);
    const std::map<std::string, qm::Cosmetic> familiars{
        {"Dwende_Blue", {"dwende_blue", "Dwende Blue", "data/tiles/familiars/Dwende-Blue.png"}},
        {"sigbin", {"sigbin", "Sigbin'", "data/tiles/familiars/Sigbin'.png"}},
        {"ek_ek", {"ek_ek", "Ek ek", "data/tiles/familiars/Ek-ek.png"}},
    };
    for (const auto& [id, familiar] : familiars) {
        const qm::Cosmetic* found = usual.find(id);
        ASSERT_NE(found, nullptr) << id;
        EXPECT_EQ(*found, familiar);
    }

    const auto found = qm::familiars_from({"tiles/familiars/boar_2.PNG", "tiles/familiars/notes.txt",
                                           "tiles/familiars/Boar-2.png", "tiles/familiars/--.png"});
    std::vector<std::string> ids;
    for (const qm::Cosmetic& familiar : found.offers()) ids.push_back(familiar.id + " is " + familiar.name);
    EXPECT_THAT(ids, ElementsAre("familiar is Familiar", "boar_2 is Boar 2", "boar_2_2 is boar 2"));
}
