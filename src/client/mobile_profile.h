// What is different about a character's stay in the world when it is played on a phone.
#pragma once

#include "app/client_context.h"

namespace qm {

// Those of the context, with as much of the sky as this machine is to show.
WorldParts parts_for_play(const ClientContext& context);

// Once the world stands.
void begin_mobile_play(ClientContext& context);

} // namespace qm
