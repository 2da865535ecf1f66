/*
 * Shows the premium skins and familiars page by page, each with a small animation, and changes
 * nothing the player owns. The list is gathered once in the constructor; open() resets the page,
 * update() fits the page size to the window and loads the pictures of the visible offers, and
 * draw() lays it all out anew. Drawing also records where the buttons are, and handle() tests
 * clicks against those recorded places. The page number must stay within range, since the slice
 * shown is cut straight from the list.
 */
#include "panels/town/premium_shop.h"

#include <fmt/format.h>

#include "app/client_context.h"
#include "base/text.h"
#include "characters/cosmetics.h"
#include "panels/town/shop_banner.h"
#include "play/play.h"
#include "ui/glass.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr Size PANEL{900, 560};
constexpr int SPACING = 18, MOST_PER_PAGE = 3, ROW_GAP = 4;
constexpr auto FRAME_TIME = 300ms;
constexpr Rgb GOLD{255, 214, 96};
constexpr std::string_view GOOD_TO_KNOW = "Everything here is free. You put it on in your menu, under Premium Skins.";

// Works out every place from the current layout, so that update() and draw() agree on how many
// rows fit. In a panel of the full 900 by 560 the left column is 387 wide, the box 459 by 438, and
// 360 of its height is left for rows.
struct Places {
    explicit Places(const Layout& layout) : panel(layout.above_bar(PANEL)) {
        const int top = panel.y + 74, left_width = bound(panel.w * 43 / 100, 250, 390);
        close = {panel.x + SPACING, panel.bottom() - 94, left_width, 26};
        box = {close.right() + SPACING, top, panel.w - 3 * SPACING - left_width, panel.bottom() - 48 - top};
        const int height = box.h - 78;
        // Rows share the height but stay between 48 and 64 high: 360 gives 117, cut to 64.
        first_row = {box.x + 10, box.y + 70, box.w - 20, bound((height - 8) / MOST_PER_PAGE, 48, 64)};
        // The gap is added to the height because the last row needs none below it. With 360 left,
        // 364 / 68 gives 5, held to 3; with 110 left, rows are 48 high and 114 / 52 gives 2. One
        // row is kept even where none would fit.
        rows = bound((height + ROW_GAP) / (first_row.h + ROW_GAP), 1, MOST_PER_PAGE);
    }

    Rect panel, close, box, first_row;
    int rows;
};

void draw_plate(Canvas& canvas, const Rect& place, Rgba fill, Rgba border, float radius) {
    canvas.fill_round(place, fill, radius);
    canvas.frame(place, border, 1, radius);
}

} // namespace

PremiumShopMenu::PremiumShopMenu(Play& play) : Panel(play, "PREMIUM") {
    for (const Cosmetic& skin : premium_skins().offers()) {
        offers_.push_back({true, "Skin: " + skin.name, skin.sprite_path});
    }
    for (const Cosmetic& familiar : premium_familiars().offers()) {
        offers_.push_back({false, "Familiar: " + familiar.name, familiar.sprite_path});
    }
}

void PremiumShopMenu::open(std::string_view host) {
    open_ = true;
    host_ = host;
    page_ = 0;
    // The places from the last time it was open are dropped, so a click before the first drawing
    // hits nothing.
    buttons_.clear();
}

// A figure turns on the spot, and a familiar walks towards the player.
std::vector<Image> PremiumShopMenu::frames_of(const Offer& offer) const {
    SheetStore& sheets = play_.context.sheets;
    ActorSheetPtr sheet = offer.is_skin ? sheets.get(offer.sprite_path, SheetPlan::body)
                                        : sheets.get(offer.sprite_path, SheetPlan::familiar, ActorSheet::FAMILIAR_SIDE);
    // A skin whose sheet is not found is tried once more under the plain file name, so "a_new.png"
    // becomes "a.png". Familiars have no such second name.
    if (!sheet && offer.is_skin)
        sheet = sheets.get(replace_all(offer.sprite_path, "_new.png", ".png"), SheetPlan::body);
    // The empty list is kept by update() as an answer, so a missing sheet is not looked for again
    // at each update, and draw_offer() writes "N/A".
    if (!sheet) return {};
    std::vector<Image> frames;
    for (const Direction facing : {Direction::down, Direction::right, Direction::up, Direction::left}) {
        // The number of frames gathered so far serves as the frame number, so a familiar gets
        // frames 0 to 3 while a skin gets one frame for each facing.
        frames.push_back(sheet->frame(offer.is_skin ? Pose{.facing = facing} : Pose{.frame = int(frames.size())}));
    }
    return frames;
}

// ---- Pages ----------------------------------------------------------------------------------------------------------

int PremiumShopMenu::page_count() const { return (int(offers_.size()) + per_page_ - 1) / per_page_; }

std::span<PremiumShopMenu::Offer> PremiumShopMenu::on_page() {
    // Needs a page_ whose start lies within the list, as subspan() does not check. On the third
    // page of 7 offers the start is 6 and one offer is left, which is why the length is cut below.
    const std::span<Offer> rest = std::span(offers_).subspan(std::size_t(page_ * per_page_));
    return rest.first(std::min(rest.size(), std::size_t(per_page_)));
}

void PremiumShopMenu::turn_page(int by) {
    // Wraps at both ends: one step back from page 0 leads to the last page.
    page_ = floor_mod(page_ + by, page_count());
    play_.sound("menu_move");
}

void PremiumShopMenu::back() {
    open_ = false;
    play_.sound_of_closing();
}

