/*
 * Judges from a character's record whether it is linked to a Discord account, and keeps that link
 * when the record is written anew. The table `SIGNS` pairs each key with the test that its value
 * must pass, and one passing sign is enough. `is_linked` and `with_link_from` both go through it,
 * so a key added there counts for both.
 */
#include "server/store/account_link.h"

#include <algorithm>
#include <array>
#include <map>

#include "base/log.h"
#include "base/text.h"
#include "base/words.h"
#include "server/store/json_files.h"

namespace qm {
namespace {

std::string word_in(const json::value& value) { return lower(trim(as_text(value).value_or(""))); }

bool linked_status(const json::value& value) {
    return is_one_of(word_in(value), {"linked", "verified", "connected", "active"});
}
// Words that stand for nothing, such as "none", don't count as an account even though they are
// text.
bool names_an_account(const json::value& value) {
    return as_bool(value) && !is_one_of(word_in(value), {"", "0", "none", "null"});
}

struct Sign {
    std::string_view key;
    bool (*says_linked)(const json::value&);

    // Gives null when the key is missing as well as when its value fails the test. The pointer
    // leads into `record` and must not outlive it.
    const json::value* in(const json::object& record) const {
        const json::value* value = find(record, key);
        return value && says_linked(*value) ? value : nullptr;
    }
};

constexpr std::array SIGNS{
    Sign{"discord_linked", link_flag},           Sign{"discord_link_status", linked_status},
    Sign{"discord_user_id", names_an_account},   Sign{"discord_id", names_an_account},
    Sign{"discord_member_id", names_an_account}, Sign{"discord_account_id", names_an_account},
    Sign{"discord_snowflake", names_an_account},
};

} // namespace

bool link_flag(const json::value& value) {
    // Text counts by its word, so "off" or "false" is no link.
    if (value.is_string()) return is_one_of(word_in(value), {"1", "true", "yes", "y", "on", "enabled"});
    return value.is_primitive() && as_bool(value);
}

bool is_linked(const json::object& record) {
    return std::any_of(SIGNS.begin(), SIGNS.end(), [&](const Sign& sign) { return sign.in(record); });
}

// Who turns the reminders off may have given his code to the bot a moment before.
bool awaits_link(const json::object& record) {
    return (bool_or(record, LINK_PENDING, false) || bool_or(record, LINK_DECLINED, false)) && !is_linked(record);
}

std::string with_link_from(const fs::path& file, std::string text) {
    // No link is worth a character that isn't saved.
    guarded("[LINK][WARN]", [&] {
        const auto stored = read_json_file(file);
        if (!stored || !stored->is_object() || !is_linked(stored->get_object())) return;
        json::value record = parse_json(text);
        for (const Sign& sign : SIGNS) {
            // Only signs that pass are copied, and they replace what the new text holds under the
            // same key.
            if (const json::value* value = sign.in(stored->get_object())) record.as_object()[sign.key] = *value;
        }
        // `text` changes only in this last step. If reading or parsing fails before, the caller
        // gets back what he gave.
        text = write_json(record);
    });
    return text;
}

std::vector<std::string> who_shares_a_code(const fs::path& records) {
    struct Group {
        int size = 0;
        std::vector<std::string> unlinked;
    };
    std::map<std::string, Group> groups;
    std::vector<std::string> files;
    guarded("[LINK][WARN]", [&] { files = files_below(records); });
    for (const std::string& file : files) {
        // Each file has a guard of its own, so one that can't be read doesn't end the count of the
        // others.
        guarded("[LINK][WARN]", [&] {
            const auto record = read_json_file(records / file);
            if (!record || !record->is_object()) return;
            Group& group = groups[text_or(record->get_object(), "uuid", "")];
            ++group.size;
            if (!is_linked(record->get_object())) group.unlinked.push_back(fs::path(file).stem().string());
        });
    }
    std::vector<std::string> names;
    for (const auto& [code, group] : groups) {
        // Linked characters count for the size but aren't named: of three files with one code, one
        // of them linked, the other two are returned.
        if (group.size > 1) names.insert(names.end(), group.unlinked.begin(), group.unlinked.end());
    }
    return names;
}

} // namespace qm
