// A night at the inn: the leader pays, the whole party rests, and the priest offers to cure what ails them.
#pragma once

namespace qm {

struct Request;

void handle_inn_rest(const Request& request);

} // namespace qm
