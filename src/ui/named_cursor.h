#pragma once

#include <string>
#include <vector>

#include "engine/input.h"
#include "ui/first_moment.h"
#include "ui/list_cursor.h"

namespace qm {

// The cursor of a list that the server may change at any time. It stays on what was chosen, wherever that moves to, and
// falls to a neighbour only when it is gone.
class NamedCursor {
public:
    // The list as it is now, each row by the name or id of what it shows. `rows` fit into the panel.
    void follow(std::vector<std::string> names, int rows);
    void choose(int row);
    void step(int by);
    // Moves what is shown, and leaves the choice.
    void scroll(int rows) { list_.scroll(rows); }
    // Moves the choice as `menu::move_in_list` does.
    bool move(const Event& event);

    const ListCursor& list() const { return list_; }
    int count() const { return static_cast<int>(names_.size()); }
    // The name of the chosen row; empty in an empty list.
    std::string name() const;
    // How often the cursor has fallen to a neighbour.
    int falls() const { return falls_; }

    // For a list that others change. A row to which the cursor has just fallen is no more meant than a question that
    // has just come: see FirstMoment. To be updated once a frame, and asked before something is done to the row.
    void update(Tick now) { fallen_.update(now); }
    bool refuses() { return fallen_.refuses(); }

private:
    std::vector<std::string> names_;
    ListCursor list_;
    int falls_ = 0;
    FirstMoment fallen_;
};

} // namespace qm
