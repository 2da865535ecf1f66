/*
 * Plays fights between a server and its clients within one process and on one clock. Sparring
 * holds the table with the server and the list of champions; each Champion has a seat at that
 * server, a NetworkClient and a BadLine between the two. What the client sends is put on the line
 * and written to the seat when it is due, and what the server writes to the seat comes back down
 * the same line. Sparring::pass drives all this, and whatever waits, such as fight, choose or
 * let_lines_settle, goes through it.
 */
#include "tools/sparring.h"

#include <list>
#include <stdexcept>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/ids.h"
#include "characters/class_choice.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"
#include "checkout.h"
#include "model/item_catalogue.h"
#include "model/job_class.h"
#include "net/network_client.h"
#include "net/screen.h"
#include "rules/skilltree_catalog.h"
#include "rules/skilltree_system.h"
#include "server/table.h"

namespace qm {
namespace {

const fs::path DATA = QM_SOURCE_DIR "/data";

const json::object& monster_table() {
    static const json::object table = parse_json(read_file(DATA / "monsters.json").value()).as_object();
    return table;
}

// The file is parsed once, but the catalogue is put in place for each new ring, whichever was in
// use before.
void use_games_abilities() {
    static const auto catalogue = std::make_shared<const SkilltreeCatalog>(
        parse_skilltree_workup_text(read_file(QM_SOURCE_DIR "/content/skills/skills.txt").value()));
    use_skilltree_catalog(catalogue);
    refresh_cache();
}

ServerSettings with_pause(std::chrono::milliseconds pause) {
    ServerSettings settings;
    settings.battle_action_delay_ms = pause.count();
    return settings;
}

// Every end of a fight saves its members, and thousands of them would mostly wait for the disk.
void move_into_memory(Table& table) {
    const fs::path folder = "/dev/shm" / table.folder.filename();
    // Without /dev/shm, or with a folder of that name there already, the table stays where it is.
    if (std::error_code missing; !fs::create_directory(folder, missing)) return;
    // The server goes before its folder does. The ring's constructor starts it again in the new
    // one.
    table.server.reset();
    fs::remove_all(std::exchange(table.folder, folder));
}

// Gives rank 1 to the nodes of the section in their order until the prerequisites are met. If A, B
// and C stand there and C requires B, then C brings A and B along.
void learn(Player& player, const SkillTreeNode& node) {
    for (const SkillTreeNode* other : list_nodes(node.section)) {
        if (other == &node || prerequisites_met(node, player.skill_tree_ranks).met) break;
        player.skill_tree_ranks.set(other->id, 1);
    }
    player.skill_tree_ranks.set(node.id, 1);
}

} // namespace

Preparation veteran(std::string jobclass, std::int64_t level, std::uint64_t seed) {
    return [=](Player& player) {
        // Made anew for each player, so one Preparation spends the points of equal players alike.
        Random random(seed);
        player.jobclass = jobclass;
        gain_exp(player, exp_floor_for_level(level), {random});
        // The limit ends the loop when points are left but no node is open, or when spending one
        // is refused.
        for (int tries = 0; tries < 60 && get_skill_points_available(player) > 0; ++tries) {
            std::vector<const SkillTreeNode*> open;
            for (const std::string& section : sections_for_jobclass(jobclass)) {
                for (const SkillTreeNode* node : list_nodes(section)) {
                    if (player.skill_tree_ranks[node->id] > 0) continue;
                    if (section_allowed_for_jobclass(section, jobclass)) open.push_back(node);
                    // Stops at the first node without a rank, so a section offers one candidate at
                    // most: with ranks 1, 1, 0, 0 it is the third.
                    break;
                }
            }
            if (!open.empty()) spend_skill_point(player, one_of(open, random)->id);
        }
        recalculate_max_hp_mp(player);
        for (const CatalogueEntry& entry : item_catalogue()) {
            const bool helps = contains_any(entry.item->type, {"healing", "mana", "revive", "status_cure"});
            // Where entries share a name, this takes the one that a search by name finds, so the
            // name isn't stocked twice.
            if (helps && find_item(entry.item->name) == entry.item) player.inventory.add(*entry.item, 3);
        }
    };
}

void teach(Player& player, const std::vector<std::string>& abilities) {
    // Earlier ranks go first, so calls don't add up. An unknown name throws after this, with the
    // player half taught.
    player.skill_tree_ranks.clear();
    for (const std::string& name : abilities) {
        const SkillTreeNode* node = find_node(name);
        if (!node) throw std::invalid_argument("no such ability: " + name);
        learn(player, *node);
    }
    // Keeps the total from falling below what is spent: 5 points with 12 spent become 12, while 20
    // stay 20.
    player.skill_points_total = std::max(player.skill_points_total, spent_points(player.skill_tree_ranks));
    rebuild_skill_tree_abilities(player);
}

// ---- The ring -------------------------------------------------------------------------------------------------------

struct Sparring::Parts {
    // The order of the members matters. The log is first, so it hears the table being built and
    // taken down; the champions are last, so they leave their seats while the table still stands.
    Parts(std::uint64_t seed, std::chrono::milliseconds pause) : random(seed), table(with_pause(pause)) {}

