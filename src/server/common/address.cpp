/*
 * Judges addresses by their text: one function knows the machine's own, the other gives the form
 * under which somebody is counted.
 */
#include "server/common/address.h"

#include <boost/asio/ip/address.hpp>

#include <algorithm>

namespace qm {

namespace ip = boost::asio::ip;

bool is_this_machine(std::string_view ip) { return ip == "127.0.0.1" || ip == "::1" || ip == "::ffff:127.0.0.1"; }

std::string counted_address(std::string_view text) {
    boost::system::error_code no_address;
    const ip::address address = ip::make_address(std::string(text), no_address);
    // A text that is no address comes back unchanged instead of failing.
    if (no_address || address.is_v4() || address.is_loopback()) return std::string(text);
    const ip::address_v6 whole = address.to_v6();
    if (whole.is_v4_mapped()) return ip::make_address_v4(ip::v4_mapped, whole).to_string();
    ip::address_v6::bytes_type bytes = whole.to_bytes();
    // The first 8 of 16 bytes name the network; the rest is cleared.
    std::fill(bytes.begin() + 8, bytes.end(), std::uint8_t{0});
    return ip::address_v6(bytes).to_string();
}

} // namespace qm
