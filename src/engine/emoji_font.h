#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/image.h"

namespace qm {

// The system's font of emoji in colour. It is looked for when the first emoji is needed. Such a font has its pictures
// in one large size only, so each is rendered once, made small, and kept.
class EmojiFont {
public:
    // The first of `files` that is a font counts.
    explicit EmojiFont(std::vector<std::string> files);
    ~EmojiFont();
    EmojiFont(const EmojiFont&) = delete;
    EmojiFont& operator=(const EmojiFont&) = delete;

    bool has(char32_t emoji);
    // The room that each emoji takes in a line of this height.
    static Size cell(int height) { return {height + height / 8, height}; }
    // An emoji as large as its cell. No picture for one that the font hasn't.
    const Image& picture(char32_t emoji, int height);

private:
    struct Face;
    Face& face();
    Image render(char32_t emoji);

    std::vector<std::string> files_;
    std::unique_ptr<Face> face_;
    std::map<std::pair<char32_t, int>, Image> pictures_;
};

} // namespace qm
