#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "panels/town/quest_rows.h"
#include "play/panel.h"
#include "ui/click_areas.h"
#include "ui/named_cursor.h"

namespace qm {

// The quests, at somebody who gives them. It only asks: the server's answer makes the rows anew.
class QuestMenu final : public Panel {
public:
    explicit QuestMenu(Play& play) : Panel(play, "QUEST") {}

    void open(const std::string& giver);

    Grip grip() const override { return open_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    struct Spot {
        enum Kind { tab, row, deed, close } kind;
        int number = 0;
        bool operator==(const Spot&) const = default;
    };

    void ask_for_list();
    void make_rows();
    void follow_rows();
    void keep_accepted(std::vector<QuestRow> before);
    void turn_to(QuestTab tab);
    void act();
    void leave();
    bool handle_press(const Event& event, const Pointer& pointer);

    Rect panel() const;
    Rect list() const;
    int pitch() const;
    void draw_keys(Canvas& canvas, Point at);
    void draw_tab_names(Canvas& canvas);
    // Returns the row under the pointer, if any.
    const QuestRow* draw_rows(Canvas& canvas, const Pointer& pointer);
    void draw_row(Canvas& canvas, const QuestRow& row, const Rect& place, bool chosen) const;
    void draw_details(Canvas& canvas, const QuestRow& row, const Rect& pane, const Pointer& pointer);

    bool open_ = false;
    std::string giver_;
    QuestTab tab_ = QuestTab::active;
    std::vector<QuestRow> rows_;
    std::uint32_t revision_ = 0; // of the log, when the rows were made
    NamedCursor cursor_;         // by quest id
    Tick asked_;
    ClickAreas<Spot> spots_;
};

} // namespace qm
