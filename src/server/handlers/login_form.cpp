#include "server/handlers/login_form.h"

#include "base/text.h"

namespace qm {

std::string credential(const json::object& packet, std::string_view key) {
    return std::string(trim(text_or(packet, key, "")));
}

// A name this long is nobody's, and needn't fill the log.
std::string user_name(const json::object& packet) {
    return std::string(first_characters(credential(packet, "username"), 40));
}

void answer(GameServer& server, Session& session, std::string_view type, bool success, json::object data) {
    server.outbox.send(session, json::object{{"type", type}, {"success", success}, {"data", std::move(data)}});
}

std::string try_later(std::chrono::milliseconds wait) {
    const auto seconds = std::chrono::ceil<std::chrono::seconds>(wait).count();
    return fmt::format("Please try again in {} second{}.", seconds, seconds == 1 ? "" : "s");
}

} // namespace qm
