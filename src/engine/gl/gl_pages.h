#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "engine/image.h"

namespace qm {

// Small pictures side by side in a few large textures: labels, icons, characters. What lies on one page can be drawn
// together.
//
// A page is filled row by row and never tidied up. When all are full, the oldest one is wiped; what was still in use of
// it comes back with its next drawing. So a label that changes all day long costs no memory and little time.
class GlPages {
public:
    static constexpr int LARGEST_PICTURE = 256;

    struct Place {
        unsigned texture;
        Point at;
    };

    // At most `count` pages, made when they are needed. `before_wipe` is called while the old content is still there.
    GlPages(int side, int count, std::function<void()> before_wipe);
    ~GlPages();
    GlPages(const GlPages&) = delete;
    GlPages& operator=(const GlPages&) = delete;

    const Place* find(std::uint64_t id) const;
    // Nothing when the picture is too large, or when this frame alone has filled all pages: wiping one that is needed
    // again at once would only go round in circles.
    const Place* add(std::uint64_t id, const Pixel* pixels, int row_step, Size size, std::uint64_t frame);

    void clear();

    int side() const { return side_; }
    std::size_t count() const { return pages_.size(); }
    std::int64_t bytes() const { return std::int64_t(count()) * side_ * side_ * 4; }

private:
    struct Row {
        int y, height, used;
    };
    struct Page {
        unsigned texture = 0;
        std::vector<Row> rows;
        int height = 0; // of all rows
        std::uint64_t begun = 0;
        std::vector<std::uint64_t> pictures;
    };

    bool begin_page(std::uint64_t frame);
    Row* room(Page& page, Size size) const;

    int side_, most_;
    std::function<void()> before_wipe_;
    std::vector<Page> pages_;
    std::size_t current_ = 0;
    std::unordered_map<std::uint64_t, Place> places_;
};

} // namespace qm
