/*
 * Carries out the staff's orders against single players: kick, ban, mute, and the decision on a
 * sprite sheet that is held for approval. Kick and ban look up a live session, report to the staff
 * member and then close the connection through throw_out. Mutes are a flag in the player's record.
 * Both sprite commands find the sheet through sheet_owner and take it out of the server's store,
 * and an approved sheet that can't be saved is put back there.
 */
#include "server/handlers/commands/order.h"

#include "server/handlers/chat.h"
#include "server/handlers/commands/command.h"
#include "server/handlers/looks.h"

namespace qm {
namespace {

void throw_out(const Command& command, Session& session, const std::string& why) {
    command.server.outbox.close_after(session, server_line(why), command.now.tick);
}

// named_player returns a reference, so there is no null to check here: a name that fits nobody has
// to be dealt with in there.
void set_muted(const Command& command, bool muted) {
    PlayerRecord& target = command.named_player(0);
    target.set("muted", muted);
    command.report(target.name() + (muted ? " has been muted." : " has been unmuted."));
}

// Whose held sheet is meant. When there is none, the sender has been told why.
std::optional<std::string> sheet_owner(const Command& command) {
    const GameServer& server = command.server;
    // The text may stand for a player under another spelling, so his record's name is preferred.
    // Without a record the typed text itself is looked up among the held sheets.
    const PlayerRecord* meant = meant_player(server, command.rest());
    const std::string name = meant ? meant->name() : command.rest();
    if (auto owner = server.sheets.holder(name)) return owner;
    // A staff member's missing sheet gets its own explanation, since his uploads don't wait for
    // approval.
    if (meant && server.staff.is_staff(name)) {
        command.report("No pending sprite for '" + name + "'. GM/MOD uploads apply immediately.");
    } else {
        command.report("No pending sprite found for '" + name + "'.");
    }
    return std::nullopt;
}

} // namespace

void run_kick(const Command& command) {
    // Looks for a session, not a record, so only somebody who is connected can be kicked.
    Session* session = command.server.sessions.of_player(command.words[0]);
    if (!session) return command.report("Player '" + command.words[0] + "' not found.");
    command.report(session->player + " has been kicked.");
    const std::string reason = command.rest(1);
    throw_out(command, *session, "You have been kicked: " + (reason.empty() ? "No reason provided" : reason));
}

void run_ban(const Command& command) {
    Session* session = command.server.sessions.of_player(command.words[0]);
    if (!session) return command.report("Could not ban '" + command.words[0] + "'.");
    const std::string reason = command.rest(1);
    // A ban goes by address, and this one is the server's own machine. The player is only kicked,
    // and no ban is entered.
    if (is_this_machine(session->ip)) {
        command.report(session->player + " has only been kicked: he plays on the server's own machine.");
        return throw_out(command, *session, "You have been kicked: " + reason);
    }
    // The address is banned, not the name, so lifting the ban takes the address as well. That is
    // why the report shows it.
    command.server.bans.ban(session->ip);
    command.report(fmt::format("{} has been banned ({}).", session->player, session->ip));
    throw_out(command, *session, "You have been banned: " + reason);
}

void run_unban(const Command& command) {
    // Expects an address, which counted_address brings into form before the list is asked. The
    // same form is used in both answers.
    const std::string ip = counted_address(command.words[0]);
    command.report(command.server.bans.unban(ip) ? "Unbanned IP " + ip + "." : "IP " + ip + " not found in ban list.");
}

void run_mute(const Command& command) { set_muted(command, true); }

void run_unmute(const Command& command) { set_muted(command, false); }

void run_approve_sprite(const Command& command) {
    const std::optional<std::string> owner = sheet_owner(command);
    if (!owner) return;
    GameServer& server = command.server;
    // The sheet leaves the store before it is saved, so from here on `done` is responsible for it.
    const PlayerSheets::Bytes sheet = server.sheets.take(*owner);
    // Holds its own copies of the names and the sheet, so it needs nothing of `command` when it is
    // called. The server is held by reference and must outlive it.
    const auto done = [&server, asker = command.id(), name = *owner, sheet](bool worked) {
        if (worked) {
            server.outbox.send_to(asker, staff_line("Approved sprite for " + name + "."));
            server.outbox.send_to(name, server_line("Your sprite was approved by a GM."));
        } else {
            // Without this a failed save would lose the sheet, as it was already taken.
            server.sheets.put_back(name, sheet);
            server.outbox.send_to(asker,
                                  staff_line("Could not save the sprite for " + name + ". It is still pending."));
        }
    };
    apply_sheet(server, command.session, *owner, sheet, command.now, done);
}

void run_reject_sprite(const Command& command) {
    const std::optional<std::string> owner = sheet_owner(command);
    if (!owner) return;
    // The returned bytes are dropped on purpose: taking the sheet without applying it is the
    // rejection.
    command.server.sheets.take(*owner);
    command.report("Rejected sprite for " + *owner + ".");
    command.server.outbox.send_to(*owner, server_line("Your sprite was rejected by a GM."));
}

} // namespace qm