bool PremiumShopMenu::handle(const Event& event, const Pointer& pointer) {
    const Key arrow = arrow_key(pressed(event));
    Button button = Button::none;
    if (is_left_press(event)) button = buttons_.at(pointer.at, pointer.viewport).value_or(Button::none);
    if (arrow == Key::left) button = Button::previous;
    if (arrow == Key::right) button = Button::next;
    // Stands last, so that closing wins over a button or an arrow. Only a fresh press confirms; a
    // key still held from before does not shut the panel at once.
    if (confirms(newly_pressed(event)) || is_right_press(event)) button = Button::close;

    if (button == Button::close) {
        back();
    } else if (button != Button::none && !pace_.refuses(event, play_.now())) {
        turn_page(button == Button::next ? 1 : -1);
    }
    return button != Button::none;
}

void PremiumShopMenu::update(Tick) {
    if (!open_) return;
    per_page_ = Places(play_.layout).rows;
    // A taller window can hold more rows and so leave fewer pages. With 7 offers, going from 2 to
    // 3 to a page makes 3 pages of 4, and page 3 must become page 2 before on_page() is called.
    page_ = std::min(page_, page_count() - 1);
    for (Offer& offer : on_page()) {
        if (!offer.frames) offer.frames = frames_of(offer);
    }
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void PremiumShopMenu::draw(Canvas& canvas, const Pointer& pointer) {
    const Font& font = play_.type.text;
    const Places places(play_.layout);
    const Rect &panel = places.panel, &box = places.box;
    // Cleared before anything is drawn, as draw_paging() and the end of this method add the places
    // again.
    buttons_.clear();
    draw_glass_panel(canvas, panel, {.header = 60});
    const Rect banner{panel.x + 12, panel.y + 8, panel.w - 24, 46};
    draw_shop_banner(canvas, banner, play_.now());
    canvas.text_in(play_.type.title, "Premium Shop", banner, {70, 38, 10});

    draw_plate(canvas, box, {255, 210, 120, 26}, {255, 220, 150, 120}, 12);
    canvas.text(font, "SHOP PREVIEW", {box.x + 12, box.y + 12}, {255, 238, 170});
    canvas.text(font, "Premium cosmetics", {box.x + 12, box.y + 42}, menu::TEXT);
    draw_paging(canvas, {box.right() - 12, box.y + 42}, pointer);
    Rect row = places.first_row;
    for (const Offer& offer : on_page()) {
        draw_offer(canvas, offer, row);
        row.y += row.h + ROW_GAP;
    }

    canvas.text(font, host_, {places.close.x + 12, box.y + 12}, GOLD);
    Point at{places.close.x + 12, box.y + 42};
    // Without a host nobody is speaking, so the question is left out and only the plain advice is
    // wrapped to the column.
    const std::string words = host_.empty() ? "" : "Interested in Premium? ";
    for (const std::string& line : wrap_words(font, words + std::string(GOOD_TO_KNOW), places.close.w - 24)) {
        canvas.text(font, line, at, menu::TEXT);
        at.y += font.line_step();
    }
    draw_pill(canvas, places.close, {.accent = GOLD, .fill = 90, .border = 200});
    canvas.text(font, "Close", {places.close.x + 12, places.close.centre().y - font.height() / 2}, menu::TEXT);
    buttons_.add(places.close, Button::close);
}

void PremiumShopMenu::draw_paging(Canvas& canvas, Point right_end, const Pointer& pointer) {
    constexpr int SIDE = 18;
    const Font& font = play_.type.text;
    // Laid out from the right edge inwards, hence next before previous. From a right end of 1000,
    // next covers 982 to 1000, previous 960 to 978, and the page text ends at 952.
    for (const Button button : {Button::next, Button::previous}) {
        const Rect place{right_end.x - SIDE, right_end.y + (font.height() - SIDE) / 2, SIDE, SIDE};
        const bool lit = pointer.on(place);
        draw_pill(canvas, place, {.accent = GOLD, .fill = lit ? 70 : 38, .border = lit ? 180 : 120});
        canvas.text_in(font, button == Button::next ? ">" : "<", place, menu::TEXT);
        buttons_.add(place, button);
        right_end.x -= SIDE + 4;
    }
    canvas.text(font, fmt::format("Page {}/{}", page_ + 1, page_count()), {right_end.x - 4, right_end.y}, menu::MUTED,
                Align::right);
}

void PremiumShopMenu::draw_offer(Canvas& canvas, const Offer& offer, const Rect& row) const {
    const Font& font = play_.type.text;
    const int side = bound(row.h - 16, 34, 48);
    const Rect thumbnail{row.x + 8, row.y + (row.h - side) / 2, side, side};
    draw_plate(canvas, row, {110, 200, 130, 32}, {150, 235, 170, 110}, 10);
    draw_plate(canvas, thumbnail, {20, 20, 25, 180}, {255, 220, 140, 90}, 8);
    if (offer.frames && !offer.frames->empty()) {
        // The beat comes from the shared clock, so all figures move in step. Four frames of 300 ms
        // make a round of 1.2 seconds.
        const auto beat = std::size_t(play_.now().time_since_epoch() / FRAME_TIME);
        canvas.draw((*offer.frames)[beat % offer.frames->size()], thumbnail.inset(4), {.smooth = true});
    } else {
        canvas.text_in(font, "N/A", thumbnail, menu::MUTED);
    }
    canvas.text(font, offer.label, {thumbnail.right() + 10, row.y + 10}, menu::TEXT);
}

} // namespace qm
