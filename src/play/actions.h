#pragma once

namespace qm {

// What a player can ask for on the map, by a key or by a button of some panel. client/play_screen.cpp says which key
// asks for which, and carries them out: that is the only way from one panel to another.
enum class Action : int {
    interact, // with whom or what he faces
    menu,
    minimap,
    quest_tracker,
    online_list,
    friends,
    premium_shop, // the gallery of skins and familiars
    leaderboard,
    codex,
    crafting, // at a station; comes with the place of its profession in SKILLS
    chat,     // he begins to type
    chat_tab,
    chat_page_up,
    chat_page_down,
    chat_oldest,
    chat_newest,
    // These come with the number of a slot of the bar, from 0.
    quick_item,
    aim_spell,   // its target is then chosen with the pointer
    quick_spell, // its target is then chosen with keys or controller
};

} // namespace qm
