#include "server/lines/tls_socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sched.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "base/clock.h"

namespace qm {
namespace {

enum Ending { AS_IT_SHOULD, SOMETHING_WAITS, NO_NETWORK };

void need(bool done) {
    if (!done) std::_Exit(NO_NETWORK);
}
void type(const char* command) { need(std::system(command) == 0); }

// For a while, this machine refuses to send anything.
Ending play_standstills() {
    const int door = ::socket(AF_INET, SOCK_STREAM, 0), here = ::socket(AF_INET, SOCK_STREAM, 0), mss = 1000;
    ::setsockopt(here, IPPROTO_TCP, TCP_MAXSEG, &mss, sizeof mss);
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto* const address = reinterpret_cast<sockaddr*>(&place);
    socklen_t size = sizeof place;
    need(::bind(door, address, size) == 0 && ::listen(door, 1) == 0 && ::getsockname(door, address, &size) == 0);
    need(::connect(here, address, size) == 0);
    const int there = ::accept(door, nullptr, nullptr);
    ::fcntl(here, F_SETFL, O_NONBLOCK);

    TlsSocket line(here, nullptr, true);
    std::string bytes(20'000, 'x');
    for (int standstill = 0; standstill < 2; ++standstill) {
        type("tc qdisc add dev lo root tbf rate 8bit burst 10 limit 1");
        line.write(bytes);
        ::usleep(500'000);
        type("tc qdisc del dev lo root");
        ::recv(there, bytes.data(), bytes.size(), MSG_WAITALL);
    }
    const Tick patience = tick_now() + 1s;
    while (line.waiting() > 0 && tick_now() < patience) ::usleep(10'000);
    return line.waiting() > 0 ? SOMETHING_WAITS : AS_IT_SHOULD;
}

// In a process of its own, since the network is.
TEST(TlsSocket, KnowsThatNothingWaitsAnyMoreWhenTheMachineSendsAgain) {
    const pid_t child = ::fork();
    if (child == 0) {
        const uid_t user = ::getuid();
        need(::unshare(CLONE_NEWUSER | CLONE_NEWNET) == 0);
        std::ofstream("/proc/self/uid_map") << "0 " << user << " 1";
        type("ip link set lo up");
        std::_Exit(play_standstills());
    }
    int ending = 0;
    ASSERT_EQ(::waitpid(child, &ending, 0), child);
    ASSERT_TRUE(WIFEXITED(ending));
    if (WEXITSTATUS(ending) == NO_NETWORK) GTEST_SKIP() << "nobody can have a network of his own here";
    EXPECT_EQ(WEXITSTATUS(ending), AS_IT_SHOULD);
}

} // namespace
} // namespace qm
