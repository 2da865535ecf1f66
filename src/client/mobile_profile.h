// What is different about a character's stay in the world when it is played on a phone.
#pragma once

#include "app/client_context.h"

namespace qm {

// The context's parts for a world, with as much of the sky as this machine is to show.
WorldParts parts_for_play(const ClientContext& context);

// Once the world stands: switches on the aura that the settings ask for, and asks for the weather.
void begin_mobile_play(ClientContext& context);

} // namespace qm
