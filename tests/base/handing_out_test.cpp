// What the scripts do that a host calls. All that they would build is there.
#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <map>

#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/package.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "checkout.h"

namespace qm {
namespace {

// Lays out a small checkout in a temporary folder: the real scripts are linked in, while the game
// and the server are shell scripts of one line. What the scripts write by relative path lands in
// this folder and not in the source tree.
class HandingOut : public testing::Test {
protected:
    HandingOut() {
        // The test program lies one folder below the top of the build, so two steps up from its
        // own path lead there.
        const fs::path source = QM_SOURCE_DIR, built = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
        for (const char* name : {"tools", "play", "serve", "client.env"})
            fs::create_symlink(source / name, house_ / name);
        house_.write("data/version.txt", "2.0");
        house_.write("build/build.ninja", "");
        write_program("build/QuillMarrowfen", "echo The game begins");
        write_program("build/QuillMarrowfenServer", "echo Server listening on 0.0.0.0:5000");
        fs::create_directories(house_ / "build/tools");
        // The real packer is linked, because a test opens the pack that it makes.
        fs::create_symlink(built / "tools/pack_data", house_ / "build/tools/pack_data");
        // /bin/true succeeds without doing anything. As run() puts path/ first in PATH, a script
        // that calls ninja gets this one and builds nothing.
        for (const char* idle : {"build/tools/gen_data", "path/ninja"}) {
            fs::create_directories((house_ / idle).parent_path());
            fs::create_symlink("/bin/true", house_ / idle);
        }
    }

    void write_program(const char* name, const std::string& script) {
        house_.write(name, "#!/bin/sh\n" + script + "\n");
        fs::permissions(house_ / name, fs::perms::owner_all);
    }

    // What it says.
    std::string run(const std::string& command) {
        const std::string place = house_.path().string();
        // The command goes into a file instead of onto the command line of std::system, so it may
        // hold quotes and several lines.
        house_.write("order", fmt::format("cd '{0}' && PATH='{0}/path':$PATH\n{1}\n", place, command));
        const int code = std::system(fmt::format("bash '{0}/order' >'{0}/said' 2>&1", place).c_str());
        const std::string said = read_file(house_ / "said").value_or("");
        // Each command must end with 0. A test that expects a refusal has to turn the status round
        // with "!" or drop it with "|| true".
        EXPECT_EQ(code, 0) << said;
        return said;
    }

