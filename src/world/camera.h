#pragma once

#include "base/clock.h"
#include "engine/geometry.h"
#include "model/map_document.h"

namespace qm {

// How much a map is enlarged so that it fills the screen: never made smaller, and a small room at most doubled.
double zoom_for(const MapDocument& map, Size screen);

// The view that follows a walker softly: he may move a little before it reacts, then it catches up at a pace that does
// not depend on the frame rate. It never shows what lies beyond the map, unless the map is smaller than the screen.
//
// Places are pixels of the map, before the map is enlarged.
class Camera {
public:
    // Shows the middle of a tile at once, as for the login form and after a teleport.
    void place(const MapDocument& map, Point tile, Size screen);
    // `target` is the middle of the walker's tile with his way to the next one. A far one is reached at once.
    void follow(const MapDocument& map, PointF target, Size screen, Milliseconds passed);

    // What lies in the middle of the screen.
    double x() const { return shown_x_; }
    double y() const { return shown_y_; }

private:
    void keep_on(const MapDocument& map, Size screen);
    void keep_still(const MapDocument& map, PointF walker, Size screen);

    double x_ = 0, y_ = 0;
    // The view itself lies whole pixels of the screen beside the walker. Else each of the two would be rounded by
    // itself, and he would tremble while he walks.
    double shown_x_ = 0, shown_y_ = 0;
    double beside_x_ = 0, beside_y_ = 0;
    bool placed_ = false;
};

} // namespace qm
