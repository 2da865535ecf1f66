#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "net/picture/place.h"
#include "play/panel.h"
#include "rules/gathering.h"

namespace qm {

struct FacedNode;

// The local player at a node: whether he may use it, the two seconds of his swing, and what comes of them. All of that
// is decided here and only told to the server, which passes it on to the others on the map. It draws nothing.
class Gatherer final : public Panel {
public:
    explicit Gatherer(Play& play) : Panel(play, "PROF") {}

    // Begins to gather, or opens the recipes of a station, or says why not.
    void use(const FacedNode& faced);
    // He has tried to use whatever stands before him, and it is neither a node nor anything else. When it is a tree,
    // water or a wall he is told how to know a node.
    void use_nothing();

    Grip grip() const override { return tries_.empty() ? Grip::closed : Grip::halts; }
    void update(Tick now) override;

private:
    struct Try {
        Place place;
        NodeCell node;
        Yield yield;
        Tile stood;         // where he was when he began
        std::int64_t level; // and how good he was
        Tick began;
        int strikes = 0;
        std::optional<Tick> tree_down{}; // he has felled it, and watches it fall until then
    };

    std::string refusal(const Practice& practice) const;
    void begin(const FacedNode& faced, const Practice& practice, Yield yield);
    // Says whether the try is over.
    bool go_on(Try& attempt, Tick now);
    void resolve(Try& attempt, Tick now);
    bool fell_tree(const Try& attempt, Tick now);
    void strike_sparks(const Try& attempt, bool succeeded, Tick now);
    bool is_in_sight(const Try& attempt) const;

    void leave_empty(const Place& place, std::chrono::milliseconds lasts, Tick from);
    void tell_time(std::string_view type, const Place& place, std::chrono::milliseconds lasts, Tick from);

    // There are several tries only when the player is led or sent away in mid-swing, and begins again there.
    std::vector<Try> tries_;
};

} // namespace qm
