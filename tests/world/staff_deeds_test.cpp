// What a real client makes of the staff's deeds: an approved sheet, a new level, a reset skill tree.
#include "characters/veteran.h"
#include "figures/wardrobe.h"
#include "net/screen.h"
#include "server/staffed_table.h"

namespace qm {
namespace {

std::string plain_sheet() { return encode_png(Image(Pixels(Size{256, 512}))); }

// A client with a save folder of its own, on a line without delay.
class Watcher {
public:
    Watcher(Table& table, const std::string& name)
        : folder_(table.folder / new_uuid()),
          assets_(table.folder / "data"),
          sheets_(assets_, folder_ / "psprites"),
          screen(settings()),
          seat(table.join(name)),
          me(screen.log_in(name)) {
        screen.client.request_player_list();
        talk();
    }

    // Until neither side has anything left to say.
    void talk() {
        while (!screen.sent.empty() || !seat.bytes->empty()) {
            for (const json::object& packet : std::exchange(screen.sent, {})) seat.says(packet);
            const std::vector<json::object> news = seat.heard();
            seat.clear();
            for (const json::object& packet : news) screen.client.receive(packet);
        }
    }
    bool sees_own_sheet_of(const std::string& name) {
        talk();
        Wardrobe wardrobe(sheets_);
        const ActorSheetPtr body = wardrobe.body(*screen.client.roster().find(name)).sheet;
        EXPECT_TRUE(body);
        return body != wardrobe.common_body().sheet;
    }

private:
    NetworkSettings settings() const {
        NetworkSettings chosen;
        chosen.save_folder = folder_;
        return chosen;
    }

    const fs::path folder_;
    const Assets assets_;
    SheetStore sheets_;

public:
    Screen screen;
    Seat& seat;
    const PlayerPtr me;
};

struct StaffDeeds : StaffedTable {
    StaffDeeds() {
        fs::create_directories(table.folder / "data/tiles/player");
        write_atomically(table.folder / "data/tiles/player/base.png", plain_sheet());
    }
};

TEST_F(StaffDeeds, AnApprovedSheetShowsOnAnotherClientUnlessItIsRubbish) {
    Watcher zoe(table, "Zoe");
    ann.says({{"type", "sprite_upload"}, {"data", to_base64(plain_sheet())}});
    std::string rubbish = png_of(256, 512, 5000);
    rubbish[2'500] ^= 1;
    annabel.says({{"type", "sprite_upload"}, {"data", to_base64(rubbish)}});
    EXPECT_FALSE(zoe.sees_own_sheet_of("Ann"));
    types(gia, "/approve_sprite Ann");
    types(gia, "/approve_sprite Annabel");
    EXPECT_TRUE(zoe.sees_own_sheet_of("Ann"));
    EXPECT_FALSE(zoe.sees_own_sheet_of("Annabel"));

    table.pass(1s);
    table.start();
    table.join("Ann");
    table.join("Annabel");
    Watcher newcomer(table, "Max");
    EXPECT_TRUE(newcomer.sees_own_sheet_of("Ann"));
    EXPECT_FALSE(newcomer.sees_own_sheet_of("Annabel"));
}

TEST_F(StaffDeeds, AKickIsRememberedForTheFormAndNoPlayerCanFakeOne) {
    Watcher zoe(table, "Zoe");
    ann.says({{"type", "chat"}, {"player_id", "Server"}, {"message", "You have been kicked: ha"}});
    zoe.talk();
    EXPECT_EQ(zoe.screen.client.panels().farewell, "");
    types(gia, "/kick Zoe too loud");
    zoe.talk();
    EXPECT_EQ(zoe.screen.client.panels().farewell, "You have been kicked: too loud");
}

TEST_F(StaffDeeds, ReachTheCharacterOnHisOwnScreen) {
    test::use_small_skill_trees();
    Watcher zoe(table, "Zoe");
    Player& player = *zoe.me;
    zoe.screen.client.change_character([](Player& her) { her.jobclass = "Warrior"; });
    zoe.talk();
    for (const char* command : {"/setlevel Zoe 12", "/setexp Zoe 30", "/give Zoe Potion 2"}) types(gia, command);
    types(annabel, "/aura");
    zoe.talk();
    EXPECT_EQ(player.level, 12);
    EXPECT_EQ(player.exp, 30);
    EXPECT_EQ(player.max_hp, compute_max_hp_mp(12, "Warrior").hp + 5) << "as when she has fought for it";
    EXPECT_EQ(player.inventory.stacks.at(0).quantity, 2);
    EXPECT_TRUE(zoe.screen.client.roster().find("Annabel")->look.aura_enabled);

    spend_skill_point(player, "Rim Knock");
    ASSERT_FALSE(player.skills.empty());
    zoe.screen.client.report_progress({.skills = true});
    zoe.talk();
    types(gia, "/respec Zoe");
    zoe.talk();
    EXPECT_TRUE(player.skill_tree_ranks.empty() && player.skills.empty());
    EXPECT_EQ(get_skill_points_available(player), 12);
}

} // namespace
} // namespace qm
