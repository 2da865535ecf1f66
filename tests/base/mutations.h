#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "base/random.h"
#include "base/settings.h"

namespace qm::test {

// How many damaged inputs a reader is fed. More of them: QM_FUZZ_ROUNDS=50000.
inline std::int64_t fuzz_rounds() { return int_setting("QM_FUZZ_ROUNDS", 3000, 1); }

// Damages bytes the way broken files and hostile senders do: flipped, lost, repeated and foreign pieces, and numbers at
// the edge of their range. The same seed gives the same damage.
class Mutator {
public:
    Mutator(std::uint64_t seed, std::initializer_list<std::string_view> pieces)
        : random_(seed), pieces_(pieces.begin(), pieces.end()) {}

    std::string operator()(std::string bytes) {
        for (std::int64_t times = random_.whole(1, 4); times > 0; --times) damage(bytes);
        return bytes;
    }

private:
    std::size_t below(std::size_t limit) {
        return limit == 0 ? 0 : static_cast<std::size_t>(random_.whole(0, static_cast<std::int64_t>(limit) - 1));
    }

    void damage(std::string& bytes) {
        const std::size_t place = below(bytes.size());
        const std::size_t length = below(std::min<std::size_t>(bytes.size() - place, 40) + 1);
        switch (random_.whole(0, 6)) {
            case 0:
                if (!bytes.empty()) bytes[place] = static_cast<char>(bytes[place] ^ (1 << random_.whole(0, 7)));
                break;
            case 1:
                bytes.erase(place, length);
                break;
            case 2:
                bytes.insert(below(bytes.size()), bytes.substr(place, length));
                break;
            case 3:
                bytes.insert(place, pieces_[below(pieces_.size())]);
                break;
            case 4:
                bytes.replace(place, length, pieces_[below(pieces_.size())]);
                break;
            case 5:
                std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(place), length,
                            random_.chance(0.5) ? '\xFF' : '\0');
                break;
            case 6:
                if (random_.chance(0.2)) bytes.resize(place);
                break;
        }
    }

    Random random_;
    std::vector<std::string_view> pieces_;
};

} // namespace qm::test
