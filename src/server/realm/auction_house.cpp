#include "server/realm/auction_house.h"

#include <algorithm>

namespace qm {
namespace {

constexpr std::size_t LARGEST_SNAPSHOT = 1'000'000;
constexpr std::string_view BEFORE_LIST = R"({"type":"auction_snapshot","auctions":)", AFTER_LIST = "}\n";
constexpr auto PERMISSIONS = fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read;

std::string text_of(const Listing& listing) { return write_json(listing.to_public_dict()); }

} // namespace

AuctionHouse::AuctionHouse(fs::path file, JsonFiles& files) : file_(std::move(file)), files_(files) {
    const auto stored = read_json_file(file_);
    if (!stored) return;
    if (!stored->is_array()) throw JsonError(file_.string() + " is damaged: it is no list");
    for (const json::value& entry : stored->get_array()) {
        const auto listing = entry.is_object() ? Listing::from_public_dict(entry.get_object()) : std::nullopt;
        if (!listing || find(listing->auction_id)) {
            throw JsonError(file_.string() + " is damaged at listing " + std::to_string(entries_.size() + 1));
        }
        entries_.push_back({*listing, text_of(*listing)});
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

void AuctionHouse::keep(Listing listing) {
    const auto index = static_cast<std::size_t>(place_of(listing.auction_id) - entries_.cbegin());
    Entry& entry = index < entries_.size() ? entries_[index] : entries_.emplace_back();
    entry.text = text_of(listing);
    entry.listing = std::move(listing);
    changed();
}

void AuctionHouse::remove(std::string_view auction_id) {
    const auto entry = place_of(auction_id);
    if (entry == entries_.end()) return;
    entries_.erase(entry);
    changed();
}

bool AuctionHouse::end_due(Moment now) {
    bool any = false;
    for (Entry& entry : entries_) {
        if (!entry.ended && entry.listing.ends_at <= now.seconds()) any = entry.ended = true;
    }
    if (any) snapshot_.reset();
    return any;
}

std::vector<std::string> AuctionHouse::ended() const {
    std::vector<std::string> ids;
    for (const Entry& entry : entries_) {
        if (entry.ended) ids.push_back(entry.listing.auction_id);
    }
    return ids;
}

const EncodedPacket& AuctionHouse::snapshot() const {
    if (!snapshot_) snapshot_.emplace(std::string(BEFORE_LIST).append(as_list(false)).append(AFTER_LIST), false);
    return *snapshot_;
}

std::string AuctionHouse::as_list(bool with_ended) const {
    std::string list = "[";
    for (const Entry& entry : entries_) {
        if (entry.ended && !with_ended) continue;
        if (list.size() > 1) list += ',';
        list += entry.text;
    }
    list += ']';
    return list;
}

void AuctionHouse::changed() {
    snapshot_.reset();
    files_.write(file_, as_list(true), PERMISSIONS);
}

} // namespace qm
