#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "server/common/moment.h"
#include "server/lines/outbox.h"
#include "server/realm/listing.h"
#include "server/store/json_files.h"

namespace qm {

// The table of listings, and its file. It holds the listed items and nobody's gold: moving them between the table and
// the characters is the settlement's work. A listing stays here, and in the file, until that is done.
class AuctionHouse {
public:
    // Throws when the file is damaged: an empty house in its place would destroy what people have listed.
    AuctionHouse(fs::path file, JsonFiles& files, Moment now);

    // The listing, which stands until the table changes. nullptr: there never was one, or it is settled.
    const Listing* find(std::string_view auction_id) const;
    // Whether the listing can still be bought: false once its time was found to be up.
    bool is_active(std::string_view auction_id) const;

    // What somebody has listed, with what waits for its settlement.
    std::ptrdiff_t listings_of(std::string_view seller) const;
    // All listings travel in one line, which a client must be able to read. Of that, no address takes more than it
    // leaves to all others: a school finds room for everybody, and many accounts of one person don't fill the house.
    bool has_room_for(const Listing& listing) const;
    // A new listing, or one with a new bid. Both write the file.
    void keep(Listing listing);
    void remove(std::string_view auction_id);

    // Takes the listings whose time is up off the display, and returns them.
    std::vector<Listing> end_due(Tick now);
    // The ids of the listings that wait for their settlement, in the order of listing.
    std::vector<std::string> ended() const;
    // Whether a settlement is going through the ended listings: there is one at a time.
    bool settling = false;
    // Packets and the file name an end by the wall clock. Writes them anew when that has jumped, and says so.
    bool follow_clock(Moment now);

    // "auction_snapshot": the active listings.
    const EncodedPacket& snapshot() const;
    // Those who have asked for it. Each of them hears of every change from then on, until he leaves.
    std::vector<SessionId> viewers;

private:
    struct Entry {
        Listing listing;
        bool ended = false;
        std::string shown, stored; // as everybody hears of it, and as it rests
        void write(Moment now);
    };
    std::vector<Entry>::const_iterator place_of(std::string_view auction_id) const;
    void changed();

    fs::path file_;
    JsonFiles& files_;
    Moment clock_;               // by which the entries tell their ends
    std::vector<Entry> entries_; // in the order of listing
    mutable std::optional<EncodedPacket> snapshot_;
};

} // namespace qm
