#include "server/store/json_files.h"

#include <algorithm>
#include <vector>

#include "base/log.h"

namespace qm {
namespace {

void replace_file(const fs::path& path, const std::string& text, fs::perms permissions, JsonFiles::Amend amend) {
    write_atomically(path, amend ? indent_json(amend(path, text)) : indent_json(text), permissions);
}

} // namespace

struct JsonFiles::File {
    fs::path path;
    fs::perms permissions{};
    std::shared_ptr<const std::string> newest;
    Amend amend = nullptr;
    std::uint64_t version = 0; // of `newest`
    bool writing = false;
    bool failed = false;
    struct Waiting {
        std::uint64_t version;
        Done done;
    };
    std::vector<Waiting> waiting;
};

JsonFiles::JsonFiles(Workers& workers) : workers_(workers) {}
JsonFiles::~JsonFiles() = default;

void JsonFiles::write(const fs::path& path, std::string text, fs::perms permissions, Done done, Amend amend) {
    const std::string key = path.string();
    auto& file = files_[key];
    if (!file) file = std::make_unique<File>();
    file->path = path;
    file->permissions = permissions;
    file->amend = amend;
    file->newest = std::make_shared<const std::string>(std::move(text));
    file->version = ++writes_[key];
    if (done) file->waiting.push_back({file->version, std::move(done)});
    if (!file->writing) start(key, *file);
}

void JsonFiles::start(const std::string& key, File& file) {
    file.writing = true;
    file.failed = false;
    workers_.run(
        [path = file.path, text = file.newest, permissions = file.permissions, amend = file.amend]() -> std::string {
            try {
                replace_file(path, *text, permissions, amend);
                return {};
            } catch (const std::exception& error) {
                return error.what();
            }
        },
        [this, key, version = file.version](const std::string& error) { finished(key, version, error); });
}

void JsonFiles::finished(const std::string& key, std::uint64_t version, const std::string& error) {
    File& file = *files_.at(key);
    file.writing = false;
    file.failed = !error.empty();
    if (file.failed) log_line("[SAVE][ERR] {}: {}", key, error);

    std::vector<File::Waiting> told;
    std::erase_if(file.waiting, [&](File::Waiting& waiting) {
        if (waiting.version > version) return false;
        told.push_back(std::move(waiting));
        return true;
    });
    const bool on_disk = !file.failed;
    if (file.version > version) {
        start(key, file);
    } else if (on_disk) {
        files_.erase(key);
    }
    for (const File::Waiting& waiting : told) waiting.done(on_disk);
}

const std::string* JsonFiles::waiting(const fs::path& path) const {
    const auto file = files_.find(path.string());
    return file == files_.end() ? nullptr : file->second->newest.get();
}

std::uint64_t JsonFiles::writes(const fs::path& path) const {
    const auto count = writes_.find(path.string());
    return count == writes_.end() ? 0 : count->second;
}

void JsonFiles::retry() {
    for (auto& [key, file] : files_) {
        if (file->failed && !file->writing) start(key, *file);
    }
}

std::size_t JsonFiles::finish() {
    workers_.finish();
    std::size_t failures = 0;
    for (const auto& [key, file] : files_) {
        const bool written = guarded(
            "[SAVE][ERR]", [&, f = file.get()] { replace_file(f->path, *f->newest, f->permissions, f->amend); });
        if (!written) ++failures;
    }
    return failures;
}

std::optional<json::value> read_json_file(const fs::path& path) {
    const auto text = read_file(path);
    if (!text) return std::nullopt;
    try {
        return parse_json(*text);
    } catch (const JsonError& error) {
        throw JsonError(path.string() + " is damaged: " + error.what());
    }
}

std::string indent_json(std::string_view text) {
    std::string result;
    result.reserve(text.size() * 3 / 2);
    std::size_t depth = 0;
    const auto new_line = [&] { result.append(1, '\n').append(depth * 4, ' '); };
    bool in_string = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (in_string) {
            result += c;
            if (c == '\\' && i + 1 < text.size()) {
                result += text[++i];
            } else if (c == '"') {
                in_string = false;
            }
            continue;
        }
        const bool opens = c == '{' || c == '[';
        if (opens && i + 1 < text.size() && (text[i + 1] == '}' || text[i + 1] == ']')) {
            result.append(text, i++, 2);
        } else if (opens) {
            result += c;
            ++depth;
            new_line();
        } else if (c == '}' || c == ']') {
            if (depth > 0) --depth;
            new_line();
            result += c;
        } else {
            result += c;
            if (c == ',') new_line();
            if (c == ':') result += ' ';
            in_string = c == '"';
        }
    }
    return result;
}

} // namespace qm
