// The program as it lies on a machine without the checkout.
#include <gmock/gmock.h>

#include <cstdlib>

#include "base/asset_pack.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

TEST(ServerMain, EndsWithAPackThatItCantRead) {
    const test::TempFolder folder;
    fs::copy(fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "QuillMarrowfenServer", folder.path());
    folder.write("packed/skills.txt", "Name: Old Trick");
    write_asset_pack(folder / "packed", folder / "assets.pak", "its pass phrase");
    const std::string start = "cd '" + folder.path().string() +
                              "' && QM_ENV_FILE= QM_LISTEN_HOST=127.0.0.1 QM_LISTEN_PORT=0 QM_TLS_REQUIRED=0 "
                              "timeout 60 ./QuillMarrowfenServer >said";
    EXPECT_NE(std::system(start.c_str()), 0);
    EXPECT_THAT(read_file(folder / "said").value(), testing::HasSubstr("QMPAK_SECRET stands in client.env"));
}

} // namespace
} // namespace qm
