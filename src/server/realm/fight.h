#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/clock.h"
#include "base/expiring_map.h"
#include "base/json.h"
#include "model/tile.h"

namespace qm {

// What the server knows of one fight: who is in it, and whose turn it is. The outcomes are worked out by the leader's
// client. It sends nothing.
class Fight {
public:
    struct Entrant {
        std::string id;
        std::int64_t speed = 0;
        const json::object* entry = nullptr; // an enemy's, as the leader has written it
    };
    using Stands = std::function<bool(const std::string& member)>;

    // The first member leads, and does so until it is won.
    Fight(std::string id, std::vector<std::string> members) : id_(std::move(id)), members_(std::move(members)) {}

    const std::string& id() const { return id_; }
    const std::string& leader() const { return members_.front(); }
    const std::vector<std::string>& members() const { return members_; }
    // A member's or an enemy's id as the fight spells it; empty when nobody in the fight has it.
    std::string member_named(std::string_view id) const;
    std::string enemy_named(std::string_view id) const;

    // Where the leader stood when the fight began, which tells one boss from another.
    struct Beginning {
        std::string map;
        Tile tile;
        Tick time{};
    };
    Beginning began_at;

    const std::vector<std::string>& order() const { return order_; }
    // Whose turn it is; empty when nobody is left.
    std::string actor() const { return order_.empty() ? std::string() : order_[active_]; }
    // Whether nobody is left to beat, even when the leader has not said so.
    bool is_decided() const;
    // When something last happened in the fight, other than a turn that was passed over for want of an outcome.
    Tick moved_at{};

    // A new order of these living members and enemies: the leader, then the fastest. The first one's turn begins.
    void line_up(std::vector<Entrant> members, std::vector<Entrant> enemies);
    // The enemies who came and have fallen in somebody's turn: what a victory has to know of each.
    json::array beaten() const;
    // The one way to the next turn. The `dropped` enemies leave the order; a member is in it exactly while he stands.
    void move_on(const std::vector<std::string>& dropped, const Stands& stands);
    // Takes somebody out: the leader only when the fight is won. Says whether it was his turn, which has then moved on.
    bool remove(const std::string& member, const Stands& stands);

    // What is forgotten when the turn moves on.
    struct Turn {
        bool announced = false;
        bool he_chose = false;           // the actor himself, and not somebody for him
        std::optional<Tick> chosen_at;   // a member has chosen, and the leader owes the outcome
        std::optional<Tick> announce_at; // the pause runs
        json::object announcement;       // what is said then, beside the actor
        bool order_goes_ahead = true;    // of the announcement, as a packet of its own
    };
    Turn turn;

    bool won() const { return !victories.empty(); }
    std::unordered_map<std::string, std::string> victories; // what each member was told, as a line

    ExpiringMap<std::string, std::string, Tick> relayed_reports{std::chrono::seconds(30)}; // by action id, as lines
    std::unordered_map<std::string, json::object> last_status_updates;                     // by actor

private:
    void note_opponents(const std::vector<Entrant>& enemies);

    std::string id_;
    std::vector<std::string> members_, enemies_, order_;
    struct Opponent {
        std::string id;
        json::object facts;
        bool has_fallen = false;
    };
    std::vector<Opponent> opponents_; // as many as can come
    std::size_t active_ = 0;
};

} // namespace qm
