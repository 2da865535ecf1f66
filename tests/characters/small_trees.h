// What tests of characters with skills share: the small trees of veteran.h in place of the game's own, and a quiet log.
#pragma once

#include <gtest/gtest.h>

#include "base/log.h"
#include "characters/veteran.h"

namespace qm::test {

class SmallTreesTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        set_log_sink([](std::string_view) {});
        use_small_skill_trees();
    }
    static void TearDownTestSuite() {
        use_skilltree_catalog(nullptr);
        refresh_cache();
        set_log_sink({});
    }
};

} // namespace qm::test
