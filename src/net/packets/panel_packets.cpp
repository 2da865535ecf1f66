/*
 * Passes what the server sends for chat, quests, auctions, cosmetics, the leaderboard and friends
 * into the panels' shared data, and incoming sprite sheets into their store. Most handlers write
 * straight into PanelData or let one of its parts read the packet. The friend list goes to the
 * local player instead, and then prunes the open requests that handle_friend_request has gathered.
 * An auction result may also send a request back to the server.
 */
#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "net/packets/packet_handlers.h"

namespace qm {

void handle_sprite_asset(const Incoming& in) {
    // The world hears of a sheet only when the store gives back a path; otherwise the packet ends
    // here.
    if (const auto path = in.sprites.store(in.packet)) in.world.sheet_arrived(*path);
}

void handle_chat_line(const Incoming& in) {
    if (!in.picture.roster.local()) return; // the form shows no chat, and what was said meanwhile is not for him
    // An empty string counts as missing, so the fallback also replaces a name that was sent blank.
    const auto text = [&](std::string_view key, std::string_view fallback) {
        const std::string told = text_or(in.packet, key, "");
        return told.empty() ? std::string(fallback) : told;
    };
    const std::string id = text("player_id", ""), message = text("message", "");
    // Both the sender and the opening words must match, so the same sentence from another
    // player_id stays ordinary chat. The line is added to the chat below in either case.
    if (id == "Server" &&
        (message.starts_with("You have been kicked: ") || message.starts_with("You have been banned: "))) {
        in.picture.panels.farewell = message;
    }
    // The sender's name is the first non-empty one of username, sender and player_id, and
    // "[System]" if all are blank. With only player_id "p7", the line is from "p7".
    in.picture.panels.chat.add({.sender = text("username", text("sender", id.empty() ? "[System]" : id)),
                                .sender_id = id,
                                .channel = lower(text("channel", "global")),
                                .text = message,
                                .heard = in.now});
}

void handle_quest_list(const Incoming& in) { in.picture.panels.quests.read_definitions(in.packet); }
// The pointer goes on as find returns it, so read_state gets null when the packet has no "state".
void handle_quest_state(const Incoming& in) { in.picture.panels.quests.read_state(find(in.packet, "state")); }

void handle_auction_snapshot(const Incoming& in) { in.picture.panels.market.read_snapshot(in.packet); }

void handle_auction_error(const Incoming& in) {
    const std::string message = text_or(in.packet, "message", "Auction error");
    log_line("[NET][AUCTION][ERROR] {}", message);
    in.picture.panels.market.message = "Error: " + message;
}

void handle_auction_result(const Incoming& in) {
    Market& market = in.picture.panels.market;
    // "changed" brings news of one listing: it is patched in place, and the message on show stays.
    // Without an "auction" object nothing happens.
    if (text_or(in.packet, "status", "") == "changed") {
        if (const json::object* listing = find_object(in.packet, "auction")) market.read_change(*listing);
        return;
    }
    market.message = "Auction action ok.";
    // The result doesn't carry the new listings, so they are asked for. The request has the same
    // type name as the packet that handle_auction_snapshot reads.
    in.send({{"type", "auction_snapshot"}});
}

// The choice itself has come before, as a numbered change and an update of his look.
void handle_cosmetic_selected(const Incoming& in) {
    // Two routes lead here, and only the packet's own type tells them apart:
    // "shop_premium_skin_selected" contains "skin", the familiar's doesn't.
    const std::string kind = contains(text_or(in.packet, "type", ""), "skin") ? "skin" : "familiar";
    std::string message = text_or(in.packet, "message", "");
    if (message.empty()) {
        // A missing "success" counts as failure, so a bare familiar packet reads "Failed to select
        // premium familiar."
        message = bool_or(in.packet, "success", false) ? "Premium " + kind + " selected."
                                                       : "Failed to select premium " + kind + ".";
    }
    in.picture.panels.cosmetic_answer = std::move(message);
}

void handle_leaderboard(const Incoming& in) { in.picture.panels.leaderboard.read(in.packet); }

void handle_friend_list(const Incoming& in) {
    const PlayerPtr player = in.picture.roster.local();
    const json::array* friends = find_array(in.packet, "friends");
    if (!player) return;
    // Replaces the whole list, and a packet without one empties it. This must come before the
    // pruning below, which compares against the new list.
    player->friends = friends ? *friends : json::array();
    // Of two who have asked each other, one answer makes both friends.
    std::erase_if(in.picture.panels.friend_requests, [&](const FriendRequest& request) {
        return std::ranges::any_of(player->friends,
                                   [&](const json::value& one) { return as_text(one) == request.from; });
    });
}

void handle_friend_request(const Incoming& in) {
    std::vector<FriendRequest>& requests = in.picture.panels.friend_requests;
    const std::string from = text_or(in.packet, "from", "");
    // A repeated request is dropped, so the first one keeps its place and its name. A sender
    // without "from_name" is shown by his id.
    const bool known = std::any_of(requests.begin(), requests.end(), [&](const auto& one) { return one.from == from; });
    if (!from.empty() && !known) requests.push_back({from, text_or(in.packet, "from_name", from)});
}

} // namespace qm
