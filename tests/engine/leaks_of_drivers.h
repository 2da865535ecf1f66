#pragma once

#ifdef QM_SANITIZED
#include <sanitizer/lsan_interface.h>
// Graphics drivers leave a little memory behind. What is allocated while one of these lives doesn't count as a leak.
using LeaksOfDrivers = __lsan::ScopedDisabler;
#else
struct LeaksOfDrivers {};
#endif