    struct LogKeeper {
        LogKeeper() {
            set_log_sink([this](std::string_view line) {
                const std::lock_guard lock(mutex);
                // Looks at the first word alone: "[ERROR] no file" is kept, but a line that merely
                // mentions an error further on is not.
                if (contains_any(line.substr(0, line.find(' ')), {"[ERR", "[EXC"})) errors.emplace_back(line);
            });
        }
        ~LogKeeper() { set_log_sink({}); }
        std::mutex mutex;
        std::vector<std::string> errors;
    } log;
    Random random;
    Table table;
    // A list, because join hands out references and the clients' callbacks hold their champion's
    // address, which must not move when others come or go.
    std::list<Champion> champions;

    // The server, the champions and the monsters' ids all draw from this one generator, so another
    // order of joining gives another run.
    std::uint64_t next_seed() { return static_cast<std::uint64_t>(random.whole(0, 1'000'000'000)); }
};

Sparring::Sparring(std::uint64_t seed, std::chrono::milliseconds pause) : parts_(std::make_unique<Parts>(seed, pause)) {
    use_games_abilities();
    // Before the link to the data is made, since that must lie in the folder where the server will
    // start.
    move_into_memory(table());
    fs::create_directory_symlink(DATA, table().folder / "data");
    parts_->log.errors.clear(); // of a server without its data
    table().start();
    // Only now, as the server that runs from here on is the one just started.
    table().server->random = Random(parts_->next_seed());
}

Sparring::~Sparring() = default;

Champion& Sparring::join(const std::string& name, const Preparation& prepare) {
    Champion& champion = parts_->champions.emplace_back(*this, name, prepare);
    let_lines_settle();
    return champion;
}

// Found by address. Every reference or pointer to him is dead afterwards.
void Sparring::drop(Champion& champion) {
    parts_->champions.remove_if([&](const Champion& one) { return &one == &champion; });
}

void Sparring::join_party(Champion& leader, Champion& follower) {
    leader.net().send({{"type", "party_invite"}, {"target", follower.name()}});
    // The invitation must have reached the follower before he accepts it.
    let_lines_settle();
    follower.net().send({{"type", "party_invite_accept"}, {"from", follower.name()}, {"to", leader.name()}});
    let_lines_settle();
}

// In the order of joining, so the front is the one who came first of those still here.
std::vector<Champion*> Sparring::champions() const {
    std::vector<Champion*> all;
    for (Champion& one : parts_->champions) all.push_back(&one);
    return all;
}

Monster Sparring::monster(std::string_view name) {
    Monster monster = Monster::from_dict(monster_table().at(name).as_object());
    monster.id = random_id(monster.is_boss() ? "enemy_boss_" : "enemy_", 32, parts_->random);
    return monster;
}

std::vector<std::string> Sparring::monster_names() {
    std::vector<std::string> names;
    for (const auto& [name, record] : monster_table()) names.emplace_back(name);
    return names;
}

const Battle& Sparring::fight(Champion& leader, const std::vector<Monster>& enemies, std::vector<Monster> reserves) {
    if (!leader.net().start_encounter(enemies, std::move(reserves))) throw std::logic_error("he can't start a fight");
    let_lines_settle();
    // The opening transition has to run out before the menus take keys.
    pass(balance::TRANSITION);
    if (!leader.battle()) throw std::logic_error("the fight never began");
    return *leader.battle();
}

void Sparring::pass(std::chrono::milliseconds time) {
    for (; time.count() > 0; time -= FRAME) {
        table().pass(FRAME);
        for (Champion& one : parts_->champions) one.frame();
        // A later champion's packet can make the server write to one who has had his frame
        // already. Fetching that now puts it on his line with this frame's time instead of the
        // next one's.
        for (Champion& one : parts_->champions) one.listen();
    }
}

// The condition is tested before the patience, so it still counts when the last frame brings it
// about: 100 ms give two frames and three tests.
bool Sparring::pass_until(const std::function<bool()>& done, std::chrono::milliseconds patience) {
    for (; !done(); patience -= FRAME) {
        if (patience.count() <= 0) return false;
        pass(FRAME);
    }
    return true;
}

void Sparring::let_lines_settle() {
    // One frame goes by in any case, as the lines may be quiet just because nobody has had a
    // chance to send yet.
    pass(FRAME);
    pass_until([this] { return lines_are_quiet(); });
}

bool Sparring::lines_are_quiet() const {
    return std::ranges::all_of(parts_->champions, [](const Champion& one) { return one.is_quiet(); });
}

Tick Sparring::now() const { return parts_->table.now.tick; }
Table& Sparring::table() { return parts_->table; }
const std::vector<std::string>& Sparring::errors() const { return parts_->log.errors; }

// ---- A champion -----------------------------------------------------------------------------------------------------

struct Champion::Client {
    // The client reads the table's clock through these two functions, so its time stands still
    // between frames.
    explicit Client(Table& table)
        : seat(table.connect()),
          net(io, {}, {[&table] { return table.now.tick; }, [&table] { return table.now.wall; }}) {}

    Seat& seat;
    asio::io_context io;
    NotedWorld world;
    NetworkClient net;
};

Champion::Champion(Sparring& ring, const std::string& name, const Preparation& prepare)
    : ring_(ring), name_(name), client_(std::make_unique<Client>(ring.table())) {
    // Registering and logging in go straight to the seat, not over the line, so even a bad line
    // can't hold them up and the answer can be read at once.
    Seat& seat = client_->seat;
    seat.name = name;
    if (!ring.table().server->accounts.taken(name)) {
        seat.says({{"type", "register"}, {"username", name}, {"password", "secret"}});
    }
    seat.says({{"type", "login"}, {"username", name}, {"password", "secret"}, {"version", "9999"}});
    json::object stored = seat.last("login_result").at("data").at("player").as_object();
    stored["player_id"] = name;

    net().seed(ring.parts_->next_seed());
    net().roster().log_in(std::make_shared<Player>(player_from_dict(stored)));
    net().bind(client_->world, true);
    // Must stand before the first report below: this is how the client's packets get onto the
    // line.
    net().watch_sending([this](const json::object& packet) { line.put(BadLine::up, write_json(packet), ring_.now()); });
    if (prepare) {
        prepare(me());
        // `prepare` has changed the client's player alone; this tells the server of it.
        net().report_progress(ReportParts::everything());
    }
    net().request_player_list();
}

Champion::~Champion() { client_->seat.leaves(); }

NetworkClient& Champion::net() { return client_->net; }
Player& Champion::me() { return *net().roster().local(); }
PlayerRecord& Champion::record() { return client_->seat.record(); }
const Battle* Champion::battle() const { return client_->net.battle(); }

// Both count: the line may be empty while the server's last words still wait at the seat.
bool Champion::is_quiet() const { return line.is_quiet() && client_->seat.bytes->empty(); }

// Empties the seat's buffer onto the line, one packet to each line of text. on_down sees a packet
// here, before the line can delay it.
void Champion::listen() {
    if (client_->seat.bytes->empty()) return;
    for (std::string& text : split(std::exchange(*client_->seat.bytes, {}), '\n')) {
        if (text.empty()) continue;
        if (on_down) on_down(parse_json(text).as_object());
        line.put(BadLine::down, std::move(text), ring_.now());
    }
}

// Upward packets go first, then the server's answers are fetched, then whatever is due comes down.
// So on a line without delay an answer arrives in the same frame as its question.
void Champion::frame() {
    while (const auto text = line.take(BadLine::up, ring_.now())) {
        if (on_up) on_up(parse_json(*text).as_object());
        client_->seat.writes(*text);
    }
    listen();
    while (const auto text = line.take(BadLine::down, ring_.now())) net().receive(parse_json(*text).as_object());
    net().update();
    client_->world.notes();
}

void Champion::press(MenuKey key) {
    if (battle()) net().battle()->press(key, ring_.now());
}

// For {"Magic", "Fireball"} it goes down to the entry that starts with "Magic", confirms, and does
// the same for "Fireball" on the page that opens.
void Champion::choose(const std::vector<std::string>& entries, std::string_view target_id) {
    if (!ring_.pass_until([this] { return may_choose(); })) throw std::logic_error(name_ + " never gets a turn");
    const auto walk_to = [this](const std::function<bool(const BattleMenu&)>& is_there, const std::string& what) {
        for (int steps = 0; !is_there(*battle()->menu()); ++steps) {
            // The menu is asked again after every key; an entry not found within some 200 steps is
            // taken as missing.
            if (steps > 200) throw std::logic_error(name_ + " can't choose " + what);
            press(MenuKey::down);
        }
        press(MenuKey::confirm);
    };
    for (const std::string& entry : entries) {
        walk_to(
            [&](const BattleMenu& menu) {
                return !menu.entries().empty() && menu.entries()[menu.cursor()].starts_with(entry);
            },
            entry);
    }
    // The last confirmation may have settled the choice already, and then there is no target to
    // pick.
    if (!may_choose() || !battle()->menu()->aimed_at()) return;
    walk_to([&](const BattleMenu& menu) { return target_id.empty() || menu.aimed_at()->id() == target_id; },
            std::string(target_id));
}

void Champion::choose_at_random(Random& random) {
    // The menu closes once a choice is made, which ends the loop; 200 rounds are the limit if none
    // is.
    for (int keys = 0; keys < 200 && may_choose(); ++keys) {
        const BattleMenu& menu = *battle()->menu();
        const bool first_page = menu.page() == BattleMenu::Page::actions;
        for (std::int64_t steps = random.whole(0, first_page ? 4 : 12); steps > 0; --steps) press(MenuKey::down);
        if (first_page && random.chance(0.3)) press(MenuKey::right);
        // Most fights should be fought out.
        if (first_page && menu.entries()[menu.cursor()] == "Flee" && random.chance(0.93)) continue;
        // Half the time he turns away from the items, and the next round moves the cursor on from
        // there.
        if (first_page && menu.entries()[menu.cursor()] == "Item" && random.chance(0.5)) continue;
        // Going back is left to the later pages, at 15 in 100; on the first page he confirms.
        press(!first_page && random.chance(0.15) ? MenuKey::back : MenuKey::confirm);
    }
}

} // namespace qm
