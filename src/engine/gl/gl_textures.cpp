/*
 * Finds or makes the texture for a picture and keeps count of the memory this takes. Unless the
 * picture must be alone, find tries the shared pages first and then falls back to own_texture,
 * which puts new entries at the front of entries_. places_ holds an iterator to each entry, so the
 * two must change together. An upload may push out the oldest entries to stay within the limits,
 * and end_frame, due once per frame, drops those that lay idle. Whatever makes or deletes textures
 * needs a current OpenGL context.
 */
#include "engine/gl/gl_textures.h"

#include <epoxy/gl.h>
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <utility>

#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "engine/display.h"
#include "engine/gl/gl_new_texture.h"
#include "engine/image_edit.h"

namespace qm {

namespace {

// Blank text gives `usual` as it is. Otherwise the whole trimmed text must be one number, so "12k"
// throws, and a value below `least` is raised to it: 5 becomes 30 where 30 is the least.
std::int64_t exact_setting(const char* name, std::int64_t usual, std::int64_t least) {
    const std::string set = text_setting(name, "");
    const std::string_view text = trim(set);
    if (text.empty()) return usual;
    std::int64_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) {
        throw DisplayError(fmt::format("{} is no number: {}", name, escape_control(text)));
    }
    return std::max(value, least);
}

constexpr std::int64_t MEGABYTE = 1 << 20;
constexpr int PAGE_SIDE = 2048;

int largest_texture() {
    // Stays 0 if the query fails, and then the floor of 64 applies.
    int side = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &side);
    return std::max(side, 64);
}

// Up to four, and never more than a quarter of what is allowed.
int pages_within(const GlLimits& limits) {
    // A page of 2048 x 2048 takes 16 MB, so 256 MB allow 256 / 4 / 16 = 4 pages and 128 MB allow
    // 2. Below 64 MB the result is 0, and then GlPages::add refuses each picture, which gets a
    // texture of its own instead.
    constexpr std::int64_t MOST = 4, PAGE = std::int64_t(PAGE_SIDE) * PAGE_SIDE * 4;
    std::int64_t pages = MOST;
    if (limits.megabytes > 0) pages = std::min(pages, limits.megabytes * MEGABYTE / 4 / PAGE);
    if (limits.textures > 0) pages = std::min(pages, limits.textures / 4);
    return int(pages);
}

} // namespace

GlLimits GlLimits::from_settings() {
    GlLimits limits;
    // INT64_MIN as the least value lets 0 and negative numbers through, which mean no limit.
    limits.textures = exact_setting("QM_GL_MAX_TEXTURES", limits.textures, INT64_MIN);
    limits.megabytes = exact_setting("QM_GL_MAX_CACHE_MB", limits.megabytes, INT64_MIN);
    limits.idle_frames = exact_setting("QM_GL_EVICT_AFTER", limits.idle_frames, 30);
    // Read even when the log is off, so an unreadable number is an error in either case.
    const std::int64_t every = exact_setting("QM_GL_STATS_LOG_EVERY", 120, 30);
    limits.log_every = flag_setting("QM_GL_STATS_LOG", false) ? every : 0;
    return limits;
}

// pages_ is built from largest_side_ and before_loss_, so both must stay declared before it.
GlTextures::GlTextures(const GlLimits& limits, std::function<void()> before_loss)
    : limits_(limits),
      before_loss_(std::move(before_loss)),
      largest_side_(largest_texture()),
      pages_(std::min(largest_side_, PAGE_SIDE), pages_within(limits), before_loss_) {}

// Does not go through drop_oldest, so before_loss_ is not called here. pages_ deletes its textures
// in its own destructor.
GlTextures::~GlTextures() {
    for (const Entry& entry : entries_) glDeleteTextures(1, &entry.texture);
}

void GlTextures::clear() {
    while (!entries_.empty()) drop_oldest();
    pages_.clear();
}

// The image must hold a picture, since its sheet is read at once.
GlTextures::Place GlTextures::find(const Image& image, bool alone) {
    const Image::Sheet& sheet = *image.sheet();
    const Size size = sheet.pixels.size;
    const Rect& area = image.area();
    // Turns pixels into shares of the whole texture: a part at x 28 of a sheet that lies at x 100
    // on a page of 2048 begins at 128 / 2048 = 0.0625.
    const auto part = [&area](unsigned texture, Point at, Size whole) {
        const auto across = float(whole.w), down = float(whole.h);
        return Place{texture, float(at.x + area.x) / across, float(at.y + area.y) / down,
                     float(at.x + area.right()) / across, float(at.y + area.bottom()) / down};
    };
    if (!alone) {
        const GlPages::Place* place = pages_.find(sheet.id);
        // A sheet that already has its own texture stays there and is not uploaded a second time
        // into a page.
        if (!place && !places_.contains(sheet.id)) {
            place = pages_.add(sheet.id, sheet.pixels.row(0), size.w, size, frame_);
            uploads_ += place != nullptr;
            if (place) uploaded_in_frame_ += std::int64_t(size.w) * size.h * 4;
            // A new page counts towards the limits too. No entry of entries_ is needed for this
            // answer, so none is spared.
            keep_within_limits(0);
        }
        if (place) return part(place->texture, place->at, {pages_.side(), pages_.side()});
    }
    if (image.size() == size) return {own_texture(sheet.id, image), 0, 0, 1, 1};
    // Here the texture holds just this part, under the part's own id. A sheet too large for one
    // texture can still be shown sharp this way if the part itself fits.
    if (alone || std::max(size.w, size.h) > largest_side_) return {own_texture(image.id(), image), 0, 0, 1, 1};
    return part(own_texture(sheet.id, image), {}, size);
}

