#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_set>

#include "server/store/json_files.h"
#include "server/store/player_record.h"

namespace qm {

// The characters on the disk: players/<name>.json. A file that cannot be read is left alone, and whoever asked for it
// is told so; no fault ever replaces a character by a new one.
//
// While the folder is away, nobody is taken for a newcomer, and nothing is written.
//
// Steps are what changes most. Hundreds of people who only walk would keep the disk busy with their whole records, so
// their places are written together, to places.json, until something else of them changes.
class PlayerStore {
public:
    PlayerStore(const fs::path& root, JsonFiles& files, Workers& workers);

    struct Loaded {
        enum class Kind { found, absent, unreadable } kind = Kind::absent;
        json::object fields;
        std::string error;
    };
    // Calls `done` later, with the newest state there is: nothing is saved between reading it and the call. For names
    // that no account can have there is nothing.
    void load(const std::string& name, std::function<void(Loaded)> done);

    void save(PlayerRecord& record, Tick now, JsonFiles::Done done = nullptr);
    // How often he was saved since the start.
    std::uint64_t saves(std::string_view name) const { return files_.writes(path_of(name)); }
    // Sees each record that is saved.
    std::function<void(const PlayerRecord&)> on_save;

    // For a new character that could not be saved: his name is free again.
    void give_up(std::string_view name);

    // Saves the place alone. It is on its way to the disk after `write_places`.
    void save_place(PlayerRecord& record);
    void write_places();

    // Tells later whether there is a record of this name, whatever the letter case. It looks at the folder, where an
    // operator may have put one back since the start.
    void has(std::string_view name, std::function<void(bool)> done);

private:
    struct Place {
        std::int64_t count = 0; // PlayerRecord::places
        std::string fields;     // JSON
    };

    fs::path path_of(std::string_view name) const;
    void read_places();
    void apply_place(const std::string& name, json::object& fields) const;

    fs::path folder_, places_file_;
    std::map<std::string, Place> places_;
    bool places_changed_ = false;
    JsonFiles& files_;
    Workers& workers_;
    std::unordered_set<std::string>
        names_; // of those saved since the start, whose files may be on their way; in lower case
};

} // namespace qm
