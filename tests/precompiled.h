// What nearly every test uses, compiled once. Nothing may rely on it.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/precompiled.h"
#include "tools/printed.h"
