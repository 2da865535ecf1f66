#pragma once

namespace qm {

// A texture of OpenGL, bound and still empty. Its pixels stay sharp, and nothing is seen beyond its edges.
unsigned new_texture();

} // namespace qm
