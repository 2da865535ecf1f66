#pragma once

#include <optional>
#include <unordered_map>
#include <utility>

namespace qm {

// Remembers a value for a fixed time: party invitations, used gathering nodes, the ids of actions already
// applied. The caller passes the time in, so a test can let an hour go by without waiting for it.
template <class Key, class Value, class TimePoint>
class ExpiringMap {
public:
    using Duration = typename TimePoint::duration;

    explicit ExpiringMap(Duration lifetime) : lifetime_(lifetime) {}

    void put(Key key, Value value, TimePoint now) {
        drop_expired(now);
        entries_.insert_or_assign(std::move(key), Entry{std::move(value), now + lifetime_});
    }

    std::optional<Value> find(const Key& key, TimePoint now) const {
        const auto entry = entries_.find(key);
        if (entry == entries_.end() || entry->second.expires <= now) return std::nullopt;
        return entry->second.value;
    }

    void erase(const Key& key) { entries_.erase(key); }

private:
    struct Entry {
        Value value;
        TimePoint expires;
    };

    // One pass per lifetime is enough: nothing can grow old faster, and `put` stays cheap.
    void drop_expired(TimePoint now) {
        if (now < next_sweep_) return;
        std::erase_if(entries_, [now](const auto& item) { return item.second.expires <= now; });
        next_sweep_ = now + lifetime_;
    }

    Duration lifetime_;
    TimePoint next_sweep_{};
    std::unordered_map<Key, Entry> entries_;
};

} // namespace qm
