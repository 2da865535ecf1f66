#include "server/handlers/looks.h"

#include "base/digest.h"
#include "base/log.h"
#include "base/png.h"
#include "base/text.h"
#include "characters/cosmetics.h"
#include "server/game/numbered_change.h"
#include "server/handlers/chat.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

// ---- Sheets ---------------------------------------------------------------------------------------------------------

json::object sheet_of(const PlayerRecord& player) {
    return {{"sprite_path", player.text("sprite_path")}, {"sprite_rev", player.whole("sprite_rev")}};
}

void wear_sheet(GameServer& server, PlayerRecord& player, const std::string& asset_line, Moment now) {
    player.set("sprite_path", json::value(sprite_path_of(sprite_filename_for(player.name()))));
    player.set("sprite_rev", now.ms());
    log_line("[SPRITE][APPLY] {} -> {}", player.name(), player.text("sprite_path"));
    if (!server.players.find(player.name())) return;
    server.outbox.broadcast(server.progress_update(player, sheet_of(player)));
    server.outbox.broadcast_to_map(player.map(), {asset_line, false});
}

struct Upload {
    PlayerSheets::Bytes sheet;
    std::string fault; // why there is none
};

Upload read_upload(const std::string& player, std::string_view data) {
    if (data.empty()) return {nullptr, "missing data."};
    std::optional<std::string> bytes = from_base64(data);
    if (!bytes) {
        log_line("[SPRITE][UPLOAD][ERR] decode failed pid={}", player);
        return {nullptr, "invalid file data."};
    }
    if (bytes->size() > SPRITE_MAX_BYTES)
        return {nullptr, fmt::format("file too large (>{} bytes).", SPRITE_MAX_BYTES)};
    constexpr std::uint32_t WIDTH = SPRITE_COLS * SPRITE_FRAME_W, HEIGHT = SPRITE_ROWS * SPRITE_FRAME_H;
    if (!is_whole_png(*bytes, WIDTH, HEIGHT)) {
        return {nullptr, fmt::format("the sheet must be a PNG of {}x{} pixels ({} columns x {} rows of {}x{} frames).",
                                     WIDTH, HEIGHT, SPRITE_COLS, SPRITE_ROWS, SPRITE_FRAME_W, SPRITE_FRAME_H)};
    }
    return {std::make_shared<const std::string>(std::move(*bytes)), ""};
}

void ask_staff(GameServer& server, const std::string& player) {
    const EncodedPacket line(
        server_line(fmt::format("[SPRITE] {0} submitted a sprite. Approve with /approve_sprite {0}", player)));
    for (const auto& other : server.players.all()) {
        if (server.staff.is_staff(other->name())) server.outbox.send_to(other->name(), line);
    }
}

void take_upload(GameServer& server, Session& session, const Upload& upload, Moment now) {
    const std::string name = session.player;
    const auto tell = [&server, name](const std::string& text) { server.outbox.send_to(name, server_line(text)); };
    if (upload.sheet && server.staff.is_staff(name)) {
        return apply_sheet(server, session, name, upload.sheet, now, [name, tell](bool worked) {
            tell(worked ? "Sprite updated: " + sprite_path_of(sprite_filename_for(name))
                        : "Sprite upload failed: the sheet could not be saved.");
        });
    }
    const bool is_known = server.sheets.holder(name).has_value();
    if (!upload.sheet) {
        tell("Sprite upload failed: " + upload.fault);
    } else if (!server.sheets.hold(name, upload.sheet)) {
        tell("Sprite upload failed: too many sheets wait for approval.");
    } else {
        tell("Sprite submitted for GM approval.");
        if (!is_known) ask_staff(server, name);
    }
    server.release(session);
}

std::string wanted_sheet(const json::object& packet) {
    for (const char* key : {"filename", "sprite_path"}) {
        if (std::string name = text_or(packet, key, ""); !name.empty()) return name;
    }
    const std::string player = text_or(packet, "player_id", "");
    return player.empty() ? "" : sprite_filename_for(player);
}

// ---- Skins and familiars --------------------------------------------------------------------------------------------

struct Choice {
    bool known = false;
    const Cosmetic* offer = nullptr; // none: the empty choice
};

