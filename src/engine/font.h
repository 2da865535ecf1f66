// Text: fonts at their sizes, how wide words are, and where lines break.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/image.h"

namespace qm {

class Assets;

// One typeface at one size, got from Fonts. Whatever it renders or measures is kept there, so ask as often as you like.
// Emoji come from the system's font for them, as high as the line; without one they are written as their shortcuts.
class Font {
public:
    ~Font();
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    int size() const { return size_; }
    int height() const { return height_; }       // of every picture of text
    int line_step() const { return line_step_; } // from one line to the next
    int width(std::string_view text) const;

    // White letters on nothing: drawing them with a tint gives any colour. No picture for empty text.
    Image picture(std::string_view text) const;
    // Text with an edge, which makes the picture `edge` pixels larger on each side. Without `smooth` the letters have
    // hard edges, as small names on a map need.
    Image outlined_picture(std::string_view text, Rgb colour, Rgb edge_colour, int edge, bool smooth = true) const;

    // Emoji keep their own colours, so the pictures of text leave gaps for them. These emoji go into the gaps.
    struct PlacedEmoji {
        int x;
        Image picture;
    };
    std::vector<PlacedEmoji> emoji_in(std::string_view text) const;

private:
    friend class Fonts;
    friend std::vector<std::string> wrap_words(const Font& font, std::string_view text, int width);
    friend std::string ellipsize(const Font& font, std::string_view text, int width);
    struct Face;
    struct Kept;
    struct Piece;
    Font(std::unique_ptr<Face> face, int size, Kept& kept);

    std::vector<Piece> pieces(std::string_view text) const;
    Pixels render(const std::string& text, bool smooth) const;
    Pixels render_letters(const std::string& letters, bool smooth) const;
    int measure(const std::string& letters) const;
    std::size_t fitting_letters(std::string_view letters, int width) const;
    // How many bytes of the text's beginning are no wider than `width`; never half a letter.
    std::size_t fitting(std::string_view text, int width) const;

    std::unique_ptr<Face> face_; // none when there is no font at all: text takes its room and stays unseen
    std::uint64_t id_;
    int size_, height_, line_step_;
    Kept& kept_;
};

// All fonts of the program and one bounded store of their rendered text. A font stays good as long as its Fonts.
class Fonts {
public:
    static constexpr std::string_view DEFAULT_FILE = "fonts/ByteBounce.ttf";
    static constexpr std::string_view CHAT_FILE = "fonts/MedodicaRegular.otf";

    // Where systems keep their emoji.
    static std::vector<std::string> usual_emoji_files();

    // `texts_kept` bounds the number of pictures of text in memory.
    explicit Fonts(const Assets& assets, std::size_t texts_kept = 1024,
                   std::vector<std::string> emoji_files = usual_emoji_files());
    ~Fonts();
    Fonts(const Fonts&) = delete;
    Fonts& operator=(const Fonts&) = delete;

    // A file that is missing or no font is logged once and replaced by the default one.
    const Font& get(int size, std::string_view file = DEFAULT_FILE);

    // How many texts were rendered since the beginning. A quiet frame adds none.
    std::uint64_t rendered() const;
    std::size_t kept() const;

private:
    std::unique_ptr<Font::Face> open(const std::string& file, int size);

    const Assets& assets_;
    std::unique_ptr<Font::Kept> kept_;
    std::map<std::string, std::shared_ptr<const std::string>> files_; // nullptr: missing or no font
    std::map<std::pair<std::string, int>, std::unique_ptr<Font>> fonts_;
};

// Breaks at blanks so that no line is wider than `width`, and within a word only when the word alone is wider. Line
// breaks in the text stay; an empty line stays an empty line.
std::vector<std::string> wrap_words(const Font& font, std::string_view text, int width);
// The text itself when it fits, else as much of its beginning as fits with "..." behind it.
std::string ellipsize(const Font& font, std::string_view text, int width);

} // namespace qm
