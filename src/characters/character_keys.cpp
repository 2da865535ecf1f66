#include "characters/character_keys.h"

#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "characters/hair.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "model/job_class.h"
#include "rules/status.h"

namespace qm {
namespace {

std::string style_or_yellow(std::string_view style) {
    std::string name = lower(trim(style));
    return name.empty() ? "yellow" : name;
}
std::string lower_trimmed(std::string_view text) { return lower(trim(text)); }

// Far beyond every map, and small enough to be counted in pixels.
constexpr std::int64_t MAX_TILE = 1'000'000;

json::value abilities(const std::vector<AbilityPtr>& list) {
    json::array result;
    result.reserve(list.size());
    for (const AbilityPtr& ability : list) result.push_back(ability->to_dict());
    return result;
}

constexpr KeyGroup WHO = KeyGroup::who, GROWTH = KeyGroup::growth, VITALS = KeyGroup::vitals, GEAR = KeyGroup::gear,
                   BAG = KeyGroup::bag, MAGIC = KeyGroup::magic, SKILL = KeyGroup::skills, LORE = KeyGroup::lore,
                   PLACE = KeyGroup::place, HAIR = KeyGroup::hair, LOOK = KeyGroup::look, ACCOUNT = KeyGroup::account;
constexpr HeardBy HIMSELF = HeardBy::himself, PARTY = HeardBy::party, ALL = HeardBy::everybody;
constexpr std::string_view SAME = CharacterKey::AS_PLAYER, LACKS = CharacterKey::LACKS_IT,
                           QUESTS = R"({"active": {}, "completed": {}})";

} // namespace

std::span<const CharacterKey> character_keys() {
    using namespace snapshot;
    namespace as = reported;
    using P = Player;
    using A = Appearance;
    using S = StaffRole;
    using C = CommunityLink;
    static const std::vector<CharacterKey> KEYS{
        // clang-format off
        // key                     group    use    newcomer of a report     heard by as a Player holds it

        // Who he is. An update never changes it.
        {"player_id",              WHO,     "wn-", LACKS,  nullptr,         HIMSELF, text(&P::id)},
        {"uuid",                   WHO,     "wn-", LACKS,  nullptr,         HIMSELF, text(&P::uuid)},
        {"username",               WHO,     "wnu", LACKS,  nullptr,         ALL,     text(&P::name)},
        {"name",                   WHO,     "-nu", LACKS,  nullptr,         HIMSELF,
            older_than("username", text(&P::name))},
        {"race",                   WHO,     "-n-", SAME,   nullptr,         HIMSELF, text(&P::race)},

        // Progress.
        {"level",                  GROWTH,  "wnu", SAME,   as::number,      ALL,     whole({1, MAX_LEVEL}, &P::level)},
        {"exp",                    GROWTH,  "wnu", "0",    as::number,      PARTY,
            whole({-MAX_EXP, MAX_EXP}, &P::exp)},
        {"total_exp",              GROWTH,  "wnu", LACKS,  as::number,      PARTY,
            whole(NOT_NEGATIVE, &P::total_exp)},
        {"gold",                   GROWTH,  "wnu", "500",  as::number,      PARTY,   whole(ANY, &P::gold)},
        {"jobclass",               GROWTH,  "wnu", SAME,   as::name,        ALL,     text_or_null(&P::jobclass)},
        {"professions",            LORE,    "wnu", SAME,   as::table,       PARTY,   professions()},
        {"skill_tree_ranks",       SKILL,   "wnu", SAME,   as::table,       PARTY,
            tally_or_null(&P::skill_tree_ranks)},
        {"skill_points_total",     SKILL,   "wnu", "0",    as::number,      PARTY,
            whole(NOT_NEGATIVE, &P::skill_points_total)},
        {"skill_points_available", LORE,    "w--", LACKS,  nullptr,         HIMSELF,
            derived(get_skill_points_available)},
        {"monster_kills",          LORE,    "wnu", SAME,   nullptr,         HIMSELF, tally_or_null(&P::monster_kills)},
        {"known_enemy_weaknesses", LORE,    "wnu", SAME,   as::weaknesses,  PARTY,   known_weaknesses()},
        {"boss_cooldowns",         LORE,    "wn-", SAME,   as::table,       HIMSELF, json_object(&P::boss_cooldowns)},

        // Strength. `stats` hold what the gear and its sets give, and the maxima what levels, classes and gear have given.
        // The abilities follow from the ranks. Whoever receives packets reads the maxima in them himself.
        {"hp",                     VITALS,  "wnu", "50",   as::number,      ALL,     whole(ANY, &P::hp)},
        {"mp",                     VITALS,  "wnu", "30",   as::number,      ALL,     whole(ANY, &P::mp)},
        {"max_hp",                 VITALS,  "wn-", LACKS,  as::number,      ALL,
            whole({1, MAX_POINTS}, &P::max_hp)},
        {"max_mp",                 VITALS,  "wn-", LACKS,  as::number,      ALL,
            whole({0, MAX_POINTS}, &P::max_mp)},
        {"stats",                  GROWTH,  "wnu", SAME,   as::table,       PARTY,   tally(&P::stats)},
        {"magic",                  MAGIC,   "w--", "[]",   as::list,        PARTY,
            derived([](const P& p) { return abilities(p.magic); })},
        {"skills",                 SKILL,   "w--", "[]",   as::list,        PARTY,
            derived([](const P& p) { return abilities(p.skills); })},
        {"boost_points",           VITALS,  "wn-", LACKS,  nullptr,         HIMSELF, whole(ANY, &P::boost_points)},
        {"boost_max",              VITALS,  "wn-", LACKS,  nullptr,         HIMSELF, positive(&P::boost_max)},
        {"in_combat",              PLACE,   "wnu", SAME,   as::flag,        ALL,     flag(&P::in_combat)},
        // Beside them "status_poison" and its like hold the turns left of each status: see rules/status.h.

        // What he carries and wears. Old records and readers have "armor" in place of the chest, and "accessory" in
        // place of both accessories.
        {"inventory",              BAG,     "wnu", SAME,   as::items,       HIMSELF, inventory()},
        {"weapon",                 GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::weapon))},
        {"offhand",                GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::offhand))},
        {"helmet",                 GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::helmet))},
        {"chest",                  GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::chest))},
        {"gloves",                 GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::gloves))},
        {"legs",                   GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::legs))},
        {"boots",                  GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::boots))},
        {"lantern",                GEAR,    "wnu", SAME,   as::item,        ALL,     spares(worn(GearSlot::lantern))},
        {"accessory1",             GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::accessory1))},
        {"accessory2",             GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::accessory2))},
        {"armor",                  GEAR,    "wnu", SAME,   as::item,        PARTY,
            older_than("chest", spares(worn_in_one_of(GearSlot::chest, GearSlot::chest)))},
        {"accessory",              GEAR,    "wnu", SAME,   as::item,        PARTY,
            older_than("accessory1", spares(worn_in_one_of(GearSlot::accessory1, GearSlot::accessory2)))},
        {"vanity_head",            GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::vanity_head))},
        {"vanity_body",            GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::vanity_body))},
        {"vanity_legs",            GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::vanity_legs))},
        {"vanity_weapon",          GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::vanity_weapon))},
        {"vanity_offhand",         GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::vanity_offhand))},
        {"vanity_cape",            GEAR,    "wnu", SAME,   as::item,        ALL,
            spares(worn(GearSlot::vanity_cape))},

        // Where he stands. Whoever sends the epoch of his map sets it himself, and whoever receives packets knows which
        // of them are stale.
        {"x",                      PLACE,   "wn-", LACKS,  nullptr,         ALL,
            whole({-MAX_TILE, MAX_TILE}, &P::x)},
        {"y",                      PLACE,   "wn-", LACKS,  nullptr,         ALL,
            whole({-MAX_TILE, MAX_TILE}, &P::y)},
        {"map",                    PLACE,   "wn-", LACKS,  nullptr,         ALL,     text_or_null(&P::map)},
        {"direction",              PLACE,   "wnu", LACKS,  nullptr,         ALL,     direction()},
        {"map_epoch",              PLACE,   "w--", LACKS,  nullptr,         ALL,
            derived([](const P&) { return 0; })},

        // How he looks.
        {"sprite_path",            LOOK,    "wnu", SAME,   nullptr,         ALL,
            resets(asset_path(&P::look, &A::sprite_path))},
        {"sprite_rev",             LOOK,    "wnu", SAME,   nullptr,         ALL,
            resets(whole(ANY, &P::look, &A::sprite_rev))},
        {"hair_style",             HAIR,    "wnu", SAME,   as::name,        ALL,
            normal_text(canonical_hair_style, &P::look, &A::hair_style)},
        {"hair_color",             HAIR,    "wnu", SAME,   as::colour,      ALL,
            resets(colour(&P::look, &A::hair_color))},
        {"color_overlay",          LOOK,    "wnu", SAME,   as::overlay,     ALL,     resets(colour_overlay())},
        {"invis",                  LOOK,    "wnu", SAME,   as::flag,        ALL,     flag(&P::look, &A::invis)},
        {"aura_enabled",           LOOK,    "wnu", SAME,   nullptr,         ALL,     flag(&P::look, &A::aura_enabled)},
        {"aura_style",             LOOK,    "wnu", SAME,   nullptr,         ALL,
            resets(normal_text(style_or_yellow, &P::look, &A::aura_style))},
        {"chat_text_color",        LOOK,    "wnu", SAME,   as::colour,      ALL,
            resets(colour(&P::look, &A::chat_text_color))},
        {"chat_bubble_color",      LOOK,    "wnu", SAME,   as::colour,      ALL,
            resets(colour(&P::look, &A::chat_bubble_color))},
        {"premium_owned_skins",    LORE,    "wnu", SAME,   as::owned_skins, PARTY,
            cosmetics(premium_skins, &A::premium_owned_skins)},
        {"premium_selected_skin",  LOOK,    "wnu", SAME,   as::skin,        ALL,
            resets(cosmetic(premium_skins, &A::premium_selected_skin))},
        {"premium_owned_familiars",LORE,    "wnu", SAME,   as::owned_familiars,PARTY,
            cosmetics(premium_familiars, &A::premium_owned_familiars)},
        {"premium_selected_familiar",LOOK,    "wnu", SAME,   as::familiar,    ALL,
            resets(cosmetic(premium_familiars, &A::premium_selected_familiar))},

        // What only the server may say. A character never claims it for himself, so it isn't written. Who is of the staff
        // stands in no record, and is told beside it.
        {"is_gm",                  ACCOUNT, "-nu", LACKS,  nullptr,         HIMSELF, flag(&P::staff, &S::is_gm)},
        {"is_mod",                 ACCOUNT, "-nu", LACKS,  nullptr,         HIMSELF, flag(&P::staff, &S::is_mod)},
        {"staff_role",             ACCOUNT, "-nu", LACKS,  nullptr,         HIMSELF,
            normal_text(lower_trimmed, &P::staff, &S::staff_role)},
        {"title",                  ACCOUNT, "-nu", LACKS,  nullptr,         HIMSELF,
            normal_text(trim, &P::staff, &S::title)},
        {"chat_tag",               ACCOUNT, "-nu", LACKS,  nullptr,         HIMSELF,
            normal_text(trim, &P::staff, &S::chat_tag)},
        {"discord_linked",         ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF, flag(&P::community, &C::linked)},
        {"discord_user_id",        ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF, text(&P::community, &C::user_id)},
        {"discord_id",             ACCOUNT, "-nu", LACKS,  nullptr,         HIMSELF,
            older_than("discord_user_id", text(&P::community, &C::user_id))},
        {"discord_link_status",    ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF, text(&P::community, &C::status)},
        {"discord_link_prompt_pending",ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF,
            flag(&P::community, &C::prompt_pending)},
        {"discord_link_prompt_declined",ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF,
            flag(&P::community, &C::prompt_declined)},
        {"discord_link_prompt_last_ts",ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF,
            whole(ANY, &P::community, &C::prompt_last_ts)},
        {"discord_link_prompt_reason",ACCOUNT, "-nu", SAME,   nullptr,         HIMSELF,
            text(&P::community, &C::prompt_reason)},
        {"friends",                ACCOUNT, "-n-", SAME,   nullptr,         HIMSELF, friends()},
        {"time_played",            ACCOUNT, "-n-", SAME,   nullptr,         HIMSELF,
            resets(whole(NOT_NEGATIVE, &P::time_played))},
        {"options",                ACCOUNT, "-nu", "{}",   as::options,     ALL,     options()},

        // What no Player knows of.
        {"quests",                 LORE,    "---", QUESTS, nullptr,         HIMSELF, {}},
        {"prof_cooldowns",         LORE,    "---", "{}",   nullptr,         HIMSELF, {}},
        {"encounters_enabled",     ACCOUNT, "---", "true", nullptr,         HIMSELF, {}},
        {"finished_battle",        VITALS,  "---", "false",nullptr,         HIMSELF, {}},
        {"godmode",                LOOK,    "---", LACKS,  nullptr,         ALL,     {}},
        {"inn_priest_cleanse_uses",
                                   ACCOUNT, "---", "0",    nullptr,         HIMSELF, {}},
        {"inn_priest_cleanse_price",
                                   ACCOUNT, "---", "10.0", nullptr,         HIMSELF, {}},
        // clang-format on
    };
    return KEYS;
}

const CharacterKey* character_key(std::string_view name) {
    static const auto BY_NAME = [] {
        std::unordered_map<std::string_view, const CharacterKey*> keys;
        for (const CharacterKey& key : character_keys()) keys[key.name] = &key;
        return keys;
    }();
    const auto key = BY_NAME.find(name);
    return key == BY_NAME.end() ? nullptr : key->second;
}

bool belongs_to(std::string_view name, KeyGroup group) {
    const CharacterKey* key = character_key(name);
    return key && key->group == group;
}

HeardBy who_hears_of(std::string_view name) {
    if (name.starts_with(STATUS_PREFIX)) return HeardBy::everybody;
    const CharacterKey* key = character_key(name);
    return key ? key->heard_by : HeardBy::himself;
}

} // namespace qm
