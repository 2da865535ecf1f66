#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

namespace qm {

// A token bucket: how many bytes somebody may still say, how many each refill gives back, and how many he may spend
// before the next one, so that even a full purse leaves room on the host's line. He can owe half as much as he may
// have.
struct Purse {
    std::int64_t most = 0, gain = 0, most_at_once = 0, left = most, spent = 0;

    void take(std::int64_t bytes) {
        left = std::max(left - bytes, -most / 2);
        spent += bytes;
    }
    void refill() {
        left = std::min(left + gain, most);
        spent = 0;
    }
    bool is_open() const { return left > 0 && spent < most_at_once; }
    bool is_whole() const { return left == most; }
};

// The purses of accounts and addresses. They outlive a connection, so that nobody gets a new one by coming again.
class Purses {
public:
    // For long, a client may say 40 KB a second, and for a short while five times that: two dozen of them leave half of
    // a host's line at home. Whoever leads three friends through the story has used a third of it at most.
    static constexpr Purse FOR_ONE{500'000, 4'000, 20'000};
    // All who share a router: a school class doesn't come near it.
    static constexpr Purse FOR_ADDRESS{4'000'000, 40'000, 100'000};
    // What each of them has set aside for when his neighbours have emptied that one. It lasts for somebody who plays,
    // and for the login form. But many accounts or connections of one person get little more by it.
    static constexpr Purse SET_ASIDE{500'000, 2'000, 10'000}, SET_ASIDE_AT_THE_FORM{10'000, 200, 10'000};
    // All long lists together take a quarter of a host's line at home, after a moment in which a school class may come
    // in. Who waits for one has a purse of his own and one of his address, which tell whose turn is next.
    static constexpr Purse LISTS{6'000'000, 60'000, 6'000'000}, LISTS_OF_ONE{2'000'000, 100, 2'000'000};

    std::shared_ptr<Purse> of(const std::string& owner, const Purse& new_one) {
        std::shared_ptr<Purse>& purse = purses_[owner];
        if (!purse) purse = std::make_shared<Purse>(new_one);
        return purse;
    }
    // Called ten times a second.
    void refill() {
        for (auto& [owner, purse] : purses_) purse->refill();
        std::erase_if(purses_,
                      [](const auto& entry) { return entry.second->is_whole() && entry.second.use_count() == 1; });
    }

private:
    std::unordered_map<std::string, std::shared_ptr<Purse>> purses_;
};

// How much a client may say, and make the server do and say, before he has to pause: one who never stops would fill the
// host's line and take all of his processor. A player who plays never notices.
class Allowance {
public:
    Allowance() = default;
    // The shared purse may be missing.
    Allowance(std::shared_ptr<Purse> own, std::shared_ptr<Purse> shared, std::shared_ptr<Purse> aside)
        : own_(std::move(own)), shared_(std::move(shared)), aside_(std::move(aside)) {}

    // Takes the bytes of a line, or what the server's work for it is worth.
    void spend(std::size_t bytes) {
        spend_alone(bytes);
        if (!shared_) return;
        if (!shared_->is_open()) aside_->take(static_cast<std::int64_t>(bytes));
        shared_->take(static_cast<std::int64_t>(bytes));
    }
    // Takes what is meant to hold up only him, and none of his neighbours.
    void spend_alone(std::size_t bytes) {
        if (own_) own_->take(static_cast<std::int64_t>(bytes));
    }
    bool is_spent() const {
        return (own_ && !own_->is_open()) || (shared_ && !shared_->is_open() && !aside_->is_open());
    }
    // What is left of the purse that is nearest to its end, as a part of the whole.
    double left() const {
        const auto part = [](const auto& purse) { return purse ? double(purse->left) / double(purse->most) : 1.0; };
        return std::min(part(own_), part(shared_));
    }

private:
    std::shared_ptr<Purse> own_, shared_, aside_;
};

} // namespace qm
