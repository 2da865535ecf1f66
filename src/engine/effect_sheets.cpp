/*
 * Turns the name of an effect into frames with their playing settings, and remembers the answer.
 * On a cache miss the search goes from a folder of pictures to a sheet that is cut into equal
 * cells, and at last to a drawn dot for a few status names. Failures travel as empty values (a
 * picture, a settings object, a list of frames), so each step can fall through to the next. A name
 * without frames is cached as nullptr, which spares later calls the search.
 */
#include "engine/effect_sheets.h"

#include <algorithm>
#include <cctype>

#include "base/assets.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/settings.h"
#include "base/text.h"
#include "engine/effect_log.h"
#include "engine/load_image.h"
#include "engine/software/software_canvas.h"

namespace qm {
namespace {

constexpr std::size_t WEIGHT_OF_A_NAME = 1024; // in pixels, so that misses are bounded too
// Caps the upper end alone. A negative scale passes here and becomes a side of 0 when the effect
// is drawn.
constexpr double LARGEST_SCALE = 64;

// Compared with the name exactly as it was asked for, capitals included, and used only when
// neither folder nor sheet gave a frame.
constexpr std::pair<std::string_view, Rgb> PLACEHOLDERS[] = {
    {"stun", {255, 255, 0}},   {"sleep", {100, 100, 255}}, {"blind", {60, 60, 60}},
    {"poison", {60, 180, 60}}, {"bleed", {220, 70, 70}},
};

// A single looping frame; at 8 frames a second one pass takes 125 ms. The offset puts its middle
// 40 pixels above the point where the effect plays.
EffectSheet placeholder(Rgb colour) {
    SoftwareCanvas dot({32, 32});
    dot.fill_circle({16, 16}, 12, Rgba(colour, 160));
    dot.circle({16, 16}, 8, {255, 255, 255, 200});
    return {.frames = {dot.take()}, .fps = 8, .loop = true, .offset = {0, -40}, .blend = Blend::add_rgb};
}

// Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole path is returned.
std::string_view file_name(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// A text that sorts as people count: with all numbers equally long, frame_2 comes before frame_10.
std::string natural_key(std::string_view path) {
    constexpr std::size_t DIGITS = 20;
    std::string key, number;
    // A number is written out when the next letter that is no digit arrives. The added '\0' is
    // that letter for a name that ends in digits, whose number would otherwise be lost.
    for (const char letter : lower(file_name(path)) + '\0') {
        if (std::isdigit(static_cast<unsigned char>(letter))) {
            number += letter;
            continue;
        }
        // Pads to 20 digits: "2" becomes nineteen zeros and a 2. A longer number stays as it is,
        // and std::min keeps the subtraction from wrapping below zero for it.
        if (!number.empty()) key += std::string(DIGITS - std::min(DIGITS, number.size()), '0') + number;
        number.clear();
        key += letter;
    }
    return key;
}

std::vector<std::string> frame_files(const Assets& assets, const std::string& folder) {
    std::vector<std::string> files = assets.list(folder);
    if (assets.loose_file(folder)) {
        // A painter's own folder stands for itself, and may hold drafts beside the frames.
        const auto is_frame = [](const std::string& file) { return file_name(file).starts_with("frame_"); };
        // The last slash must be the one right after the folder, which leaves out subfolders: for
        // effects/fire it stands at index 12 in effects/fire/a.png, but at 16 in
        // effects/fire/old/a.png. Packed files of the same folder are dropped too, so the two
        // sources never mix.
        std::erase_if(files, [&](const std::string& file) {
            return !file.ends_with(".png") || file.rfind('/') != folder.size() || !assets.loose_file(file);
        });
        if (std::ranges::any_of(files, is_frame)) std::erase_if(files, std::not_fn(is_frame));
    } else {
        std::erase_if(files, [](const std::string& file) {
            return !lower(file).ends_with(".png") && !lower(file).ends_with(".webp");
        });
    }
    // Names such as frame_2.png and frame_02.png get the same key; the stable sort leaves those in
    // the order of the listing.
    std::ranges::stable_sort(files, {}, natural_key);
    return files;
}

// An empty picture stands for one that couldn't be loaded, and both callers test for it.
Image read_picture(const Assets& assets, const std::string& path) {
    Image picture;
    guarded(fmt::format("[FX][LOAD][WARN] {}:", path), [&] { picture = load_image(assets, path); });
    return picture;
}

std::vector<Image> read_folder(const Assets& assets, const std::string& folder, EffectLog log) {
    const std::vector<std::string> files = frame_files(assets, folder);
    // A loose folder wins even when it holds no usable picture: the packed frames are then not
    // used, and the empty result sends the search on to the sheet.
    const bool loose = bool(assets.loose_file(folder));
    if (loose) {
        log.step("load folder (dev): {}", folder);
    } else if (!files.empty()) {
        log.step("load folder (pack): {} ({} files)", folder, files.size());
    } else {
        log.detail("folder miss: data/{0} (dev) and {0} (pack)", folder);
        return {};
    }
    std::vector<Image> frames;
    for (const std::string& file : files) {
        // A damaged frame is left out and the others close up. If fewer than two remain, the
        // folder no longer counts as an effect.
        if (Image frame = read_picture(assets, file)) frames.push_back(std::move(frame));
    }
    log.step("folder frames={} from {}{}", frames.size(), loose ? "" : "pack:", folder);
    return frames;
}

// A file that is missing, unreadable or not an object gives an empty object, so the sheet plays
// with the defaults.
json::object read_settings(const Assets& assets, const std::string& path, EffectLog log) {
    if (!assets.exists(path)) {
        log.detail("[FX][META][MISS] {} (not found)", path);
        return {};
    }
    json::value settings;
    guarded("[FX][META][WARN]", [&] { settings = assets.read_json(path); });
    if (!settings.is_object()) return {};
    log.step("[FX][META] loaded {} -> {}", path, write_json(settings));
    return std::move(settings.get_object());
}

// The limits are applied in 64 bits, before the number is narrowed: 4294967301 becomes 100000 and
// not 5. What is no whole number counts as 0.
int whole(const json::value& value) { return int(bound<std::int64_t>(as_int(value).value_or(0), -100'000, 100'000)); }

// Keys that are absent keep the defaults of EffectSheet, and a blend other than these two words
// stays Blend::alpha. fps may come out as 0 or negative here; duration() copes with that.
EffectSheet sheet_as_set(const json::object& settings) {
    EffectSheet sheet;
    sheet.fps = whole(int_or(settings, "fps", sheet.fps));
    sheet.scale = std::min(real_or(settings, "scale", sheet.scale), LARGEST_SCALE);
    sheet.loop = bool_or(settings, "loop", false);
    if (const json::array* offset = find_array(settings, "offset"); offset && offset->size() >= 2) {
        sheet.offset = {whole((*offset)[0]), whole((*offset)[1])};
    }
    const std::string blend = lower(text_or(settings, "blend", ""));
    if (blend == "add" || blend == "additive") sheet.blend = Blend::add_rgb;
    sheet.flip_h = bool_or(settings, "flip_h", false);
    sheet.flip_v = bool_or(settings, "flip_v", false);
    return sheet;
}

// Into how many cells a side of so many pixels is divided. Nothing for a number that can't be meant.
std::optional<int> cells_along(const json::object& settings, std::string_view key, int pixels) {
    const json::value* told = find(settings, key);
    const auto count = told ? as_int(*told) : 1;
    // No more cells than pixels, so a cell is at least one pixel wide. For 128 pixels, 4 gives 4
    // cells, 200 gives nothing, and 0 or less gives 1, as does a missing key.
    if (!count || *count > pixels) return std::nullopt;
    return int(std::max<std::int64_t>(1, *count));
}

EffectSheet read_sheet(const Assets& assets, const std::string& name, EffectLog log) {
    const std::string stem = "effects/" + name, path = stem + ".png";
    const bool exists = assets.exists(path);
    if (!exists) log.detail("[FX][SHEET][MISS] {} (not found)", path);
    const Image picture = exists ? read_picture(assets, path) : Image();
    if (!picture) {
        log.step("[FX][SHEET][FAIL] No valid sheet found for '{}' (checked {})", name, path);
        return {};
    }
    log.step("[FX][SHEET] loaded from {}: {}", assets.loose_file(path) ? "disk" : "pack", path);
    const json::object settings = read_settings(assets, stem + ".json", log);
    const auto across = cells_along(settings, "cols", picture.width());
    const auto down = cells_along(settings, "rows", picture.height());
    if (!across || !down) log_line("[FX][META][WARN] {}.json: cols or rows don't fit the sheet, and count as 1", stem);

    EffectSheet sheet = sheet_as_set(settings);
    const int columns = across.value_or(1), rows = down.value_or(1);
    // The division rounds down, and what is left over at the right and bottom edge belongs to no
    // frame: 130 pixels in 4 columns make cells of 32 and leave 2.
    const Size cell{picture.width() / columns, picture.height() / rows};
    log.step("slice sheet: {}x{} into {}x{} -> cell {}x{}", picture.width(), picture.height(), columns, rows, cell.w,
             cell.h);
    // Row by row from the upper left. With 4 columns and cells of 32x32, frame 6 is column 2 of
    // row 1 and starts at (64, 32).
    for (int i = 0; i < columns * rows; ++i) {
        sheet.frames.push_back(picture.part({i % columns * cell.w, i / columns * cell.h, cell.w, cell.h}));
    }
    log.step("sliced frames={}", sheet.frames.size());
    log.step("[FX][SHEET] {}.png: sliced {} frames ({}x{})", name, sheet.frames.size(), columns, rows);
    return sheet;
}

// For the log.
std::string contents_of(const EffectSheet& sheet) {
    return fmt::format("frames={} meta=(fps={} scale={} loop={} offset=({}, {}) blend={} flip_h={} flip_v={})",
                       sheet.frames.size(), sheet.fps, sheet.scale, sheet.loop, sheet.offset.x, sheet.offset.y,
                       sheet.blend == Blend::alpha ? "normal" : "add", sheet.flip_h, sheet.flip_v);
}

} // namespace

std::chrono::milliseconds EffectSheet::duration() const {
    // 12 frames at 24 a second take 500 ms. An fps below 1 counts as 1, which avoids a division by
    // zero.
    return std::chrono::milliseconds(std::max<std::int64_t>(1, 1000 * std::ssize(frames) / std::max(1, fps)));
}

EffectSheets::EffectSheets(const Assets& assets)
    : assets_(assets), debug_level_(int(bound<std::int64_t>(int_setting("QM_DEBUG_FX", 0), 0, 2))) {
    EffectLog{debug_level_}.step("[FX][STATUS] Registered looping FX: sleep, stun, blind, poison, bleed");
}

EffectSheetPtr EffectSheets::get(std::string_view name) {
    const EffectLog log{debug_level_};
    std::string key(name);
    // The pointer tells whether the name is known; what it points to may itself be nullptr, for a
    // name that was searched in vain.
    if (const EffectSheetPtr* known = sheets_.find(key)) {
        if (log.level > 0) log.step("cache hit: '{}' {}", name, *known ? contents_of(**known) : "frames=0");
        return *known;
    }

    log.step("cache miss -> load '{}'", name);
    EffectSheet sheet = read(key);
    if (sheet.frames.empty()) log.step("[FX][WARN] no frames for '{}' (checked folder & sheet)", name);
    log.step("[FX][CACHE] '{}' {}", name, contents_of(sheet));
    // Must be added up before the sheet and the key are moved away below.
    std::size_t weight = WEIGHT_OF_A_NAME + key.size();
    for (const Image& frame : sheet.frames) weight += std::size_t(frame.width()) * std::size_t(frame.height());
    // Shared, so an effect that is still playing keeps its frames after the cache has let go of
    // them.
    EffectSheetPtr kept = sheet.frames.empty() ? nullptr : std::make_shared<const EffectSheet>(std::move(sheet));
    return sheets_.put(std::move(key), std::move(kept), weight);
}

EffectSheet EffectSheets::read(const std::string& name) const {
    // An effect's name becomes a path below effects/, and may come from another player. An empty one would mean that
    // whole folder, and these first letters a place outside of it.
    if (name.empty() || name.front() == '.' || name.front() == '/' || name.front() == '\\') return {};

    const EffectLog log{debug_level_};
    // A folder has no settings file: its frames play with the defaults, 24 a second and without a
    // loop.
    EffectSheet sheet{.frames = read_folder(assets_, "effects/" + name, log)};
    if (sheet.frames.size() >= 2) return sheet;
    if (!sheet.frames.empty()) log.step("[FX] single image for '{}' -> loading as spritesheet", name);

    // The sheet's name loses its ending and its spaces: "big fire.png" leads to
    // effects/big_fire.png. The folder above is looked up by the unchanged name. A single picture
    // found there is replaced by whatever this returns, even by nothing.
    sheet = read_sheet(assets_, replace_all(name.substr(0, name.rfind('.')), " ", "_"), log);
    for (const auto& [status, colour] : PLACEHOLDERS) {
        if (!sheet.frames.empty() || status != name) continue;
        log.step("[FX][FALLBACK] generating placeholder for '{}'", name);
        return placeholder(colour);
    }
    return sheet;
}

} // namespace qm
