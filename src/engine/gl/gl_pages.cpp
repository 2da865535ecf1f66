/*
 * Packs small pictures into rows on shared square textures and remembers by id where each one
 * lies. A caller asks find first and turns to add when that gives nothing; add takes its space
 * from room, and begin_page makes or wipes a page when the current one has none left. Pages are
 * begun in turn, so once the allowed number exists, the one after current_ is the oldest.
 */
#include "engine/gl/gl_pages.h"

#include <epoxy/gl.h>

#include <algorithm>

#include "engine/gl/gl_new_texture.h"

namespace qm {

GlPages::GlPages(int side, int count, std::function<void()> before_wipe)
    : side_(side), most_(count), before_wipe_(std::move(before_wipe)) {}

GlPages::~GlPages() { clear(); }

void GlPages::clear() {
    for (const Page& page : pages_) glDeleteTextures(1, &page.texture);
    pages_.clear();
    places_.clear();
}

const GlPages::Place* GlPages::find(std::uint64_t id) const {
    const auto known = places_.find(id);
    return known == places_.end() ? nullptr : &known->second;
}

const GlPages::Place* GlPages::add(std::uint64_t id, const Pixel* pixels, int row_step, Size size,
                                   std::uint64_t frame) {
    if (std::max(size.w, size.h) > LARGEST_PICTURE || most_ < 1) return nullptr;
    if (pages_.empty() && !begin_page(frame)) return nullptr;
    Row* row = room(pages_[current_], size);
    if (!row) {
        if (!begin_page(frame)) return nullptr;
        row = room(pages_[current_], size);
    }
    // Taken only now, because begin_page may move the pages in memory and change current_.
    Page& page = pages_[current_];
    const Point at{row->used, row->y};
    row->used += size.w;
    page.pictures.push_back(id);

    glBindTexture(GL_TEXTURE_2D, page.texture);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, row_step);
    glTexSubImage2D(GL_TEXTURE_2D, 0, at.x, at.y, size.w, size.h, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels);
    // The row length is state of the whole context; left set, it would skew later uploads.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    return &places_.insert_or_assign(id, Place{page.texture, at}).first->second;
}

bool GlPages::begin_page(std::uint64_t frame) {
    if (pages_.size() < std::size_t(most_)) {
        Page page{.texture = new_texture(), .begun = frame};
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, side_, side_, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
        pages_.push_back(std::move(page));
        current_ = pages_.size() - 1;
        return true;
    }
    // With four pages and current_ at 3, (3 + 1) % 4 gives 0; a single page follows itself.
    const std::size_t oldest = (current_ + 1) % pages_.size();
    Page& page = pages_[oldest];
    if (page.begun == frame) return false;
    before_wipe_();
    for (const std::uint64_t id : page.pictures) places_.erase(id);
    // The texture and its storage are used again, while rows, height and pictures start out empty.
    page = {.texture = page.texture, .begun = frame};
    current_ = oldest;
    return true;
}

// The lowest row that is high enough, and a new one rather than one that is much too high.
GlPages::Row* GlPages::room(Page& page, Size size) const {
    Row* best = nullptr;
    for (Row& row : page.rows) {
        const bool fits = row.height >= size.h && row.used + size.w <= side_;
        if (fits && (!best || row.height < best->height)) best = &row;
    }
    // A picture 20 high takes rows up to 30. A row of 31 is passed over while the page has height
    // left for a new one, and used after all when it has not.
    const bool wasteful = !best || best->height > size.h + size.h / 2;
    if (!wasteful || page.height + size.h > side_) return best;
    page.rows.push_back({page.height, size.h, 0});
    page.height += size.h;
    return &page.rows.back();
}

} // namespace qm
