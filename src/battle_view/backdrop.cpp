/*
 * Finds a landscape for a map and paints it behind the fight. A map becomes a list of names, each
 * name a list of paths, and the first path that yields a picture wins. Both the answer for a map
 * and the loaded files are remembered, a failed search too. Drawing then fits the picture to the
 * screen once and keeps the result on the canvas for later frames.
 */
#include "battle_view/backdrop.h"

#include "base/assets.h"
#include "base/files.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "battle_view/frame.h"
#include "engine/load_image.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {
namespace {

constexpr std::string_view TABLE = "data/map_backgrounds.json";
constexpr std::string_view SCENE_DIRS[] = {"data/scene/", "data/scenes/"};
constexpr std::string_view EXTENSIONS[] = {".png", ".jpg", ".jpeg"};
constexpr double ZOOM = 1.12, CUT_AT_THE_TOP = 0.58;

struct Theme {
    std::string_view name, words;
};
// clang-format off
constexpr Theme THEMES[] = {
    {"forest",   "forest woods grove"},
    {"cave",     "cave crypt dungeon mine ruin"},
    {"snow",     "snow ice tundra"},
    {"desert",   "desert dune sand"},
    {"town",     "town village city"},
    {"castle",   "castle keep fort"},
    {"swamp",    "swamp marsh bog"},
    {"mountain", "mount cliff peak hills"},
    {"volcano",  "volcano magma lava"},
    {"beach",    "beach shore coast"},
    {"plains",   "plain field meadow"},
};
// clang-format on

std::string_view theme_of(const MapId& map) {
    // The first theme with a matching word wins, so the order of the table decides: "snow_village"
    // is "snow", though "village" belongs to "town". A word also matches inside a longer one.
    for (const Theme& theme : THEMES) {
        for (const std::string& word : split(theme.words, ' ')) {
            if (contains(map.text(), word)) return theme.name;
        }
    }
    return {};
}

// The files that a bare name or a path can mean.
std::vector<std::string> paths_for(std::string_view text) {
    // A bare "forest" gives six paths, three extensions in data/scene/ and then the same three in
    // data/scenes/. "forest.png" gives one path in each folder, and a name that begins with
    // "data/" is not put into the folders. A blank name gives none.
    const std::string name(trim(text));
    if (name.empty()) return {};
    std::vector<std::string> stems, paths;
    if (name.starts_with("data/")) {
        stems = {name};
    } else {
        for (const std::string_view folder : SCENE_DIRS) stems.push_back(std::string(folder) + name);
    }
    if (fs::path(name).has_extension()) return stems;
    for (const std::string& stem : stems) {
        for (const std::string_view extension : EXTENSIONS) paths.push_back(stem + std::string(extension));
    }
    return paths;
}

// The names in a map's entry in the table, which is one name or a list of them.
std::vector<std::string> names_in(const json::value& entry, const MapId& map) {
    if (entry.is_string()) {
        std::string name(entry.get_string());
        log_line("[BG][MAPCFG] {} -> '{}'", map.text(), name);
        return {std::move(name)};
    }
    std::vector<std::string> names;
    if (const json::array* list = entry.if_array()) {
        // An entry that has no text becomes an empty name, which `paths_for` later turns into no
        // path at all.
        for (const json::value& name : *list) names.push_back(as_text(name).value_or(""));
        log_line("[BG][MAPCFG] {} -> list[{}]", map.text(), names.size());
    }
    return names;
}

// The picture, enlarged beyond the scene and cut to the screen. Below the scene the screen is black.
Image fit_to_screen(const Image& picture, const Layout& layout) {
    // The picture is stretched to this size whatever its own proportions. With a screen 800 wide
    // and a scene 600 high it becomes 896 by 672 and starts at -48, -41: the sides lose the same
    // amount, the top somewhat more than the bottom.
    const int height = std::max(1, layout.bottom);
    const Size size{int(round_even(layout.screen.w * ZOOM)), int(round_even(height * ZOOM))};
    SoftwareCanvas screen(layout.screen);
    screen.clear();
    screen.draw(picture,
                Rect(floor_div(layout.screen.w - size.w, 2), int((height - size.h) * CUT_AT_THE_TOP), size.w, size.h));
    return screen.take();
}

} // namespace

