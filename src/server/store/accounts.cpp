#include "server/store/accounts.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <stdexcept>

#include "base/digest.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::string_view KDF = "pbkdf2-sha256";
constexpr std::size_t SALT_BYTES = 16;
constexpr std::size_t HASH_BYTES = 32;
// More rounds than this in a damaged file would keep a worker busy for minutes.
constexpr std::int64_t MAX_ROUNDS = 50'000'000;

std::string derive(std::string_view password, std::string_view salt, std::int64_t rounds, std::size_t length) {
    std::string hash(length, '\0');
    if (PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()),
                          reinterpret_cast<const unsigned char*>(salt.data()), static_cast<int>(salt.size()),
                          static_cast<int>(rounds), EVP_sha256(), static_cast<int>(length),
                          reinterpret_cast<unsigned char*>(hash.data())) != 1) {
        throw std::runtime_error("the password could not be hashed");
    }
    return hash;
}

json::value to_json(const Accounts::Entry& entry) {
    if (const auto* clear = std::get_if<std::string>(&entry)) return json::value(*clear);
    if (const auto* unread = std::get_if<json::value>(&entry)) return *unread;
    const auto& hash = std::get<PasswordHash>(entry);
    return json::object{
        {"kdf", KDF}, {"rounds", hash.rounds}, {"salt", to_base64(hash.salt)}, {"hash", to_base64(hash.hash)}};
}

Accounts::Entry read_entry(const json::value& value) {
    if (const json::string* clear = value.if_string()) return std::string(clear->data(), clear->size());
    const json::object* object = value.if_object();
    if (!object || text_or(*object, "kdf", "") != KDF) return value;
    const std::int64_t rounds = int_or(*object, "rounds", 0);
    const auto salt = from_base64(text_or(*object, "salt", ""));
    const auto hash = from_base64(text_or(*object, "hash", ""));
    if (rounds < 1 || rounds > MAX_ROUNDS || !salt || !hash || hash->size() < 16) return value;
    return PasswordHash{rounds, *salt, *hash};
}

} // namespace

bool valid_password(std::string_view password) {
    // Counts characters, not bytes.
    const auto characters = std::ranges::count_if(password, [](char c) { return (c & 0xC0) != 0x80; });
    return static_cast<std::size_t>(characters) >= SHORTEST_PASSWORD;
}

PasswordHash hash_password(std::string_view password, std::int64_t rounds) {
    PasswordHash entry{std::clamp<std::int64_t>(rounds, 1, MAX_ROUNDS), std::string(SALT_BYTES, '\0'), {}};
    if (RAND_bytes(reinterpret_cast<unsigned char*>(entry.salt.data()), SALT_BYTES) != 1) {
        throw std::runtime_error("the system gives no random bytes");
    }
    entry.hash = derive(password, entry.salt, entry.rounds, HASH_BYTES);
    return entry;
}

bool password_matches(std::string_view password, const PasswordHash& entry) {
    const std::string hash = derive(password, entry.salt, entry.rounds, entry.hash.size());
    return CRYPTO_memcmp(hash.data(), entry.hash.data(), hash.size()) == 0;
}

Accounts::Accounts(fs::path file, JsonFiles& files) : file_(std::move(file)), files_(files) {
    const auto list = read_json_file(file_);
    if (!list) return;
    if (!list->is_object()) throw std::runtime_error(file_.string() + " is not a JSON object");
    for (const auto& [name, entry] : list->get_object()) add(std::string(name), read_entry(entry));
}

void Accounts::add(const std::string& name, Entry entry) {
    if (entries_.insert_or_assign(name, std::move(entry)).second) by_key_.emplace(lower(trim(name)), name);
}

Accounts::Match Accounts::find(std::string_view name) const {
    using Kind = Match::Kind;
    if (reserved_.contains(lower(trim(name)))) return {};
    if (const auto exact = entries_.find(name); exact != entries_.end())
        return {Kind::found, exact->first, exact->second};
    const auto [first, last] = by_key_.equal_range(lower(trim(name)));
    if (first == last) return {};
    if (std::next(first) != last) return {Kind::ambiguous, {}, {}};
    return {Kind::found, first->second, entries_.at(first->second)};
}

bool Accounts::taken(std::string_view name) const {
    const std::string key = lower(trim(name));
    return by_key_.contains(key) || reserved_.contains(key);
}

void Accounts::put(const std::string& name, PasswordHash entry, JsonFiles::Done done) {
    add(name, std::move(entry));
    save(std::move(done));
}

void Accounts::remove(const std::string& name) {
    if (entries_.erase(name) == 0) return;
    std::erase_if(by_key_, [&](const auto& item) { return item.second == name; });
    save(nullptr);
}

void Accounts::save(JsonFiles::Done done) {
    std::string text;
    char separator = '{';
    for (const auto& [name, entry] : entries_) {
        text += separator;
        append_json(text, json::value(name));
        text += ':';
        append_json(text, to_json(entry));
        separator = ',';
    }
    text += separator == '{' ? "{}" : "}";
    files_.write(file_, std::move(text), fs::perms::owner_read | fs::perms::owner_write, std::move(done));
}

} // namespace qm
