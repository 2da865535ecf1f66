#pragma once

#include <string>
#include <string_view>

namespace qm {

bool is_this_machine(std::string_view ip);

// The address by which somebody is counted, and banned. Of the newer protocol everybody has a whole network, and can
// come from another address each time: there it is the network's. An IPv4 address is the same one in the newer form.
std::string counted_address(std::string_view ip);

} // namespace qm
