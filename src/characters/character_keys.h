// The keys under which the fields of a character travel and rest. They are one table, a row a key: in a snapshot, in
// the server's record, in what a client reports and in what the others hear, a field is what its row says.
#pragma once

#include <array>
#include <span>
#include <string_view>

#include "characters/reported_values.h"
#include "characters/snapshot_forms.h"

namespace qm {

// Who uses a key of a snapshot, in columns as in a listing of files: "wn-" is written and read into a new character,
// and an update passes it by.
enum class Use : std::size_t {
    write,         // w  to_dict
    new_character, // n  player_from_dict
    update,        // u  apply_player_update
};
struct Uses {
    consteval Uses(const char (&columns)[4]) {
        for (std::size_t i = 0; i < allowed.size(); ++i) {
            if (columns[i] != '-' && columns[i] != "wnu"[i]) throw "a letter stands in the wrong column";
            allowed[i] = columns[i] != '-';
        }
    }
    bool include(Use use) const { return allowed[static_cast<std::size_t>(use)]; }
    std::array<bool, 3> allowed{};
};

// What a client reports together, and what it is told of together.
enum class KeyGroup {
    who,
    growth, // level, experience, gold, strength: a client hears of its own by numbered changes alone
    vitals,
    gear,
    bag,
    magic,
    skills,
    lore,  // what he has learned and done
    place, // and whether a fight keeps him there
    hair,
    look,
    account,
};

// Whom the server tells of a field. A key that stands in no row is a matter of his own, too.
enum class HeardBy {
    himself, // he gets his whole record at his login, and what the server changes in it
    party,   // and himself
    everybody,
};

struct CharacterKey {
    std::string_view name;
    KeyGroup group;
    Uses uses;
    std::string_view newcomer;                     // what a new record has, as JSON; or one of the two words below
    ReportedValue (*reported)(const json::value&); // what the record takes of a report; nullptr: it takes no word of it
    HeardBy heard_by;
    snapshot::Form form; // how a Player holds it; none for what only the server's record has

    static constexpr std::string_view AS_PLAYER = "as a new Player has it", LACKS_IT = "";
};

// In the order in which a snapshot is written. The counters of the statuses come after them: see rules/status.h.
std::span<const CharacterKey> character_keys();
// The row of a key; nullptr for what is no key of a character.
const CharacterKey* character_key(std::string_view name);
bool belongs_to(std::string_view name, KeyGroup group);
// Whom the server tells of a field, also of the statuses, which everybody may see.
HeardBy who_hears_of(std::string_view name);

} // namespace qm
