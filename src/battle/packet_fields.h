#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace qm {

// The fields of a fight's packet. Most of them were written by another player and passed on unread, so each one comes
// out within bounds. What the packet lacks is looked for in `nested`, where some clients put it.
class PacketFields {
public:
    explicit PacketFields(const json::object& packet, const json::object* nested = nullptr)
        : packet_(packet), nested_(nested) {}

    const json::value* value(std::string_view key) const;
    const json::object* object(std::string_view key) const;
    // A text, cut to a length that a line on the screen never reaches. Of several keys the first that says something
    // counts.
    std::string text(std::string_view key) const;
    std::string text(std::initializer_list<std::string_view> keys) const;
    // `points` are hit points, mana or gold, from 0 up; an `amount` of them has a sign; a `count` is one of turns and
    // the like, from 0 up.
    std::optional<std::int64_t> points(std::string_view key) const;
    std::optional<std::int64_t> amount(std::string_view key) const;
    std::optional<std::int64_t> count(std::string_view key) const;
    // A list of names, each once: as texts or as records with an id. One text alone is a list, too.
    std::vector<std::string> names(std::string_view key) const;
    // The entries of a list that are records, as many as a side can have.
    std::vector<const json::object*> records(std::string_view key) const;

private:
    const json::object& packet_;
    const json::object* nested_;
};

// An empty text or list is left out of the packet.
void put_text(json::object& packet, std::string_view key, const std::string& text);
void put_names(json::object& packet, std::string_view key, const std::vector<std::string>& names);

} // namespace qm
