// The gallery's page of people: all that src/figures draws, at the size in which the game shows it.
#pragma once

#include <fmt/format.h>

#include <string>
#include <vector>

#include "characters/class_choice.h"
#include "characters/cosmetics.h"
#include "engine/canvas.h"
#include "engine/font.h"
#include "figures/actor_look.h"
#include "figures/monster_picture.h"
#include "figures/monster_sheet.h"
#include "figures/nameplate.h"
#include "tools/outfit.h"

namespace qm {

// Lays figures out in labelled rows on a canvas, as two separate pictures. Both share one cursor:
// begin_row moves it down and back to the left, and next moves it on past a figure. Each picture
// must first point the cursor at its canvas, since the helpers draw through that pointer. A
// player's figure starts as a fresh one from mira, is changed, and becomes something drawable in
// dressed.
class FiguresPage {
public:
    FiguresPage(const Assets& assets, Fonts& fonts) : fonts_(fonts), sheets_(assets, {}) {
        const json::value table = assets.read_json("monsters.json");
        for (const auto& kind : table.as_object()) {
            const json::object& definition = kind.value().as_object();
            bestiary_.push_back(Monster::from_dict(definition));
            // Both lists grow together, so one index means the same monster in each. The path
            // comes from the monster just added, so this must follow the push.
            on_the_map_.emplace_back(sheets_.read(bestiary_.back().sprite_path), definition);
        }
    }

    void draw(Canvas& canvas) {
        canvas.clear({88, 132, 74});
        // begin_row adds a row's height before it draws, so the first ground lies at y 76; it
        // replaces this x too.
        row_ = {&canvas, {8, 0}};
        // Starts the turning of people and familiars afresh, so that a second drawing faces them
        // the same way.
        count_ = 0;

        begin_row("walking");
        ActorLook look = dressed(mira());
        for (const Direction facing : ALL_WAYS) {
            for (int frame = 0; frame < 4; ++frame) add(look, {.facing = facing, .frame = frame});
        }
        begin_row("worn");
        Player archer = mira();
        wear(archer, GearSlot::vanity_cape, "Bow Quiver", "bow_quiver");
        wear(archer, GearSlot::vanity_weapon, "Bow", "rhand_archer_bow");
        look = dressed(archer);
        for (const Direction facing : ALL_WAYS)
            add(look, {.facing = facing}), add(look, {.facing = facing, .frame = 1});
        wear(archer, GearSlot::vanity_head, "Hat", "hg_archer_hat");
        wear(archer, GearSlot::vanity_body, "Poncho", "torso_archer_poncho");
        wear(archer, GearSlot::vanity_legs, "Pants", "legwear_archer_pants");
        look = dressed(archer);
        for (const Direction facing : ALL_WAYS)
            add(look, {.facing = facing}), add(look, {.facing = facing, .frame = 1});

        for (const char* tool : {"pickaxe", "axe", "rod"}) {
            begin_row(tool);
            look = dressed(mira());
            for (const Direction facing : ALL_WAYS) {
                for (int frame = 0; frame < 3; ++frame) add(look, {facing, frame, true, tool});
            }
            // tool is a pointer, so comparing it with a literal would compare addresses; the first
            // letter tells the three apart.
            if (*tool == 'p') {
                for (const int tile : {19, 1, 9, 16, 17}) add(look, battle_pose(tile));
            } else if (*tool == 'a') {
                for (const auto& skin : premium_skins().offers()) {
                    Player other = mira();
                    other.look.sprite_path = skin.sprite_path;
                    other.gear = {};
                    other.look.color_overlay.reset();
                    add(dressed(other), {.frame = 1});
                }
            } else {
                for (const Appearance::Overlay tint : {Appearance::Overlay{90, 140, 255, 220},
                                                       {110, 200, 90, 220},
                                                       {130, 84, 56, 220},
                                                       {255, 80, 60, 90}}) {
                    Player other = mira();
                    other.look.color_overlay = tint;
                    add(dressed(other), {});
                }
            }
        }

        begin_row("hair");
        const std::vector<Rgb> colours{{72, 42, 24},    {28, 24, 30},  {196, 138, 60}, {168, 60, 30},
                                       {120, 120, 130}, {60, 90, 160}, {150, 70, 140}, {230, 210, 150}};
        // Runs on across styles and facings: the first style gets colours 0 and 1, the fourth 6
        // and 7, and the fifth begins at 0 again.
        std::size_t colour = 0;
        for (const auto& [style, picture] : wardrobe_.hair_styles().pictures()) {
            for (const Direction facing : {Direction::down, Direction::right}) {
                Player other = mira();
                other.look.hair_style = style;
                other.look.hair_color = colours[colour++ % colours.size()];
                other.look.color_overlay.reset();
                add(dressed(other), {.facing = facing});
            }
        }

        begin_row("people");
        for (const std::string& path : sheets_.assets().list("npcs")) add(path, SheetPlan::person, 44);
        begin_row("monsters");
        // The picture's corner lies 32 left of the ground point and 60 above it. This row and the
        // next take the monsters in one order and at one width, so each stands above its own fight
        // picture.
        for (const MonsterSheet& sheet : on_the_map_)
            canvas.draw(sheet.frame(Direction::right, 0), next(56) - Point{32, 60});
        begin_row("in a fight");
        for (const Monster& monster : bestiary_) {
            const Image picture = monsters_.get(monster);
            // Centred by its own width, so pictures of different widths keep to their columns: one
            // 80 wide starts 40 left of the middle.
            canvas.draw(picture, next(56) - Point{picture.width() / 2, 60});
        }
        begin_row("familiars");
        for (const std::string& path : sheets_.assets().list("tiles/familiars")) add(path, SheetPlan::familiar, 40);

        names(canvas);
    }

