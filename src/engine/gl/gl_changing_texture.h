#pragma once

#include "engine/canvas.h"

namespace qm {

// One texture for what is other in every frame, filled again each time. In GlTextures it would drive out the pictures
// that stay. Whatever waits to be drawn with it must be drawn before it is filled.
class GlChangingTexture {
public:
    GlChangingTexture();
    ~GlChangingTexture();
    GlChangingTexture(const GlChangingTexture&) = delete;
    GlChangingTexture& operator=(const GlChangingTexture&) = delete;

    // Both calls give the texture, which then holds these pixels and nothing else. The bytes of a plane become the
    // opacity of black.
    unsigned fill(const Pixels& pixels);
    unsigned fill(const Plane& plane);
    std::int64_t bytes() const;

private:
    unsigned fill(Size size, int kept_as, unsigned format, unsigned type, const void* data);

    const unsigned texture_;
    Size size_;
    int kept_as_ = 0;
};

} // namespace qm
