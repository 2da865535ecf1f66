#pragma once

#include <cstdint>
#include <string>

#include "model/map_id.h"
#include "play/panel.h"
#include "ui/yes_no.h"

namespace qm {

class Townsman;

// One line of speech at the bottom of the screen, under the speaker's name and face. It goes by itself when there was
// time to read it, unless it is one of the inn's two questions. An Escape that comes a moment too late for the line is
// still the dialogue's, and opens no menu; a Space asks the speaker for his next line.
class Dialogue final : public Panel {
public:
    explicit Dialogue(Play& play) : Panel(play, "DIALOGUE") {}

    void say(const Townsman& speaker, std::string_view text);
    void offer_a_bed(const Townsman& innkeeper);
    // For a panel that opens in place of the line.
    void close();

    Grip grip() const override;
    Attention attention() const override { return Attention::talking; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    // The priest speaks up by himself.
    std::string question() const override { return question_ == Question::priest ? text_ : ""; }
    void back() override;

private:
    struct Speaker {
        std::string name; // empty: the game itself speaks
        Image face;
    };
    enum class Question { none, bed, priest };

    static Speaker speaker_of(const Townsman& townsman);
    bool is_missed() const;
    void show(Speaker speaker, std::string_view text, Question question);
    void answer(bool yes);
    int draw_speaker(Canvas& canvas, const Rect& box) const;
    void draw_question(Canvas& canvas, const Rect& box, const Pointer& pointer);

    Speaker speaker_;
    std::string text_; // empty while nothing is said
    Tick until_, is_missed_until_{};
    Question question_ = Question::none;
    MapId asked_on_; // the map; whoever is taken to another one has left the inn
    YesNo answers_;

    Speaker innkeeper_; // who was spoken to last; he lends the priest his face
    std::uint32_t rests_seen_ = 0;
};

} // namespace qm