    // Each class as it is dressed at three levels, and at the last of them in each skin.
    void draw_outfits(Canvas& canvas) {
        canvas.clear({88, 132, 74});
        // The first ground comes to 30 + 36 + 76 = 142, and each further class lies 112 lower.
        row_ = {&canvas, {8, 30}};
        for (const std::string_view jobclass : OFFERED_CLASSES) {
            row_.ground.y += 36;
            begin_row(jobclass);
            row_.ground.x += 30;
            Player hero = mira();
            hero.jobclass = jobclass;
            hero.look.color_overlay.reset();
            hero.look.hair_style = jobclass.size() % 2 == 0 ? "female_hair3" : "2_tousled_hair";
            for (auto* starter : {&hero.gear[GearSlot::vanity_body], &hero.gear[GearSlot::vanity_legs]})
                (*starter)->tags = {"starter"};
            // The hero's own level is the counter and stands at 20 afterwards, while the gear put
            // on at 15 stays for the skins below. Each level takes five figures of 58 and a gap of
            // 10, so 300 across.
            for (hero.level = 5; hero.level <= 15; hero.level += 5) {
                put_on_outfit(hero);
                const ActorLook look = dressed(hero);
                for (const Direction facing : ALL_WAYS) add(look, {.facing = facing});
                add(look, battle_pose(19));
                row_.ground.x += 10;
            }
            for (const auto& skin : premium_skins().offers()) {
                hero.look.sprite_path = skin.sprite_path;
                add(dressed(hero), {});
            }
        }
    }

private:
    static constexpr Direction ALL_WAYS[] = {Direction::down, Direction::up, Direction::right, Direction::left};
    static constexpr int ROW = 76;

    struct Row {
        Canvas* canvas = nullptr;
        Point ground{}; // of the next figure
    };

    static void wear(Player& player, GearSlot slot, std::string name, std::string sprite) {
        Item item{.name = std::move(name), .type = "equipment"};
        item.bonus["sprite"] = sprite;
        player.gear[slot] = std::move(item);
    }

    // Every call makes a new player, so what is changed for one figure doesn't show on another.
    static Player mira() {
        Player player(0, 0, "Mira");
        player.level = 23;
        player.look.hair_style = "female_hair2";
        player.look.hair_color = Rgb{150, 74, 40};
        player.look.color_overlay = Appearance::Overlay{214, 150, 110, 220};
        wear(player, GearSlot::vanity_body, "Gray Shirt", "torso_gray_shirt");
        wear(player, GearSlot::vanity_legs, "Gray Pants", "legs_gray_pants");
        return player;
    }

    ActorLook dressed(const Player& player) {
        ActorLook look(wardrobe_);
        look.refresh(player);
        return look;
    }

    void begin_row(std::string_view name) {
        row_.ground = {76, row_.ground.y + ROW};
        row_.canvas->text(fonts_.get(14), name, {6, row_.ground.y - 30}, WHITE);
    }
    // Gives the middle of the next place and moves past it: with x at 76 and a width of 58, it
    // returns 105 and leaves 134.
    Point next(int width) {
        const Point ground{row_.ground.x + width / 2, row_.ground.y};
        row_.ground.x += width;
        return ground;
    }
    void add(const ActorLook& look, const Pose& pose) { look.draw(*row_.canvas, next(58), pose); }
    void add(const std::string& path, SheetPlan plan, int width) {
        const int side = plan == SheetPlan::familiar ? ActorSheet::FAMILIAR_SIDE : ActorSheet::SIDE;
        const ActorSheetPtr sheet = sheets_.get(path, plan, side);
        // The count moves on even when there is no sheet, but next isn't called then: a missing
        // picture uses up a facing and leaves no gap.
        const Pose pose{.facing = ALL_WAYS[count_++ % 4], .frame = 1};
        if (sheet) row_.canvas->draw(sheet->frame(pose), next(width) - sheet->feet(pose));
    }

    void names(Canvas& canvas) {
        constexpr int TILE = 32;
        // A fixed place, apart from the row cursor. The first two rows hold sixteen figures of 58
        // from x 76, so they end at 1004, left of this.
        Point place{1040, 140};
        const auto add_name = [&](const Nameplate& plate) {
            const Point corner{place.x, place.y - 19};
            // The figure is a fresh mira, so the level and title set below show on the plate
            // alone.
            dressed(mira()).draw(canvas, {corner.x + TILE / 2, place.y}, {});
            WrittenPlate(fonts_, plate, TILE).draw(canvas, {corner.x, corner.y - 13});
            place.x += 84;
        };
        Player player = mira();
        add_name(nameplate_of(player, true));
        add_name(nameplate_of(player, false));
        player.level = 50;
        add_name(nameplate_of(player, false, StaffTitle::game_master));
    }

    Fonts& fonts_;
    SheetStore sheets_;
    // Built from sheets_, as monsters_ is, so both must stay declared after it: members are made
    // in the order of their declaration.
    Wardrobe wardrobe_{sheets_};
    MonsterPictures monsters_{sheets_};
    std::vector<Monster> bestiary_;
    std::vector<MonsterSheet> on_the_map_;
    Row row_;
    std::size_t count_ = 0;
};

} // namespace qm
