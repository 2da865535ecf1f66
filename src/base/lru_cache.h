#pragma once

#include <list>
#include <unordered_map>
#include <utility>

namespace qm {

// Keeps what was used last, up to a total weight (by default one for each entry). A pointer from `find` or `put` stays
// good until the next `put`.
template <class Key, class Value, class Hash = std::hash<Key>>
class LruCache {
public:
    explicit LruCache(std::size_t capacity) : capacity_(capacity) {}

    Value* find(const Key& key) {
        const auto place = places_.find(key);
        if (place == places_.end()) return nullptr;
        entries_.splice(entries_.begin(), entries_, place->second);
        return &entries_.front().value;
    }

    // The newest entry always stays, even when it alone weighs more than the cache may hold.
    Value& put(Key key, Value value, std::size_t weight = 1) {
        erase(key);
        entries_.push_front(Entry{key, std::move(value), weight});
        places_.emplace(std::move(key), entries_.begin());
        weight_ += weight;
        while (weight_ > capacity_ && entries_.size() > 1) drop(std::prev(entries_.end()));
        return entries_.front().value;
    }

    void erase(const Key& key) {
        if (const auto place = places_.find(key); place != places_.end()) drop(place->second);
    }

    void clear() {
        entries_.clear();
        places_.clear();
        weight_ = 0;
    }

    std::size_t size() const { return entries_.size(); }
    std::size_t weight() const { return weight_; }

private:
    struct Entry {
        Key key;
        Value value;
        std::size_t weight;
    };
    using Place = typename std::list<Entry>::iterator;

    void drop(Place place) {
        weight_ -= place->weight;
        places_.erase(place->key);
        entries_.erase(place);
    }

    std::size_t capacity_;
    std::size_t weight_ = 0;
    std::list<Entry> entries_; // most recently used first
    std::unordered_map<Key, Place, Hash> places_;
};

} // namespace qm
