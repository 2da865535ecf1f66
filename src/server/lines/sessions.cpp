#include "server/lines/sessions.h"

#include <algorithm>

#include "base/text.h"
#include "server/common/address.h"

namespace qm {
namespace {

constexpr const char* ASIDE = "aside "; // before the owner of a purse, and in no account's name

} // namespace

Session& Sessions::open(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now) {
    if (free_slots_.empty()) {
        free_slots_.push_back(static_cast<std::uint32_t>(slots_.size()));
        slots_.emplace_back();
    }
    auto session = std::make_unique<Session>();
    session->id = {free_slots_.back(), ++last_serial_};
    session->channel = std::move(channel);
    session->ip = std::move(ip);
    session->peer = std::move(peer);
    session->last_heard = now.tick;
    const std::string stranger = "#" + std::to_string(last_serial_);
    session->allowance = {purses.of(stranger, Purses::FOR_ONE), purse_of_address(session->ip),
                          purses.of(ASIDE + stranger, Purses::SET_ASIDE_AT_THE_FORM)};
    session->out.last_progress = now.tick;
    free_slots_.pop_back();
    order_.push_back(session->id);
    return *(slots_[session->id.slot] = std::move(session));
}

// The server's own machine may stand for all players of a tunnel.
std::shared_ptr<Purse> Sessions::purse_of_address(const std::string& ip) {
    return is_this_machine(ip) ? nullptr : purses.of(ip, Purses::FOR_ADDRESS);
}

void Sessions::close(SessionId id) {
    Session* session = find(id);
    if (!session) return;
    if (const auto player = players_.find(lower(session->player)); player != players_.end() && player->second == id) {
        players_.erase(player);
    }
    std::erase(order_, id);
    slots_[id.slot].reset();
    free_slots_.push_back(id.slot);
}

Session* Sessions::of_player(std::string_view name) const {
    const auto player = players_.find(lower(trim(name)));
    if (player == players_.end()) return nullptr;
    Session* session = find(player->second);
    return session && !session->closing ? session : nullptr;
}

bool Sessions::log_in(Session& session, const std::string& player) {
    // Also while the older connection is closing: its record is still loaded, and would be saved over the new one.
    if (!players_.emplace(lower(player), session.id).second) return false;
    session.player = player;
    session.allowance = {purses.of(lower(player), Purses::FOR_ONE), purse_of_address(session.ip),
                         purses.of(ASIDE + lower(player), Purses::SET_ASIDE)};
    return true;
}

} // namespace qm
