#include "base/lru_cache.h"

#include <gtest/gtest.h>

#include <string>

namespace qm {
namespace {

TEST(LruCache, DropsWhatWasUsedLongestAgo) {
    LruCache<std::string, int> cache(10);
    cache.put("a", 1, 4);
    cache.put("b", 2, 4);
    ASSERT_NE(cache.find("a"), nullptr);
    cache.put("c", 3, 4); // too much for three: "b" was used before "a"
    EXPECT_EQ(cache.find("b"), nullptr);
    EXPECT_EQ(*cache.find("a"), 1);

    cache.put("a", 5, 2); // replaced, not counted twice
    EXPECT_EQ(cache.weight(), 6u);
    EXPECT_EQ(cache.put("huge", 6, 99), 6);
    EXPECT_EQ(cache.size(), 1u);
}

} // namespace
} // namespace qm
