#pragma once

#include <string>
#include <string_view>

namespace qm {

bool is_this_machine(std::string_view ip);

// The address by which somebody is counted, and banned. Whoever comes by IPv6 has a whole network, and can take another
// address of it each time: there it is the network's. An IPv4 address stays the same in its IPv6 form.
std::string counted_address(std::string_view ip);

} // namespace qm
