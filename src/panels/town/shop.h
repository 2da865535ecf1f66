#pragma once

#include <optional>
#include <string>
#include <vector>

#include "characters/trade.h"
#include "panels/town/sell_prompt.h"
#include "play/panel.h"
#include "ui/held_pace.h"
#include "ui/named_cursor.h"

namespace qm {

class Townsman;

// A townsman's counter: he sells from a stock that never runs out, and buys anything at half its price.
class Shop final : public Panel {
public:
    explicit Shop(Play& play) : Panel(play, "SHOP") {}

    void open(const Townsman& keeper);

    Grip grip() const override { return state_ == State::closed ? Grip::closed : Grip::modal; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::string page() const override;
    // Steps from the prompt to the list, from there to the menu, from there out.
    void back() override;

private:
    enum class State { closed, menu, buying, selling };
    // A row as the player saw it last. He sells what its name says, wherever that has gone in his bag since.
    struct Row {
        std::string name;
        std::int64_t price = 0, quantity = 0; // stock has no quantity
    };

    bool shows_list() const { return state_ == State::buying || state_ == State::selling; }
    NamedCursor& cursor() { return shows_list() ? list_ : options_; }
    bool handle_prompt(const Event& event, const Pointer& pointer);
    void enter(State state);
    void make_rows();
    void confirm();
    void buy_one(const Item& item);
    void sell_some(const std::string& name, std::int64_t quantity, Sale sale);
    void report(std::string_view area, Trade trade);

    Point corner(Size screen) const;
    void draw_frame(Canvas& canvas, const Rect& panel, std::string_view title) const;
    void draw_line(Canvas& canvas, std::string_view text, Point at, const Rect& pill, Point tip, bool chosen) const;
    void draw_menu(Canvas& canvas, const Rect& panel);
    void draw_list(Canvas& canvas, const Rect& panel);
    const Item* chosen_item() const;
    // What the chosen row is, and what it costs or brings.
    void draw_card(Canvas& canvas, Point corner) const;

    State state_ = State::closed;
    std::vector<Item> stock_;
    std::vector<Row> rows_;
    NamedCursor options_, list_;
    HeldPace pace_{200ms};
    ClickAreas<int> areas_; // of the options or of the rows, whichever he chooses from
    int described_ = -1;    // the row whose card he has seen
    std::optional<SellPrompt> prompt_;
    std::string result_;
    Tick result_until_;
};

} // namespace qm
