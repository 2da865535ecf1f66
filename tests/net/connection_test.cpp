// Against the real server.
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/write.hpp>
#include <list>
#include <mutex>
#include <thread>

#include "base/log.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "net/screen.h"
#include "tools/certificate.h"
#include "tools/server_process.h"

namespace {

// How the name "localhost" is looked up, as soon as the system isn't asked. Each lookup goes by what was true when it
// began.
struct NameServer {
    std::vector<const char*> addresses; // none: the system is asked
    int fault = 0;
    std::chrono::milliseconds takes{0};
    bool has_no_thread = false; // the machine is full, and nobody is asked
};
class {
public:
    void set(NameServer now) {
        const std::lock_guard alone(mutex_);
        now_ = std::move(now);
    }
    NameServer get() {
        const std::lock_guard alone(mutex_);
        return now_;
    }

private:
    std::mutex mutex_;
    NameServer now_;
} name_server;

} // namespace

// In the place of the system's, for all of this program.
extern "C" int getaddrinfo(const char* host, const char* port, const addrinfo* hints, addrinfo** found) {
    static const auto ask_system = reinterpret_cast<decltype(&getaddrinfo)>(::dlsym(RTLD_NEXT, "getaddrinfo"));
    const auto [addresses, fault, takes, has_no_thread] = name_server.get();
    if (!host || std::string_view(host) != "localhost") return ask_system(host, port, hints, found);
    if (has_no_thread) throw std::system_error(EAGAIN, std::generic_category());
    std::this_thread::sleep_for(takes);
    if (fault != 0) return fault;
    if (addresses.empty()) return ask_system(host, port, hints, found);
    addrinfo any = *hints;
    any.ai_flags &= ~AI_ADDRCONFIG; // as where the machine has addresses of each kind
    for (const char* address : addresses) {
        if (const int unknown = ask_system(address, port, &any, found)) return unknown;
        found = &(*found)->ai_next;
    }
    return 0;
}

namespace qm {
namespace {

using Kind = RequestResult::Kind;

ServerProcess& server() {
    static ServerProcess process;
    return process;
}

NetworkSettings settings_for(const ServerProcess& process) {
    NetworkSettings settings;
    settings.hosts = {{"localhost", process.port()}};
    settings.authority = process.certificate();
    settings.version = "9999";
    return settings;
}

// A client as the program runs it, one frame after the other.
class LiveClient {
public:
    explicit LiveClient(NetworkSettings settings) : client(io, std::move(settings)) {}

    void frame() {
        io.restart();
        io.run_for(2ms);
        client.update();
    }
    template <class Done>
    bool frames_until(Done done, std::chrono::milliseconds time = 20s) {
        for (const Tick end = tick_now() + time; tick_now() < end; frame()) {
            if (done()) return true;
        }
        return done();
    }
    template <class Result>
    Result finish(asio::awaitable<Result> task) {
        std::optional<Result> result;
        asio::co_spawn(io, std::move(task), [&](std::exception_ptr, Result value) { result = std::move(value); });
        frames_until([&] { return result.has_value(); }, 60s);
        return result.value();
    }
    void disconnect() {
        bool over = false;
        asio::co_spawn(io, client.disconnect(), [&](std::exception_ptr) { over = true; });
        frames_until([&] { return over; });
    }
    // Registers the name, unless it is there already, and logs in.
    RequestResult join(const std::string& name) {
        if (!client.connected()) finish(client.connect());
        finish(client.register_account({.username = name, .password = "password of " + name}));
        return finish(client.login(name, "password of " + name));
    }