unsigned GlTextures::own_texture(std::uint64_t id, const Image& image) {
    if (const auto known = places_.find(id); known != places_.end()) {
        // Moving the node leaves its iterator valid, so places_ needs no change.
        entries_.splice(entries_.begin(), entries_, known->second);
        entries_.front().last_used = frame_;
        return entries_.front().texture;
    }

    // The id of a sheet stands for the whole of it, that of a part for the part alone.
    const Image::Sheet& sheet = *image.sheet();
    const Pixel* pixels = id == sheet.id ? sheet.pixels.row(0) : image.row(0);
    Size size = id == sheet.id ? sheet.pixels.size : image.size();
    int step = sheet.pixels.size.w;
    // Declared out here because `pixels` points into it until the upload is done.
    Image smaller;
    if (std::max(size.w, size.h) > largest_side_) {
        // Better a little soft than not at all.
        size = {std::min(size.w, largest_side_), std::min(size.h, largest_side_)};
        // Each side is cut down by itself: with a limit of 8192, a picture of 16000 x 1000 becomes
        // 8192 x 1000. find gives 0 to 1 for it, so drawing stretches it back into shape.
        smaller = scaled(image, size, Scaling::smooth);
        pixels = smaller.row(0);
        step = smaller.row_step();
    }

    const unsigned texture = new_texture();
    glPixelStorei(GL_UNPACK_ROW_LENGTH, step);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size.w, size.h, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);

    const std::int64_t bytes = std::int64_t(size.w) * size.h * 4;
    entries_.push_front({id, texture, bytes, frame_});
    places_.emplace(id, entries_.begin());
    bytes_ += bytes;
    ++uploads_;
    uploaded_in_frame_ += bytes;
    // Spares the entry just put in front, whose texture is about to be returned.
    keep_within_limits(1);
    return texture;
}

// Pages count in both sums but are not dropped here, so the total can stay above a limit once no
// older entries are left.
void GlTextures::keep_within_limits(std::size_t newest) {
    const auto too_much = [this] {
        return (limits_.textures > 0 && std::int64_t(count()) > limits_.textures) ||
               (limits_.megabytes > 0 && bytes() > limits_.megabytes * MEGABYTE);
    };
    while (entries_.size() > newest && too_much()) drop_oldest();
}

void GlTextures::drop_oldest() {
    before_loss_();
    // A reference into the list, so pop_back has to come after its last use.
    const Entry& oldest = entries_.back();
    glDeleteTextures(1, &oldest.texture);
    bytes_ -= oldest.bytes;
    places_.erase(oldest.id);
    entries_.pop_back();
    ++dropped_;
}

// The back of entries_ was used longest ago, so the loop can stop at the first entry that is
// recent enough. With 240 idle frames, an entry last used in frame 10 stays through frame 250 and
// goes when frame_ reaches 251.
void GlTextures::end_frame() {
    ++frame_;
    last_frame_uploads_ = uploads_ - uploads_before_frame_;
    uploads_before_frame_ = uploads_;
    uploaded_in_last_frame_ = std::exchange(uploaded_in_frame_, 0);
    while (!entries_.empty() && entries_.back().last_used + std::uint64_t(limits_.idle_frames) < frame_) drop_oldest();
    if (limits_.log_every > 0 && frame_ % std::uint64_t(limits_.log_every) == 0) log_line("[GL][CACHE] {}", figures());
}

// The last figure is a running total of dropped entries, not one per frame; wiped pages are not in
// it.
std::string GlTextures::figures() const {
    return fmt::format("tex={} cache={:.1f}MB last_up={} evicted={}", count(), double(bytes()) / MEGABYTE,
                       last_frame_uploads_, dropped_);
}

std::string GlTextures::diagnosis(std::int64_t scratch) const {
    return fmt::format("gl tex={} cache={:.1f}MB scratch={:.2f}MB evict={}\ngl uploads/frame={} ({:.2f}MB)", count(),
                       double(bytes()) / MEGABYTE, double(scratch) / MEGABYTE, dropped_, last_frame_uploads_,
                       double(uploaded_in_last_frame_) / MEGABYTE);
}

} // namespace qm
