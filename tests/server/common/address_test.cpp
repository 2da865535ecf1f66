/*
 * Checks that an IPv6 address is cut to its first four groups, so that one network counts as one,
 * while plain IPv4, loopback and unreadable text stay whole and mapped IPv4 loses its prefix.
 */
#include "server/common/address.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(Address, IsTheNetworksWhereEverybodyHasAWholeOne) {
    const auto counted = [](std::string_view ip) { return counted_address(ip); };
    EXPECT_EQ(counted("2001:db8:1:2:3:4:5:6"), "2001:db8:1:2::");
    EXPECT_EQ(counted("2001:db8:1:2:ffff::1"), counted("2001:db8:1:2::"));
    EXPECT_NE(counted("2001:db8:1:3::1"), counted("2001:db8:1:2::1"));
    for (const char* same : {"192.168.1.7", "::1", "no address"}) EXPECT_EQ(counted(same), same);
    EXPECT_EQ(counted("::ffff:192.168.1.7"), "192.168.1.7");
}

} // namespace
} // namespace qm
