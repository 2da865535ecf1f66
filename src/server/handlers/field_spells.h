#pragma once

namespace qm {

struct Request;

// "field_spell": a spell on another member of the party, outside a fight. It changes two characters, so neither's
// client can report it. The answer has the same type, and a text for the caster also when nothing was cast.
void handle_field_spell(const Request& request);

} // namespace qm
