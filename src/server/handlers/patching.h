// Serving the current client build: "version_request" and "download_request".
#pragma once

#include "server/handlers/request.h"

namespace qm {

void handle_version_request(const Visit& visit);
// Sends the configured build, whatever file the client names.
void handle_download_request(const Visit& visit);

} // namespace qm
