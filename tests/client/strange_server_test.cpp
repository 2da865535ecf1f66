// No word of a server ends a client, whoever runs that server, and whatever the client shows meanwhile.
//
// QM_FUZZ_ROUNDS=100000 has it say so many packets; QM_FUZZ_SEED=7 begins with that evening, which repeats it.
#include <gtest/gtest.h>

#include "base/mutations.h"
#include "base/text.h"
#include "characters/skill_points.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "net/server_packets.h"
#include "rules/skilltree_system.h"
#include "server/strange_packets.h"
#include "tools/playground.h"
#include "wire/wire.h"

namespace qm {
namespace {

constexpr std::int64_t PACKETS_OF_AN_EVENING = 300;

void play_evening(std::uint64_t seed) {
    constexpr Key KEYS[] = {Key::enter, Key::up,  Key::down, Key::left, Key::right, Key::escape, Key('e'), Key('y'),
                            Key('x'),   Key('l'), Key('b'),  Key('o'),  Key('k'),   Key('t'),    Key::tab};
    Playground ground;
    ground.play_unseen(50ms);
    ground.is_honest = false;                         // what she is told to have, she reports
    Guest& ann = ground.join("Ann", [](Player& her) { // who has something to lose
        her.level = her.skill_points_total = 20;
        her.jobclass = "Mage";
        for (const SkillTreeNode* node : list_nodes()) spend_skill_point(her, node->id);
        for (int i = 0; i < 40; ++i) her.inventory.add(*item_catalogue()[std::size_t(i)].item, 2);
    });
    ann.hears(
        {{"type", "player_joined"}, {"player_id", "Bob"}, {"data", {{"map", "wendlemoor"}, {"x", 13}, {"y", 6}}}});
    ann.hears({{"type", "party_update"}, {"leader", "Bob"}, {"members", {"Bob", "Ann"}}, {"party_epoch", 1}});
    StrangePackets strange(seed, {"Ann", "Bob"}, SERVER_PACKETS);
    for (std::int64_t i = 0; i < PACKETS_OF_AN_EVENING; ++i) {
        // A fight or a change that she knows would count for nothing.
        std::string text = replace_all(strange.packet(), "\"b_", fmt::format("\"b_{}_", i));
        text = replace_all(std::move(text), R"("n":1,)", fmt::format(R"("n":{},)", i + 1));
        const DecodedLine line = decode_line(text, BadBytes::replace);
        if (line.kind == DecodedLine::Kind::packet) ann.net().receive(line.packet);
        if (strange.chance(0.3)) ann.press(KEYS[strange.pick(std::size(KEYS))]);
        if (strange.chance(0.2)) ann.texts(); // which draws it
        ground.pass(std::chrono::milliseconds(strange.pick(300)));
        if (ann.has_left()) ann.log_in_here();
    }
}

TEST(StrangeServer, EndsNoClient) {
    const auto first = static_cast<std::uint64_t>(int_setting("QM_FUZZ_SEED", 1, 1));
    for (std::int64_t evening = 0; evening * PACKETS_OF_AN_EVENING < test::fuzz_rounds(); ++evening) {
        const std::uint64_t seed = first + static_cast<std::uint64_t>(evening);
        fmt::print(stderr, "QM_FUZZ_SEED={}\n", seed); // the last one, should the program die
        EXPECT_NO_THROW(play_evening(seed)) << "QM_FUZZ_SEED=" << seed;
    }
}

} // namespace
} // namespace qm