    const test::TempFolder house_;
};

TEST_F(HandingOut, NoFileHoldsTheKeyThatStandsBesideTheCertificates) {
    run("tools/make_certificate.sh mine && tools/make_certificate.sh authority");
    const auto read = [this](const char* name) { return read_file(house_ / name).value(); };
    const std::string key = read("mine/server.key"), own = read("mine/server.crt"),
                      authority = read("authority/server.crt");
    // The key stands before both certificates in the one file that serves as certificate and as
    // key, so a script that copied it whole would hand out the key.
    house_.write("mine/all.pem", key + own + authority);
    const std::string settings =
        "QM_ENV_FILE=/dev/null QM_LISTEN_PORT=1 QM_TLS_CERT=mine/all.pem QM_TLS_KEY=mine/all.pem ";

    run(settings + "tools/make_client linux marrowfen.example");
    EXPECT_THAT(run(settings + "./serve marrowfen.example | cat"), testing::HasSubstr(house_ / "dist/server.crt"));

    const AssetPack pack(house_ / "dist/QuillMarrowfen", pack_secret());
    // The files in the pack are gathered unpacked as well, since a search through the finished
    // program's bytes can't see into encrypted content.
    std::map<std::string, std::string> given;
    for (const std::string& path : pack.list()) given["packed " + path] = pack.read(path);
    for (const std::string& file : files_below(house_ / "dist"))
        given[file] = read_file(house_ / "dist" / file).value();
    // The first line of the key proper, below its BEGIN line. It gives the key away even where the
    // header has been cut off.
    const std::string secret = split(key, '\n')[1];
    for (const auto& [name, bytes] : given) {
        EXPECT_FALSE(contains(bytes, "PRIVATE KEY") || contains(bytes, secret)) << name;
    }
    // Taking out the key must not cost a certificate: the pack and the loose copy both need the
    // server's own and the authority's.
    for (const char* name : {"packed certs/server.crt", "server.crt"}) {
        EXPECT_THAT(given[name], AllOf(testing::HasSubstr(own), testing::HasSubstr(authority))) << name;
    }
}

TEST_F(HandingOut, RefusesWithTheReason) {
    // 300 is more than a part of an IPv4 address can hold, and 65536 is one past the last port.
    // The script "serve" exists but holds no certificate, so finding the file isn't enough.
    const std::pair<const char*, const char*> cases[] = {
        {"./serve 192.168.0.300", "\"192.168.0.300\" is neither a name nor an address"},
        {"tools/make_client linux 192.168.0.300", "\"192.168.0.300\" is no name or address"},
        {"tools/make_client linux fd00:78::1", "\"fd00:78::1\" is no name or address"},
        {"tools/make_client linux a.example:99999", "\"a.example:99999\" is no name or address"},
        {"QM_LISTEN_PORT=65536 ./serve a.example", "QM_LISTEN_PORT is \"65536\", which is no port"},
        {"QM_LISTEN_PORT=1 QM_TLS_CERT=/nope.pem ./serve a.example", "QM_TLS_CERT names /nope.pem, and no"},
        {"QM_TLS_CERT=serve tools/make_client linux a.example", "QM_TLS_CERT names serve, and no"}};
    for (const auto& [command, reason] : cases) {
        // The "!" makes the status 0 only if the command fails, which is what run() demands.
        EXPECT_THAT(run(fmt::format("! {}", command)), testing::HasSubstr(reason));
    }
}

TEST_F(HandingOut, OneMoreNameShutsNobodyOut) {
    const char* names[] = {"anna.example", "ben.example", "192.168.7.7"};
    // The certificate is copied after each new name, as friends would hold it who got their game
    // at different times.
    for (const char* name : names)
        run(fmt::format("tools/make_certificate.sh certs {0} && cp certs/server.crt {0}.crt", name));
    for (const char* given : names) {
        // The newest certificate must hold for whoever has just one of the earlier copies, and
        // still for the first name. -partial_chain lets openssl trust such a copy even if it isn't
        // self-signed.
        run(
            fmt::format("openssl verify -partial_chain -trusted {}.crt -untrusted certs/server.crt "
                        "-verify_hostname anna.example certs/server.crt",
                        given));
    }
}

TEST_F(HandingOut, TheGameKnowsEachNameThatFriendsMayHave) {
    run("openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -keyout own.key -out own.crt "
        "-subj /CN=x -addext 'subjectAltName=DNS:localhost,IP:::1,DNS:anna.example,DNS:*.example,IP:192.168.7.7,"
        "IP:fd00:78::a' && QM_ENV_FILE=/dev/null QM_TLS_CERT=own.crt QM_LISTEN_PORT=5001 "
        "tools/make_client linux anna.example:6000");
    // localhost, ::1 and the wildcard are left out, as none of them tells a friend where to
    // connect. Port 6000 goes only with the name given to the script; the names from the
    // certificate get the listening port, 5001.
    EXPECT_THAT(split(read_package(house_ / "dist/QuillMarrowfen")->settings, '\n'),
                testing::IsSupersetOf({"QM_SERVER_HOST=anna.example:6000",
                                       "QM_NET_HOSTS=anna.example:5001,192.168.7.7:5001,FD00:78:0:0:0:0:0:A:5001"}));
}

// As a full disk leaves them.
TEST_F(HandingOut, AnEmptyFileRefusesNoNewNameAndShutsNobodyOut) {
    for (const char* emptied : {"first.key", "first.crt"}) {
        // {0} is both the folder and the file in it that is emptied, as in first.key/first.key.
        // "|| exit" passes on a failed check for anna, which a good one for ben would otherwise
        // cover up.
        run(fmt::format(
            "for name in anna ben; do tools/make_certificate.sh {0} $name.example; cp {0}/server.crt $name; done\n"
            ": >{0}/{0} && tools/make_certificate.sh {0} carl.example\n"
            "for name in anna ben; do openssl verify -partial_chain -trusted $name -untrusted {0}/server.crt "
            "-verify_hostname carl.example {0}/server.crt || exit; done",
            emptied));
    }
}

TEST_F(HandingOut, TheGameJoinsNoStrangersServer) {
    // The process number spreads the port over 20,000 to 29,999, so that test programs running
    // side by side rarely meet.
    const int port = 20'000 + ::getpid() % 10'000;
    const std::pair<const char*, const char*> cases[] = {{"certs", "The game begins"},
                                                         {"strange", "another program has port"}};
    for (const auto& [owner, says] : cases) {
        // The until loop waits for the server to accept connections, or play might look before it
        // is up. The server is killed at the end because the second case needs the same port.
        const std::string said = run(
            fmt::format("tools/make_certificate.sh {0} && {{ openssl s_server -quiet -accept {1} -cert {0}/server.crt "
                        "-key {0}/server.key & until (exec 3<>/dev/tcp/127.0.0.1/{1}); do sleep 0.1; done; "
                        "DISPLAY=x QM_LISTEN_PORT={1} ./play || true; kill $!; }}",
                        owner, port));
        EXPECT_THAT(said, testing::HasSubstr(says)) << owner;
    }
}

TEST_F(HandingOut, AsManyCompilersRunAsThereIsMemoryFor) {
    struct Machine {
        const char *memory, *container, *compilers;
    };
    // With 8 processors the count stops at 10 and never falls below 1. The smaller of the two
    // figures decides: 22,000,000 kB allow 10 compilers, but a container limit of 1,073,741,824
    // bytes, which is 1 GiB, leaves 1.
    constexpr Machine MACHINES[] = {{"MemAvailable: 862108 kB", "max", "1"},
                                    {"MemAvailable: 3900000 kB", "max", "4"},
                                    {"MemAvailable: 22000000 kB", "max", "10"},
                                    {"MemAvailable: 22000000 kB", "1073741824", "1"},
                                    {"MemAvailable: 200000 kB", "9223372036854771712", "1"}};
    // Found before the system's nproc, so the result doesn't hang on the machine that runs the
    // test.
    write_program("path/nproc", "echo 8");
    for (const Machine& machine : MACHINES) {
        house_.write("meminfo", std::string(machine.memory) + "\n");
        house_.write("limit", machine.container);
        // MEMORY_FACTS is set after steps.sh is read, so that this value stands. No file called
        // "none" exists here, so one that is missing must do no harm.
        EXPECT_EQ(trim(run("source tools/steps.sh && MEMORY_FACTS=(meminfo limit none) && tasks_at_once")),
                  machine.compilers)
            << machine.memory << ", " << machine.container;
    }
}

// Each write to /dev/full fails as on a full disk.
TEST_F(HandingOut, TheLogGoesOnWhenThereIsRoomAgain) {
    // The pause lets keep_log fail on "lost" while the link still leads to /dev/full. After the
    // link is gone, "kept" can arrive only if the log is opened anew. The status is that of
    // keep_log, which must outlive the failed writes.
    run("source tools/steps.sh && today=run/logs/server-$(date +%F).log && ln -s /dev/full $today && "
        "{ echo lost; sleep 0.5; rm $today; echo kept; } | keep_log >/dev/full");
    const std::string kept = run("cat run/logs/server-*.log");
    EXPECT_THAT(kept, AllOf(testing::HasSubstr("kept"), testing::Not(testing::HasSubstr("lost"))));
}

} // namespace
} // namespace qm
