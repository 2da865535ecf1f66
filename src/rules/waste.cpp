/*
 * Tries an item on a copy of the target, so that the real one stays as it is, and hands back the
 * text of the use only if HP, MP and statuses all came out unchanged.
 */
#include "rules/waste.h"

namespace qm {
namespace {

// Somebody to try things on.
class Double final : public Actor {
public:
    explicit Double(const Actor& actor) : Actor(actor), id_(actor.player_id()) {}

    const std::string& player_id() const override { return id_; }
    ActionResult attack(Actor&, Random&) override { return ActionResult(""); }

private:
    std::string id_;
};

} // namespace

std::string waste_of(const Item& item, const Actor& target) {
    if (item.type == "skill_respec") return {};
    Double tried(target);
    const ActionResult result = item.use(tried);
    const bool helps = tried.hp != target.hp || tried.mp != target.mp || tried.statuses != target.statuses;
    return helps ? "" : result.text;
}

} // namespace qm
