/*
 * Shows what townspeople say, and the innkeeper's and priest's questions, in one box near the foot
 * of the screen. show() sets up a line or question, and a text that isn't empty is what marks the
 * box as open. update() closes what has run out, takes up the server's offers and then fetches the
 * next waiting line. handle() turns input into closing or an answer, and answer() sends the
 * request for a rest.
 */
#include "panels/town/dialogue.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/trade.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/first_lines.h"
#include "ui/presses.h"
#include "world/townspeople.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr int LINE_GAP = 3;
constexpr auto MISSED = 500ms; // as long as it takes to notice that a line has gone

// Two seconds and 45 ms for each character, counted by next_character and not by bytes. A text of
// 100 characters stays 6.5 s, while a very short one is raised to 3.2 s.
std::chrono::milliseconds time_to_read(std::string_view text) {
    std::chrono::milliseconds time = 2s;
    for (std::size_t place = 0; place < text.size(); time += 45ms) next_character(text, place);
    return bound<std::chrono::milliseconds>(time, 3200ms, 12s);
}

// The frame that box, name and question all have.
void draw_blue_frame(Canvas& canvas, const Rect& box) {
    canvas.fill(box, {12, 30, 116});
    canvas.frame(box, {34, 52, 138}, 3);
    canvas.frame(box, {252, 252, 255}, 2);
}

} // namespace

// The face is the upper three quarters of the townsman, looking to the right.
Dialogue::Speaker Dialogue::speaker_of(const Townsman& townsman) {
    Speaker speaker{townsman.name.empty() ? "NPC" : townsman.name};
    // Without a sheet the speaker has a name but no face, and draw_speaker then draws the tag
    // alone.
    if (!townsman.sheet) return speaker;
    const Image& figure = townsman.sheet->frame({.facing = Direction::right});
    Rect face = figure.visible(8);
    face.h = std::max(1, face.h * 3 / 4);
    speaker.face = figure.part(face);
    return speaker;
}

// The text must not be a view into text_, which is replaced before the reading time is taken from
// the view.
void Dialogue::show(Speaker speaker, std::string_view text, Question question) {
    speaker_ = std::move(speaker);
    text_ = trim(replace_all(std::string(text), "\r", ""));
    // An empty text_ would mean that the box is closed.
    if (text_.empty()) text_ = "...";
    until_ = play_.now() + time_to_read(text);
    question_ = question;
    // update() compares this with the current map and drops the question once the player has left.
    asked_on_ = play_.world.map().id();
    answers_.reset();
}

void Dialogue::say(const Townsman& speaker, std::string_view text) { show(speaker_of(speaker), text, Question::none); }

void Dialogue::offer_a_bed(const Townsman& innkeeper) {
    // Kept beyond this question, because a later priest's offer borrows this face, and the name if
    // it brings none.
    innkeeper_ = speaker_of(innkeeper);
    show(innkeeper_, fmt::format("Do you wish to sleep at the inn for {} gil?", BED_COST_GIL), Question::bed);
    log_line("[NPC][INN] prompt opened; awaiting Y/N");
}

void Dialogue::close() {
    text_.clear();
    question_ = Question::none;
}

// The server takes the gold, and says so when it won't.
void Dialogue::answer(bool yes) {
    // The priest's question sends a rest for either answer, and yes only decides about the
    // cleansing. The bed sends one only for yes.
    if (question_ == Question::priest) play_.net.send({{"type", "inn_rest"}, {"cleanse_statuses", yes}});
    if (question_ == Question::bed && yes) play_.net.send({{"type", "inn_rest"}});
    if (question_ != Question::none) yes ? play_.sound("menu_confirm") : play_.sound_of_closing();
    // Must come last, since it resets the question_ that the lines above read.
    close();
}

// A step back answers nothing: even No to the priest pays for the night.
void Dialogue::back() {
    if (question_ != Question::none) play_.sound_of_closing();
    close();
}

// True for a short while after a line ran out by itself, and only as long as no new text has come.
bool Dialogue::is_missed() const { return text_.empty() && play_.now() < is_missed_until_; }

Grip Dialogue::grip() const {
    if (text_.empty()) return is_missed() ? Grip::fixture : Grip::closed;
    return question_ == Question::none ? Grip::halts : Grip::modal;
}

bool Dialogue::handle(const Event& event, const Pointer& pointer) {
    if (is_missed()) {
        const Key key = newly_pressed(event);
        // A cancelling key pressed just as the line vanished was probably meant for it, so it is
        // swallowed once. Other keys pass through.
        if (!cancels(key) && key != Key::app_back) return false;
        is_missed_until_ = {};
        return true;
    }
    if (question_ == Question::none) {
        if (!confirms(newly_pressed(event))) return false;
        close();
        return true;
    }
    const std::optional<bool> yes = answers_.handle(event, pointer);
    if (yes) answer(*yes);
    return yes || cancels(pressed(event)); // a question waits for its answer
}

