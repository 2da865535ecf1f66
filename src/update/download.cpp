/*
 * Judges the packets of a download and writes the new build from them. `take` sorts them by type:
 * each chunk is decoded, counted, written to a draft and added to a running digest, and the
 * completing packet starts the final checks. Only a draft that passes them gets its final name.
 * Each failure is thrown as an `UpdateError`, and a `Download` that has thrown isn't meant to be
 * fed again.
 */
#include "update/download.h"

#include <algorithm>
#include <cerrno>

#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::int64_t LARGEST = 1'000'000'000; // whatever the server offers

UpdateError wrong_size(std::int64_t expected, std::int64_t got) {
    return UpdateError(fmt::format("Downloaded size mismatch (expected {}, got {}).", expected, got));
}

} // namespace

// A missing size counts as 0, which means unknown, and so does a negative one. A size that is
// there but is no number throws.
Offer Offer::read(const json::object& packet) {
    const json::value* size = find(packet, "size");
    const std::optional<std::int64_t> bytes = size ? as_int(*size) : 0;
    if (!bytes) throw UpdateError("The size in version_info is not a number.");
    return {std::string(trim(text_or(packet, "version", "0.0"))), std::max<std::int64_t>(*bytes, 0),
            lower(trim(text_or(packet, "sha256", "")))};
}

Download::Download(const fs::path& folder, const Offer& offer)
    : file_(folder / FILE_NAME), draft_(fs::path(file_) += ".part"), offered_digest_(offer.digest), total_(offer.size) {
    std::error_code ignored;
    // The draft is "QuillMarrowfen_update.exe.part". That there is nothing to remove is the usual
    // case, so errors don't matter here; a folder that can't be written shows when the stream
    // opens.
    fs::remove(draft_, ignored);
    fs::remove(file_, ignored);
    stream_.open(draft_, std::ios::binary | std::ios::trunc);
    check_writing();
}

void Download::take(const json::object& packet) {
    // After saving, the stream is closed and the digest finished, so a late packet must not reach
    // them.
    if (saved_) return;
    const std::string type = text_or(packet, "type", "");
    if (type == "error") {
        const std::string message = text_or(packet, "message", "");
        throw UpdateError(message.empty() ? "Server error." : message);
    }
    if (type == "download_start") {
        // A size given now replaces the one from the offer, but 0 or less leaves that standing.
        if (const std::int64_t size = int_or(packet, "size", 0); size > 0) total_ = size;
    } else if (type == "download_chunk") {
        append(packet);
    } else if (type == "download_complete") {
        check_digest(lower(trim(text_or(packet, "sha256", ""))));
        save();
    }
}

void Download::append(const json::object& chunk) {
    const auto bytes = from_base64(text_or(chunk, "data", ""));
    if (!bytes) throw UpdateError("Bad chunk from server: it is not base64");
    received_ += static_cast<std::int64_t>(bytes->size());
    // With a total of 5,000,000 the byte after that is refused; with an unknown total, or one of
    // 2,000,000,000, the limit is `LARGEST`. Counting comes before writing, so the chunk that goes
    // over never reaches the disk.
    const std::int64_t most = total_ > 0 ? std::min(total_, LARGEST) : LARGEST;
    if (received_ > most) throw wrong_size(most, received_);
    stream_.write(bytes->data(), static_cast<std::streamsize>(bytes->size()));
    check_writing();
    digest_.add(*bytes);
}

void Download::check_digest(const std::string& told) {
    const std::string found = digest_.finish();
    log_line("[PATCH] complete remote_sha={} local_sha={}", told, found);
    if (told.empty()) throw UpdateError("SHA256 missing. Aborting.");
    if (told != found) throw UpdateError("SHA256 mismatch. Aborting.");
    // The offer's digest is a second condition, and is passed over when the offer had none.
    if (!offered_digest_.empty() && offered_digest_ != found) {
        throw UpdateError("Downloaded hash differs from version_info hash. Aborting.");
    }
}

void Download::check_header() const {
    std::ifstream draft(draft_, std::ios::binary);
    if (!draft) throw UpdateError("Could not validate downloaded file: " + std::generic_category().message(errno));
    // In a draft of no or one byte, `get` returns the end-of-file value, which fails the
    // comparison too.
    if (draft.get() != 'M' || draft.get() != 'Z') {
        throw UpdateError("Downloaded file is not a valid Windows executable (MZ header missing).");
    }
}

void Download::save() {
    stream_.close(); // the last bytes reach the disk only now, or don't
    check_writing();
    // `append` stops a surplus as it arrives; a shortfall can only be seen at the end.
    if (total_ > 0 && received_ != total_) throw wrong_size(total_, received_);
    check_header();
    std::error_code error, ignored;
    fs::rename(draft_, file_, error);
    if (error) {
        fs::remove(draft_, ignored);
        throw UpdateError(fmt::format("Could not save {}: {}", FILE_NAME, error.message()));
    }
    saved_ = true;
    log_line("[PATCH] Saved update to {}", file_.string());
}

void Download::check_writing() const {
    if (stream_) return;
    const std::string reason = std::generic_category().message(errno);
    throw UpdateError(fmt::format("Could not write {}: {}", draft_.filename().string(), reason));
}

} // namespace qm
