#pragma once

#include <functional>

#include "base/files.h"

namespace qm {

// Runs the program, and returns its exit code: 0, or 1 after a failure that nobody handled. That is written to standard
// error and added to the crash log, with everything that led to it. So is a deadly signal, with the stack, whose
// places `addr2line` turns into names.
int run_logging_crashes(const std::function<void()>& program, const fs::path& crash_log);

} // namespace qm
