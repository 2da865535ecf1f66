// The update as a player meets it, on a played Windows: against the real server, and a scripted one for the faults.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <atomic>
#include <set>

#include "base/digest.h"
#include "base/temp_folder.h"
#include "checkout.h"
#include "net/login_keys.h"
#include "tools/certificate.h"
#include "tools/kept_log.h"
#include "tools/recording_system.h"
#include "tools/server_process.h"
#include "tools/tls_link.h"
#include "tools/windowless_client.h"
#include "update/download.h"
#include "update/hand_over.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Plays a client frame by frame through its version check, the offer, the download and the launch
// of the updater script, and compares what the player sees, what the log says and which files are
// left. A test makes a server first, then calls start(), which hands the client its port and the
// certificate to trust through the environment. The scripted server answers from threads of its
// own, so the tests wait for conditions and pass the client's time by hand. The folder's name is
// full of characters that a Windows command line would read as more than text.
constexpr const char* ODD_FOLDER = "100% a&b^ü";
// 5,000 bytes with the MZ header, the size that the default offer names.
const std::string BUILD = "MZ" + std::string(4'998, 'b');

std::string line_of(const json::object& packet) { return write_json(packet) + '\n'; }
std::string digest_of(std::string_view bytes) { return to_hex(sha256(bytes)); }
// A size of 0 and an empty digest promise nothing, so that a test can reach the later checks with
// other bytes than BUILD.
std::string offer(const json::value& size, std::string_view digest) {
    return line_of({{"type", "version_info"}, {"version", "77.0"}, {"size", size}, {"sha256", digest}});
}
std::string chunk(std::string_view bytes) { return line_of({{"type", "download_chunk"}, {"data", to_base64(bytes)}}); }
std::string complete(std::string_view digest) { return line_of({{"type", "download_complete"}, {"sha256", digest}}); }

// What a scripted server answers to the two requests.
struct Answers {
    std::string version = offer(5'000, digest_of(BUILD));
    std::string download = chunk(BUILD) + complete(digest_of(BUILD));
    bool hangs_up = false; // after the second
};

// Looks for the names of requests in what it hears and writes back prepared bytes, right or wrong.
// One thread accepts, and each link gets another, so a client can connect again for Repatch.
class ScriptedServer {
public:
    ScriptedServer(TlsContext context, Answers answers)
        : answers_(std::move(answers)), listener_(std::move(context)), accepting_([this] { accept_all(); }) {}
    ~ScriptedServer() {
        // Must come before the link below: the accepting thread looks at it only when accept()
        // returns or throws, and would otherwise wait once more and never be joined.
        ends_ = true;
        TlsLink(port(), nullptr).close(); // wakes the listener
        accepting_.join();
    }
    int port() const { return listener_.port(); }
    int downloads() const { return downloads_; }
    int signs_of_life() const { return signs_of_life_; }

private:
    void accept_all() {
        // Their destructors join when this function returns, so no visit outlives the members that
        // it uses. Each visit sees ends_ within about 20ms.
        std::vector<std::jthread> visits;
        while (!ends_) {
            try {
                // accept() runs in this thread, while the lambda is made. So a failed handshake is
                // caught below and the next client is still served.
                visits.emplace_back(
                    [this, link = listener_.accept()] { guarded("[SCRIPTED]", [&] { serve(*link); }); });
            } catch (const std::runtime_error&) {
                // A client that doesn't trust us.
            }
        }
    }
    void serve(TlsLink& link) {
        char buffer[1'024];
        while (!ends_ && !link.closed()) {
            link.wait_for_bytes(20ms);
            const std::string_view heard(buffer, link.read(buffer, sizeof buffer));
            // The checks don't exclude each other: two requests that arrive in one read are both
            // answered.
            if (contains(heard, "version_request")) link.write(answers_.version);
            if (contains(heard, "world_time_request")) ++signs_of_life_;
            if (!contains(heard, "download_request")) continue;
            ++downloads_;
            link.write(answers_.download);
            if (answers_.hangs_up) link.close();
        }
    }

    // Members are made in this order. The thread comes last because it uses all the others from
    // its first moment.
    const Answers answers_;
    std::atomic<bool> ends_ = false;
    std::atomic<int> downloads_ = 0, signs_of_life_ = 0;
    TlsListener listener_;
    std::thread accepting_;
};

class UpdateTest : public testing::Test {
protected:
    UpdateTest() {
        // Otherwise a write to a link that the other side has closed could end the whole test
        // program.
        std::signal(SIGPIPE, SIG_IGN);
        fs::create_directory(home_);
        windows_.program = home_ / "Jörg's game.exe";
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        setenv("QM_USE_OPENGL", "0", 1);
        setenv("QM_ASSET_DIR", QM_SOURCE_DIR "/data", 1);
        setenv("QM_SAVE_DIR", (top_ / "saves").c_str(), 1);
    }
    ~UpdateTest() override {
        // The environment belongs to the process, so the next test would inherit these.
        for (const char* name : {"QM_TLS_REQUIRED", "QM_TLS_CA", "QM_SERVER_HOST"}) unsetenv(name);
    }

    // Makes a certificate only on the first call for a name. Later servers of that name share it,
    // and a client that trusts its file trusts them all.
    TlsContext certificate(const char* name) {
        const fs::path folder = top_ / name;
        if (fs::create_directory(folder)) make_certificate(folder);
        return make_server_context((folder / "server.crt").string(), (folder / "server.key").string());
    }
    void start(int port, const fs::path& trusted, System& system) {
        setenv("QM_SERVER_HOST", fmt::format("localhost:{}", port).c_str(), 1);
        setenv("QM_TLS_CA", trusted.c_str(), 1);
        // The old client goes before the log is cleared, so that nothing it says on its way out is
        // counted for the new one.
        client_.reset();
        log_.clear();
        client_.emplace(ClientSettings::from_environment(system), WindowlessClient::Begin::at_once);
    }
    void start(const ScriptedServer& server) { start(server.port(), top_ / "ours/server.crt", windows_); }

    // The client's clock stands still meanwhile, so none of its deadlines passes however slow the machine is.
    bool until(const std::function<bool()>& done) { return client_->frames_until(done, 120, 0ms); }
    bool sees(std::string_view text) {
        return until([&] { return client_->shows(text); });
    }
    // Nobody answers what he hasn't read.
    bool reads(std::string_view text) { return sees(text) && client_->reads(text); }
    bool ends() {
        return until([&] { return !client_->goes_on(); });
    }
    // What every failed or needless update must come to: the login form, the reason in the log, no
    // downloaded file, not even an older one, and nothing launched.
    void expect_form_after(std::string_view reason) {
        EXPECT_TRUE(sees("Username"));
        EXPECT_GE(log_.count(reason), 1);
        EXPECT_FALSE(fs::exists(home_ / Download::FILE_NAME));
        EXPECT_THAT(windows_.calls, ElementsAre());
    }
    void expect_repatch_to_say(
        std::string_view reason, const std::function<void()>& meanwhile = [] {}) {
        // Without this, the reason logged by the first attempt would satisfy the check at the end.
        log_.clear();
        client_->click("Repatch");
        meanwhile();
        EXPECT_TRUE(sees("Repatch failed: "));
        // Joined, since the message may be spread over several texts on the screen.
        EXPECT_THAT(join(client_->texts(), " "), HasSubstr(std::string(reason)));
        expect_form_after(reason);
    }

    KeptLog log_;
    const test::TempFolder top_;
    const fs::path home_ = top_ / ODD_FOLDER;
    RecordingSystem windows_{System::Kind::windows};
    // Declared last and so destroyed first, while the log, the folders and the system that it was
    // started with still exist.
    std::optional<WindowlessClient> client_;
};

TEST_F(UpdateTest, WindowsFetchesANewBuildAndOthersGoOnToTheForm) {
    std::string build = "MZ";
    // The number at the head of each block tells it from the others, though the filling repeats
    // after 256 blocks: 0 and 256 are both filled with zero bytes. So a lost, doubled or swapped
    // block shows, and all byte values occur.
    for (int block = 0; build.size() < 50'000'000; ++block)
        build += std::to_string(block) + std::string(9'973, char(block));
    top_.write("build.exe", build);
    // The space and the line break must not reach the client, which is to read plain 77.0.
    top_.write("version.txt", " 77.0\n");
    ServerProcess server(
        {{"QM_PATCH_EXE", (top_ / "build.exe").string()}, {"QM_PATCH_VERSION_FILE", (top_ / "version.txt").string()}});

    start(server.port(), server.certificate(), native_system());
    expect_form_after("Remote=77.0");

    start(server.port(), server.certificate(), windows_);
    ASSERT_TRUE(sees("-> 77.0"));
    // Neither Escape nor two minutes of waiting may answer the offer.
    client_->press(Key::escape);
    client_->frame(120s);
    ASSERT_TRUE(reads("There is a new version."));
    client_->press(Key::space);
    std::set<std::string> percents;
    // The condition is asked again and again, so it also gathers the percentages on the way. The
    // set keeps each only once.
    ASSERT_TRUE(until([&] {
        for (const std::string& text : client_->texts()) {
            if (text.ends_with('%')) percents.insert(text);
        }
        return !client_->goes_on();
    }));
    EXPECT_GE(percents.size(), 5u) << "the bar has not moved";
    // Not EXPECT_EQ, which would print both builds, 50 MB each, on a failure.
    EXPECT_TRUE(read_file(home_ / Download::FILE_NAME) == build);
    EXPECT_THAT(files_below(home_), ElementsAre(Download::FILE_NAME, "qm_updater.cmd"));
    EXPECT_THAT(windows_.calls, ElementsAre("open qm_updater.cmd"));

    windows_.calls.clear();
    // The version file stays, so the server still offers 77.0 and fails only when asked for the
    // build. The file fetched above must be gone as well afterwards.
    fs::remove(top_ / "build.exe");
    start(server.port(), server.certificate(), windows_);
    ASSERT_TRUE(reads("-> 77.0"));
    client_->click(Point{5, 5}, 3);
    expect_form_after("[PATCH][ERR] File not found");

    top_.write("version.txt", client_->context().network.version);
    start(server.port(), server.certificate(), windows_);
    expect_form_after("[PATCH] Up-to-date");

    server.end(SIGTERM);
    start(server.port(), server.certificate(), windows_);
    expect_form_after("[PATCH][WARN] Could not contact patch server localhost:");
}

TEST_F(UpdateTest, NothingIsKeptThatWasNotChecked) {
    // The first has the right size and header, so only its digest gives it away. The second has
    // the right size but no header.
    const std::string other = "MZ" + std::string(4'998, 'x'), no_program(5'000, 'x'), all = chunk(BUILD);
    // Each case spoils one thing. A download_start that says 6,000 outweighs the 5,000 of the
    // offer. Two whole chunks make 10,000 bytes and are refused though no download_complete
    // follows. And when the server hangs up, even the 5,000 bytes already received don't count, as
    // nothing has confirmed them.
    const std::pair<const char*, Answers> cases[] = {
        {"SHA256 mismatch. Aborting.", {.download = chunk(other) + complete(digest_of(BUILD))}},
        {"hash differs from version_info hash", {.download = chunk(other) + complete(digest_of(other))}},
        {"SHA256 missing. Aborting.", {.download = all + complete("")}},
        {"size mismatch (expected 6000, got 5000).",
         {.download = line_of({{"type", "download_start"}, {"size", 6'000}}) + Answers{}.download}},
        {"size mismatch (expected 5000, got 10000).", {.download = all + all}},
        {"(MZ header missing).", {offer(0, ""), chunk(no_program) + complete(digest_of(no_program))}},
        {"Bad chunk from server:", {.download = line_of({{"type", "download_chunk"}, {"data", "TV!="}})}},
        {"longer than 256000 bytes", {.download = std::string(1'000'000, 'x')}},
        {"Connection lost during download.", {.download = all + all.substr(0, 100), .hangs_up = true}},
        {"Server error.", {.download = line_of({{"type", "error"}})}},
    };
    for (const auto& [reason, answers] : cases) {
        SCOPED_TRACE(reason);
        const ScriptedServer server(certificate("ours"), answers);
        // A file left from before must not pass for the new build: expect_form_after wants it
        // gone.
        write_atomically(home_ / Download::FILE_NAME, "of an earlier time");
        start(server);
        ASSERT_TRUE(reads("There is a new version."));
        client_->press(Key::enter);
        expect_form_after(reason);
        expect_repatch_to_say(reason);
        // The client belongs to the fixture and the server to this round, so it would otherwise
        // outlive its server.
        client_.reset();
    }
}

// The server lets go of strangers who say nothing for two minutes.
TEST_F(UpdateTest, AnOfferMayBeThoughtAboutForLong) {
    const ScriptedServer server(certificate("ours"), {});
    start(server);
    ASSERT_TRUE(reads("There is a new version."));
    for (int minute = 1; minute <= 5; ++minute) {
        client_->frame(60s);
        // The client's clock stands still here. This only gives the server's thread real time to
        // hear the request.
        EXPECT_TRUE(until([&] { return server.signs_of_life() >= minute; })) << minute;
    }
    client_->press(Key::enter);
    EXPECT_TRUE(ends());
    client_.reset();
}

TEST_F(UpdateTest, AFullDiskIsNoSuccess) {
    // The shorter build fails only when the file is closed.
    for (const std::string& build : {BUILD, BUILD.substr(0, 500)}) {
        // The offer names no size, since one of 5,000 would contradict the build of 500 bytes.
        const ScriptedServer server(certificate("ours"), {offer(0, ""), chunk(build) + complete(digest_of(build))});
        start(server);
        ASSERT_TRUE(reads("There is a new version."));
        rlimit before;
        getrlimit(RLIMIT_FSIZE, &before);
        // Stands in for the full disk: a file can't grow beyond 100 bytes. The hard limit stays as
        // it was, so the soft one can be raised again below.
        const rlimit full{100, before.rlim_max};
        // Unless ignored, this signal ends the process at the first write beyond the limit.
        // Ignored, the write itself fails.
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &full);
        client_->press(Key::enter);
        expect_form_after("[PATCH][ERR] Could not write");
        expect_repatch_to_say("Could not write");
        setrlimit(RLIMIT_FSIZE, &before);
        client_.reset();
    }
}

TEST_F(UpdateTest, NothingIsFetchedFromAStrangerOrInTheClear) {
    // Called for its files only: start() trusts ours/server.crt, which must exist though this
    // server shows another.
    certificate("ours");
    {
        const ScriptedServer stranger(certificate("theirs"), {});
        start(stranger);
        expect_form_after("[PATCH][WARN] Could not contact patch server");
        expect_repatch_to_say("Its certificate isn't the one that this game knows.");
        EXPECT_EQ(stranger.downloads(), 0);
        client_.reset();
    }
    const ScriptedServer plain(nullptr, {});
    // Allows the connection without TLS, so that the version is heard and the download alone is
    // refused.
    setenv("QM_TLS_REQUIRED", "0", 1);
    start(plain.port(), top_ / "none.crt", windows_);
    if (!client_->context().network.packed_authority.empty()) GTEST_SKIP() << "this checkout's data has a certificate";
    expect_form_after("[PATCH][ERR] No download over a connection without TLS");
    // Shows that the offer did arrive, and that the refusal isn't just a failed contact.
    EXPECT_EQ(log_.count("Remote=77.0"), 1);
    expect_repatch_to_say("without TLS");
    EXPECT_EQ(plain.downloads(), 0);
}

TEST_F(UpdateTest, SilenceEndsEachWaitAndTheWindowClosesInAll) {
    // Never calls accept(), so a client can connect but its handshake gets no answer.
    const TlsListener deaf(certificate("ours"));
    // One answers with packets that are no version_info, the other sends 2,500 of 5,000 bytes and
    // stops at 50%.
    const ScriptedServer mute(certificate("ours"), {.version = "{}\n" + line_of({{"type", "world_time"}})}),
        stalling(certificate("ours"), {.download = chunk(BUILD.substr(0, 2'500))});
    const auto wait_at = [&](std::string_view text) {
        for (int i = 0; i < 4; ++i) client_->frame(50ms); // then the panel is there
        if (text == "50%" && reads("There is a new version.")) client_->press(Key::enter);
        return sees(text);
    };
    // A case without a reason has no deadline, and only the closing of its window is tried.
    struct Case {
        int port;
        const char *shown, *reason;
        std::chrono::seconds limit;
    };
    for (const Case& c : {
             Case{deaf.port(), "Checking for updates", "within 8.0s.", 8s},
             Case{mute.port(), "Checking version...", "Bad version_info from server. Skipping update.", 10s},
             Case{stalling.port(), "There is a new version.", nullptr, 0s},
             Case{stalling.port(), "50%", "Download stalled (no data).", 60s},
         }) {
        SCOPED_TRACE(c.shown);
        start(c.port, top_ / "ours/server.crt", windows_);
        client_->frame();
        if (c.limit == 8s) {
            EXPECT_THAT(client_->texts(), ElementsAre()) << "a quick check would flicker";
        }
        ASSERT_TRUE(wait_at(c.shown));
        client_->give({.kind = Event::Kind::close_window});
        client_->frame();
        EXPECT_FALSE(client_->goes_on());
        client_.reset();
        EXPECT_EQ(log_.count("[PATCH][ERR]"), 0);
        if (!c.reason) continue;

        start(c.port, top_ / "ours/server.crt", windows_);
        client_->frame();
        ASSERT_TRUE(wait_at(c.shown));
        // The wait is bracketed. With the 0.2s from wait_at, the deaf server has had about 7.2s
        // here and 8.2s after the next step, on either side of its 8s.
        client_->frame(c.limit - 1s);
        EXPECT_TRUE(client_->shows(c.shown));
        client_->frame(1s);
        expect_form_after(c.reason);
    }
    expect_repatch_to_say("Download stalled", [&] {
        // The time may pass only once the download has begun to stall.
        EXPECT_TRUE(sees("50%"));
        client_->frame(60s);
    });
    client_.reset();
}

TEST_F(UpdateTest, RepatchDoesWithoutAnOfferAndPassesOverWhatIsNotMeant) {
    // A packet of another kind, a line that is no JSON, and an object without a type. Only the
    // second is logged as bad, once in the check and once in the download, hence the counts 1 and
    // 2 below.
    const std::string noise = line_of({{"type", "weather_state"}}) + "not JSON\n{}\n";
    const ScriptedServer server(
        certificate("ours"),
        {noise, chunk(BUILD.substr(0, 1)) + noise + chunk(BUILD.substr(1)) + complete(upper(digest_of(BUILD)))});
    start(server);
    for (const int times : {1, 2}) {
        if (times == 2 && sees("Repatch")) client_->click("Repatch");
        ASSERT_TRUE(until([&] { return log_.count("[PATCH][ERR] Bad JSON from server") == times; }));
        client_->frame(10s);
    }
    ASSERT_TRUE(ends());
    EXPECT_EQ(read_file(home_ / Download::FILE_NAME), BUILD);
    EXPECT_THAT(windows_.calls, ElementsAre("open qm_updater.cmd"));
    client_.reset();
}

TEST_F(UpdateTest, TheScriptIsFixedTextAndIsLaunchedInOneWayAfterTheOther) {
    const std::vector<std::string> ways{
        "open qm_updater.cmd", "start qm_updater.cmd no_window new_group detached breakaway.",
        "start qm_updater.cmd no_window new_group detached.", "start qm_updater.cmd no_window new_group."};
    for (std::ptrdiff_t refused = 0; refused <= 4; ++refused) {
        windows_.calls.clear();
        // The first ways fail, as many as refused says. With 2 refused, three calls are expected;
        // with 4, no fifth way exists, so there are four calls and the error, once in the whole
        // test.
        windows_.failing = {ways.begin(), ways.begin() + refused};
        // The name with & must not be passed on, as the variables below show: in a command line it
        // would begin a second command.
        hand_over(windows_, home_ / Download::FILE_NAME, {"QMPAK_SECRET", "A&calc", "QM_SERVER_HOST"});
        EXPECT_EQ(windows_.calls, std::vector(ways.begin(), ways.begin() + std::min<std::ptrdiff_t>(refused + 1, 4)));
        EXPECT_EQ(log_.count("Failed to spawn updater process."), refused == 4);
    }
    EXPECT_EQ(windows_.last_script.folder, home_);
    using testing::Pair;
    EXPECT_THAT(windows_.last_script.variables,
                ElementsAre(Pair("QM_UPDATER_EXE", "Jörg's game.exe"), Pair("QM_UPDATER_NEW", Download::FILE_NAME),
                            Pair("QM_UPDATER_PID", "4711"), Pair("QM_UPDATER_FORGET", "QMPAK_SECRET QM_SERVER_HOST")));

    RecordingSystem plain(System::Kind::windows);
    plain.program = top_ / "plain/game.exe";
    // Windows reports a successful ShellExecute with a value above 32, so 32 is still a failure
    // and the second way must follow.
    plain.shell_result = 32;
    top_.write("plain/qm_updater.ps1", "old");
    hand_over(plain, top_ / "plain" / Download::FILE_NAME, {});
    EXPECT_THAT(plain.calls, ElementsAre(ways[0], ways[1]));
    EXPECT_THAT(files_below(top_ / "plain"), ElementsAre("qm_updater.cmd"));
    const std::string script = read_file(home_ / "qm_updater.cmd").value();
    // Equal for two folders and two program names, so neither can be written into the script. They
    // reach it as variables.
    EXPECT_EQ(read_file(top_ / "plain/qm_updater.cmd"), script);
    // The last line break is cut off, or split would yield an empty last line without its carriage
    // return.
    for (const std::string& line : split(std::string_view(script).substr(0, script.size() - 1), '\n')) {
        EXPECT_TRUE(line.ends_with('\r')) << line;
        const std::vector<std::string> parts = split(line, '"');
        // Split at the quotes, the even pieces lie outside them. A name put in there could be read
        // as commands.
        for (std::size_t outside = 0; outside < parts.size(); outside += 2) {
            EXPECT_FALSE(contains_any(parts[outside], {"_EXE%", "_NEW%", "_PID%", "|"})) << line;
        }
    }
}

TEST_F(UpdateTest, APackagedClientNeedsNothingBesideIt) {
    // This goes into the pack. The 0.1 that lies beside the game must lose to it.
    top_.write("data/version.txt", "77.0");
    const ServerProcess server(
        ServerProcess::Environment{{"QM_PATCH_VERSION_FILE", (top_ / "data/version.txt").string()}});
    top_.write("data/certs/server.crt", read_file(server.certificate()).value());
    top_.write("settings", fmt::format("QMPAK_SECRET=marsh\nQM_SOUND=0\n"
                                       "QM_SERVER_HOST=unknown.invalid\nQM_NET_HOSTS=localhost:{}\n",
                                       server.port()));
    top_.write("alone/data/version.txt", "0.1"); // of an older installation
    make_certificate(top_ / "alone/certs");      // of another server
    keep_login_key(top_ / "alone/saves", {"localhost", server.port()}, "Ann", "of her last visit");
    write_asset_pack(top_ / "data", top_ / "assets.pak", "marsh");
    // env -i takes away what the fixture has set, such as the folder of the data. The shell prints
    // its process number and then becomes timeout through exec, so that number stays right for the
    // signal below. A client that hangs is ended after 100 seconds, and the exit status tells.
    const std::string command = fmt::format(
        "cd '{0}' && '{1}/tools/pack_data' --client '{1}/QuillMarrowfen' settings assets.pak alone/game >/dev/null && "
        "cd alone && echo $$ && exec timeout --foreground 100 env -i SDL_VIDEODRIVER=dummy QM_USE_OPENGL=0 ./game",
        top_.path().string(), program_file().parent_path().parent_path().string());

    FILE* output = popen(command.c_str(), "r");
    std::string log;
    for (char line[500]; !contains(log, "Update phase complete.") && std::fgets(line, sizeof line, output);)
        log += line;
    // The log begins with the process number. If packing failed there is none, and kill with 0
    // would hit the test's own process group.
    if (const int process = std::atoi(log.c_str()); process > 0) kill(process, SIGTERM);
    // Reads on to the end, so that the client can't block on a full pipe while it closes.
    while (std::fgetc(output) != EOF) {
    }
    EXPECT_EQ(pclose(output), 0);
    EXPECT_THAT(log, HasSubstr("[PATCH] Up-to-date (77.0)."));
}

} // namespace
} // namespace qm
