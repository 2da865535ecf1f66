#include "server/store/player_record.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "server/common/map_names.h"

namespace qm {
namespace {

// Out of the object and back in it only when it is saved or sent.
std::int64_t take_number(json::object& fields, std::string_view key, std::int64_t fallback) {
    const json::value* value = find(fields, key);
    const auto number = value ? as_int(*value) : fallback;
    if (!number) throw std::runtime_error("\"" + std::string(key) + "\" is no number");
    fields.erase(key);
    return *number;
}

} // namespace

PlayerRecord::PlayerRecord(std::string name, json::object fields) : name_(std::move(name)), fields_(std::move(fields)) {
    json::object& object = fields_.get_object();
    x_ = take_number(object, "x", 12);
    y_ = take_number(object, "y", 6);
    direction_ = int_or(object, "direction", 0);
    object.erase("direction");
    go_to_map(text_or(object, "map", START_MAP));
    object.erase("map");
    places_ = int_or(object, "_places", 0);
    object.erase("_places");
    object["username"] = name_;
}

void PlayerRecord::go_to_map(std::string_view map) {
    map_ = canonical_map_path(map);
    map_key_ = qm::map_key(map_);
    moved();
}

void PlayerRecord::stand_at(std::int64_t x, std::int64_t y) {
    if (x == x_ && y == y_) return;
    x_ = x;
    y_ = y;
    moved();
}

void PlayerRecord::face(std::int64_t direction) {
    if (direction == direction_) return;
    direction_ = direction;
    moved();
}

void PlayerRecord::changed(std::string_view key) {
    ++revision_, ++changes_;
    if (std::find(news_.begin(), news_.end(), key) == news_.end()) news_.emplace_back(key);
}

std::size_t PlayerRecord::size() const {
    if (!size_) size_ = written_size(fields_);
    return *size_;
}

bool PlayerRecord::set(std::string_view key, json::value value) {
    const std::uint64_t before = revision_;
    set_within(SIZE_MAX, key, std::move(value));
    return revision_ != before;
}

bool PlayerRecord::set_within(std::size_t most, std::string_view key, json::value value) {
    if (key == "x" || key == "y" || key == "map" || key == "direction") {
        throw std::logic_error("the place of a player is not a field: " + std::string(key));
    }
    json::object& fields = fields_.get_object();
    json::value* place = fields.if_contains(key);
    if (place ? *place == value : value.is_null()) return true;
    if (size_ || most < SIZE_MAX) {
        const std::size_t gone = place ? written_size(*place) : 0;
        const std::size_t come = written_size(value) + (place ? 0 : key.size() + 4), sum = size() - gone + come;
        if (come > gone && sum > most) return false;
        size_ = sum;
    }
    if (place) {
        *place = std::move(value);
    } else {
        fields.emplace(key, std::move(value));
    }
    changed(key);
    return true;
}

void PlayerRecord::erase(std::string_view key) {
    if (fields_.get_object().erase(key) > 0) edited(key);
}

json::object& PlayerRecord::edit_object(std::string_view key) {
    json::value& value = fields_.get_object()[key];
    if (!value.is_object()) value.emplace_object();
    edited(key);
    return value.get_object();
}

json::array& PlayerRecord::edit_array(std::string_view key) {
    json::value& value = fields_.get_object()[key];
    if (!value.is_array()) value.emplace_array();
    edited(key);
    return value.get_array();
}

std::string PlayerRecord::to_text() const {
    std::string text = write_json(fields_);
    text.back() = ',';
    append_place(text);
    return text += fmt::format(",\"_places\":{}}}", places_);
}

void PlayerRecord::append_place(std::string& text) const {
    text += "\"map\":";
    append_json(text, json::value(map_));
    fmt::format_to(std::back_inserter(text), ",\"x\":{},\"y\":{},\"direction\":{}", x_, y_, direction_);
}

} // namespace qm
