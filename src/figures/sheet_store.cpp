#include "figures/sheet_store.h"

#include <fmt/format.h>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "engine/load_image.h"
#include "model/debug_switches.h"

namespace qm {

SheetStore::SheetStore(const Assets& assets, fs::path uploads) : assets_(assets), uploads_(std::move(uploads)) {}

std::optional<SheetStore::Source> SheetStore::find(std::string_view path) const {
    constexpr std::string_view DATA = "data/", UPLOADS = "psprites/";
    auto plain = safe_asset_path(path);
    if (!plain || plain->empty()) return std::nullopt;
    if (plain->starts_with(DATA)) plain->erase(0, DATA.size()); // assets are found with it and without
    if (lower(plain->substr(0, UPLOADS.size())) != UPLOADS) return Source{*plain, {}, *plain};

    const std::string name = plain->substr(UPLOADS.size());
    if (name.empty() || name.find('/') != std::string::npos) return std::nullopt;
    const fs::path file = uploads_ / name;
    std::error_code error;
    const auto size = fs::file_size(file, error);
    if (error) return std::nullopt;
    const auto written = fs::last_write_time(file, error).time_since_epoch().count();
    return Source{*plain, file, fmt::format("{} {} {}", *plain, size, written)};
}

Image SheetStore::read(const Source& source) {
    if (missing_.find(source.content)) return {};
    Image picture;
    guarded(fmt::format("[SPRITE][WARN] {}:", source.path), [&] {
        if (source.upload.empty()) {
            if (assets_.exists(source.path)) picture = load_image(assets_, source.path);
        } else if (const auto bytes = read_file(source.upload)) {
            picture = decode_image(*bytes);
        }
    });
    if (!picture) missing_.put(source.content, true);
    return picture;
}

Image SheetStore::read(std::string_view path) {
    const auto source = find(path);
    return source ? read(*source) : Image();
}

ActorSheetPtr SheetStore::get(std::string_view path, SheetPlan plan, int side) {
    const auto source = find(path);
    if (!source) return nullptr;
    const std::string key = fmt::format("{} {} {}", int(plan), side, source->content);
    if (const ActorSheetPtr* kept = sheets_.find(key)) return *kept;
    const Image picture = read(*source);
    if (!picture) return nullptr;
    if (plan == SheetPlan::body && debug_switches().sprite_load) {
        const Size cell = ActorSheet::cell_in(picture.size(), plan);
        log_line("[PROF][SPRITE][LOAD] path={} base={}x{} target={} prof_rows=4", source->path, cell.w, cell.h, side);
    }
    return sheets_.put(key, std::make_shared<ActorSheet>(picture, plan, side));
}

void SheetStore::reload() {
    sheets_.clear();
    look_again();
}

void SheetStore::look_again() {
    missing_.clear();
    ++generation_;
}

} // namespace qm
