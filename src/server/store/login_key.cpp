#include "server/store/login_key.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <stdexcept>

#include "base/digest.h"
#include "base/random.h"

namespace qm {
namespace {

std::string signature(std::string_view text, const PasswordHash& password) {
    const std::string secret = password.salt + password.hash;
    Sha256 code;
    if (!HMAC(EVP_sha256(), secret.data(), static_cast<int>(secret.size()),
              reinterpret_cast<const unsigned char*>(text.data()), text.size(), code.data(), nullptr)) {
        throw std::runtime_error("a login key could not be signed");
    }
    return to_hex(code);
}

} // namespace

std::string new_login_key(const Accounts::Entry& account) {
    const auto* password = std::get_if<PasswordHash>(&account);
    if (!password) return {};
    const std::string owner = new_uuid();
    return owner + signature(owner, *password);
}

std::string_view owner_of_login_key(std::string_view key, const Accounts::Entry& account) {
    constexpr std::size_t OWNER = 32, SIGNATURE = 64;
    const auto* password = std::get_if<PasswordHash>(&account);
    if (!password || key.size() != OWNER + SIGNATURE) return {};
    const std::string_view owner = key.substr(0, OWNER);
    const bool is_signed = CRYPTO_memcmp(key.data() + OWNER, signature(owner, *password).data(), SIGNATURE) == 0;
    return is_signed ? owner : std::string_view();
}

} // namespace qm