void Dialogue::update(Tick now) {
    play_.layout.speech_top = 0; // until it is drawn
    PanelData& told = play_.net.panels();
    // The counter is stored and compared in one step, so each change of it closes the box once.
    if (std::exchange(rests_seen_, told.inn.rests) != told.inn.rests) close();
    // Taking the offer out of the shared data keeps it from being shown again at the next update.
    if (const auto offer = std::exchange(told.inn.offer, std::nullopt)) {
        Speaker priest = innkeeper_;
        if (!offer->speaker.empty()) priest.name = offer->speaker;
        if (priest.name.empty()) priest.name = "Priest";
        show(std::move(priest), offer->question, Question::priest);
    }
    // A question has no time limit and ends here only with a change of map. until_ counts for
    // plain lines alone.
    if (question_ != Question::none) {
        if (asked_on_ != play_.world.map().id()) close();
    } else if (!text_.empty() && now > until_) {
        close();
        // Set only when time ran out. A line that the player closed himself leaves no such span.
        is_missed_until_ = now + MISSED;
    }
    // Runs after the closing above, so the next line can follow in the same update. The entry is
    // popped only after show() has read it through its view.
    if (text_.empty() && !told.dialog_queue.empty()) {
        show({}, told.dialog_queue.front(), Question::none);
        told.dialog_queue.pop_front();
    }
}

void Dialogue::draw(Canvas& canvas, const Pointer& pointer) {
    if (text_.empty()) return;
    const Font& font = play_.type.chat;
    const auto [screen_w, screen_h] = canvas.size();
    // 58 percent of the width within 340 to 720, but less if the side margins need it. A screen
    // 1280 wide gives 720.
    const int width = std::min(screen_w - 2 * std::max(12, screen_w / 36), bound(screen_w * 58 / 100, 340, 720));
    const Point margin{std::max(16, width / 36), std::max(11, screen_h / 64)};
    const auto lines = first_lines(font, text_, std::max(140, width - 2 * margin.x), screen_h < 560 ? 2 : 3);

    const int step = font.line_step() + LINE_GAP, top_inset = std::max(8, font.line_step() / 2);
    // Room for two lines at least, so a single line gets the same box. The gap after the last line
    // is taken off.
    const int height = top_inset + std::max(2, static_cast<int>(lines.size())) * step - LINE_GAP + 2 * margin.y + 4;
    const int bottom =
        std::min(screen_h - std::max(8, screen_h / 45), play_.layout.floor() - std::max(8, screen_h / 90));
    const Rect box{(screen_w - width) / 2, bound(bottom - height, 6, screen_h - height - 6), width, height};

    canvas.fill(box.moved(0, 3).inset(-5), {0, 0, 0, 130});
    draw_blue_frame(canvas, box);
    play_.layout.speech_top = speaker_.name.empty() ? box.y : draw_speaker(canvas, box);
    Point at = box.at() + margin + Point{0, top_inset + 2};
    for (const std::string& line : lines) {
        canvas.outlined_text(font, line, at, {245, 248, 255});
        at.y += step;
    }
    if (question_ != Question::none) draw_question(canvas, box, pointer);
}

// Returns the top of the speaker's name and face.
int Dialogue::draw_speaker(Canvas& canvas, const Rect& box) const {
    const Font& font = play_.type.menu;
    const int height = font.height() + 8;
    // About 65 percent of the tag stands above the box and the rest overlaps its upper edge.
    const Rect tag{box.x + 18, std::max(4, box.y - height * 65 / 100), std::max(90, font.width(speaker_.name) + 20),
                   height};
    draw_blue_frame(canvas, tag);
    canvas.outlined_text(font, speaker_.name, {tag.centre().x, tag.y + 4}, WHITE, Align::centre);

    const Image& face = speaker_.face;
    if (!face) return tag.y;
    const int side = bound(3 * height, 56, 86), longer = std::max(face.width(), face.height());
    // The longer edge becomes side and the other keeps the proportion: 40 by 50 with side 80 gives
    // 64 by 80. Multiplying first keeps the integer division from losing the ratio.
    const Size size{face.width() * side / longer, face.height() * side / longer};
    const Rect place{tag.centre().x - size.w / 2, std::max(4, tag.y - 2 - size.h), size.w, size.h};
    canvas.draw(face, place);
    return place.y;
}

void Dialogue::draw_question(Canvas& canvas, const Rect& box, const Pointer& pointer) {
    const Size size = YesNo::size(play_.type.menu);
    // The frame reaches 7 further down than the buttons, so 15 leaves 8 pixels above the box. The
    // least top of 11 likewise leaves 4 above the frame.
    const Rect both{box.centre().x - size.w / 2, std::max(11, box.y - 15 - size.h), size.w, size.h};
    draw_blue_frame(canvas, both.inset(-10, -7));
    answers_.draw(canvas, play_.type.menu, both, pointer);
}

} // namespace qm
