/*
 * Carries out the chat commands that are open to each player. Whispers, emotes and friend requests
 * are turned into the packet a client would send and go through the handler for that packet. The
 * colour and aura commands read their words first, then ask talks_too_fast, and only then store
 * the result, broadcast it and confirm it to the sender. The link command only sets the reminder
 * fields of the player's record and answers him. Nothing is kept here between calls: the state is
 * in the player's record.
 */
#include "server/handlers/commands/everybody.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "base/words.h"
#include "server/game/numbered_change.h"
#include "server/handlers/chat.h"
#include "server/handlers/commands/command.h"
#include "server/handlers/friends.h"
#include "server/store/account_link.h"

namespace qm {
namespace {

// As if the client had sent the packet, so that all its rules hold here too.
void hand_to(void (*handler)(const Request&), const Command& command, const json::object& packet) {
    // The Request is a temporary that lasts as long as this call, so a handler may not hold on to
    // it for later work.
    handler({command.server, command.session, command.player, packet, command.now});
}

// Takes six hex digits with or without the leading '#'. "#FF8000" gives the bits 0xFF8000, and the
// shifts by 16, 8 and 0 cut out 255, 128 and 0, since the cast keeps the lowest eight bits.
std::optional<Rgb> hex_colour(std::string_view word) {
    if (word.starts_with('#')) word.remove_prefix(1);
    std::uint32_t bits = 0;
    const char* end = word.data() + word.size();
    // The length is checked first, so short forms such as "#FFF" are refused. from_chars stops at
    // the first character that is no hex digit, so "12345g" ends before `end` and is refused too.
    if (word.size() != 6 || std::from_chars(word.data(), end, bits, 16).ptr != end) return std::nullopt;
    const auto byte = [bits](int shift) { return static_cast<std::uint8_t>(bits >> shift); };
    return Rgb{byte(16), byte(8), byte(0)};
}

// An empty `error` means success. An empty `colour` alone doesn't mean failure, because it is also
// the wish for the default, so callers have to look at `error` first.
struct ColourWish {
    std::optional<Rgb> colour; // none: the default
    std::string_view error;
};

// One word is read as hex, three or more as numbers, of which the first three count. Two words fit
// neither form, so the colour stays empty and the error is returned.
ColourWish parse_rgb_args(const std::vector<std::string>& words) {
    if (words.empty()) return {{}, "Expected <r> <g> <b>, #RRGGBB, or 'default'."};
    // Both fields stay empty here: no colour and no error, which is the wish for the default.
    if (is_one_of(lower(words[0]), {"default", "reset", "none", "off", "clear"})) return {};
    std::optional<Rgb> colour = words.size() == 1 ? hex_colour(words[0]) : std::nullopt;
    if (words.size() >= 3) {
        const auto r = whole_number(words[0]), g = whole_number(words[1]), b = whole_number(words[2]);
        // Whole numbers alone aren't enough: as_rgb has the last word, and an empty result from it
        // becomes the error below.
        if (r && g && b) colour = as_rgb(json::array{*r, *g, *b});
    }
    return {colour, colour ? "" : "Invalid color. Use <r> <g> <b> (0-255), #RRGGBB, or 'default'."};
}

// `what` is "text" or "bubble".
void set_colour(const Command& command, std::string_view what) {
    const auto [colour, error] = parse_rgb_args(command.words);
    if (!error.empty()) {
        return command.say(fmt::format("Usage: /chat{}color <r> <g> <b> | #RRGGBB | default. {}", what, error));
    }
    // Asked only after the words were understood, so a typing mistake gets its usage line without
    // coming this far.
    if (talks_too_fast(command)) return;
    PlayerChange change;
    change.set[fmt::format("chat_{}_color", what)] = to_json(colour);
    // The onlookers are left to this function, which tells them with the broadcast below.
    apply_change(command.server, command.player, std::move(change), Onlookers::told_by_caller);

    json::object style;
    // Both colours go out, though one has changed. They are read back after apply_change, so the
    // new one is included, and a colour the player doesn't have is sent as null.
    for (const char* key : {"chat_text_color", "chat_bubble_color"}) {
        const json::value* value = command.player.find(key);
        style[key] = value ? *value : json::value();
    }
    command.server.outbox.broadcast(command.server.progress_update(command.player, std::move(style)));
    const std::string preview = colour ? fmt::format("rgb({}, {}, {})", colour->r, colour->g, colour->b) : "default";
    command.say(fmt::format("Chat {} color set to {}.", what, preview));
}

bool is_aura_style(std::string_view word) { return is_one_of(word, {"yellow", "blue", "red", "white"}); }

// Keeps "declined" and "pending" opposite to each other, so the three fields should be changed
// together through here. LINK_REMINDED is left to the caller, as not every caller wants it
// changed.
void want_reminders(PlayerRecord& player, bool wanted) {
    player.set(LINK_DECLINED, !wanted);
    player.set(LINK_PENDING, wanted);
    player.set(LINK_REASON, wanted ? "manual" : "");
}

} // namespace

// Relies on at least one word, the name. The message is everything after it.
void run_whisper(const Command& command) {
    hand_to(handle_whisper, command, {{"target", command.words[0]}, {"message", command.rest(1)}});
}

void run_emote(const Command& command) { hand_to(handle_emote, command, json::object{{"message", command.rest()}}); }

void run_friend(const Command& command) {
    hand_to(handle_friend_request, command, json::object{{"target", command.rest()}});
}

void run_text_color(const Command& command) { set_colour(command, "text"); }

void run_bubble_color(const Command& command) { set_colour(command, "bubble"); }

// Without words the aura is toggled. Otherwise the words are read from left to right and the last
// of a kind wins: "off red" stores a disabled red aura, "on off" a disabled one. A style alone
// leaves the on/off state as it was.
void run_aura(const Command& command) {
    PlayerRecord& player = command.player;
    bool enabled = player.flag("aura_enabled");
    if (command.words.empty()) enabled = !enabled;
    std::string style = lower(trim(player.text("aura_style")));
    // The stored style may be missing or unknown, and it is sent out again below, so it falls back
    // to yellow.
    if (!is_aura_style(style)) style = "yellow";
    for (const std::string& typed : command.words) {
        const std::string word = lower(typed);
        if (is_one_of(word, {"on", "enable", "enabled", "1", "true"})) {
            enabled = true;
        } else if (is_one_of(word, {"off", "disable", "disabled", "0", "false"})) {
            enabled = false;
        } else if (is_aura_style(word)) {
            style = word;
        } else {
            // Nothing has been stored yet, so one wrong word leaves the whole aura unchanged.
            return command.say("Usage: /aura [on|off] [yellow|blue|red|white]");
        }
    }
    if (talks_too_fast(command)) return;
    player.set("aura_enabled", enabled);
    player.set("aura_style", json::value(style));
    command.server.outbox.broadcast(
        command.server.progress_update(player, {{"aura_enabled", enabled}, {"aura_style", style}}));
    command.say(fmt::format("Aura {} ({}).", enabled ? "ENABLED" : "DISABLED", style));
}

void run_link(const Command& command) {
    PlayerRecord& player = command.player;
    const std::string wish = command.words.empty() ? "" : lower(command.words[0]);
    if (is_one_of(wish, {"decline", "no", "off", "optout", "opt-out", "stop"})) {
        want_reminders(player, false);
        // Declining notes the present time as the last reminder, while allowing sets it back to 0.
        player.set(LINK_REMINDED, command.now.ms());
        command.say("Discord link reminders disabled. Use /link allow to enable reminders again.");
    } else if (is_one_of(wish, {"allow", "on", "resume", "optin", "opt-in", "yes"})) {
        want_reminders(player, true);
        player.set(LINK_REMINDED, 0);
        command.say("Discord link reminders enabled. Use /link to get your UUID.");
    } else if (wish == "status") {
        const auto word = [](bool flag) { return flag ? "True" : "False"; };
        command.say(fmt::format("Discord link status: linked={} reminders_pending={} reminders_declined={}.",
                                word(is_linked(player.fields())), word(player.flag(LINK_PENDING)),
                                word(player.flag(LINK_DECLINED))));
    } else {
        // Reached without a word and also with one that isn't known. Asking for the UUID turns the
        // reminders on again, even for a player who had declined them.
        want_reminders(player, true);
        command.say("Your link UUID: " + player.text("uuid"));
        command.say("After linking in Discord, reminders stop automatically. Use /link decline to opt out now.");
    }
}

} // namespace qm
