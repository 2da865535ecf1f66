// The data folder as the checks see it.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/map_document.h"
#include "output/place.h"
#include "paint/canvas.h"

namespace check {

using paint::Point;

inline constexpr std::array<Point, 4> STEPS{{{0, -1}, {1, 0}, {0, 1}, {-1, 0}}};
inline constexpr std::string_view WINTER = "_winter";

// Collects the sentences; each is put together from its parts.
class Report {
public:
    template <class... Parts>
    void add(const Parts&... parts) {
        std::string sentence;
        ((sentence += text(parts)), ...);
        sentences_.push_back(std::move(sentence));
    }
    const std::vector<std::string>& sentences() const { return sentences_; }

private:
    static std::string text(std::string_view part) { return std::string(part); }
    static std::string text(int part) { return std::to_string(part); }
    static std::string text(Point tile) { return " (" + std::to_string(tile.x) + ", " + std::to_string(tile.y) + ")"; }

    std::vector<std::string> sentences_;
};

struct Person {
    std::string name, map, role, sheet;
    Point tile;
    bool stationary = false;
    std::vector<std::string> wares, lines;
};

struct Map {
    std::string id;
    std::size_t bytes;
    qm::MapDocument document;
    std::vector<Point> standing; // people who never move

    bool free(Point tile) const { return document.contains(tile.x, tile.y) && !document.collision(tile.x, tile.y); }
    const std::string* pad(Point tile) const { return document.teleports().at(tile.x, tile.y); }
    bool taken(Point tile) const;
};

struct Target {
    const Map* map = nullptr;
    Point tile;
};

class World {
public:
    // Maps and tables that can't be read are reported and left out.
    World(const output::Files& data, Report& report);

    const output::Files& data() const { return data_; }
    const std::map<std::string, Map, std::less<>>& maps() const { return maps_; } // winter versions too
    const Map* map(std::string_view id) const;
    bool is_winter_version(const Map& map) const { return map.id.ends_with(WINTER); }
    const std::vector<Person>& people() const { return people_; }

    const qm::json::object& table(std::string_view file) const;           // empty when there is none
    std::set<std::string, std::less<>> list(std::string_view file) const; // of names
    std::optional<Target> target_of(std::string_view link) const;

    bool has(const std::string& file) const { return data_.find(file) != nullptr; }
    Point size_of(const std::string& picture) const; // 0, 0 when there is none
    paint::Canvas over(const Map& map, Point at) const; // all that hangs over people there

private:
    void read_people(Report& report);

    const output::Files& data_;
    std::map<std::string, qm::json::value, std::less<>> tables_;
    std::map<std::string, Map, std::less<>> maps_;
    std::vector<Person> people_;
    mutable std::map<std::string, paint::Canvas> sheets_; // read when they are first needed
};

// The names of all things that can be bought, gathered or won.
std::set<std::string, std::less<>> things_found(const World& world);

void check_pictures(const World& world, Report& report);  // of the maps, and the size of all others
void check_ways(const World& world, Report& report);      // pads, links, and what can be reached
void check_people(const World& world, Report& report);    // who stands where and sells what
void check_monsters(const World& world, Report& report);  // where they live, what they can do and drop
void check_materials(const World& world, Report& report); // recipes that nobody can follow
void check_gear(const World& world, Report& report);      // whether gear gives what it promises, and shows
void check_trade(const World& world, Report& report);     // recipes that make gold from nothing, or waste it
void check_gathering(const World& world, Report& report); // nodes at which one only waits
void check_professions(const World& world, Report& report); // professions that nobody can begin
void check_abilities(const World& world, Report& report); // what the skills do, and how it looks
void check_files(const World& world, Report& report);     // sounds, fonts and tables

} // namespace check
