#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "base/json.h"
#include "server/common/session_id.h"

namespace qm {

// One character as the server keeps it: a JSON object, so that whatever a newer or older client put into it is carried
// along and saved. Where he stands changes four times a second and is kept beside the object; the keys "map", "x", "y",
// "direction" and "_places" never stand in it.
//
// Two counters tell what has to be made anew: `revision` counts every change except steps and dates the public texts,
// `changes` counts every change and dates the file.
class PlayerRecord {
public:
    // Throws when the position is no number. `name` is the account's name as registered.
    PlayerRecord(std::string name, json::object fields);

    // The character's name, which is the player id in all packets.
    const std::string& name() const { return name_; }
    // The connection of whoever plays the character.
    SessionId session;
    // The character's play time is counted up to here. Nothing before he has come into the game.
    Tick played_until{};

    std::int64_t x() const { return x_; }
    std::int64_t y() const { return y_; }
    std::int64_t direction() const { return direction_; } // 0 down, 1 up, 2 right, 3 left
    const std::string& map() const { return map_; }       // "data/maps/<id>.json"; changed by the PlayerTable
    const std::string& map_key() const { return map_key_; }
    void stand_at(std::int64_t x, std::int64_t y);
    void face(std::int64_t direction);

    // The value under a key; absent and null read alike.
    const json::value* find(std::string_view key) const { return qm::find(fields(), key); }
    std::int64_t whole(std::string_view key, std::int64_t fallback = 0) const {
        return int_or(fields(), key, fallback);
    }
    std::string text(std::string_view key) const { return text_or(fields(), key, ""); }
    bool flag(std::string_view key) const { return bool_or(fields(), key, false); }
    std::int64_t hp() const { return whole("hp"); }
    const json::object& fields() const { return fields_.get_object(); }

    // About as many bytes as `to_text` makes, without making them.
    std::size_t size() const;

    // Writing the value that is there already changes nothing, and says so: false.
    bool set(std::string_view key, json::value value);
    // The same for what comes from outside. False when the record would be larger than so many bytes, and than before.
    bool set_within(std::size_t most, std::string_view key, json::value value);
    void erase(std::string_view key);
    // The object or list under this key, to be changed in place; anything else there is replaced by an empty one.
    json::object& edit_object(std::string_view key);
    json::array& edit_array(std::string_view key);

    // The fields that have changed since the last `told`. So others hear of what the server itself has changed, too,
    // with the next report of his.
    const std::vector<std::string>& news() const { return news_; }
    void told() { news_.clear(); }

    std::uint64_t revision() const { return revision_; }
    std::uint64_t changes() const { return changes_; }
    // How often the character has moved in his whole life. Tells which of two stored places is the newer one.
    std::int64_t places() const { return places_; }

    // `changes` and `revision` as they were when the store last got the record, and when that was.
    std::uint64_t saved_changes = 0, saved_revision = 0;
    Tick saved_at{};
    std::size_t saved_bytes = 0;

    // The whole record as it is saved, and its place alone, as the last members of an object.
    std::string to_text() const;
    void append_place(std::string& text) const;

    // Texts that are expensive to make and asked for often; see public_record.h.
    struct KeptText {
        std::uint64_t revision = 0;
        std::string text;
    };
    mutable KeptText public_text, brief_text;

private:
    friend class PlayerTable;
    void go_to_map(std::string_view map);
    void changed(std::string_view key);
    void edited(std::string_view key) { changed(key), size_.reset(); }
    void moved() { ++places_, ++changes_; }

    std::string name_;
    json::value fields_; // an object
    std::string map_, map_key_;
    std::int64_t x_ = 0, y_ = 0, direction_ = 0, places_ = 0;
    std::uint64_t revision_ = 1, changes_ = 1;
    std::vector<std::string> news_;           // keys
    mutable std::optional<std::size_t> size_; // of the fields; nothing: it has to be counted anew
};

} // namespace qm
