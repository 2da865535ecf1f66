#include "server/store/json_files.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/readable_json.h"
#include "server/store/common_write.h"

namespace qm {
namespace {

std::string final_text(const fs::path& path, const std::string& text, JsonFiles::Amend amend) {
    return indent_json(amend ? amend(path, text) : text, 4);
}

void replace_file(const fs::path& path, const std::string& text, fs::perms permissions, JsonFiles::Amend amend,
                  const FolderMark& mark) {
    write_atomically(path, final_text(path, text, amend), permissions);
    mark.check(); // the folder may have gone in between
}

// Empty when it went well.
template <class Work>
std::string error_of(const FolderMark& mark, Work work) {
    try {
        mark.check();
        work();
        return {};
    } catch (const std::exception& error) {
        return error.what();
    }
}

} // namespace

struct JsonFiles::File {
    fs::path path;
    fs::perms permissions{};
    std::shared_ptr<const std::string> newest;
    Amend amend = nullptr;
    std::uint64_t version = 0; // of `newest`
    // The last version that was given together with other files; 0 once that is on the disk. Until then the file is
    // written only in common.
    std::uint64_t joined = 0;
    bool writing = false;
    bool failed = false;
    struct Waiting {
        std::uint64_t version;
        Done done;
    };
    std::vector<Waiting> waiting;
};

// One version of a file, for a worker.
struct JsonFiles::State {
    fs::path path;
    fs::perms permissions{};
    std::shared_ptr<const std::string> text;
    Amend amend = nullptr;
    std::uint64_t version = 0;
};

JsonFiles::JsonFiles(fs::path root, Workers& workers)
    : root_(std::move(root)), mark_(std::make_shared<const FolderMark>(root_)), workers_(workers) {
    finish_common_write(root_, *mark_);
}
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
    if (joining_) file->joined = file->version;
    if (!file->writing && file->joined == 0) start(key, *file);
}

void JsonFiles::together(const std::function<void()>& writes) {
    struct Scope {
        bool& joining;
        bool before;
        ~Scope() { joining = before; }
    };
    {
        const Scope scope{joining_, std::exchange(joining_, true)};
        writes();
    }
    start_common_write();
}

void JsonFiles::start(const std::string& key, File& file) {
    file.writing = true;
    file.failed = false;
    workers_.run(
        [mark = mark_, path = file.path, text = file.newest, permissions = file.permissions, amend = file.amend] {
            return error_of(*mark, [&] { replace_file(path, *text, permissions, amend, *mark); });
        },
        [this, key, version = file.version](const std::string& error) {
            finished(key, version, error);
            start_common_write(); // it may have waited for this file
        });
}

// However many trades they come from, the newest states of all joined files belong together.
std::vector<JsonFiles::State> JsonFiles::joined_states() const {
    std::vector<State> states;
    for (const auto& [key, file] : files_) {
        if (file->joined != 0)
            states.push_back({file->path, file->permissions, file->newest, file->amend, file->version});
    }
    return states;
}

void JsonFiles::write_states(const fs::path& root, const std::vector<State>& states, const FolderMark& mark) {
    std::vector<FileText> texts;
    for (const State& state : states) {
        texts.push_back({state.path, final_text(state.path, *state.text, state.amend), state.permissions});
    }
    write_in_common(root, texts, mark);
}

void JsonFiles::start_common_write() {
    if (joining_ || writing_in_common_ || common_write_failed_) return;
    const std::vector<State> states = joined_states();
    // An older state that a worker still has in hand must not land on top of this one.
    const auto is_busy = [this](const State& state) { return files_.at(state.path.string())->writing; };
    if (states.empty() || std::any_of(states.begin(), states.end(), is_busy)) return;
    for (const State& state : states) files_.at(state.path.string())->writing = true;
    writing_in_common_ = true;
    workers_.run(
        [mark = mark_, root = root_, states] { return error_of(*mark, [&] { write_states(root, states, *mark); }); },
        [this, states](const std::string& error) { finished_common_write(states, error); });
}

void JsonFiles::finished_common_write(const std::vector<State>& states, const std::string& error) {
    for (const State& state : states) {
        File& file = *files_.at(state.path.string());
        if (error.empty() && file.joined <= state.version) file.joined = 0;
        finished(state.path.string(), state.version, error);
    }
    writing_in_common_ = false;
    common_write_failed_ = !error.empty();
    start_common_write();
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
        if (file.joined == 0) start(key, file);
    } else if (on_disk) {
        files_.erase(key);
    }
    for (const File::Waiting& waiting : told) waiting.done(on_disk);
}

void JsonFiles::give_up(const fs::path& path) {
    const auto file = files_.find(path.string());
    if (file != files_.end() && file->second->failed && !file->second->writing) files_.erase(file);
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
        if (file->failed && !file->writing && file->joined == 0) start(key, *file);
    }
    common_write_failed_ = false;
    start_common_write();
}

std::size_t JsonFiles::finish() {
    workers_.finish();
    std::size_t failures = 0;
    const auto write = [&](std::size_t files, const auto& work) {
        const std::string error = error_of(*mark_, work);
        if (error.empty()) return;
        log_line("[SAVE][ERR] {}", error);
        failures += files;
    };
    const std::vector<State> joined = joined_states();
    if (!joined.empty()) write(joined.size(), [&] { write_states(root_, joined, *mark_); });
    for (const auto& [key, file] : files_) {
        if (file->joined != 0) continue;
        write(1, [this, f = file.get()] { replace_file(f->path, *f->newest, f->permissions, f->amend, *mark_); });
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

} // namespace qm