Choice read_choice(const Request& request, std::string_view key, const CosmeticCatalogue& catalogue) {
    const std::string id = text_or(request.packet, key, "");
    const Cosmetic* offer = catalogue.find(id);
    return {offer || trim(id).empty(), offer};
}

// A client reports these ids too, and a report that is on its way must not take the choice back.
void keep_choice(const Request& request, std::string_view key, const std::string& id) {
    PlayerChange change;
    change.set[key] = id;
    apply_change(request.server, request.player, std::move(change), Onlookers::told_by_caller);
}

void answer(const Request& request, std::string_view type, bool success, const std::string& message,
            const json::object& more = {}) {
    json::object packet{{"type", type}, {"success", success}};
    for (const auto& [key, value] : more) packet[key] = value;
    packet["message"] = message;
    request.reply(std::move(packet));
}

} // namespace

void apply_sheet(GameServer& server, Session& asker, const std::string& owner, PlayerSheets::Bytes sheet, Moment now,
                 std::function<void(bool worked)> done) {
    asker.on_hold = true;
    const auto finish = [&server, id = asker.id, done = std::move(done)](bool worked) {
        done(worked);
        if (Session* session = server.sessions.find(id)) server.release(*session);
    };
    const auto written = [&server, owner, now, finish](const std::string& asset_line) {
        if (asset_line.empty()) return finish(false);
        server.change_player(owner, now, [&server, asset_line, now, finish](PlayerRecord* player) {
            if (player) wear_sheet(server, *player, asset_line, now);
            finish(player != nullptr);
        });
    };
    server.sheets.write(sprite_filename_for(owner), std::move(sheet), now, written);
}

void handle_sprite_upload(const Request& request) {
    GameServer& server = request.server;
    request.session.on_hold = true;
    server.file_workers.run(
        [name = request.id(), data = text_or(request.packet, "data", "")] { return read_upload(name, data); },
        [&server, id = request.session.id, now = request.now](const Upload& upload) {
            if (Session* session = server.sessions.find(id)) take_upload(server, *session, upload, now);
        });
}

void handle_sprite_request(const Request& request) {
    GameServer& server = request.server;
    request.session.on_hold = true;
    server.sheets.read(wanted_sheet(request.packet), [&server, id = request.session.id](const std::string& line) {
        server.answer_on_hold(id, [&](Session& session) {
            if (!line.empty()) server.outbox.send(session, line);
        });
    });
}

void handle_select_skin(const Request& request) {
    constexpr std::string_view ANSWER = "shop_premium_skin_selected";
    PlayerRecord& player = request.player;
    const auto [known, offer] = read_choice(request, "skin_id", premium_skins());
    if (!known) return answer(request, ANSWER, false, "Unknown premium skin.");
    const Cosmetic skin = offer && !offer->sprite_path.empty()
                              ? *offer
                              : Cosmetic{"", "Class Default", sheet_for_class("", player.text("jobclass"))};
    keep_choice(request, "premium_selected_skin", skin.id);
    player.set("sprite_path", json::value(skin.sprite_path));

    json::object chosen = sheet_of(player);
    chosen["premium_selected_skin"] = skin.id;
    request.reply(request.server.progress_update(player, chosen));
    request.server.outbox.broadcast(request.server.progress_update(player, sheet_of(player)));
    chosen["skin_id"] = skin.id;
    answer(request, ANSWER, true, "Active skin: " + skin.name + ".", chosen);
}

void handle_select_familiar(const Request& request) {
    constexpr std::string_view ANSWER = "shop_premium_familiar_selected";
    const auto [known, offer] = read_choice(request, "familiar_id", premium_familiars());
    if (!known) return answer(request, ANSWER, false, "Unknown premium familiar.");
    const Cosmetic familiar = offer ? *offer : Cosmetic{"", "No Familiar", ""};
    keep_choice(request, "premium_selected_familiar", familiar.id);

    json::object chosen{{"premium_selected_familiar", familiar.id}};
    const json::object update = request.server.progress_update(request.player, chosen);
    request.reply(update);
    request.server.outbox.broadcast(update);
    chosen["familiar_id"] = familiar.id;
    answer(request, ANSWER, true, "Active familiar: " + familiar.name + ".", chosen);
}

} // namespace qm
