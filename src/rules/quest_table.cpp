/*
 * Holds the built-in quests as constant rows and turns them into quest definitions. Each row has a
 * Kind, which supplies the category, giver, daily tag and repeatability, and adds its own goals,
 * rewards, level and texts. default_quest_defs walks the rows once from top to bottom and on the
 * way ties a story to the one before it, so the order of the rows is part of the data.
 * map_of_quest reads the same rows directly and doesn't need the definitions to have been built.
 */
#include "rules/quest_table.h"

#include <algorithm>

namespace qm {
namespace {

struct Kind {
    const char *category, *giver, *daily_tag;
    bool repeatable;
};
constexpr Kind STORY{"Story", "Reke", "", false};
constexpr Kind BOUNTY{"Repeatable", "Bounty Board", "", true};
// The two daily kinds differ in their tag alone. Neither is marked repeatable; that flag is set
// for bounties.
constexpr Kind STARTER{"Daily", "Daily Board", "starter", false};
constexpr Kind ADVANCED{"Daily", "Daily Board", "advanced", false};

// Rows are filled by position, so the fields must keep the order of the columns in ROWS.
// Neighbours of one type, such as exp and gold or location and map, could change places without an
// error from the compiler.
struct Row {
    Kind kind;
    const char* id;
    std::int64_t exp, gold, min_level;
    const char *location, *map;
    // A row with one goal leaves the second slot zeroed, with a null monster. A third goal needs a
    // larger array.
    struct {
        const char* monster;
        std::int64_t count;
    } goals[2];
    const char *title, *description;
};

// clang-format off
constexpr Row ROWS[] = {
    // kind    id                     exp gold  lvl location          map           goals
    {STORY,    "story_a",             50,  20,  1, "Wendlemoor",     "route1",     {{"Slime", 3}},
               "A Strange Beginning",         "Speak with Reke and then prove yourself."},
    {STORY,    "story_b",             80,  30,  1, "Forest Road",    "route2",     {{"Wolf", 5}},
               "Growing Pains",               "Cull the wolves threatening the road."},
    {STORY,    "story_c",            120,  50,  1, "High Cliffs",    "route1",     {{"Hawk", 8}},
               "A Hawk-To-Ya",                "Catch and kill some Hawks, their pretty fast though."},
    {STORY,    "story_d",            160,  60,  6, "Old Ruins",      "cave1",      {{"Bat", 6}},
               "Rattle in the Crypt",         "Something is stirring in the old ruins. Clear the bats."},
    {STORY,    "story_e",            220,  80,  8, "Crypt Depths",   "cave1",      {{"Spider", 6}, {"Poison Spider", 3}},
               "Webs of the Dead",            "The crypt is crawling with spiders. Cut a path."},
    {STORY,    "story_f",            600, 200, 10, "Crypt Throne",   "cave1",      {{"Skeleton King", 1}},
               "Crown of Bones",              "Face the Skeleton King and end the haunting."},
    {STORY,    "story_g",            200,  70, 10, "Forest Road",    "route2",     {{"Wolf", 8}},
               "Howls on the Road",           "The packs are getting bolder. Thin the wolves."},
    {STORY,    "story_h",            260,  90, 12, "Stone Pass",     "forest",     {{"Orc", 6}},
               "War Dogs",                    "Orc handlers are driving the packs. Break them."},
    {STORY,    "story_i",            900, 280, 14, "Hound Gate",     "caveroute1", {{"Cerberus", 1}},
               "Gates of the Hound",          "Confront Cerberus and seal the path."},
    {STORY,    "story_j",            240,  80, 14, "Ashen Fields",   "caveroute2", {{"Imp", 8}},
               "Cinders at Dusk",             "The air is thick with embers. Drive off the imps."},
    {STORY,    "story_k",            340, 120, 16, "Scorched Basin", "caveroute3", {{"Dark Imp", 6}, {"Scorpion", 6}},
               "Burning Shadows",             "Dark imps swarm the sands. Hold the line."},
    {STORY,    "story_l",           1200, 350, 18, "Molten Hollow",  "caveroute3", {{"Giant Flame", 1}},
               "Heart of the Inferno",        "Extinguish the Giant Flame before it spreads."},
    {STORY,    "story_m",            360, 130, 18, "Gloomglade",     "forest",     {{"Treant", 4}, {"Fae", 6}},
               "Ancient Grove",               "The old forest stirs. Calm it by force."},
    {STORY,    "story_n",            460, 160, 20, "High Cliffs",    "route3",     {{"Troll", 6}, {"Hawk", 6}},
               "Mountain Trial",              "The peak is guarded by brutes. Push through."},
    {STORY,    "story_o",           2000, 600, 22, "Ancient Peak",   "route3",     {{"Dragon", 1}},
               "Skyfire",                     "Slay the Dragon and end the terror."},

    {BOUNTY,   "rep_slime_cleaner",   60,  25,  1, "Wendle Fields",  "route1",     {{"Slime", 10}},
               "Gelatinous Cleanup",          "Keep the fields clear of Slimes."},
    {BOUNTY,   "rep_goblin_raids",   120,  40,  1, "Old Road",       "route2",     {{"Goblin", 10}},
               "Goblin Raids",                "Push back the goblin raiding parties."},
    {BOUNTY,   "rep_wolf_cull",      140,  45,  1, "Forest Edge",    "route2",     {{"Wolf", 8}},
               "Wolf Cull",                   "Thin the wolf packs along the road."},

    {STARTER,  "daily_slime_1",      120,  28,  1, "Wendle Fields",  "route1",     {{"Slime", 12}},
               "Slime Sweep",                 "Sweep the fields for Slimes."},
    {STARTER,  "daily_snake_1",      130,  32,  1, "Brushlands",     "route1",     {{"Snake", 8}},
               "There's a Snake in my Boot",  "Drive away the snakes lurking in the brush."},
    {STARTER,  "daily_goblin_1",     150,  34,  1, "Goblin Camps",   "route2",     {{"Goblin", 8}},
               "Goblin Troubles",             "Break up the local goblin bands."},
    {STARTER,  "daily_hawk_1",       160,  38,  1, "Clifftops",      "route1",     {{"Hawk", 6}},
               "Talon Tally",                 "Clip the wings of some hawks."},
    {STARTER,  "daily_wolves_1",     170,  40,  1, "Forest Road",    "route2",     {{"Wolf", 6}},
               "Wolf Watch",                  "Thin the wolf packs."},

    {ADVANCED, "daily_troll_1",      220,  55,  1, "Broken Bridge",  "route3",     {{"Troll", 6}},
               "Bridge Business",             "Deal with the local troll menace."},
    {ADVANCED, "daily_orc_1",        190,  45,  1, "Deep Forest",    "forest",     {{"Orc", 10}},
               "Forest Echoes",               "Deal with the Orc swarm."},
    {ADVANCED, "daily_fae_1",        260,  60,  1, "Gloomglade",     "forest",     {{"Fae", 6}},
               "Gossamer Gloom",              "Disperse the troublesome fae."},
    {ADVANCED, "daily_squir_1",      240,  52,  1, "Dark Hollows",   "caveroute1", {{"Squir", 12}},
               "Skittering Shadows",          "They’re fast… keep up and keep count."},
    {ADVANCED, "daily_dragon_1",    1000, 300,  1, "Ancient Peak",   "route3",     {{"Dragon", 1}},
               "Dragon Hunt",                 "Face the dragon (bring friends)."},
};
// clang-format on

} // namespace

// The map isn't copied into the Quest, so it is looked up in the table by the exact id: "story_e"
// gives "cave1", an unknown id an empty text. The view points to a literal and stays valid for the
// whole run.
std::string_view map_of_quest(std::string_view id) {
    const auto row = std::ranges::find(ROWS, id, &Row::id);
    return row == std::end(ROWS) ? "" : row->map;
}

QuestDefs default_quest_defs() {
    QuestDefs defs;
    for (const Row& row : ROWS) {
        Quest quest;
        quest.id = row.id;
        quest.title = row.title;
        quest.description = row.description;
        for (const auto& goal : row.goals) {
            // A null monster marks an unused slot: "story_e" gets two goals, 6 of "Spider" and 3
            // of "Poison Spider", while "story_a" gets one.
            if (goal.monster) quest.goals.push_back({goal.monster, goal.count});
        }
        quest.rewards = {{"exp", row.exp}, {"gold", row.gold}};
        quest.repeatable = row.kind.repeatable;
        quest.daily_tag = row.kind.daily_tag;
        quest.giver = row.kind.giver;
        quest.location = row.location;
        quest.category = row.kind.category;
        quest.min_level = row.min_level;
        // When story_b has been filled, story_a is the last in defs and gets "story_b" as its
        // next_id. This works because the stories stand together at the top of the table, in the
        // order of their chain; a row of another kind between two of them would receive the link
        // instead. Ask is_story() after the fields are set, and make the link before the quest is
        // added, while back() is still the predecessor.
        if (quest.is_story() && !defs.empty()) defs.back().next_id = quest.id;
        // The quest is moved from, so it mustn't be read after this; its id was copied into the
        // link above.
        defs.push_back(std::move(quest));
    }
    return defs;
}

} // namespace qm
