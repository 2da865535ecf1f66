#pragma once

#include <memory>

#include "base/files.h"

namespace qm {

// While it lives, a fault that ends the program on the spot, such as a deadly signal, first leaves a block with the
// stack in the crash log and on standard error. There is one at a time.
class FaultWatch {
public:
    explicit FaultWatch(const fs::path& crash_log);
    ~FaultWatch();
    FaultWatch(const FaultWatch&) = delete;
    FaultWatch& operator=(const FaultWatch&) = delete;

private:
    struct State;
    const std::unique_ptr<State> state_;
};

} // namespace qm
