#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <variant>

#include "base/files.h"
#include "base/json.h"
#include "base/text.h"
#include "characters/username.h"
#include "server/store/json_files.h"

namespace qm {

bool valid_password(std::string_view password);

// How a password is kept. Each entry names its own work factor, so that it can be raised for new ones.
struct PasswordHash {
    std::int64_t rounds = 0;
    std::string salt, hash; // bytes
};
PasswordHash hash_password(std::string_view password, std::int64_t rounds);
// Takes as long as the rounds of the entry say; belongs on a worker.
bool password_matches(std::string_view password, const PasswordHash& entry);

// The accounts, by the name as it was registered. Kept in memory, written as a whole.
class Accounts {
public:
    // Throws when the file exists and cannot be read: starting without the accounts would lose them.
    Accounts(fs::path file, JsonFiles& files);

    // Older files hold some passwords in clear; those are replaced at the next login. What nobody here can read is
    // carried along, and no password fits it.
    using Entry = std::variant<PasswordHash, std::string, json::value>;

    struct Match {
        enum class Kind { found, unknown, ambiguous } kind = Kind::unknown;
        std::string name; // as registered
        Entry entry;
    };
    // The exact name wins; else the only one that equals it but for the letter case.
    Match find(std::string_view name) const;
    // Whether any account, or one in the making, has this name but for the letter case.
    bool taken(std::string_view name) const;
    // While an account is being made nobody else gets its name, and nobody can log in to it yet.
    void reserve(std::string_view name) { reserved_.insert(lower(name)); }
    void release(std::string_view name) { reserved_.erase(lower(name)); }

    void put(const std::string& name, PasswordHash entry, JsonFiles::Done done = nullptr);
    void remove(const std::string& name);
    std::size_t size() const { return entries_.size(); }

private:
    void add(const std::string& name, Entry entry);
    void save(JsonFiles::Done done);

    fs::path file_;
    JsonFiles& files_;
    std::map<std::string, Entry, std::less<>> entries_;
    std::multimap<std::string, std::string, std::less<>> by_key_; // lower case to the name as registered
    std::set<std::string, std::less<>> reserved_;
};

} // namespace qm
