#include "net/login_keys.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/json.h"
#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

// No character's options have this name, for no account's has a hyphen.
fs::path memory(const fs::path& save_folder) { return save_folder / "login-keys.json"; }
std::string entry_of(const HostAddress& server, std::string_view username) {
    return fmt::format("{} {}:{}", lower(username), server.host, server.port);
}

// By account and server; the last login is the last entry. Throws when they can't be read at this moment, so that
// nobody writes over them.
json::object read_keys(const fs::path& save_folder) {
    const auto text = read_file(memory(save_folder));
    json::object keys;
    if (text) guarded("[LOGIN][WARN] the login keys:", [&] { keys = parse_json(*text).as_object(); });
    return keys;
}

json::object known_keys(const fs::path& save_folder) {
    json::object keys;
    if (save_folder.empty()) return keys;
    guarded("[LOGIN][WARN] the login keys:", [&] { keys = read_keys(save_folder); });
    return keys;
}

} // namespace

std::string login_key(const fs::path& save_folder, const HostAddress& server, std::string_view username) {
    return text_or(known_keys(save_folder), entry_of(server, username), "");
}

void keep_login_key(const fs::path& save_folder, const HostAddress& server, std::string_view username,
                    std::string_view key) {
    if (save_folder.empty() || key.empty()) return;
    guarded("[LOGIN][WARN] the login key isn't kept:", [&] {
        json::object keys = read_keys(save_folder);
        const std::string entry = entry_of(server, username);
        keys.stable_erase(entry);
        keys[entry] = key;
        fs::create_directories(save_folder);
        write_atomically(memory(save_folder), write_json(keys), fs::perms::owner_read | fs::perms::owner_write);
    });
}

void put_known_first(const fs::path& save_folder, std::vector<HostAddress>& servers) {
    for (const auto& entry : known_keys(save_folder)) {
        const auto known = std::ranges::find_if(
            servers, [&](const HostAddress& server) { return entry.key().ends_with(entry_of(server, "")); });
        if (known != servers.end()) std::rotate(servers.begin(), known, known + 1);
    }
}

} // namespace qm
