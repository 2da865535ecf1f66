#include "server/store/ban_list.h"

#include <fmt/chrono.h>

#include <array>
#include <cerrno>
#include <fstream>
#include <system_error>

#include "base/json.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::size_t SHOWN_CHARACTERS = 200;
// A packet that was cut off is malformed too, and the log and the bot get nothing behind these words: no password or
// key, no private talk, and no code that links an account.
constexpr auto BEFORE_A_SECRET =
    std::to_array<std::string_view>({"password", "login_key", "whisper", "message", "uuid"});

} // namespace

BanList::BanList(fs::path file, fs::path malformed_log, JsonFiles& files)
    : file_(std::move(file)), log_(std::move(malformed_log)), files_(files) {
    const auto list = read_json_file(file_);
    if (!list) return;
    if (!list->is_array()) throw std::runtime_error(file_.string() + " is not a JSON array");
    for (const json::value& ip : list->get_array()) {
        if (auto address = as_text(ip)) banned_.insert(counted_address(*address));
    }
}

void BanList::ban(const std::string& ip) {
    if (banned_.insert(ip).second) save();
}

bool BanList::unban(const std::string& ip) {
    if (banned_.erase(ip) == 0) return false;
    save();
    return true;
}

void BanList::save() {
    json::array list;
    for (const std::string& ip : banned_) list.emplace_back(ip);
    files_.write(file_, write_json(json::value(std::move(list))), fs::perms::owner_read | fs::perms::owner_write);
}

BanList::LogEntry BanList::write_down(const std::string& ip, std::string_view line, Moment now) {
    LogEntry entry{
        fmt::format("[{:%Y-%m-%d %H:%M:%S}] [MALFORMED] From {} -> {}",
                    fmt::localtime(std::chrono::system_clock::to_time_t(now.wall)), ip, describe_malformed(line)),
        {}};
    std::ofstream log(log_, std::ios::app);
    if (!(log << entry.text << '\n').flush()) entry.error = std::generic_category().message(errno);
    return entry;
}

std::string describe_malformed(std::string_view line) {
    const std::size_t length = line.size();
    std::string text = repair_utf8(trim(line).substr(0, 4 * SHOWN_CHARACTERS), "\uFFFD");
    for (const std::string_view word : BEFORE_A_SECRET) {
        const std::size_t place = lower(text).find(word);
        if (place != std::string::npos) text = text.substr(0, place + word.size()) + "***";
    }
    return fmt::format("{} bytes: {}", length, escape_control(first_characters(text, SHOWN_CHARACTERS)));
}

} // namespace qm
