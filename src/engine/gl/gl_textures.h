#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <string>
#include <unordered_map>

#include "engine/gl/gl_pages.h"
#include "engine/image.h"

namespace qm {

// How much may lie in the graphics memory, and for how long.
struct GlLimits {
    std::int64_t textures = 2048, megabytes = 256; // 0 or less: no limit
    std::int64_t idle_frames = 240;
    std::int64_t log_every = 0; // frames from one line of figures to the next; 0 for none

    // From the settings QM_GL_*. Unlike elsewhere a number that can't be read is an error, which leaves the game with
    // the software display: whoever sets these is looking for a fault and should not be told half of it.
    static GlLimits from_settings();
};

// The textures of all pictures that were drawn lately. Pictures never change, so each sheet is uploaded once, and again
// only when it was long out of use. Small sheets share the pages of GlPages; a large one has a texture of its own, and
// what was used last stays longest.
class GlTextures {
public:
    // `before_loss` is called before anything is deleted: whatever waits to be drawn must be drawn first.
    GlTextures(const GlLimits& limits, std::function<void()> before_loss);
    ~GlTextures();
    GlTextures(const GlTextures&) = delete;
    GlTextures& operator=(const GlTextures&) = delete;

    struct Place {
        unsigned texture;
        float left, top, right, bottom; // where the picture lies in it, from 0 to 1
    };
    // With `alone` the texture holds this picture and no neighbours, which would show at soft edges.
    Place find(const Image& image, bool alone);
    // From now on every picture is uploaded anew.
    void clear();

    void end_frame();

    std::size_t count() const { return entries_.size() + pages_.count(); }
    std::int64_t bytes() const { return bytes_ + pages_.bytes(); }
    std::uint64_t uploads() const { return uploads_; }
    std::string figures() const;
    // The figures as the diagnostics show them, in two lines. `scratch` is the memory of the textures that change.
    std::string diagnosis(std::int64_t scratch) const;

private:
    struct Entry {
        std::uint64_t id;
        unsigned texture;
        std::int64_t bytes;
        std::uint64_t last_used;
    };

    unsigned own_texture(std::uint64_t id, const Image& image);
    void drop_oldest();
    void keep_within_limits(std::size_t newest); // but leaves the `newest` textures that were used last

    GlLimits limits_;
    std::function<void()> before_loss_;
    int largest_side_;
    GlPages pages_;
    std::list<Entry> entries_; // most recently used first
    std::unordered_map<std::uint64_t, std::list<Entry>::iterator> places_;
    std::int64_t bytes_ = 0, uploaded_in_frame_ = 0, uploaded_in_last_frame_ = 0;
    std::uint64_t frame_ = 0, uploads_ = 0, uploads_before_frame_ = 0, last_frame_uploads_ = 0, dropped_ = 0;
};

} // namespace qm
