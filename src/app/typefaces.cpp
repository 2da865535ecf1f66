/*
 * Looks up each font once; the members are references, so the fonts must outlive this object.
 */
#include "app/typefaces.h"

namespace qm {

Typefaces::Typefaces(Fonts& fonts)
    : text(fonts.get(20)),
      small(fonts.get(18)),
      chat(fonts.get(18, Fonts::CHAT_FILE)),
      menu(fonts.get(14, "fonts/joystix_monospace.ttf")),
      menu_small(fonts.get(12, "fonts/joystix_monospace.ttf")),
      title(fonts.get(28)),
      names(fonts.get(25)) {}

} // namespace qm
