// What the update costs: the memory for a large download beside that for a small one, and the time until the form. Each
// client is a process of its own, against the real server.
#include <fmt/format.h>
#include <sys/resource.h>

#include <fstream>

#include "base/log.h"
#include "base/temp_folder.h"
#include "tools/recording_system.h"
#include "tools/server_process.h"
#include "tools/windowless_client.h"
#include "update/download.h"

namespace {

using namespace qm;

// The time spans fork to exit. The memory is the child's peak, not what it held at its end.
struct Cost {
    double seconds = 0, megabytes = 0;
};

// `client` says whether it got where it should.
Cost cost_of(const std::function<bool()>& client) {
    const Tick begin = tick_now();
    const pid_t process = ::fork();
    // _exit ends the child without running destructors for what it copied from the parent, among
    // them the server and the folder that measure() holds.
    if (process == 0) ::_exit(client() ? 0 : 1);
    // Starts as a failure, so a wait4 that fails and writes nothing doesn't pass for a client that
    // succeeded.
    int status = 1;
    rusage usage{};
    ::wait4(process, &status, 0, &usage);
    if (status != 0) throw std::runtime_error("a client has failed");
    // Linux gives ru_maxrss in kB, and wait4 gives it for this one child, so an earlier, larger
    // client can't raise the figure.
    return {std::chrono::duration<double>(tick_now() - begin).count(), static_cast<double>(usage.ru_maxrss) / 1'024};
}

bool comes_to_form() {
    WindowlessClient client(ClientSettings::from_environment());
    return client.shows_form();
}

Cost download(const test::TempFolder& folder, int megabytes) {
    // 2 + 999,998 characters make a block of exactly 1,000,000 bytes, so 200 blocks are 200 MB.
    const std::string block = "MZ" + std::string(999'998, 'b');
    std::ofstream build(folder / "build.exe", std::ios::binary);
    for (int i = 0; i < megabytes; ++i) build << block;
    // Closed before cost_of() forks: the last buffered bytes must be in the file before the server
    // offers it and before its size is compared.
    build.close();
    return cost_of([&] {
        RecordingSystem windows(System::Kind::windows);
        windows.program = folder / "game.exe";
        WindowlessClient client(ClientSettings::from_environment(windows), WindowlessClient::Begin::at_once);
        client.frames_until([&] { return client.shows("There is a new version."); }, 60, 0ms);
        client.reads("There is a new version.");
        client.press(Key::enter);
        // The condition never holds, so it can't end the wait early. Whether the download came
        // through is judged below, by its size.
        client.frames_until([] { return false; }, 300, 1ms);
        std::error_code missing;
        // With an error code, file_size doesn't throw for an absent file but returns the largest
        // value there is. That differs from the size of the build, so the client counts as failed.
        return fs::file_size(folder / Download::FILE_NAME, missing) == fs::file_size(folder / "build.exe");
    });
}

void measure() {
    const test::TempFolder folder;
    folder.write("version.txt", "77.0");
    const ServerProcess server({{"QM_PATCH_EXE", (folder / "build.exe").string()},
                                {"QM_PATCH_VERSION_FILE", (folder / "version.txt").string()}});
    // Set before the first fork, because the children inherit the environment and read their
    // settings from it.
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("QM_USE_OPENGL", "0", 1);
    setenv("QM_SERVER_HOST", fmt::format("localhost:{}", server.port()).c_str(), 1);
    setenv("QM_TLS_CA", server.certificate().c_str(), 1);
    setenv("QM_SAVE_DIR", folder.path().c_str(), 1);

    // The best of five runs, as other work on the machine can only make a start slower.
    double form = 1e9;
    for (int run = 0; run < 5; ++run) form = std::min(form, cost_of(comes_to_form).seconds);
    // Both downloads use the same folder, and each writes build.exe anew before its client starts.
    const Cost small = download(folder, 2), large = download(folder, 200);
    fmt::print("from the start to the form, with the check   {:.2f} s (at most 1.5)\n", form);
    fmt::print(
        "a download of 200 MB   {:.0f} MB of memory, {:.1f} s   of 2 MB   {:.0f} MB   ratio {:.2f} (at most 1.2)\n",
        large.megabytes, large.seconds, small.megabytes, large.megabytes / small.megabytes);
}

} // namespace

int main() {
    set_log_sink([](std::string_view line) {
        if (line.find("ERR]") != std::string_view::npos) fmt::print(stderr, "{}\n", line);
    });
    return guarded("[BENCH][ERR]", measure) ? 0 : 1;
}
