#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "panels/professions/recipe_list.h"
#include "play/panel.h"

namespace qm {

// What can be made at a forge, a workbench or a fire. Choosing a recipe makes one piece at once, and closes the menu.
class CraftingMenu final : public Panel {
public:
    explicit CraftingMenu(Play& play) : Panel(play, "CRAFT") {}

    void open(std::string_view skill);

    Grip grip() const override { return open_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    // A row of the list as it is written at the panel's width.
    struct Written {
        Image icon;
        std::vector<std::string> name, materials;
        int top = 0, height = 0; // within the whole list

        int bottom() const { return top + height; }
    };

    void judge();
    void tell_what_is_missing();
    void choose();
    void lay_out(int width);
    int scroll_offset(int room) const;
    void draw_row(Canvas& canvas, const Rect& box, int index, int materials_x);
    void draw_hint(Canvas& canvas, const Rect& panel) const;
    void draw_card(Canvas& canvas, const RecipeList::Row& row, const Pointer& pointer) const;

    bool open_ = false;
    RecipeList list_;
    std::map<std::string, int, std::less<>> left_at_; // the row of each profession, where its list opens again
    Inventory judged_;                                // the bag, as it was when the rows got their verdicts
    std::string missing_;                             // for the chosen recipe, and where it comes from
    std::vector<Written> written_;
    int written_for_ = 0; // the width; 0: the rows have to be written anew
};

} // namespace qm
