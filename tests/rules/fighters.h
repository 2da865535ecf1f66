#pragma once

#include "base/files.h"
#include "base/log.h"
#include "checkout.h"
#include "model/dummy.h"
#include "rules/skilltree_catalog.h"
#include "rules/skilltree_system.h"

// Somebody with a name and stats, strong enough for a test.
inline Dummy fighter(std::string name, qm::Tally stats = {}, std::int64_t hit_points = 100) {
    Dummy actor(hit_points, 100);
    actor.name = std::move(name);
    actor.stats = std::move(stats);
    actor.mp = actor.max_mp = 100;
    return actor;
}

// The catalogue that the game is played with.
inline std::string game_text() { return qm::read_file(QM_SOURCE_DIR "/content/skills/skills.txt").value(); }

// Puts a catalogue of the test's own in the place of the game's, until the test ends.
class OwnCatalogue {
public:
    explicit OwnCatalogue(std::string_view text) {
        use(std::make_shared<const qm::SkilltreeCatalog>(qm::parse_skilltree_workup_text(text)));
    }
    ~OwnCatalogue() { use(nullptr); }
    OwnCatalogue(const OwnCatalogue&) = delete;
    OwnCatalogue& operator=(const OwnCatalogue&) = delete;

private:
    static void use(qm::SkilltreeCatalogPtr catalogue) {
        qm::use_skilltree_catalog(std::move(catalogue));
        qm::refresh_cache();
    }
};

class Log {
public:
    Log() {
        qm::set_log_sink([this](std::string_view line) { lines.emplace_back(line); });
    }
    ~Log() { qm::set_log_sink({}); }
    std::vector<std::string> lines;
};
