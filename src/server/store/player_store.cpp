#include "server/store/player_store.h"

#include <fmt/format.h>

#include <system_error>
#include <utility>

#include "base/log.h"
#include "base/random.h"
#include "base/text.h"
#include "server/store/account_link.h"
#include "server/store/accounts.h"

namespace qm {
namespace {

constexpr auto RECORD_PERMISSIONS = fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read;

// What a killed server was writing.
void remove_drafts(const fs::path& folder) {
    const std::size_t length = new_uuid().size() + std::string_view("..tmp").size();
    for (const auto& entry : fs::directory_iterator(folder)) {
        const std::string name = entry.path().filename().string();
        std::error_code ignored;
        if (name.size() == length && name.starts_with('.') && name.ends_with(".tmp")) fs::remove(entry, ignored);
    }
}

// Whatever the letter case. A folder that can't be read may hold anything.
bool may_hold(const fs::path& folder, std::string_view file) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (equal_ignoring_case(entry->path().filename().string(), file)) return true;
    }
    return error && fs::is_directory(folder, error);
}

PlayerStore::Loaded read_record(const fs::path& path, const FolderMark& folder, std::optional<std::string> text) {
    using Kind = PlayerStore::Loaded::Kind;
    try {
        if (!text) {
            folder.check();
            text = read_file(path);
            folder.check(); // it may have gone in between
        }
        if (!text) return {};
        json::value value = parse_json(*text);
        if (!value.is_object()) return {Kind::unreadable, {}, "not a JSON object"};
        return {Kind::found, std::move(value.get_object()), {}};
    } catch (const std::exception& error) {
        return {Kind::unreadable, {}, error.what()};
    }
}

} // namespace

PlayerStore::PlayerStore(const fs::path& root, JsonFiles& files, Workers& workers)
    : folder_(root / "players"), places_file_(root / "places.json"), files_(files), workers_(workers) {
    remove_drafts(root);
    remove_drafts(folder_);
    // At worst everybody stands where his own record says.
    guarded("[LOAD][WARN]", [this] { read_places(); });
}

void PlayerStore::read_places() {
    const auto places = read_json_file(places_file_);
    if (!places) return;
    if (!places->is_object()) throw JsonError(places_file_.string() + " is not a JSON object");
    for (const auto& [name, place] : places->get_object()) {
        if (!place.is_object()) continue;
        places_[std::string(name)] = {int_or(place.get_object(), "_places", 0), write_json(place)};
    }
}

void PlayerStore::apply_place(const std::string& name, json::object& fields) const {
    const auto place = places_.find(name);
    if (place == places_.end() || place->second.count <= int_or(fields, "_places", 0)) return;
    const json::value newer = parse_json(place->second.fields);
    for (const auto& [key, value] : newer.as_object()) fields[key] = value;
}

void PlayerStore::save_place(PlayerRecord& record) {
    record.saved_changes = record.changes();
    std::string text = "{";
    record.append_place(text);
    text += fmt::format(",\"_places\":{}}}", record.places());
    places_[record.name()] = {record.places(), std::move(text)};
    places_changed_ = true;
}

void PlayerStore::write_places() {
    if (!std::exchange(places_changed_, false)) return;
    std::string text;
    for (const auto& [name, place] : places_) {
        text += text.empty() ? '{' : ',';
        append_json(text, json::value(name));
        text += ':';
        text += place.fields;
    }
    files_.write(places_file_, text.empty() ? "{}" : text + '}', RECORD_PERMISSIONS);
}

fs::path PlayerStore::path_of(std::string_view name) const { return folder_ / (std::string(name) + ".json"); }

void PlayerStore::load(const std::string& name, std::function<void(Loaded)> done) {
    if (!valid_username(name)) return workers_.run([] { return Loaded{}; }, std::move(done));

    const fs::path path = path_of(name);
    const std::string* newest = files_.waiting(path);
    workers_.run(
        [path, mark = files_.mark(), waiting = newest ? std::optional(*newest) : std::nullopt] {
            return read_record(path, *mark, waiting);
        },
        [this, name, path, writes = files_.writes(path), done = std::move(done)](Loaded loaded) {
            if (files_.writes(path) != writes) return load(name, done); // saved meanwhile
            if (loaded.kind == Loaded::Kind::unreadable) log_line("[LOAD][ERR] {}: {}", path.string(), loaded.error);
            if (loaded.kind == Loaded::Kind::found) apply_place(name, loaded.fields);
            done(std::move(loaded));
        });
}

void PlayerStore::save(PlayerRecord& record, Tick now, JsonFiles::Done done) {
    if (!valid_username(record.name())) {
        log_line("[SAVE][ERR] no file can have the name of \"{}\"", escape_control(record.name()));
        if (done) done(false);
        return;
    }
    record.saved_changes = record.changes();
    record.saved_revision = record.revision();
    record.saved_at = now;
    names_.insert(lower(record.name()));
    const auto place = places_.find(record.name());
    if (place != places_.end()) {
        // The record holds the newer place; the other one goes once that is on the disk.
        done = [this, name = record.name(), count = place->second.count, done = std::move(done)](bool on_disk) {
            const auto old = places_.find(name);
            if (on_disk && old != places_.end() && old->second.count == count) {
                places_.erase(old);
                places_changed_ = true;
            }
            if (done) done(on_disk);
        };
    }
    if (on_save) on_save(record);
    std::string text = record.to_text();
    record.saved_bytes = text.size();
    files_.write(path_of(record.name()), std::move(text), RECORD_PERMISSIONS, std::move(done),
                 awaits_link(record.fields()) ? with_link_from : nullptr);
}

void PlayerStore::give_up(std::string_view name) {
    names_.erase(lower(name));
    files_.give_up(path_of(name));
}

void PlayerStore::has(std::string_view name, std::function<void(bool)> done) {
    workers_.run(
        [folder = folder_, file = fmt::format("{}.json", name)] { return may_hold(folder, file); },
        [this, name = lower(name), done = std::move(done)](bool there) { done(there || names_.contains(name)); });
}

} // namespace qm
