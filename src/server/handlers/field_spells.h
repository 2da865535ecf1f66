#pragma once

namespace qm {

struct Request;

// "field_spell": a spell on another member of the party, or on all of it, outside a fight. It changes several
// characters, so no client can report it. The answer has the same type, and a text for the caster also when nothing was
// cast. Whoever else was healed reads of it in one like it.
void handle_field_spell(const Request& request);

} // namespace qm
