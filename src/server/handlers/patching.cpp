#include "server/handlers/patching.h"

#include <fstream>
#include <memory>

#include "base/digest.h"
#include "base/log.h"
#include "base/running_digest.h"

namespace qm {
namespace {

constexpr std::size_t CHUNK_BYTES = 65'536;

// Whoever comes again and again would fill the log.
template <class... Args>
void note(const Session& session, fmt::format_string<Args...> format, Args&&... args) {
    if (session.is_noted) log_line(format, std::forward<Args>(args)...);
}

// One client's way through the file. Only one chunk waits at a time: the next one is read when his queue is short.
struct Download {
    SessionId session;
    std::string name;
    std::ifstream file;
    RunningDigest digest;
};

struct Chunk {
    std::string base64;
    bool failed = false;
};

Chunk read_chunk(Download& download) {
    std::string bytes(CHUNK_BYTES, '\0');
    download.file.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    bytes.resize(static_cast<std::size_t>(download.file.gcount()));
    download.digest.add(bytes);
    return {to_base64(bytes), !download.file.is_open() || download.file.bad()};
}

void end(GameServer& server, Session& session) {
    server.downloads.remove(session.id);
    server.release(session);
}

void send_next(GameServer& server, const std::shared_ptr<Download>& download) {
    server.file_workers.run(
        [download] { return read_chunk(*download); },
        [&server, download](const Chunk& chunk) {
            Session* session = server.sessions.find(download->session);
            if (!session) return;
            if (chunk.failed) {
                note(*session, "[PATCH][ERR] streaming failed: {}", download->name);
                server.outbox.send(*session,
                                   json::object{{"type", "error"},
                                                {"message", "Server failed while streaming: the file cannot be read"}});
                return end(server, *session);
            }
            if (!chunk.base64.empty()) {
                server.outbox.send(
                    *session,
                    json::object{{"type", "download_chunk"}, {"file", download->name}, {"data", chunk.base64}});
                return server.outbox.when_short(*session, [&server, download] { send_next(server, download); });
            }
            const std::string digest = download->digest.finish();
            server.outbox.send(
                *session, json::object{{"type", "download_complete"}, {"file", download->name}, {"sha256", digest}});
            note(*session, "[PATCH] Completed streaming {} {}", download->name, digest);
            end(server, *session);
        });
}

} // namespace

void handle_version_request(const Visit& visit) {
    GameServer& server = visit.server;
    // Each answer looks into some files. Whoever asks this often needs none.
    if (server.budgets.versions.spend(visit.session.ip, visit.now.tick) > 0ms) return;
    const std::string version = server.updates.offered_version();
    const auto patch = server.updates.patch_file();
    const std::string configured = fs::path(server.updates.configured_patch()).filename().string();
    const auto answer = [&server, version](Session& session, const std::string& file, std::uintmax_t size,
                                           const std::string& digest) {
        server.outbox.send(
            session,
            json::object{
                {"type", "version_info"}, {"version", version}, {"file", file}, {"size", size}, {"sha256", digest}});
        note(session, "[PATCH] Served version_info version={} file={} size={} sha256={}", version, file, size,
             digest.empty() ? "<none>" : digest.substr(0, 12) + "...");
    };
    if (!patch) {
        note(visit.session, "[PATCH][ERR] Patch binary missing (looked for {}); reporting size=0.",
             server.updates.configured_patch());
        return answer(visit.session, configured, 0, "");
    }

    const fs::path inside = patch->lexically_relative(fs::weakly_canonical(server.updates.folder()));
    const bool outside = inside.empty() || *inside.begin() == "..";
    std::error_code gone;
    const std::uintmax_t size = fs::file_size(*patch, gone);
    visit.session.on_hold = true;
    server.updates.digest(*patch,
                          [&server, answer, id = visit.session.id, size = gone ? 0 : size,
                           file = (outside ? patch->filename() : inside).generic_string()](const std::string& digest) {
                              server.answer_on_hold(id, [&](Session& session) { answer(session, file, size, digest); });
                          });
}

void handle_download_request(const Visit& visit) {
    GameServer& server = visit.server;
    const auto patch = server.updates.patch_file();
    if (!patch) {
        const std::string& missing = server.updates.configured_patch();
        note(visit.session, "[PATCH][ERR] File not found for download: {}", missing);
        server.outbox.send(visit.session, json::object{{"type", "error"}, {"message", "File not found: " + missing}});
        return;
    }
    std::error_code gone;
    const std::uintmax_t size = fs::file_size(*patch, gone);
    const std::string name = patch->filename().string();
    server.outbox.send(visit.session,
                       json::object{{"type", "download_start"}, {"file", name}, {"size", gone ? 0 : size}});
    visit.session.on_hold = true;
    visit.session.channel->be_modest();
    // Whoever has to wait has got his "download_start", and the world's clock tells him that he isn't forgotten.
    const auto begin = [&server, id = visit.session.id, name, patch] {
        if (const Session* session = server.sessions.find(id))
            note(*session, "[PATCH] Streaming {} to {}", name, session->peer);
        const auto download = std::make_shared<Download>(Download{.session = id, .name = name});
        download->file.open(*patch, std::ios::binary);
        send_next(server, download);
    };
    server.downloads.add(visit.session, visit.now.tick, begin);
}

} // namespace qm
