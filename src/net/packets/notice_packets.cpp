// What the server asks of the player or tells him in words. It waits in PanelData for the panel that shows it.
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "net/packets/packet_handlers.h"

namespace qm {
namespace {

// No panel shows more, and none should have to measure it.
constexpr std::size_t LONGEST_NOTICE = 2'000;
constexpr std::size_t MOST_INVITATIONS = 8;

std::string words(const json::object& packet, std::string_view key, std::string_view fallback = "") {
    const std::string text = text_or(packet, key, "");
    return std::string(trim(text).empty() ? fallback : first_characters(trim(text), LONGEST_NOTICE));
}

std::string priests_question(const json::object& offer) {
    const auto number = [&](std::string_view key, std::int64_t fallback) {
        const std::int64_t told = bound<std::int64_t>(int_or(offer, key, 0), 0, 1'000'000'000);
        return told > 0 ? told : fallback;
    };
    const std::int64_t count = number("status_count", 0), each = number("per_heal_cost", 10);
    std::string text = words(offer, "prompt");
    if (text.empty()) {
        text = fmt::format("I noticed status ailments. Remove them for {} gil per heal ({} total for {})?", each,
                           number("cleanse_total_cost", count * each), count);
    }
    // The buttons say it.
    for (const char* keys : {"(Y)es or (N)o?", "(Y/N)", "[Y/N]"}) text = replace_all(std::move(text), keys, "");
    return std::string(trim(replace_all(std::move(text), "  ", " ")));
}

} // namespace

void handle_party_invite_request(const Incoming& in) {
    const std::string from = words(in.packet, "from");
    if (from.empty()) return log_line("[PARTY][WARN] an invitation from nobody");
    log_line("[Client] Received invite from {}", from);
    std::vector<PartyInvitation>& open = in.picture.panels.invitations;
    std::erase_if(open, [&](const PartyInvitation& one) { return one.from == from; });
    if (open.size() == MOST_INVITATIONS) open.erase(open.begin());
    const std::int64_t seconds = bound<std::int64_t>(int_or(in.packet, "expires_in", 30), 1, 600);
    open.push_back({from, in.now + std::chrono::seconds(seconds)});
}

void handle_inn_rest_offer(const Incoming& in) {
    if (in.stage == Stage::play)
        in.picture.panels.inn.offer = {words(in.packet, "speaker"), priests_question(in.packet)};
}

// What the night has cost and healed has come before, as a numbered change.
void handle_inn_rest_apply(const Incoming& in) {
    if (!in.picture.roster.local()) return;
    InnStay& inn = in.picture.panels.inn;
    inn.offer.reset();
    inn.morning = words(in.packet, "message", "You feel rested.");
    ++inn.rests;
}

void handle_field_spell_answer(const Incoming& in) { in.picture.panels.status_message = words(in.packet, "text"); }

void handle_announce(const Incoming& in) {
    Announcement announcement{.text = words(in.packet, "message")};
    // The town behind the form shows none, and it would be stale by the time that somebody has logged in.
    if (announcement.text.empty() || (in.stage == Stage::form && !in.picture.roster.local())) return;
    if (const std::int64_t ms = int_or(in.packet, "duration_ms", 0); ms != 0) {
        announcement.lasts = std::chrono::milliseconds(bound<std::int64_t>(ms, 1'000, 20'000));
    }
    if (const json::value* color = find(in.packet, "color")) {
        announcement.color = as_rgb(*color).value_or(announcement.color);
    }
    log_line("[NET][ANNOUNCE] received: {}", announcement.text);
    in.picture.panels.announcement = std::move(announcement);
}

void handle_error(const Incoming& in) {
    const std::string code = words(in.packet, "code", "UNKNOWN"), message = words(in.packet, "message");
    const json::value* context = find(in.packet, "context");
    log_line("[NET][ERROR] code={} msg={} ctx={}", code, message,
             first_characters(context ? write_json(*context) : "{}", LONGEST_NOTICE));
    if (in.picture.roster.local()) in.picture.panels.queue_line(fmt::format("[Network Error {}] {}", code, message));
}

} // namespace qm
