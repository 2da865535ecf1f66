/*
 * Keeps one texture and its last size and format, so that filling it again with the same ones
 * replaces the pixels without asking for new storage.
 */
#include "engine/gl/gl_changing_texture.h"

#include <epoxy/gl.h>

#include "engine/gl/gl_new_texture.h"

namespace qm {

GlChangingTexture::GlChangingTexture() : texture_(new_texture()) {}

GlChangingTexture::~GlChangingTexture() { glDeleteTextures(1, &texture_); }

unsigned GlChangingTexture::fill(const Pixels& pixels) {
    return fill(pixels.size, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data.data());
}

unsigned GlChangingTexture::fill(const Plane& plane) {
    // Rows of a plane follow each other without gaps. With an alignment of 4, a row of 5 bytes
    // would be read as 8. Afterwards the canvas's usual value is set again.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    fill(plane.size, GL_ALPHA8, GL_ALPHA, GL_UNSIGNED_BYTE, plane.data.data());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    return texture_;
}

std::int64_t GlChangingTexture::bytes() const {
    return std::int64_t(size_.w) * size_.h * (kept_as_ == GL_ALPHA8 ? 1 : 4);
}

unsigned GlChangingTexture::fill(Size size, int kept_as, unsigned format, unsigned type, const void* data) {
    glBindTexture(GL_TEXTURE_2D, texture_);
    if (size == size_ && kept_as == kept_as_) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, size.w, size.h, format, type, data);
    } else {
        glTexImage2D(GL_TEXTURE_2D, 0, kept_as, size.w, size.h, 0, format, type, data);
        size_ = size;
        kept_as_ = kept_as;
    }
    return texture_;
}

} // namespace qm
