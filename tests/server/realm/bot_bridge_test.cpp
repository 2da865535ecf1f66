// What the community's bot hears, and that no bot can hold the server up.
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "server/table.h"
#include "tools/play_script.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// A bot on a free port of this machine, whose manners can be changed while it runs.
class Bot {
public:
    enum class Manner { sound, silent, endless };

    explicit Bot(Manner first) : manner(first) {
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        EXPECT_EQ(::bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
        ::listen(listener_, 16);
        ::getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/bot";
        thread_ = std::thread([this] {
            while (readable(listener_)) serve(::accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC));
        });
    }
    ~Bot() {
        ends_ = true;
        thread_.join();
        ::close(listener_);
    }

    // Each as "path message", once one has come that contains `last`.
    std::vector<std::string> posts_up_to(std::string_view last) {
        for (const Tick end = tick_now() + 60s; tick_now() < end; std::this_thread::sleep_for(5ms)) {
            const std::lock_guard lock(mutex_);
            if (contains(join(posts_, "\n"), last)) return posts_;
        }
        return {"(it never came)"};
    }

    std::string url;
    std::atomic<Manner> manner;

private:
    bool readable(int socket) const {
        pollfd wish{socket, POLLIN, 0};
        while (!ends_ && ::poll(&wish, 1, 10) == 0) continue;
        return !ends_;
    }
    void serve(int socket) {
        std::string request;
        char byte = 0;
        while (!request.ends_with("\"}") && readable(socket) && ::read(socket, &byte, 1) == 1) request += byte;
        if (request.ends_with("\"}")) {
            const json::value body = parse_json(request.substr(request.find("\r\n\r\n")));
            const std::lock_guard lock(mutex_);
            posts_.push_back(split(request, ' ')[1] + ' ' + text_or(body.as_object(), "message", ""));
        }
        const auto say = [socket](std::string_view text) {
            return ::send(socket, text.data(), text.size(), MSG_NOSIGNAL);
        };
        while (manner == Manner::silent && !ends_) std::this_thread::sleep_for(5ms);
        say("HTTP/1.1 200 OK\r\n\r\n");
        while (manner == Manner::endless && !ends_ && say(std::string(1000, 'x')) > 0) continue;
        ::close(socket);
    }

    const int listener_ = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::atomic<bool> ends_ = false;
    std::mutex mutex_;
    std::vector<std::string> posts_;
    std::thread thread_;
};

TEST(BotBridge, TellsWhatIsPublicInOrder) {
    Bot bot(Bot::Manner::sound);
    Table table({.bot_bridge_url = bot.url});
    Seat& ann = table.join("Ann");
    ann.record().edit_array("friends").emplace_back("Ann");
    ann.says({{"type", "whisper"}, {"target", "Ann"}, {"message", "psst"}});
    ann.says({{"type", "chat"}, {"channel", "friends"}, {"message", "psst"}});
    ann.says({{"type", "command"}, {"text", "/link"}});
    ann.says({{"type", "chat"}, {"message", std::string(600, 'a')}});
    ann.writes(R"({"type":"login","password":"secret)");
    ann.leaves();
    EXPECT_THAT(bot.posts_up_to("logged out"),
                ElementsAre("/bot/game_log [CONNECT] Client connected: somebody",
                            HasSubstr("/bot/game_log [MAP][RESOLVE][ERR] 'data/maps/wendlemoor.json' not found"),
                            "/bot/playertransition 🟢 **Ann** has registered.",
                            "/bot/playertransition 🟢 **Ann** has logged in to the game.",
                            "/bot/logevent [Global] Ann: " + std::string(500, 'a'),
                            testing::MatchesRegex(R"(/bot/malformed .* From 127.0.0.1 -> .*"password\*\*\*)"),
                            "/bot/playertransition 🟢 **Ann** has logged out of the game."));
}

TEST(BotBridge, NamesTheClassOfANewPlayer) {
    Bot bot(Bot::Manner::sound);
    Table table({.bot_bridge_url = bot.url});
    table.connect().says({{"type", "register"}, {"username", "Eve"}, {"password", "secret"}, {"jobclass", "mage"}});
    EXPECT_THAT(bot.posts_up_to("registered"),
                testing::Contains("/bot/playertransition 🟢 **Eve** has registered as **Mage**."));
}

TEST(BotBridge, KeepsTheNewestWhileTheBotHangs) {
    Bot bot(Bot::Manner::silent);
    BotBridge bridge(bot.url);
    bridge.post(BotPath::logevent, "first");
    bot.posts_up_to("first");
    for (int i = 0; i < 1500; ++i) bridge.post(BotPath::logevent, std::to_string(i));
    bot.manner = Bot::Manner::sound;
    const std::vector<std::string> posts = bot.posts_up_to("1499");
    ASSERT_EQ(posts.size(), 1 + BotBridge::MOST_WAITING);
    EXPECT_EQ(posts[1], "/bot/logevent 500");
}

TEST(BotBridge, TakesOnlyAnHttpAddress) {
    for (const char* url :
         {"https://bot/", "bot:80", "http://", "http://bot:0/", "http://bot:http/", "http://bot/a b"}) {
        EXPECT_THROW(BotBridge{url}, std::runtime_error) << url;
    }
    for (const char* url : {"", "http://bot", "HTTP://[::1]:8080/a/", "http://[::1]"}) {
        EXPECT_NO_THROW(BotBridge{url}) << url;
    }
}

TEST(BotBridge, NoBotHoldsUpTheGameOrItsEnd) {
    std::signal(SIGPIPE, SIG_IGN);
    const Bot silent(Bot::Manner::silent), endless(Bot::Manner::endless);
    const std::string down = Bot(Bot::Manner::sound).url;
    for (const std::string& url : {down, silent.url, endless.url}) {
        ServerProcess server(ServerProcess::Environment{{"QM_BOT_BRIDGE_URL", url}});
        EXPECT_EQ(PlayScript(server).run(R"(
            Ann joins
            Ben joins
            Ann sends chat message=hello
            Ben expects chat message=hello
        )"),
                  "")
            << server.log();
        // Waiting for the silent one would take three seconds for each of nine posts.
        const Tick asked = tick_now();
        EXPECT_TRUE(server.end(SIGTERM));
        EXPECT_LT(tick_now() - asked, 10s);
        EXPECT_TRUE(url != down || contains(server.log(), "🔥 Could not connect to bot:")) << server.log();
    }
}

} // namespace
} // namespace qm
