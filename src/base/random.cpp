/*
 * Makes UUIDs from OpenSSL's random bytes, and throws rather than return a predictable one.
 */
#include "base/random.h"

#include <openssl/rand.h>

#include <array>
#include <stdexcept>

#include "base/digest.h"

namespace qm {

std::string new_uuid() {
    std::array<std::uint8_t, 16> bytes;
    if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1) {
        throw std::runtime_error("The system gives no random bytes.");
    }
    // The upper four bits are replaced: 0xB7 becomes 0x47.
    bytes[6] = static_cast<std::uint8_t>((bytes[6] & 0x0F) | 0x40); // version 4
    bytes[8] = static_cast<std::uint8_t>((bytes[8] & 0x3F) | 0x80); // the common variant
    return to_hex(bytes);
}

} // namespace qm
