#pragma once

#include "server/handlers/request.h"

namespace qm {

// "register": an account and its character. Whoever registers still has to log in.
void handle_register(const Visit& visit);

} // namespace qm
