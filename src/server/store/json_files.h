#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/files.h"
#include "base/json.h"
#include "server/common/workers.h"
#include "server/store/folder_mark.h"

namespace qm {

// Replaces the server's JSON files off the game's thread. Of several states of one file the newest is written last, and
// those between may be skipped. What has not reached the disk yet is read here, so nobody ever sees an older state.
//
// Nothing is written while the folder with the characters is away.
class JsonFiles {
public:
    // Finishes the common write that the last run may have left in `root`.
    JsonFiles(fs::path root, Workers& workers);
    ~JsonFiles();

    // Called when this state or a newer one is on the disk, or when writing it failed. A failed state is kept and
    // written with the next `retry`.
    using Done = std::function<void(bool on_disk)>;
    // Runs on the worker at the last moment, and may take something from the old file into the text that replaces it.
    using Amend = std::string (*)(const fs::path& file, std::string text);
    // `text` is JSON in its compact form; the file is indented for people who look into it.
    void write(const fs::path& path, std::string text, fs::perms permissions, Done done = nullptr,
               Amend amend = nullptr);

    // The files that `writes` writes reach the disk together or not at all, and no newer state of one of them comes
    // before. They must lie below the root.
    void together(const std::function<void()>& writes);

    // Forgets a state that could not be written.
    void give_up(const fs::path& path);

    // For who reads there, on a worker.
    const std::shared_ptr<const FolderMark>& mark() const { return mark_; }

    // The newest state that is not on the disk yet, or nullptr.
    const std::string* waiting(const fs::path& path) const;
    // How often the file was given here. A reader on a worker compares it before and after, to know whether what he
    // read is still the newest.
    std::uint64_t writes(const fs::path& path) const;

    void retry();
    // For the end of the program: returns when everything is on the disk, with the number of files that could not be
    // written.
    std::size_t finish();

private:
    struct File;
    void start(const std::string& key, File& file);
    void finished(const std::string& key, std::uint64_t version, const std::string& error);
    struct State;
    std::vector<State> joined_states() const;
    static void write_states(const fs::path& root, const std::vector<State>& states, const FolderMark& mark);
    void start_common_write();
    void finished_common_write(const std::vector<State>& states, const std::string& error);

    const fs::path root_;
    const std::shared_ptr<const FolderMark> mark_;
    bool joining_ = false;             // within `together`
    bool writing_in_common_ = false;   // one at a time
    bool common_write_failed_ = false; // the next one waits for `retry`
    Workers& workers_;
    std::unordered_map<std::string, std::unique_ptr<File>> files_;
    std::unordered_map<std::string, std::uint64_t> writes_;
};

// Nothing when there is no such file. Throws with its name when it cannot be read.
std::optional<json::value> read_json_file(const fs::path& path);

} // namespace qm
