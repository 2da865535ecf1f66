#pragma once

#include <optional>
#include <string>
#include <vector>

#include "panels/menu/view.h"
#include "ui/click_areas.h"
#include "ui/list_cursor.h"

namespace qm {

// All skins and familiars, of which the player wears one each. The server makes the change; its answer, or that there
// was none, shows as the status message, even when the menu has closed by then.
class CosmeticsView final : public MenuView {
public:
    CosmeticsView(Play& play, MenuHost& host);

    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, const Rect& room) override;
    void listen(Tick now) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;
    int wanted_height(const Rect& room) const override;

private:
    struct Entry {
        bool is_skin;
        std::string id; // empty: none of this kind
        std::string name;
    };

    int pitch() const;
    int foot() const;
    bool is_active(const Entry& entry) const;
    void apply_chosen();
    void draw_entry(Canvas& canvas, int row, const Rect& place);

    std::vector<Entry> entries_;
    ListCursor cursor_;
    ClickAreas<int> rows_;
    std::optional<Tick> waits_until_; // for the answer; nothing else is asked meanwhile
};

} // namespace qm