bool Backdrops::has_winter_version(const MapId& map) const {
    return assets_.exists("maps/" + map.winter_variant().text() + ".json");
}

std::vector<std::string> Backdrops::own_names(const MapId& version) const {
    // The version's own name stands first and is set before the table is read, so it survives a
    // table that can't be used. Keys match in any case, and if several match, the names of all are
    // added in turn.
    std::vector<std::string> names{version.text()};
    guarded("[BG][MAPCFG][WARN] map_backgrounds.json not usable:", [&] {
        const json::value table = assets_.read_json(TABLE);
        if (!table.is_object()) return;
        for (const auto& entry : table.get_object()) {
            if (!equal_ignoring_case(entry.key(), version.text())) continue;
            for (std::string& name : names_in(entry.value(), version)) names.push_back(std::move(name));
        }
    });
    return names;
}

// From the most particular name to the most general: the shown version, then the plain map if that
// is another one, then the theme, then "default". The theme is taken from the plain map's name
// even in winter.
std::vector<std::string> Backdrops::names_for(const MapId& map, const MapId& shown) const {
    std::vector<std::string> names = own_names(shown);
    if (shown != map) {
        for (std::string& name : own_names(map)) names.push_back(std::move(name));
    }
    if (const std::string_view theme = theme_of(map); !theme.empty()) {
        log_line("[BG][HEUR] '{}' -> theme '{}'", map.text(), theme);
        names.emplace_back(theme);
    }
    names.emplace_back("default");
    return names;
}

Image Backdrops::read(const std::string& path) {
    if (const Image* known = of_paths_.find(path)) return *known;
    // A path that is missing is not remembered, so the many failed guesses of a search don't push
    // loaded pictures out of the sixteen places. A file that exists but can't be loaded is kept
    // below as an empty picture, and isn't tried again while it is remembered.
    if (!safe_asset_path(path) || !assets_.exists(path)) return {};
    Image picture;
    if (guarded("[BG][MISS] " + path, [&] { picture = load_image(assets_, path); })) {
        log_line("[BG][OK] {}", path);
    }
    return of_paths_.put(path, std::move(picture));
}

Image Backdrops::of(const MapId& map, bool winter) {
    const MapId shown = winter && has_winter_version(map) ? map.winter_variant() : map;
    // The key is the shown version and not the map, since a map with a winter version can have a
    // different picture in each season.
    if (const Image* known = of_maps_.find(shown)) return *known;
    std::vector<std::string> paths;
    for (const std::string& name : names_for(map, shown)) {
        for (std::string& path : paths_for(name)) paths.push_back(std::move(path));
    }
    log_line("[BG][TRACE] map='{}' trying {} candidates...", shown.text(), paths.size());
    for (const std::string& path : paths) {
        if (Image picture = read(path)) return of_maps_.put(shown, std::move(picture));
    }
    log_line("[BG][ERR] no background found for '{}' — even default failed.", shown.text());
    return of_maps_.put(shown, {});
}

void draw_backdrop(const Frame& frame) {
    const Image& picture = frame.backdrop;
    if (!picture) return frame.canvas.clear();
    const Size screen = frame.layout.screen;
    // The id is split into two halves because the key holds ints. The screen's size is part of the
    // key, so a resized window gets a newly fitted picture.
    const PictureKey key{"backdrop", {int(picture.id()), int(picture.id() >> 32), screen.w, screen.h}};
    frame.canvas.draw(frame.canvas.kept(key, [&] { return fit_to_screen(picture, frame.layout); }), Point{});
}

} // namespace qm::battle_view
