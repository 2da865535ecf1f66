#include "world/monsters/encounters.h"

#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "figures/sheet_store.h"
#include "model/boss_cooldown.h"
#include "model/patience.h"
#include "net/network_client.h"

namespace qm {

Encounters::Encounters(NetworkClient& net, SheetStore& sheets, const Collision& ground)
    : net_(net),
      random_(net.random()),
      catalog_(sheets),
      monsters_(sheets.assets(), catalog_, ground),
      bosses_(catalog_) {
    // The server forgets who is away when it stops, the character doesn't.
    if (const PlayerPtr player = net_.roster().local()) {
        bosses_.take_cooldowns(player->boss_cooldowns, net_.now(), wall_ms());
        woke_on_ = tile_of(*player);
    }
    net_.send({{"type", "boss_cooldown_request"}});
}

std::int64_t Encounters::wall_ms() const { return to_epoch_ms(net_.wall_time()); }

void Encounters::map_shown(const MapState& map) {
    just_came_ = true;
    prey_.clear();
    map_ = &map;
    monsters_.map_shown(map.id(), map.document());
    bosses_.map_shown(map.id(), map.document());
}

std::vector<const Boss*> Encounters::bosses() const {
    std::vector<const Boss*> standing;
    for (const Boss& boss : bosses_.all()) {
        if (!bosses_.is_away(boss, net_.now())) standing.push_back(&boss);
    }
    return standing;
}

// ---- Into a fight ---------------------------------------------------------------------------------------------------

bool Encounters::may_meet() const { return !net_.in_fight() && !net_.follows() && !friends_read(); }

// A new fight would take the recap away from those who still look at it.
bool Encounters::friends_read() const {
    if (!won_ || net_.now() - *won_ >= LONGEST_RECAP) return false;
    const auto& party = net_.party().members();
    return std::any_of(party.begin(), party.end(),
                       [&](const PlayerPtr& one) { return one->in_combat && !net_.roster().is_local(one->id); });
}

void Encounters::update(const Player& player, Milliseconds passed, Tick now) {
    const Tile tile = tile_of(player);
    const bool follows = net_.follows();
    const Player& prey = follows ? *net_.party().leader() : player;
    if (woke_on_ != tile) woke_on_.reset();
    const bool is_new_here = std::exchange(prey_, prey.id) != prey.id;
    if (is_new_here || woke_on_ || friends_read()) monsters_.leave_alone(now);
    if (knows_bosses_ && !woke_on_ && !friends_read() && std::exchange(just_came_, false)) meet_boss(tile);

    if (!net_.mirror().encounters_enabled()) return monsters_.remove_all();
    monsters_.seed(tile_of(prey), woke_on_.has_value(), now);
    if (monsters_.all().empty()) return;
    const bool is_out_of_reach = follows ? MapId(prey.map) != map_->id() : attention == Attention::served;
    if (is_out_of_reach || net_.in_fight() || friends_read()) return monsters_.stand_still();
    monsters_.move(tile_of(prey), follows || attention != Attention::free, passed, now);
    const MapMonster* catcher = follows ? nullptr : monsters_.catcher(tile, now);
    if (catcher && attention == Attention::free) meet(*catcher, now);
}

void Encounters::step_on(Tile tile) {
    if (friends_read()) just_came_ = true; // he may still stand on a boss when his friends are ready
    if (knows_bosses_ && attention == Attention::free) meet_boss(tile);
}

void Encounters::meet(const MapMonster& monster, Tick now) {
    const Habitat& habitat = monsters_.habitat();
    std::vector<Monster> enemies{monster.kind().make()};
    const std::size_t friends = std::max<std::size_t>(1, net_.party().members().size()) - 1;
    const std::size_t number = habitat.draw_number_in_fight(friends, random_);
    while (enemies.size() < number) enemies.push_back(habitat.draw_kind(random_).make());

    forget_foe();
    monsters_.touch(monster, now);
    if (!start_fight(enemies)) monsters_.leave_alone(now);
}

void Encounters::meet_boss(Tile tile) {
    const Boss* boss = may_meet() ? bosses_.at(tile, net_.now()) : nullptr;
    if (!boss) return;
    if (!boss->kind) return log_line("[BOSS][ERR] boss '{}' not found in MONSTER_CATALOG", boss->id);
    forget_foe();
    if (start_fight({boss->kind->make("enemy_boss_")})) fought_boss_ = boss->key;
}

bool Encounters::start_fight(const std::vector<Monster>& enemies) {
    std::vector<Monster> reserves;
    for (const MonsterKind* kind : monsters_.habitat().pool) reserves.push_back(kind->make());
    return net_.start_encounter(enemies, std::move(reserves));
}

// ---- What the server says -------------------------------------------------------------------------------------------

void Encounters::bosses_told(const json::object& cooldowns) {
    bosses_.take_cooldowns(cooldowns, net_.now(), wall_ms());
    knows_bosses_ = true;
    log_line("[BOSS][SYNC] applied {} cooldowns", cooldowns.size());
}

// A follower hasn't met anybody himself: he goes by whom his leader fights. It may also be that he had asked for a
// fight just as he joined the party, and that one is forgotten.
void Encounters::fight_began() {
    if (!net_.follows()) return;
    forget_foe();
    const Fighter& first = net_.battle()->fighters().enemies().front();
    const MapMonster* met = monsters_.nearest(first->name, tile_of(*net_.party().leader()));
    if (met && !first.is_boss()) monsters_.touch(*met, net_.now());
}

void Encounters::fight_won() {
    if (!fought_boss_.empty()) send_boss_away();
    monsters_.touched_one_is_beaten(net_.now());
}

void Encounters::send_boss_away() {
    const std::string key = std::exchange(fought_boss_, {});
    const std::int64_t until = wall_ms() + BOSS_COOLDOWN.count();
    bosses_.send_away(key, net_.now());
    log_line("[BOSS][COOLDOWN] {} until {}ms", key, until);
    net_.send({{"type", "boss_cooldown_set"}, {"key", key}, {"expire_ms", until}});

    const PlayerPtr player = net_.roster().local();
    if (!player) return;
    player->boss_cooldowns = bosses_.cooldowns(net_.now(), wall_ms());
    net_.send({{"type", "player_update"},
               {"player_id", player->id},
               {"data", json::object{{"progress_only", true}, {"boss_cooldowns", player->boss_cooldowns}}}});
}

void Encounters::forget_foe() {
    fought_boss_.clear();
    monsters_.forget_touched();
}

void Encounters::fight_ended(FightEnd how) {
    if (how == FightEnd::flight) monsters_.touched_one_was_fled(net_.now());
    monsters_.leave_alone(net_.now());
    // A start that was given up may still be answered, and whoever is beaten then must be gone like any other.
    if (how != FightEnd::never_began) forget_foe();
    // Who comes out of a fight on a boss's tile has not just come to him.
    just_came_ = false;
    won_ = how == FightEnd::victory ? std::optional(net_.now()) : std::nullopt;
}

} // namespace qm
