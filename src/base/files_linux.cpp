#include "base/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "base/random.h"

namespace qm {
namespace {

[[noreturn]] void fail(const char* what, const fs::path& path, int error = errno) {
    throw std::system_error(error, std::generic_category(), std::string(what) + " " + path.string());
}

class Descriptor {
public:
    explicit Descriptor(int number) : number_(number) {}
    ~Descriptor() { close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    operator int() const { return number_; }
    int close() {
        const int result = number_ >= 0 ? ::close(number_) : 0;
        number_ = -1;
        return result;
    }

private:
    int number_;
};

void write_all(int file, std::string_view bytes, const fs::path& path) {
    while (!bytes.empty()) {
        const ssize_t written = ::write(file, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) fail("cannot write", path);
        bytes.remove_prefix(static_cast<std::size_t>(written));
    }
}

} // namespace

std::optional<std::string> read_file(const fs::path& path) {
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (file < 0) {
        if (errno == ENOENT || errno == ENOTDIR) return std::nullopt;
        fail("cannot open", path);
    }
    struct stat status;
    if (::fstat(file, &status) != 0) fail("cannot read", path);

    // The size is a hint only: a file may grow meanwhile, and some special files say 0. One byte more than the size
    // lets the usual file end without a second round.
    std::string bytes(static_cast<std::size_t>(std::max<off_t>(status.st_size, 0)) + 1, '\0');
    std::size_t used = 0;
    while (true) {
        const ssize_t count = ::read(file, bytes.data() + used, bytes.size() - used);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) fail("cannot read", path);
        if (count == 0) break;
        used += static_cast<std::size_t>(count);
        if (used == bytes.size()) bytes.resize(bytes.size() * 2);
    }
    bytes.resize(used);
    return bytes;
}

void write_atomically(const fs::path& path, std::string_view bytes, fs::perms permissions) {
    const fs::path folder = path.has_parent_path() ? path.parent_path() : fs::path(".");
    const fs::path draft = folder / ("." + new_uuid() + ".tmp");
    Descriptor file(::open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
    if (file < 0) fail("cannot create", draft);
    try {
        write_all(file, bytes, draft);
        if (::fchmod(file, static_cast<mode_t>(permissions)) != 0) fail("cannot set the permissions of", draft);
        if (::fsync(file) != 0) fail("cannot flush", draft);
        if (file.close() != 0) fail("cannot close", draft);
        if (::rename(draft.c_str(), path.c_str()) != 0) fail("cannot replace", path);
    } catch (...) {
        ::unlink(draft.c_str());
        throw;
    }

    // Without this the name could point to the old file again after a power cut. Some file systems can't flush a
    // folder; they say so with EINVAL.
    const Descriptor parent(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (parent < 0 || (::fsync(parent) != 0 && errno != EINVAL)) fail("cannot flush", folder);
}

} // namespace qm
