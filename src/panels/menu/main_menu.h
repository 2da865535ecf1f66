#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "panels/menu/view.h"
#include "play/panel.h"
#include "ui/click_areas.h"

namespace qm {

// The player's menu: the list of entries.h on the left, and the open entry's view on the right. The world goes on
// behind it, and a fight closes it.
class MainMenu final : public Panel, private MenuHost {
public:
    // `leave` is called when the player has said that he wants to log out.
    MainMenu(Play& play, std::function<void()> leave);

    // The menu always opens on the first entry, and without a view.
    void open();

    Grip grip() const override { return open_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::string page() const override;
    void back() override;
    void make_way() override { close(); }

private:
    void show(std::string_view key) override;
    void close() override;
    void log_out() override { leave_(); }

    bool fights() const;
    bool is_locked(std::size_t entry) const;
    void set_view(std::optional<std::size_t> entry);
    void enter_chosen();
    bool handle_list_key(const Event& event);
    bool handle_list_pointer(const Event& event, const Pointer& pointer);

    // `view` and `view_panel` are there only while a view is open.
    MenuView& view() const { return *views_[*shown_]; }
    Rect view_panel() const;
    void draw_list(Canvas& canvas);

    const std::function<void()> leave_;
    std::vector<std::unique_ptr<MenuView>> views_; // one for each entry
    bool open_ = false;
    bool view_holds_pointer_ = false;
    std::size_t chosen_ = 0;
    std::optional<std::size_t> shown_;
    ClickAreas<std::size_t> rows_;
};

} // namespace qm
