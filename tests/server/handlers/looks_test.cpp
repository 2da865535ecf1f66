// Players' own sheets, skins and familiars.
#include "server/staffed_table.h"

namespace qm {
namespace {

using testing::StartsWith;

// Every test here reads what the server answers to a single request. Both helpers therefore empty
// the seat first, so that an older packet is not taken for the answer. The sheet has the one size
// that the server takes, 256x512, and a test that wants a fault changes a copy of it.
struct Looks : StaffedTable {
    // Encodes the raw bytes itself, so a test that needs broken base64 has to send the packet
    // without this helper.
    static std::string uploads(Seat& seat, std::string_view bytes) {
        seat.clear();
        seat.says({{"type", "sprite_upload"}, {"data", to_base64(bytes)}});
        return reads(seat);
    }
    // The file that he gets for this request; empty: no answer.
    static std::string fetches(Seat& seat, const char* key, std::string_view name) {
        seat.clear();
        seat.says({{"type", "sprite_request"}, {key, name}});
        // Silence is what counts as a refusal, and any packet ends it, not only a sprite_asset.
        // The value() throws if the data is no base64, so a garbled answer fails the test instead
        // of looking like none.
        return seat.heard().empty() ? "" : from_base64(seat.last("sprite_asset").at("data").as_string()).value();
    }
    const std::string sheet = png_of(256, 512);
};

TEST_F(Looks, WhatIsNoSheetIsRefused) {
    const std::string no_sheet = "the sheet must be a PNG of 256x512 pixels (4 columns x 8 rows of 64x64 frames).";
    // Each pair is the data as sent and the fault that has to come back. One byte over the limit
    // is already too large. The first 24 bytes of a PNG reach just past its width and height, so
    // that piece states the right size and is refused all the same, as is a sheet that lacks only
    // its last byte or has other bytes where its signature begins.
    const std::vector<std::pair<std::string, std::string>> cases{
        {"", "missing data."},
        {"not base64!", "invalid file data."},
        {to_base64(png_of(256, 512, SPRITE_MAX_BYTES + 1)), "file too large (>1000000 bytes)."},
        {to_base64(png_of(256, 256)), no_sheet},
        {to_base64(png_of(512, 512)), no_sheet},
        {to_base64(sheet.substr(0, 24)), no_sheet},
        {to_base64(sheet.substr(0, sheet.size() - 1)), no_sheet},
        {to_base64("\xFF\xD8\xFF\xE0" + sheet.substr(4)), no_sheet},
    };
    for (const auto& [data, fault] : cases) {
        gia.says({{"type", "sprite_upload"}, {"data", data}});
        EXPECT_EQ(reads(gia), "Sprite upload failed: " + fault);
        // The right to speak is looked at after ten seconds of rest, so this shows that a refusal
        // has no lasting effect, not that it costs nothing at the moment.
        table.pass(10s);
        EXPECT_TRUE(table.reception->may_speak(gia.id));
    }
    // Gia is staff, whose sheets are written without waiting, so a bad one that slipped through
    // would lie here.
    EXPECT_TRUE(fs::is_empty(table.folder / "psprites"));
    // Exactly the limit still passes, the counterpart of the case with one byte more.
    EXPECT_EQ(uploads(ann, png_of(256, 512, SPRITE_MAX_BYTES)), "Sprite submitted for GM approval.");
}

TEST_F(Looks, TheStaffsSheetShowsAtOnce) {
    // Annabel has to be on another map before the upload: there she hears of the new revision but
    // is not sent the picture, while Ann gets it unasked.
    table.server->players.go_to_map(annabel.record(), "cave", 1, 1);
    EXPECT_EQ(uploads(moe, sheet), "Sprite updated: psprites/moe_sheet.png");
    EXPECT_EQ(annabel.last("player_update").at("data").at("sprite_rev"), table.now.ms());
    EXPECT_TRUE(annabel.heard("sprite_asset").empty());
    EXPECT_EQ(ann.last("sprite_asset").at("sprite_path"), "psprites/moe_sheet.png");

    EXPECT_EQ(fetches(ann, "sprite_path", "psprites/moe_sheet.png"), sheet);
    // Only the last part of the name counts, and a backslash separates parts too, so this finds
    // the sheet inside psprites.
    EXPECT_EQ(fetches(ann, "filename", "..\\moe_sheet.png"), sheet);
    EXPECT_EQ(fetches(ann, "player_id", "Moe"), sheet);
    // A valid sheet, so that only its place outside psprites can be the reason why it is not
    // handed out.
    write_atomically(table.folder / "secret.png", sheet);
    write_atomically(table.folder / "psprites/notes.json", "{}");
    write_atomically(table.folder / "psprites/large.png", png_of(256, 512, SPRITE_MAX_BYTES + 1));
    // The last name has a NUL inside and needs its length: 10 characters of notes.json, the NUL
    // and 4 of .png make 15. Without the length the string would end at the NUL and repeat the
    // case of notes.json.
    for (const std::string& name : std::vector<std::string>{
             "../users.json", "../secret.png", "notes.json", "large.png", "", {"notes.json\0.png", 15}}) {
        EXPECT_EQ(fetches(ann, "filename", name), "") << name;
        EXPECT_TRUE(table.reception->may_speak(ann.id));
    }
}

TEST_F(Looks, APlayersSheetWaitsForTheStaffEvenWhenHeGoes) {
    // Differs from the sheet that follows. The later upload takes its place, as the fetch after
    // the approval shows, and the staff are not told twice.
    uploads(ann, png_of(256, 512, 1'000, 'o'));
    uploads(ann, sheet);
    EXPECT_EQ(reads(moe), "[SPRITE] Ann submitted a sprite. Approve with /approve_sprite Ann") << "once";
    EXPECT_EQ(reads(annabel), "");
    EXPECT_EQ(fetches(annabel, "player_id", "Ann"), "");
    // Annabel's name begins with Ann's and both sheets wait, so approving "ann" has to find the
    // whole name and not a beginning.
    uploads(annabel, png_of(256, 512, 1'000, 'b'));
    ann.leaves();

    // Taken before the approval, because the revision that Ann finds later has to be the moment of
    // approval and not that of her upload.
    const std::int64_t approved = table.now.ms();
    EXPECT_EQ(types(gia, "/approve_sprite ann"), "[GM] Approved sprite for Ann.");
    // The approval has used up the held sheet, so there is nothing left to reject.
    EXPECT_EQ(types(gia, "/reject_sprite Ann"), "[GM] No pending sprite found for 'Ann'.");
    EXPECT_EQ(types(gia, "/reject_sprite annabel"), "[GM] Rejected sprite for Annabel.");
    EXPECT_EQ(reads(annabel), "Your sprite was rejected by a GM.");
    EXPECT_EQ(types(gia, "/approve_sprite Annabel"), "[GM] No pending sprite found for 'Annabel'.");
    EXPECT_EQ(types(gia, "/approve_sprite moe"), "[GM] No pending sprite for 'Moe'. GM/MOD uploads apply immediately.");

    table.start();
    Seat& again = table.join("Ann");
    // Ann was away when her sheet was approved, so the revision and the path must have been kept
    // for her until she joined again.
    EXPECT_EQ(again.record().whole("sprite_rev"), approved);
    EXPECT_EQ(fetches(again, "sprite_path", again.record().text("sprite_path")), sheet);
    again.leaves();
    // The bytes are the same as those already there, so the higher revision at the next join
    // cannot come from a difference in content.
    write_atomically(table.folder / "psprites/ann_sheet.png", sheet); // by the operator
    EXPECT_GT(table.join("Ann").record().whole("sprite_rev"), approved);
}

TEST_F(Looks, ASheetThatCannotBeWrittenStaysHeld) {
    uploads(ann, sheet);
    // A directory with something in it stands where the file has to go, which makes the saving
    // fail.
    fs::create_directories(table.folder / "psprites/ann_sheet.png/in the way");
    EXPECT_THAT(types(gia, "/approve_sprite Ann"), StartsWith("[GM] Could not save"));
    // The revision may not move before the file is written, or clients would be told of a sheet
    // that is not there.
    EXPECT_EQ(ann.record().whole("sprite_rev"), 0);
    // Takes the whole folder away and not just the obstacle, so the second approval also has to do
    // without an existing psprites.
    fs::remove_all(table.folder / "psprites");
    // Approving changes the record of somebody who has fallen; the check at the end sees that it
    // does not raise him.
    ann.record().set("hp", 0);
    EXPECT_EQ(types(gia, "/approve_sprite Ann"), "[GM] Approved sprite for Ann.");
    EXPECT_EQ(reads(ann), "Your sprite was approved by a GM.");
    EXPECT_EQ(ann.record().hp(), 0);
}

TEST_F(Looks, OnlySoManySheetsWait) {
    uploads(ann, sheet);
    // Starts at 1 because Ann's sheet is the first one held, so together they make exactly
    // MOST_HELD. No picture is needed, since only the number of entries matters.
    for (std::size_t i = 1; i < PlayerSheets::MOST_HELD; ++i) table.server->sheets.hold(std::to_string(i), nullptr);
    EXPECT_EQ(uploads(annabel, sheet), "Sprite upload failed: too many sheets wait for approval.");
    // She replaces her own entry, which does not raise the number, so a full list does not stop
    // her.
    EXPECT_EQ(uploads(ann, sheet), "Sprite submitted for GM approval.");
}

TEST_F(Looks, EvenTheFallenChooseSkinAndFamiliar) {
    struct Case {
        std::string kind, id, message, stored, sheet;
    };
    const std::string mage = "data/tiles/player/mage_new.png", base = "data/tiles/player/base.png";
    ann.record().set("hp", 0);
    // The cases build on each other: stored and sheet are what the record holds after each one. A
    // refused "dragon" leaves the choice before it in place, an id is taken without regard to case
    // or outer spaces, and an empty id is a valid choice of none. A familiar never changes the
    // sprite path here; only a skin does.
    for (const Case& c : {Case{"skin", " MAGE_new ", "Active skin: Mage.", "mage_new", mage},
                          Case{"skin", "dragon", "Unknown premium skin.", "mage_new", mage},
                          Case{"familiar", "Dwende_Blue", "Active familiar: Dwende Blue.", "dwende_blue", mage},
                          Case{"familiar", "dragon", "Unknown premium familiar.", "dwende_blue", mage},
                          Case{"familiar", "", "Active familiar: No Familiar.", "", mage},
                          Case{"skin", "", "Active skin: Class Default.", "", base}}) {
        SCOPED_TRACE(c.message);
        annabel.clear();
        ann.says({{"type", "shop_select_premium_" + c.kind}, {c.kind + "_id", c.id}});
        const json::object answer = ann.last("shop_premium_" + c.kind + "_selected");
        EXPECT_EQ(text_or(answer, "message", ""), c.message);
        EXPECT_EQ(answer.at("success"), c.message.starts_with("Active"));
        // The others hear of a choice exactly once, and of a refused one not at all.
        EXPECT_EQ(annabel.heard("player_update").size(), c.message.starts_with("Active") ? 1U : 0U);
        EXPECT_EQ(ann.record().text("premium_selected_" + c.kind), c.stored);
        EXPECT_EQ(ann.record().text("sprite_path"), c.sheet);
    }
    EXPECT_EQ(ann.record().hp(), 0);
}

TEST_F(Looks, AReportOnItsWayTakesNoChoiceBack) {
    gia.says({{"type", "shop_select_premium_skin"}, {"skin_id", "mage_new"}});
    gia.says({{"type", "shop_select_premium_familiar"}, {"familiar_id", "boar"}});
    types(gia, "/invis");
    // Counts no change as seen, so it stands for a report written before she heard of her skin,
    // her familiar or /invis. Taken at its word it would clear all three.
    gia.writes(R"({"type":"player_update","data":{"progress_only":true,"changes_seen":0,"invis":false,)"
               R"("premium_selected_skin":"","premium_selected_familiar":""}})");
    EXPECT_EQ(gia.record().text("premium_selected_skin"), "mage_new");
    EXPECT_EQ(gia.record().text("premium_selected_familiar"), "boar");
    EXPECT_TRUE(gia.record().flag("invis"));
}

} // namespace
} // namespace qm
