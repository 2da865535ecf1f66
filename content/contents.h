// The table of contents: every part of the game's data, who makes it, and where its sources are.
#pragma once

#include <span>

#include "output/workshop.h"

std::span<const output::Group> contents();
