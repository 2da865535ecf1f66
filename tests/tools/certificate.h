#pragma once

#include <fmt/format.h>

#include <cstdlib>
#include <stdexcept>

#include "base/files.h"
#include "checkout.h"

namespace qm {

// Puts a server's certificate and its key into the folder: server.crt and server.key.
inline void make_certificate(const fs::path& folder) {
    const std::string make = fmt::format("'{}/tools/make_certificate.sh' '{}'", QM_SOURCE_DIR, folder.string());
    if (std::system(make.c_str()) != 0) throw std::runtime_error("no certificate for " + folder.string());
}

} // namespace qm
