// People who play from a script, on real connections to a real server. The script has one step in a line:
//
//   # Two people meet.                         a remark
//   Ann joins                                  connects, registers when the account is new, logs in
//   Ben joins from 127.0.0.2                   the same from another address
//   Cid connects                               stays at the login form
//   Ann sends chat message="Hello, Ben"        a packet: its type, then its fields as JSON or as one word
//   Ben expects chat sender=Ann                waits up to 5 seconds for a packet with these fields
//   Ben expects login_result data.reason="User not registered" within 500 ms
//   Ben misses chat for 200 ms                 no such packet comes in that time, nor came before
//   Ben forgets                                what he got so far
//   Ann writes {"type":"login","pass           a raw line, whatever it holds
//   Ann unplugs                                pulls the cable
//   Cid is closed                              the server ends his connection
//   wait 100 ms
//   server ends                                on SIGTERM, and in order
//   server dies                                on SIGKILL
//   server starts                              again, on the same files
//
// A word that is no JSON value stands for itself: sender=Ann, dx=1, open=true, list=[1,2].
#pragma once

#include <map>
#include <memory>
#include <sstream>
#include <string>

#include "base/text.h"
#include "tools/player_client.h"
#include "tools/server_process.h"

namespace qm {

class PlayScript {
public:
    explicit PlayScript(ServerProcess& server) : server_(server) {}

    // Runs to the end or to the first step that fails; returns what went wrong there, or nothing.
    std::string run(const std::string& script) {
        std::istringstream lines(script);
        std::string line;
        for (int number = 1; std::getline(lines, line); ++number) {
            const std::string step(trim(line));
            if (step.empty() || step.starts_with('#')) continue;
            std::string fault;
            try {
                fault = play(step);
            } catch (const std::exception& error) {
                fault = error.what();
            }
            if (!fault.empty()) return "line " + std::to_string(number) + ", \"" + step + "\": " + fault;
        }
        return {};
    }

    PlayerClient& person(const std::string& name) {
        const auto found = people_.find(name);
        if (found == people_.end()) throw std::runtime_error(name + " is not connected");
        return *found->second;
    }

private:
    // Cuts the next word, or a whole JSON text, from the front.
    static std::string next(std::string_view& text) {
        text = trim(text);
        std::size_t end = 0;
        int depth = 0;
        bool quoted = false;
        for (; end < text.size(); ++end) {
            const char c = text[end];
            if (quoted && c == '\\') {
                ++end;
            } else if (c == '"') {
                quoted = !quoted;
            } else if (!quoted && (c == '{' || c == '[')) {
                ++depth;
            } else if (!quoted && (c == '}' || c == ']')) {
                --depth;
            } else if (c == ' ' && !quoted && depth == 0) {
                break;
            }
        }
        const std::string word(text.substr(0, end));
        text.remove_prefix(std::min(end, text.size()));
        return word;
    }

    static json::value read_value(const std::string& text) {
        try {
            return parse_json(text);
        } catch (const JsonError&) {
            return json::value(text);
        }
    }

    static std::chrono::milliseconds read_time(std::string_view& rest) {
        const std::chrono::milliseconds time(std::stol(next(rest)));
        const std::string unit = next(rest);
        return unit == "s" ? time * 1'000 : time;
    }

    // "type key=value key.inner=value [within|for 5 s]"
    struct Pattern {
        json::object fields;
        std::chrono::milliseconds time{5'000};
    };
    static Pattern read_pattern(std::string_view rest) {
        Pattern pattern;
        pattern.fields["type"] = next(rest);
        while (!trim(rest).empty()) {
            const std::string word = next(rest);
            const auto sign = word.find('=');
            if (word == "within" || word == "for") {
                pattern.time = read_time(rest);
            } else if (sign == std::string::npos) {
                throw std::runtime_error("\"" + word + "\" is no field");
            } else {
                pattern.fields[word.substr(0, sign)] = read_value(word.substr(sign + 1));
            }
        }
        return pattern;
    }

    static bool fits(const json::object& packet, const json::object& pattern) {
        for (const auto& [path, wanted] : pattern) {
            const json::object* object = &packet;
            const std::vector<std::string> keys = split(path, '.');
            for (std::size_t i = 0; i + 1 < keys.size() && object; ++i) object = find_object(*object, keys[i]);
            const json::value* value = object ? object->if_contains(keys.back()) : nullptr;
            if (!value || (*value != wanted && write_json(*value) != write_json(wanted))) return false;
        }
        return true;
    }

    static std::string types_of(const PlayerClient& person) {
        std::vector<std::string> types;
        for (const json::object& packet : person.inbox()) types.push_back(text_or(packet, "type", "?"));
        return join(types, ", ");
    }

    std::string play(std::string_view rest) {
        const std::string who = next(rest);
        if (who == "wait") return std::this_thread::sleep_for(read_time(rest)), "";
        const std::string what = next(rest);
        if (who == "server") {
            if (what == "starts") return server_.start(), "";
            if (what == "dies") return server_.end(SIGKILL), "";
            if (what == "ends") return server_.end(SIGTERM) ? "" : "it did not end in order";
            return "the server can only start, end or die";
        }
        if (what == "joins" || what == "connects") {
            const std::string from = next(rest) == "from" ? next(rest) : "127.0.0.1";
            people_[who] = std::make_unique<PlayerClient>(server_.port(), server_.certificate(), from);
            if (what == "connects") return {};
            const json::object answer = people_[who]->join(who, "password of " + who);
            return bool_or(answer, "success", false) ? "" : write_json(json::value(answer));
        }
        PlayerClient& player = person(who);
        if (what == "sends") {
            player.send(read_pattern(rest).fields);
        } else if (what == "writes") {
            player.write(std::string(trim(rest)) + "\n");
        } else if (what == "expects") {
            const Pattern pattern = read_pattern(rest);
            const auto found = player.expect_that(
                [&](const json::object& packet) { return fits(packet, pattern.fields); }, pattern.time);
            if (!found) return "it never came; there were: " + types_of(player);
        } else if (what == "misses") {
            const Pattern pattern = read_pattern(rest);
            const auto found = player.expect_that(
                [&](const json::object& packet) { return fits(packet, pattern.fields); }, pattern.time);
            if (found) return "it came: " + write_json(json::value(*found));
        } else if (what == "forgets") {
            player.forget();
        } else if (what == "unplugs") {
            player.unplug();
        } else if (what == "is") {
            if (!player.sees_end(5s)) return "the connection is still open";
        } else {
            return "nobody knows how to do that";
        }
        return {};
    }

    ServerProcess& server_;
    std::map<std::string, std::unique_ptr<PlayerClient>> people_;
};

} // namespace qm
