// What a host gives to his players, made by the scripts that he calls. All that they would build is there.
#include <gmock/gmock.h>

#include <cstdlib>
#include <map>

#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "checkout.h"

namespace qm {
namespace {

class HandingOut : public testing::Test {
protected:
    HandingOut() {
        const fs::path source = QM_SOURCE_DIR, built = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
        for (const char* name : {"tools", "serve", "client.env"}) fs::create_symlink(source / name, house_ / name);
        house_.write("data/version.txt", "2.0");
        house_.write("build/build.ninja", "");
        house_.write("build/QuillMarrowfen", "MZ and all the rest");
        fs::create_directories(house_ / "build/tools");
        fs::create_symlink(built / "tools/pack_data", house_ / "build/tools/pack_data");
        for (const char* idle : {"build/tools/gen_data", "build/QuillMarrowfenServer", "path/ninja"}) {
            fs::create_directories((house_ / idle).parent_path());
            fs::create_symlink("/bin/true", house_ / idle);
        }
    }

    // What it says.
    std::string run(const std::string& command) {
        const std::string line =
            fmt::format("cd '{0}' && PATH='{0}/path':$PATH {1} >said 2>&1", house_.path().string(), command);
        const int code = std::system(line.c_str());
        const std::string said = read_file(house_ / "said").value_or("");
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
    house_.write("mine/all.pem", key + own + authority);
    const std::string settings =
        "QM_ENV_FILE=/dev/null QM_LISTEN_PORT=1 QM_TLS_CERT=mine/all.pem QM_TLS_KEY=mine/all.pem ";

    run(settings + "tools/make_client linux marrowfen.example");
    EXPECT_THAT(run(settings + "./serve marrowfen.example"), testing::HasSubstr(house_ / "dist/server.crt"));

    const AssetPack pack(house_ / "dist/QuillMarrowfen", pack_secret());
    std::map<std::string, std::string> given;
    for (const std::string& path : pack.list()) given["packed " + path] = pack.read(path);
    for (const std::string& file : files_below(house_ / "dist"))
        given[file] = read_file(house_ / "dist" / file).value();
    const std::string secret = split(key, '\n')[1];
    for (const auto& [name, bytes] : given) {
        EXPECT_FALSE(contains(bytes, "PRIVATE KEY") || contains(bytes, secret)) << name;
    }
    for (const char* name : {"packed certs/server.crt", "server.crt"}) {
        EXPECT_THAT(given[name], AllOf(testing::HasSubstr(own), testing::HasSubstr(authority))) << name;
    }
}

TEST_F(HandingOut, RefusesWithTheReason) {
    const std::pair<const char*, const char*> cases[] = {
        {"tools/make_client linux a.example:99999", "\"a.example:99999\" is no name or address"},
        {"QM_LISTEN_PORT=65536 ./serve a.example", "QM_LISTEN_PORT is \"65536\", which is no port"},
        {"QM_LISTEN_PORT=1 QM_TLS_CERT=/nope.pem ./serve a.example", "QM_TLS_CERT names /nope.pem, and no"},
        {"QM_TLS_CERT=serve tools/make_client linux a.example", "QM_TLS_CERT names serve, and no"}};
    for (const auto& [command, reason] : cases) {
        EXPECT_THAT(run(fmt::format("sh -c '! {}'", command)), testing::HasSubstr(reason));
    }
}

TEST_F(HandingOut, OneMoreNameShutsNobodyOut) {
    const char* names[] = {"anna.example", "ben.example", "192.168.7.7"};
    for (const char* name : names)
        run(fmt::format("tools/make_certificate.sh certs {0} && cp certs/server.crt {0}.crt", name));
    for (const char* given : names) {
        run(
            fmt::format("openssl verify -partial_chain -trusted {}.crt -untrusted certs/server.crt "
                        "-verify_hostname anna.example certs/server.crt",
                        given));
    }
}

} // namespace
} // namespace qm
