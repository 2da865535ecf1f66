// The abilities file as the programs read it; skills.txt beside this is the text itself.
#pragma once

#include <string_view>

extern const std::string_view SKILLS;
