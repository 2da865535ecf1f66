#include "server/realm/auction_house.h"

#include <algorithm>
#include <utility>

namespace qm {
namespace {

constexpr std::size_t LARGEST_SNAPSHOT = 1'000'000;
constexpr auto VIEWER_STAYS = std::chrono::minutes(1);
constexpr std::string_view BEFORE_LIST = R"({"type":"auction_snapshot","auctions":[)", AFTER_LIST = "]}\n";
constexpr auto PERMISSIONS = fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read;

std::string text_of(const Listing& listing) { return write_json(listing.to_public_dict()); }

void append(std::string& list, std::string_view element) {
    if (list.back() != '[') list += ',';
    list += element;
}

} // namespace

AuctionHouse::Entry::Entry(Listing one)
    : listing(std::move(one)), shown(text_of(listing)), stored(write_json(listing.to_stored_dict())) {}

AuctionHouse::AuctionHouse(fs::path file, JsonFiles& files) : file_(std::move(file)), files_(files) {
    const auto stored = read_json_file(file_);
    if (!stored) return;
    if (!stored->is_array()) throw JsonError(file_.string() + " is damaged: it is no list");
    for (const json::value& entry : stored->get_array()) {
        const auto listing = entry.is_object() ? Listing::from_stored_dict(entry.get_object()) : std::nullopt;
        if (!listing || find(listing->auction_id)) {
            throw JsonError(file_.string() + " is damaged at listing " + std::to_string(entries_.size() + 1));
        }
        entries_.emplace_back(*listing);
    }
}

std::vector<AuctionHouse::Entry>::const_iterator AuctionHouse::place_of(std::string_view auction_id) const {
    return std::find_if(entries_.begin(), entries_.end(),
                        [&](const Entry& entry) { return entry.listing.auction_id == auction_id; });
}

const Listing* AuctionHouse::find(std::string_view auction_id) const {
    const auto entry = place_of(auction_id);
    return entry == entries_.end() ? nullptr : &entry->listing;
}

bool AuctionHouse::is_active(std::string_view auction_id) const {
    const auto entry = place_of(auction_id);
    return entry != entries_.end() && !entry->ended;
}

bool AuctionHouse::has_room_for(const Listing& listing) const {
    return snapshot().line.size() + 1 + text_of(listing).size() <= LARGEST_SNAPSHOT;
}

std::ptrdiff_t AuctionHouse::listings_of(std::string_view seller) const {
    return std::count_if(entries_.begin(), entries_.end(),
                         [&](const Entry& entry) { return entry.listing.seller_id == seller; });
}

std::size_t AuctionHouse::bytes_of(std::string_view seller) const {
    std::size_t bytes = 0;
    for (const Entry& entry : entries_) bytes += entry.listing.seller_id == seller ? entry.shown.size() : 0;
    return bytes;
}

void AuctionHouse::keep(Listing listing) {
    const auto index = static_cast<std::size_t>(place_of(listing.auction_id) - entries_.cbegin());
    Entry entry(std::move(listing));
    if (index < entries_.size()) {
        entry.ended = entries_[index].ended;
        entries_[index] = std::move(entry);
    } else {
        entries_.push_back(std::move(entry));
    }
    changed();
}

void AuctionHouse::remove(std::string_view auction_id) {
    const auto entry = place_of(auction_id);
    if (entry == entries_.end()) return;
    entries_.erase(entry);
    changed();
}

void AuctionHouse::end_due(Moment now) {
    bool any = false;
    for (Entry& entry : entries_) {
        if (!entry.ended && entry.listing.ends_at <= now.seconds()) any = entry.ended = true;
    }
    if (any) display_changed();
}

std::vector<std::string> AuctionHouse::ended() const {
    std::vector<std::string> ids;
    for (const Entry& entry : entries_) {
        if (entry.ended) ids.push_back(entry.listing.auction_id);
    }
    return ids;
}

const EncodedPacket& AuctionHouse::snapshot() const {
    if (snapshot_) return *snapshot_;
    std::string line(BEFORE_LIST);
    for (const Entry& entry : entries_) {
        if (!entry.ended) append(line, entry.shown);
    }
    return snapshot_.emplace(line.append(AFTER_LIST), false);
}

void AuctionHouse::watched_by(SessionId viewer, Tick now) {
    std::erase_if(viewers_, [&](const Viewer& one) { return one.session == viewer || one.until <= now; });
    viewers_.push_back({viewer, now + VIEWER_STAYS});
}

std::vector<SessionId> AuctionHouse::viewers_of_news(Tick now) {
    std::vector<SessionId> sessions;
    for (Viewer& viewer : viewers_) {
        if (std::exchange(viewer.is_behind, false) && viewer.until > now) sessions.push_back(viewer.session);
    }
    return sessions;
}

void AuctionHouse::display_changed() {
    snapshot_.reset();
    for (Viewer& viewer : viewers_) viewer.is_behind = true;
}

void AuctionHouse::changed() {
    display_changed();
    std::string list = "[";
    for (const Entry& entry : entries_) append(list, entry.stored);
    files_.write(file_, list + "]", PERMISSIONS);
}

} // namespace qm
