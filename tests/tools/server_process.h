#pragma once

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>

#include <cstdlib>
#include <map>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "base/clock.h"
#include "base/files.h"
#include "base/random.h"
#include "base/settings.h"
#include "checkout.h"
#include "tools/certificate.h"

namespace qm {

// A real game server on a free port of this machine, with a folder of its own that goes with it: what a host has made
// in the checkout is not there. Ends with its owner, however that comes.
class ServerProcess {
public:
    using Environment = std::map<std::string, std::string>;

    explicit ServerProcess(Environment settings = {})
        : folder_(fs::temp_directory_path() / ("qm-server-" + new_uuid())), settings_(std::move(settings)) {
        fs::create_directories(folder_);
        make_certificate(folder_);
        fs::copy_file(fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "QuillMarrowfenServer",
                      program());
        fs::create_directory_symlink(fs::absolute(text_setting("QM_ASSET_DIR", QM_SOURCE_DIR "/data")),
                                     folder_ / "data");
        start();
    }
    ~ServerProcess() {
        end(SIGKILL);
        std::error_code ignored;
        fs::remove_all(folder_, ignored);
    }
    ServerProcess(const ServerProcess&) = delete;
    ServerProcess& operator=(const ServerProcess&) = delete;

    // The first start takes a free port, every later one the same again.
    void start() {
        Environment environment{{"QM_LISTEN_HOST", "0.0.0.0"},
                                {"QM_LISTEN_PORT", std::to_string(port_)},
                                {"QM_DATA_DIR", folder_.string()},
                                {"QM_TLS_CERT", certificate()},
                                {"QM_TLS_KEY", (folder_ / "server.key").string()},
                                {"QM_ENV_FILE", "/dev/null"},
                                {"QM_PASSWORD_ROUNDS", "1000"}};
        for (const auto& [name, value] : settings_) environment[name] = value;
        const std::string log = (folder_ / "server.txt").string();
        const std::size_t old_log = read_file(log).value_or("").size();

        process_ = ::fork();
        if (process_ == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL); // also when the test is killed, as for taking too long
            for (const auto& [name, value] : environment) ::setenv(name.c_str(), value.c_str(), 1);
            const int output = ::open(log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
            ::dup2(output, STDOUT_FILENO);
            ::dup2(output, STDERR_FILENO);
            if (::chdir(folder_.c_str()) == 0) ::execl(program().c_str(), program().c_str(), nullptr);
            ::_exit(127);
        }
        constexpr std::string_view READY = "Server listening on 0.0.0.0:";
        for (int tries = 0; tries < 1'000; ++tries, std::this_thread::sleep_for(10ms)) {
            const std::string text = read_file(log).value_or("").substr(old_log);
            const auto place = text.find(READY);
            if (place != std::string::npos && text.find('\n', place) != std::string::npos) {
                port_ = std::atoi(text.c_str() + place + READY.size());
                return;
            }
            if (::waitpid(process_, nullptr, WNOHANG) != 0) {
                process_ = 0;
                throw std::runtime_error("the server did not start: " + text);
            }
        }
        throw std::runtime_error("the server does not get ready");
    }

    // Sends the signal and waits for the end; says whether it ended in order.
    bool end(int signal) {
        if (process_ <= 0) return true;
        ::kill(process_, signal);
        int status = 0;
        ::waitpid(process_, &status, 0);
        process_ = 0;
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }

    int port() const { return port_; }
    pid_t process() const { return process_; }
    const fs::path& folder() const { return folder_; }
    std::string certificate() const { return (folder_ / "server.crt").string(); }
    std::string log() const { return read_file(folder_ / "server.txt").value_or(""); }

private:
    fs::path program() const { return folder_ / "QuillMarrowfenServer"; }

    fs::path folder_;
    Environment settings_;
    pid_t process_ = 0;
    int port_ = 0;
};

} // namespace qm
