#include "panels/chat/commands.h"

#include <fmt/format.h>

#include <vector>

#include "base/digest.h"
#include "base/environment.h"
#include "base/files.h"
#include "base/text.h"

namespace qm {
namespace {

using Words = std::vector<std::string>;

constexpr std::uintmax_t LARGEST_SPRITE = 1'000'000; // bytes

ChatOutcome sends(json::object packet) { return {.packet = std::move(packet)}; }
ChatOutcome tells(std::string notice) { return {.notice = std::move(notice)}; }

ChatOutcome whisper(const Words& words) {
    const std::string message = join({words.begin() + 1, words.end()}, " ");
    return sends({{"type", "whisper"}, {"target", words.front()}, {"message", message}});
}

ChatOutcome emote(const Words& words) { return sends({{"type", "emote"}, {"message", join(words, " ")}}); }

ChatOutcome befriend(const Words& words) {
    if (words.empty()) return tells("Usage: /friend <player>");
    return sends({{"type", "friend_request"}, {"target", join(words, " ")}});
}

std::string unquoted(const std::string& text) {
    const bool quoted = text.size() >= 2 && text.front() == text.back() && (text[0] == '"' || text[0] == '\'');
    return quoted ? text.substr(1, text.size() - 2) : text;
}

ChatOutcome upload_sprite(const Words& words) {
    if (words.empty()) return tells("Usage: /upload_sprite <path_to_png>");
    const auto fails = [](std::string_view why) { return tells(fmt::format("Sprite upload failed: {}", why)); };
    const std::string name = unquoted(join(words, " "));
    const fs::path path = path_from(name);
    // Kind and size are asked before anything is read: a device has no end.
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored)) return fails("file not found: " + name);
    if (!lower(name).ends_with(".png")) return fails("only .png files are supported.");
    try {
        if (fs::file_size(path) > LARGEST_SPRITE)
            return fails(fmt::format("file too large (>{} bytes).", LARGEST_SPRITE));
        const auto bytes = read_file(path);
        if (!bytes) return fails("file not found: " + name);
        return {json::object{{"type", "sprite_upload"}, {"data", to_base64(*bytes)}}, "Sprite upload sent to server."};
    } catch (const std::system_error& error) {
        return fails(error.what());
    }
}

struct Command {
    std::string_view name;
    std::size_t least_words; // with fewer it goes to the server, which says how it is used
    ChatOutcome (*run)(const Words& words);
};

// clang-format off
constexpr Command COMMANDS[] = {
    {"whisper",       2, whisper},
    {"emote",         1, emote},
    {"friend",        0, befriend},
    {"upload_sprite", 0, upload_sprite},
    {"uploadsprite",  0, upload_sprite},
};
// clang-format on

} // namespace

ChatOutcome handle_command(std::string_view line) {
    Words words = split(line.substr(1), ' ');
    std::erase(words, "");
    if (words.empty()) return {};
    const std::string name = lower(words.front());
    words.erase(words.begin());
    for (const Command& command : COMMANDS) {
        if (command.name == name && words.size() >= command.least_words) return command.run(words);
    }
    return sends({{"type", "command"}, {"text", line}});
}

ChatOutcome read_typed_line(std::string_view typed, ChatTab tab, std::string_view local_id) {
    const std::string_view line = trim(typed);
    if (line.empty()) return {};
    if (line.starts_with('/')) return handle_command(line);
    return sends({{"type", "chat"}, {"message", line}, {"channel", lower(tab_name(tab))}, {"player_id", local_id}});
}

} // namespace qm
