#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/numbers.h"

namespace qm {

// Named whole numbers: stats, bonuses, status turns, kills, skill-tree ranks. A name never written reads as 0, and
// names that the game does not know are carried along like all others. Sums end at what a packet can carry exactly,
// 2^53 either way: outside numbers of any size may be added up here.
class Tally {
public:
    using Entries = std::map<std::string, std::int64_t, std::less<>>;

    Tally() = default;
    Tally(std::initializer_list<Entries::value_type> entries) : entries_(entries) {}

    std::int64_t get(std::string_view name, std::int64_t fallback = 0) const {
        const auto entry = entries_.find(name);
        return entry == entries_.end() ? fallback : entry->second;
    }
    std::int64_t operator[](std::string_view name) const { return get(name); }

    void set(std::string_view name, std::int64_t value) { slot(name) = bound(value, -LIMIT, LIMIT); }
    void add(std::string_view name, std::int64_t amount) {
        std::int64_t& value = slot(name);
        value = bound(value + bound(amount, -LIMIT, LIMIT), -LIMIT, LIMIT);
    }
    void add_all(const Tally& other, std::int64_t sign = 1) {
        for (const auto& [name, amount] : other) add(name, sign * amount);
    }
    void erase(std::string_view name) {
        if (const auto entry = entries_.find(name); entry != entries_.end()) entries_.erase(entry);
    }
    void clear() { entries_.clear(); }

    bool has(std::string_view name) const { return entries_.contains(name); }
    bool empty() const { return entries_.empty(); }
    std::size_t size() const { return entries_.size(); }
    Entries::const_iterator begin() const { return entries_.begin(); }
    Entries::const_iterator end() const { return entries_.end(); }

    bool operator==(const Tally&) const = default;

private:
    static constexpr std::int64_t LIMIT = std::int64_t{1} << 53;

    std::int64_t& slot(std::string_view name) {
        const auto place = entries_.lower_bound(name);
        if (place != entries_.end() && place->first == name) return place->second;
        return entries_.emplace_hint(place, name, 0)->second;
    }

    Entries entries_;
};

json::object to_json(const Tally& tally);
// Takes the entries that hold a number and leaves out the rest: gear bonuses also hold words.
Tally numbers_of(const json::object& object);

} // namespace qm
