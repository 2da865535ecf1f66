/*
 * Translates a touch button into a key, depending on whether the player is in a fight, in a menu
 * or elsewhere. The table holds one row for each button, and meaning_of picks the column that fits
 * the place.
 */
#include "panels/touch/touch_meanings.h"

namespace qm {
namespace {

// Key::none without the flag: the utility row means this in fights and menus.
constexpr TouchMeaning NOTHING;
constexpr TouchMeaning action_of(char key) { return {Key(key), true}; }

// A new TouchButton needs a row of its own, or meaning_of answers NOTHING for it.
struct Row {
    TouchButton button;
    TouchMeaning in_fight, in_menu, elsewhere;
};
// clang-format off
constexpr Row ROWS[] = {
    {TouchButton::left,        {Key::left},     {Key::left},     {Key::left}},
    {TouchButton::up,          {Key::up},       {Key::up},       {Key::up}},
    {TouchButton::right,       {Key::right},    {Key::right},    {Key::right}},
    {TouchButton::down,        {Key::down},     {Key::down},     {Key::down}},
    {TouchButton::interact,    {Key::enter},    {Key::enter},    {Key::enter}},
    {TouchButton::spell,       {Key('x')},      {Key::down},     action_of('4')}, // the first quick spell
    {TouchButton::item,        {Key('y')},      {Key::up},       action_of('1')}, // the first quick item
    {TouchButton::menu,        {Key::escape},   {Key::escape},   {Key::escape}},  // one step back, or else the menu
    {TouchButton::back,        {Key::app_back}, {Key::app_back}, {Key::app_back}},
    {TouchButton::chat,        NOTHING,         NOTHING,         action_of('t')},
    {TouchButton::quest,       NOTHING,         NOTHING,         action_of('q')},
    {TouchButton::online,      NOTHING,         NOTHING,         action_of('o')},
    {TouchButton::shop,        NOTHING,         NOTHING,         action_of('k')},
    {TouchButton::leaderboard, NOTHING,         NOTHING,         action_of('l')},
    {TouchButton::codex,       NOTHING,         NOTHING,         action_of('b')},
};
// clang-format on

} // namespace

// For example, spell gives 'x' in a fight, Key::down in a menu, and elsewhere '4' with
// only_its_action set.
TouchMeaning meaning_of(TouchButton button, TouchPlace place) {
    for (const Row& row : ROWS) {
        if (row.button != button) continue;
        return place == TouchPlace::fight ? row.in_fight : place == TouchPlace::menu ? row.in_menu : row.elsewhere;
    }
    return NOTHING;
}

} // namespace qm