    asio::io_context io;
    NetworkClient client;
};

TEST(Connection, AsksAtLoginForTheSheetsOfThoseBehindTheForm) {
    const test::TempFolder saves;
    NetworkSettings settings = settings_for(server());
    settings.save_folder = saves.path();
    LiveClient guest(settings);
    ASSERT_TRUE(guest.finish(guest.client.connect()).ok());
    int answerable = 0; // the server hears these only from somebody who is logged in
    guest.client.watch_sending([&](const json::object& packet) {
        if (text_or(packet, "type", "") == "sprite_request" && guest.client.logged_in()) ++answerable;
    });
    guest.client.receive({{"type", "player_joined"},
                          {"player_id", "Painter"},
                          {"data", {{"sprite_path", "psprites/painter_sheet.png"}, {"sprite_rev", 1}}}});
    ASSERT_TRUE(guest.join("Viewer").ok());
    EXPECT_EQ(answerable, 1);
}

TEST(Connection, EveryRefusalHasItsOwnReason) {
    LiveClient first(settings_for(server()));
    ASSERT_TRUE(first.join("Robin").ok());

    NetworkSettings older = settings_for(server());
    older.version = "";
    LiveClient second(settings_for(server())), outdated(older);
    ASSERT_TRUE(second.finish(second.client.connect()).ok());
    ASSERT_TRUE(outdated.finish(outdated.client.connect()).ok());

    struct Case {
        RequestResult result;
        Kind kind;
        const char* reason;
    };
    const auto register_as = [&](Registration wish) {
        return second.finish(second.client.register_account(std::move(wish)));
    };
    const auto login = [&](const char* name, const char* password) {
        return second.finish(second.client.login(name, password));
    };
    for (const Case& c : {
             Case{login("  ", "secret"), Kind::invalid, "Username and password are required."},
             Case{login("Al", "secret"), Kind::invalid, "Username must be at least 3 characters."},
             Case{login("Robin", "abc"), Kind::invalid, "Password must be at least 4 characters."},
             Case{login("Robin", "another"), Kind::refused, "Invalid username/password"},
             Case{login("Nobody", "secret"), Kind::refused, "User not registered"},
             Case{login("Robin", "password of Robin"), Kind::refused,
                  "This account is already logged in from another client."},
             Case{register_as({"robin", "secret"}), Kind::refused, "Username already exists"},
             Case{register_as({"Wanda", "secret", "Baker"}), Kind::invalid, "Invalid class selection."},
             Case{outdated.finish(outdated.client.login("Robin", "password of Robin")), Kind::refused,
                  "Client out of date. Click Repatch and patch to version"},
         }) {
        EXPECT_EQ(c.result.kind, c.kind) << c.result.reason;
        EXPECT_THAT(c.result.reason, testing::StartsWith(c.reason));
    }
}

TEST(Connection, ANewCharacterIsAsItWasChosen) {
    static int round = 0; // the server stays when the test is repeated
    const std::string name = "Willow" + std::to_string(++round);
    LiveClient live(settings_for(server()));
    ASSERT_TRUE(live.finish(live.client.connect()).ok());
    const Registration wish{.username = name,
                            .password = "secret",
                            .jobclass = "beast_master",
                            .hair_style = " Female_Hair2 ",
                            .hair_color = Rgb{10, 20, 30}};
    const RequestResult registered = live.finish(live.client.register_account(wish));
    ASSERT_TRUE(registered.ok()) << registered.reason;
    ASSERT_TRUE(live.finish(live.client.login(" " + lower(name) + " ", "secret")).ok());
    const PlayerPtr willow = live.client.roster().local();
    ASSERT_TRUE(willow);
    EXPECT_EQ(willow->id, name);
    EXPECT_EQ(willow->jobclass, "Beast Master");
    EXPECT_EQ(willow->look.hair_style, "female_hair2");
    EXPECT_EQ(willow->look.hair_color, (Rgb{10, 20, 30}));
    EXPECT_THAT(live.client.party().members(), testing::ElementsAre(willow));
    EXPECT_EQ(live.client.mirror().weather()->season, "winter");
}

TEST(Connection, TrustsOnlyItsOwnAuthorityAndTheRightName) {
    const test::TempFolder folder;
    make_certificate(folder.path());
    NetworkSettings foreign = settings_for(server()), misnamed = foreign, missing = foreign, packed = foreign;
    foreign.authority = folder / "server.crt";
    misnamed.hosts[0].host = "127.0.0.2";
    missing.authority = packed.authority = folder / "none.crt";
    packed.packed_authority = *read_file(server().certificate());

    std::vector<std::string> advice;
    set_log_sink([&](std::string_view line) {
        if (line.starts_with("[TLS][ERR]")) advice.emplace_back(line);
    });
    for (const NetworkSettings& settings : {foreign, misnamed, missing}) {
        LiveClient live(settings);
        live.finish(live.client.connect());
        const RequestResult result = live.finish(live.client.connect());
        EXPECT_EQ(result.kind, Kind::no_connection);
        EXPECT_FALSE(live.client.connected());
    }
    set_log_sink({});
    using testing::HasSubstr;
    EXPECT_THAT(advice, testing::ElementsAre(AllOf(HasSubstr("is unknown"), HasSubstr(foreign.authority.string())),
                                             HasSubstr("was made for another name")));
    EXPECT_THAT(server().log(), HasSubstr("The handshake with 127.0.0.1 failed"));

    LiveClient live(packed);
    EXPECT_TRUE(live.finish(live.client.connect()).ok());
}

// Some hosts have a certificate of their own, and hand out the file that the server reads.
TEST(Connection, TrustsWhatItsFileHoldsWhoeverSignedIt) {
    const test::TempFolder folder;
    folder.write("issue", R"(
        issue() {
            local name=$1
            shift
            openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 9 -subj "/CN=$name" \
                -keyout $name.key -out $name.crt "$@" 2>>log
        }
        for_host() { issue $1 -addext subjectAltName=DNS:$2 -addext basicConstraints=CA:FALSE "${@:3}"; }
        set -e
        for_host own localhost
        printf '%s\n' [ca] default_ca=ca database=list new_certs_dir=. rand_serial=1 policy=any [any] >ca
        for dated in expired:2020 early:2090; do
            name=${dated%:*} year=${dated#*:}
            : >list
            openssl ca -config ca -batch -ss_cert own.crt -cert own.crt -keyfile own.key -preserveDN -md sha256 -notext \
                -startdate ${year}0101000000Z -enddate ${year}0202000000Z -extfile <(echo subjectAltName=DNS:localhost) \
                -out $name.crt 2>>log
            cp own.key $name.key
        done
        issue root
        issue middle -CA root.crt -CAkey root.key
        for name in signed renewed; do for_host $name localhost -CA middle.crt -CAkey middle.key; done
        for_host neighbour another.example -CA middle.crt -CAkey middle.key
        for name in signed renewed neighbour; do cat middle.crt >>$name.crt; done
    )");
    ASSERT_EQ(std::system(("cd '" + folder.path().string() + "' && bash issue").c_str()), 0);

    std::vector<std::string> advice;
    set_log_sink([&](std::string_view line) {
        if (line.starts_with("[TLS][ERR]")) advice.emplace_back(line);
    });
    ServerProcess process;
    std::string running;
    struct Case {
        std::string server, trusted;
        const char* fault = nullptr;
    };
    for (const Case& c : {
             Case{"own", "own"},
             Case{"own", "signed", "is unknown"},
             Case{"expired", "expired"}, // whose clock is wrong plays all the same
             Case{"early", "early"},
             Case{"early", "signed", "is unknown"},
             Case{"signed", "signed"}, // its root stands in no file
             Case{"signed", "root"},
             Case{"signed", "own", "is unknown"},
             Case{"renewed", "signed"},
             Case{"neighbour", "signed", "was made for another name"},
         }) {
        SCOPED_TRACE(c.server + " for who has " + c.trusted);
        if (std::exchange(running, c.server) != c.server) {
            process.end(SIGTERM);
            for (const char* kind : {".crt", ".key"}) {
                write_atomically(process.folder() / (std::string("server") + kind),
                                 read_file(folder / (c.server + kind)).value());
            }
            process.start();
        }
        NetworkSettings settings = settings_for(process);
        settings.authority = folder / (c.trusted + ".crt");
        NetworkSettings packed = settings;
        packed.authority = folder / "none.crt";
        packed.packed_authority = read_file(settings.authority).value();
        for (const NetworkSettings& given : {settings, packed}) {
            advice.clear();
            LiveClient live(given);
            EXPECT_EQ(live.finish(live.client.connect()).ok(), !c.fault);
            EXPECT_THAT(join(advice, "\n"), testing::HasSubstr(c.fault ? c.fault : ""));
        }
    }
    set_log_sink({});
}

TEST(Connection, GoesToTheNextHostAndGivesUpOnASilentOne) {
    // Its connections are taken by the system, and nobody ever speaks.
    asio::io_context io;
    asio::ip::tcp::acceptor silent(io, {asio::ip::make_address("127.0.0.1"), 0});
    NetworkSettings settings = settings_for(server());
    settings.connect_timeout = 200ms;
    settings.hosts.insert(settings.hosts.begin(), {"127.0.0.1", silent.local_endpoint().port()});
    settings.hosts.insert(settings.hosts.begin(), {"127.0.0.1", 1});
    LiveClient live(settings);
    ASSERT_TRUE(live.finish(live.client.connect()).ok());
    EXPECT_EQ(live.client.host(), settings.hosts.back());

    settings.hosts.pop_back();
    LiveClient other(settings);
    EXPECT_THAT(other.finish(other.client.connect()).reason, testing::StartsWith("No server runs there"))
        << "the first host is the one that matters to the player";
}

TEST(Connection, FindsTheAddressThatWorksBehindASilentOne) {
    using asio::ip::tcp;
    asio::io_context io;
    tcp::acceptor door(io, {asio::ip::make_address("127.0.0.1"), 0}), silent(io, tcp::v4());
    const tcp::endpoint silent_place(asio::ip::make_address("127.0.0.2"), door.local_endpoint().port());
    silent.bind(silent_place);
    silent.listen(0);
    // Whoever comes after them gets no answer.
    std::list<tcp::socket> queue;
    for (int i = 0; i < 3; ++i) queue.emplace_back(io).async_connect(silent_place, [](const auto&) {});
    NetworkSettings settings;
    settings.hosts = {{"localhost", silent_place.port()}};
    settings.tls_required = false;
    settings.connect_timeout = 2s;
    name_server.set({{"127.0.0.2", "127.0.0.1"}});
    LiveClient live(settings);
    EXPECT_TRUE(live.finish(live.client.connect()).ok());
    name_server.set({{"127.0.0.2"}});
    EXPECT_EQ(live.finish(live.client.connect()).reason, "It doesn't answer.");
    name_server.set({});
}

// Nothing leads to the first and the last of these: the one is for examples, and a line may have no IPv6.
TEST(Connection, SaysWhatIsWrongWithTheAddressThatItsLineCanReach) {
    asio::io_context io;
    NetworkSettings settings;
    settings.hosts = {
        {"localhost", asio::ip::tcp::acceptor(io, {asio::ip::make_address("127.0.0.1"), 0}).local_endpoint().port()}};
    settings.tls_required = false;
    settings.connect_timeout = 2s;
    for (const std::vector<const char*>& addresses :
         {std::vector{"2001:db8::1", "127.0.0.1"}, {"127.0.0.1", "2001:db8::1"}, {"255.255.255.255", "127.0.0.1"}}) {
        name_server.set({addresses});
        LiveClient live(settings);
        EXPECT_EQ(live.finish(live.client.connect()).reason, "No server runs there, or its port isn't let through.");
    }
    name_server.set({});
}

TEST(Connection, AnAttemptThatIsGivenUpDuringTheLookupKnocksNowhere) {
    asio::io_context io;
    asio::ip::tcp::acceptor door(io, {asio::ip::make_address("127.0.0.1"), 0});
    bool has_knocked = false;
    door.async_accept([&](const auto& error, const auto&) { has_knocked = !error; });
    NetworkSettings settings = settings_for(server());
    settings.hosts = {{"localhost", door.local_endpoint().port()}};
    name_server.set({.takes = 300ms});
    Connection connection(io, {});
    std::string reason;
    asio::co_spawn(io, connection.open(settings),
                   [&](std::exception_ptr, std::string why) { reason = std::move(why); });
    io.run_for(100ms);
    connection.close();
    io.run_for(100ms);
    EXPECT_EQ(reason, "it was given up");
    io.run_for(500ms);
    EXPECT_FALSE(has_knocked);
    name_server.set({});
}

TEST(Connection, ALookupThatFailsOrHangsHoldsUpNothingElse) {
    NetworkSettings settings = settings_for(server());
    settings.connect_timeout = 500ms;
    const Tick begun = tick_now();
    {
        LiveClient live(settings);
        for (const auto& [name_server_now, reason] :
             {std::pair(NameServer{.fault = EAI_AGAIN, .takes = 100ms}, "Nobody knows the name localhost."),
              {NameServer{.takes = 20s}, "It doesn't answer."},
              {NameServer{.fault = EAI_AGAIN}, "Nobody knows the name localhost."},
              {NameServer{}, ""}}) {
            name_server.set(name_server_now);
            EXPECT_EQ(live.finish(live.client.connect()).reason, reason);
        }
        live.disconnect();
        name_server.set({.takes = 20s});
        asio::co_spawn(live.io, live.client.connect(), asio::detached);
        live.frame();
    }
    EXPECT_LT(tick_now() - begun, 10s);
    name_server.set({});
}

TEST(Connection, TwoPeopleSeeEachOtherWalkThroughAStandstillOfTheLine) {
    LiveClient ann(settings_for(server())), ben(settings_for(server()));
    ASSERT_TRUE(ann.join("AnnWalks").ok());
    ASSERT_TRUE(ben.join("BenWalks").ok());
    const auto both_until = [&](auto done) { return ann.frames_until([&] { return ben.frame(), done(); }); };
    ASSERT_TRUE(
        both_until([&] { return ann.client.roster().find("BenWalks") && ben.client.roster().find("AnnWalks"); }));

    const PlayerPtr me = ann.client.roster().local();
    const auto step = [&](Direction way) {
        const Tile from = tile_of(*me), to = next_tile(from, way);
        ann.client.step(from, way);
        me->x = to.x;
        me->y = to.y;
    };
    const auto agree = [&] { return tile_of(*ben.client.roster().find("AnnWalks")) == tile_of(*me); };
    const Tile start = tile_of(*me);
    for (const Direction way : {Direction::right, Direction::down, Direction::down, Direction::left}) {
        step(way);
        const Tick next = tick_now() + 60ms;
        both_until([&] { return tick_now() >= next; });
    }
    ASSERT_TRUE(both_until(agree));
    EXPECT_EQ(tile_of(*me), (Tile{start.x, start.y + 2}));

    // What was sent meanwhile arrives all at once: the server refuses what is too fast, and says so.
    ::kill(server().process(), SIGSTOP);
    for (const Direction way : {Direction::up, Direction::right, Direction::right, Direction::right}) {
        step(way);
        const Tick next = tick_now() + 60ms;
        both_until([&] { return tick_now() >= next; });
    }
    ::kill(server().process(), SIGCONT);
    const Tick settled = tick_now() + 300ms;
    both_until([&] { return tick_now() >= settled; });
    EXPECT_TRUE(both_until(agree));
    step(Direction::right);
    const Tile last = tile_of(*me);
    const Tick later = tick_now() + 300ms;
    both_until([&] { return tick_now() >= later; });
    EXPECT_TRUE(agree());
    EXPECT_EQ(tile_of(*me), last) << "both agree again, so the next step is accepted";
    EXPECT_GT(ann.client.latency().round_trip(), 0);

    ann.disconnect();
    EXPECT_TRUE(ben.frames_until([&] { return !ben.client.roster().find("AnnWalks"); }));
}

TEST(Connection, ComesBackAfterTheServerDoes) {
    ServerProcess process;
    LiveClient live(settings_for(process));
    ASSERT_TRUE(live.join("Phoenix").ok());
    const std::int64_t old_clock = 1'000'000;
    live.client.receive({{"type", "world_time_update"}, {"time", 1}, {"seq", old_clock}});

    process.end(SIGKILL);
    ASSERT_TRUE(live.frames_until([&] { return !live.client.connected(); }));
    EXPECT_EQ(live.finish(live.client.login("Phoenix", "password of Phoenix")).kind, Kind::no_connection);
    EXPECT_EQ(live.finish(live.client.connect()).kind, Kind::no_connection);

    process.start();
    ASSERT_TRUE(live.finish(live.client.connect()).ok());
    ASSERT_TRUE(live.finish(live.client.login("Phoenix", "password of Phoenix")).ok());
    EXPECT_TRUE(live.frames_until([&] { return live.client.mirror().clock()->time > 1; }))
        << "the new server's clock begins anew, and counts";
}

TEST(Connection, IsTriedAgainWhereTheMachineHadNoThreadForIt) {
    LiveClient live(settings_for(server()));
    for (const bool has_none : {true, false, true, false}) {
        name_server.set({.has_no_thread = has_none});
        EXPECT_EQ(live.finish(live.client.connect()).ok(), !has_none);
    }
}

// As when a notebook goes from one network to another: the system tells of a broken line after a quarter of an hour.
TEST(Connection, AServerThatFallsSilentIsLost) {
    ServerProcess process;
    NetworkSettings settings = settings_for(process);
    settings.longest_silence = 4s;
    LiveClient live(settings);
    ASSERT_TRUE(live.join("Selma").ok());
    live.frames_until([] { return false; }, 5s);
    EXPECT_TRUE(live.client.connected()) << "it speaks, though nothing happens";

    ::kill(process.process(), SIGSTOP);
    EXPECT_TRUE(live.frames_until([&] { return !live.client.connected(); }, 20s));
    ::kill(process.process(), SIGCONT);
    EXPECT_TRUE(live.finish(live.client.connect()).ok());
}

// Though the server speaks of other things all the while.
TEST(Connection, AnAnswerThatNeverComesFreesTheFormInSomeSeconds) {
    LiveClient guest(settings_for(server()));
    ASSERT_TRUE(guest.finish(guest.client.connect()).ok());
    const Tick asked = tick_now();
    EXPECT_FALSE(guest.finish(guest.client.ask({{"type", "world_time_request"}}, "login_result")));
    EXPECT_GT(tick_now() - asked, 12s);
    EXPECT_LT(tick_now() - asked, 18s);
}

TEST(Connection, AWaitEndsWithTheLine) {
    ServerProcess process;
    LiveClient live(settings_for(process));
    ASSERT_TRUE(live.finish(live.client.connect()).ok());
    std::optional<RequestResult> result;
    ::kill(process.process(), SIGSTOP);
    asio::co_spawn(live.io, live.client.login("Anybody", "secret"),
                   [&](std::exception_ptr, RequestResult value) { result = std::move(value); });
    live.frame();
    EXPECT_FALSE(result);
    process.end(SIGKILL);
    ASSERT_TRUE(live.frames_until([&] { return result.has_value(); }, 3s));
    EXPECT_EQ(result->reason, "Connection to the server was lost.");
}

TEST(Connection, LogsInAndOutAsOftenAsOneLikes) {
    LiveClient live(settings_for(server()));
    for (int round = 0; round < 25; ++round) {
        const RequestResult result = live.join(fmt::format("Ariel_{}", round % 3));
        ASSERT_TRUE(result.ok()) << round << ": " << result.reason;
        live.disconnect();
        ASSERT_FALSE(live.client.logged_in());
        ASSERT_TRUE(live.client.roster().all().empty());
    }
}

TEST(Connection, WhoeverHasPlayedHereIsLetInWhileOthersGuess) {
    const test::TempFolder saves;
    NetworkSettings here = settings_for(server());
    here.save_folder = saves.path();
    for (const char* name : {"Marian", "Martin"}) ASSERT_TRUE(LiveClient(here).join(name).ok());
    const auto tries = [](const NetworkSettings& settings, const char* password) {
        LiveClient live(settings);
        live.finish(live.client.connect());
        return live.finish(live.client.login("Marian", password)).reason;
    };
    for (int i = 0; i < 10; ++i) tries(settings_for(server()), "a guess");
    EXPECT_THAT(tries(settings_for(server()), "password of Marian"), testing::StartsWith("Too many wrong passwords"));
    EXPECT_EQ(tries(here, "mistyped"), "Invalid username/password");
    EXPECT_EQ(tries(here, "password of Marian"), "");
}

TEST(Connection, WhatComesRightBehindTheLoginIsKept) {
    asio::io_context io;
    asio::ip::tcp::acceptor door(io, {asio::ip::make_address("127.0.0.1"), 0});
    NetworkSettings settings;
    settings.hosts = {{"127.0.0.1", door.local_endpoint().port()}};
    settings.tls_required = false;
    LiveClient live(settings);
    ASSERT_TRUE(live.finish(live.client.connect()).ok());
    asio::ip::tcp::socket peer = door.accept();
    live.client.watch_sending([&](const json::object& packet) {
        if (text_or(packet, "type", "") != "login") return;
        // All in one piece, and the last line without its line feed.
        asio::write(peer, asio::buffer(std::string(R"({"type":"chat","message":"not for him"}
            {"type":"login_result","success":true,"data":{"player":{"gold":1},"quests":{}}}
            {"type":"friend_list","friends":["Ben"]}
            {"type":"player_update","player_id":"Ann","data":{"title":"Bard"}}
            {"type":"quest_state","state":{"active":{"rats":{}}}}
            {"type":"chat","player_id":"Ben","username":"[GM] Ben","channel":"MAP","message":"hello"}
            {"type":"chat","message":"bye"})")));
    });
    ASSERT_TRUE(live.finish(live.client.login("Ann", "secret")).ok());
    peer.shutdown(asio::ip::tcp::socket::shutdown_send);
    ASSERT_TRUE(live.frames_until([&] { return !live.client.connected(); }));

    EXPECT_EQ(live.client.roster().local()->staff.title, "Bard");
    EXPECT_EQ(live.client.roster().local()->friends.size(), 1u);
    EXPECT_TRUE(live.client.panels().quests.progress_of("rats"));
    std::vector<std::string> lines;
    for (const ChatLine& line : live.client.panels().chat.take()) {
        lines.push_back(fmt::format("{}|{}|{}|{}", line.sender, line.sender_id, line.channel, line.text));
    }
    EXPECT_THAT(lines, testing::ElementsAre("[GM] Ben|Ben|map|hello", "[System]||global|bye"));
}

} // namespace
} // namespace qm
