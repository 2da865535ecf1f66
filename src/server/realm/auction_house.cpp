/*
 * Keeps the listings in a vector, each with two ready JSON texts: one for the snapshot that
 * clients get, one for the file. A new or changed listing has only its own texts written anew;
 * then the stored texts are joined into the whole file, and the cached snapshot is dropped until
 * somebody asks for it. A listing whose time is up is marked by end_due, which hides it from the
 * snapshot, and it stays in the file until it is removed.
 */
#include "server/realm/auction_house.h"

#include <algorithm>
#include <utility>

namespace qm {
namespace {

constexpr std::size_t LARGEST_SNAPSHOT = 1'000'000;
constexpr std::string_view BEFORE_LIST = R"({"type":"auction_snapshot","auctions":[)", AFTER_LIST = "]}\n";
constexpr auto PERMISSIONS = fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read;

std::string text_of(const Listing& listing, Moment now) { return write_json(listing.to_public_dict(now)); }

void append(std::string& list, std::string_view element) {
    // Works on a list that is still open: a '[' at the end means that there is no element yet, so
    // no comma.
    if (list.back() != '[') list += ',';
    list += element;
}

} // namespace

void AuctionHouse::Entry::write(Moment now) {
    shown = text_of(listing, now);
    stored = write_json(listing.to_stored_dict(now));
}

AuctionHouse::AuctionHouse(fs::path file, JsonFiles& files, Moment now)
    : file_(std::move(file)), files_(files), clock_(now) {
    const auto stored = read_json_file(file_);
    if (!stored) return;
    if (!stored->is_array()) throw JsonError(file_.string() + " is damaged: it is no list");
    for (const json::value& entry : stored->get_array()) {
        const auto listing = entry.is_object() ? Listing::from_stored_dict(entry.get_object(), now) : std::nullopt;
        // A second listing with the same id counts as damage too, as a search would only find the
        // first.
        if (!listing || find(listing->auction_id)) {
            throw JsonError(file_.string() + " is damaged at listing " + std::to_string(entries_.size() + 1));
        }
        entries_.emplace_back().listing = *listing;
        entries_.back().write(now);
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

std::ptrdiff_t AuctionHouse::listings_of(std::string_view seller) const {
    return std::count_if(entries_.begin(), entries_.end(),
                         [&](const Entry& entry) { return entry.listing.seller_id == seller; });
}

bool AuctionHouse::has_room_for(const Listing& listing) const {
    const std::size_t size = text_of(listing, clock_).size() + 1;
    std::size_t taken = size, from_there = size;
    for (const Entry& entry : entries_) {
        taken += entry.shown.size() + 1;
        if (entry.listing.address == listing.address) from_there += entry.shown.size() + 1;
    }
    // What comes from this address counts twice, ended listings included. If others hold 400,000
    // bytes, it can reach 300,000: 700,000 + 300,000 is just the limit.
    return taken + from_there <= LARGEST_SNAPSHOT;
}

void AuctionHouse::keep(Listing listing) {
    // An index, since place_of gives a const iterator and emplace_back may move the entries. A
    // known id keeps its place in the order and its ended mark.
    const auto index = static_cast<std::size_t>(place_of(listing.auction_id) - entries_.cbegin());
    if (index == entries_.size()) entries_.emplace_back();
    entries_[index].listing = std::move(listing);
    entries_[index].write(clock_);
    changed();
}

void AuctionHouse::remove(std::string_view auction_id) {
    const auto entry = place_of(auction_id);
    if (entry == entries_.end()) return;
    entries_.erase(entry);
    changed();
}

std::vector<Listing> AuctionHouse::end_due(Tick now) {
    std::vector<Listing> over;
    for (Entry& entry : entries_) {
        if (entry.ended || entry.listing.ends > now) continue;
        entry.ended = true;
        over.push_back(entry.listing);
    }
    // The file needs no writing, as the ended mark isn't in it: after a restart all entries begin
    // unmarked, and the next call finds them again.
    if (!over.empty()) snapshot_.reset();
    return over;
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

bool AuctionHouse::follow_clock(Moment now) {
    // Compares how far both clocks went since clock_ was set: 3,600 s on the wall against 10 s of
    // ticks is a jump of 3,590 s. Small drifts add up, because clock_ stays as it was until they
    // reach a second.
    if (std::chrono::abs(now.wall - clock_.wall - (now.tick - clock_.tick)) < 1s) return false;
    clock_ = now;
    for (Entry& entry : entries_) entry.write(now);
    changed();
    return true;
}

void AuctionHouse::changed() {
    snapshot_.reset();
    std::string list = "[";
    for (const Entry& entry : entries_) append(list, entry.stored);
    files_.write(file_, list + "]", PERMISSIONS);
}

} // namespace qm
