/*
 * Looks for known names of software renderers in what OpenGL calls its renderer, ignoring case,
 * and gives that name back unchanged on a match.
 */
#include "engine/gl/drawing_processor.h"

#include <epoxy/gl.h>

#include "base/text.h"

namespace qm {

std::string drawing_processor() {
    const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    const std::string renderer = name ? name : "";
    const bool is_software =
        contains_any(lower(renderer), {"llvmpipe", "softpipe", "swrast", "software", "gdi generic"});
    return is_software ? renderer : "";
}

} // namespace qm
