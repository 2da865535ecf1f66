#include "panels/chat/senders.h"

#include "base/text.h"
#include "play/icons.h"
#include "ui/glass.h"

namespace qm {
namespace {

enum class Voice { own, server, announcement, game_master, moderator, among_friends, other };

// clang-format off
constexpr MessageStyle STYLES[] = {
    // background         border                text             name and time
    {{74, 136, 255, 230}, {170, 210, 255, 230}, {246, 250, 255}, {180, 210, 250}}, // own
    {{52, 62, 92, 228},   {126, 146, 196, 220}, {255, 230, 170}, {255, 208, 126}}, // server
    {{88, 42, 42, 225},   {168, 92, 92, 220},   {255, 214, 214}, {255, 152, 152}}, // announcement
    {{88, 36, 36, 225},   {180, 80, 80, 220},   {255, 214, 214}, {255, 120, 120}}, // game master
    {{58, 42, 96, 225},   {130, 106, 186, 220}, {236, 228, 255}, {190, 170, 240}}, // moderator
    {{34, 66, 52, 224},   {88, 138, 108, 220},  {222, 245, 230}, {166, 214, 184}}, // among friends
    {{28, 40, 72, 224},   {84, 108, 166, 218},  menu::TEXT,      menu::MUTED},     // other
};
// clang-format on

Voice voice_of(const Roster& roster, const ChatMessage& message) {
    if (is_local_sender(roster, message.sender)) return Voice::own;
    const std::string name = lower(trim(message.sender));
    if (name == "server" || name.starts_with("[system]")) return Voice::server;
    if (name == "announce" || name == "announcement" || name.starts_with("[announce]")) return Voice::announcement;
    if (name.starts_with("[gm]")) return Voice::game_master;
    if (name.starts_with("[mod]")) return Voice::moderator;
    return message.channel == "friends" ? Voice::among_friends : Voice::other;
}

int towards_white(int part) { return int(part + (255 - part) * 0.45); }

} // namespace

std::string sender_key(std::string_view sender) {
    const std::string name = lower(trim(sender));
    for (const std::string_view tag : {"[gm]", "[mod]"}) {
        if (name.starts_with(tag)) return std::string(trim(std::string_view(name).substr(tag.size())));
    }
    return name;
}

bool is_local_sender(const Roster& roster, std::string_view sender) {
    const std::string key = sender_key(sender);
    const PlayerPtr local = roster.local();
    return key == "you" || (local && (key == sender_key(local->id) || key == sender_key(local->name)));
}

PlayerPtr sender_player(const Roster& roster, const ChatMessage& message) {
    if (PlayerPtr player = roster.find(message.sender_id)) return player;
    const std::string key = sender_key(message.sender);
    if (key == "you") return roster.local();
    for (const auto& [id, known] : roster.all()) {
        if (equal_ignoring_case(id, key) || equal_ignoring_case(known.player->name, key)) return known.player;
    }
    return nullptr;
}

MessageStyle message_style(const Roster& roster, const ChatMessage& message) {
    MessageStyle style = STYLES[std::size_t(voice_of(roster, message))];
    const PlayerPtr player = sender_player(roster, message);
    if (!player) return style;
    style.text = player->look.chat_text_color.value_or(style.text);
    if (const auto own = player->look.chat_bubble_color) {
        style.background = {*own, style.background.a};
        style.border = {towards_white(own->r), towards_white(own->g), towards_white(own->b), style.border.a};
    }
    return style;
}

std::string sender_icon(const Roster& roster, const ChatMessage& message) {
    const Voice voice = voice_of(roster, message);
    if (voice == Voice::own || voice == Voice::server || voice == Voice::announcement) return {};
    const PlayerPtr player = sender_player(roster, message);
    return class_icon_key(player ? player->jobclass : "");
}

} // namespace qm
