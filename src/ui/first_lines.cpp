#include "ui/first_lines.h"

namespace qm {

std::vector<std::string> first_lines(const Font& font, std::string_view text, int width, std::size_t most) {
    std::vector<std::string> lines = wrap_words(font, text, width);
    if (lines.size() <= most) return lines;
    lines.resize(most);
    std::string& last = lines.back();
    last = ellipsize(font, last + "...", width);
    last.erase(last.find_last_not_of(". ") + 1);
    last += "...";
    return lines;
}

} // namespace qm
