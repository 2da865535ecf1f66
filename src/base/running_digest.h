/*
 * Wraps an OpenSSL digest context: the constructor starts it, `add` feeds it in order, and
 * `finish` returns the hash as hexadecimal text.
 */
#pragma once

#include <openssl/evp.h>

#include <memory>
#include <string>
#include <string_view>

#include "base/digest.h"

namespace qm {

// The SHA-256 of bytes that come piece by piece.
class RunningDigest {
public:
    RunningDigest() : context_(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
        EVP_DigestInit_ex(context_.get(), EVP_sha256(), nullptr);
    }
    void add(std::string_view bytes) { EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()); }
    // Ends the computation: call it once, and add nothing afterwards.
    std::string finish() {
        Sha256 digest;
        EVP_DigestFinal_ex(context_.get(), digest.data(), nullptr);
        return to_hex(digest);
    }

private:
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context_;
};

} // namespace qm
