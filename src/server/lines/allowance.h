#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

namespace qm {

// How many bytes somebody may still say, how many each refill gives back, and how many he can owe.
struct Purse {
    std::int64_t most = 0, gain = 0, most_debt = most, left = most;

    void take(std::int64_t bytes) { left = std::max(left - bytes, -most_debt); }
    void refill() { left = std::min(left + gain, most); }
    bool is_whole() const { return left == most; }
};

// The purses of accounts and addresses. They outlive a connection, so that nobody gets a new one by coming again.
class Purses {
public:
    // A client may say more than the longest line at once, and 100 KB a second.
    static constexpr Purse FOR_ONE{2'500'000, 10'000};
    // All who share a router: a dozen of them would never come near it.
    static constexpr Purse FOR_ADDRESS{10'000'000, 40'000, 2'000'000};
    // What each of them has set aside for when his neighbours have emptied that one. It lasts for somebody who plays,
    // and for the login form. But many accounts or connections of one person get little more by it.
    static constexpr Purse SET_ASIDE{500'000, 2'000}, SET_ASIDE_AT_THE_FORM{10'000, 200};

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

// How much a client may say before he has to pause. The others hear most of it, so one who never stops would fill up
// their lines until they are closed. A player who plays never notices.
class Allowance {
public:
    Allowance() = default;
    // The shared purse may be missing.
    Allowance(std::shared_ptr<Purse> own, std::shared_ptr<Purse> shared, std::shared_ptr<Purse> aside)
        : own_(std::move(own)), shared_(std::move(shared)), aside_(std::move(aside)) {}

    // Takes the bytes of one line, or of what the client makes the server tell the others.
    void spend(std::size_t bytes) { spend_exactly(bytes + FOR_EACH_LINE); }
    // Takes what the server's work for a line is worth.
    void spend_exactly(std::size_t bytes) {
        spend_alone(bytes);
        if (!shared_) return;
        if (shared_->left <= 0) aside_->take(static_cast<std::int64_t>(bytes));
        shared_->take(static_cast<std::int64_t>(bytes));
    }
    // Takes what is meant to hold up only him, and none of his neighbours.
    void spend_alone(std::size_t bytes) {
        if (own_) own_->take(static_cast<std::int64_t>(bytes));
    }
    bool is_spent() const { return (own_ && own_->left <= 0) || (shared_ && shared_->left <= 0 && aside_->left <= 0); }

private:
    static constexpr std::size_t FOR_EACH_LINE = 200; // small lines cost the server something too

    std::shared_ptr<Purse> own_, shared_, aside_;
};

} // namespace qm
