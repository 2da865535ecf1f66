// The client without a window: a script plays it, against a real server of its own. When QM_SERVER_HOST and QM_TLS_CA
// name one that runs already, it plays there, and several of them meet.
//
//     frames [--gl] [--window 2560x1440] [--logical 960x768] [--system windows|android] [--frames FILE.txt] SCRIPT
//
// A script begins at the form. When it plays Windows, it begins at the check for an update: QM_PATCH_EXE and
// QM_PATCH_VERSION_FILE, as whole paths, give the server one to offer, and it is saved in the save folder.
//
// A script has one step a line, as first_steps.txt shows:
//
//     type TEXT               into the chosen field
//     key NAME                pressed and let go
//     hold NAME / let NAME
//     point X Y / click X Y   places of the picture, whatever the size of the window
//     drag X Y X Y
//     press TEXT              clicks on the topmost text that has this in it
//     see TEXT                frames until such a text is on the screen
//     texts                   prints all that are
//     wheel ROWS
//     plug [NAME] / unplug    a controller, or a plain joystick of this name
//     button NAME [down|up]   a, b, x, y, start, lb, rb, up, down, left, right, or a number; else pressed and let go
//     stick left|right X Y    from -1 to 1, right and down
//     trigger left|right N    from 0 to 1
//     hat X Y
//     finger ID down|move|up X Y    these and the next are for QM_MOBILE_MODE=1
//     tap X Y / tap TEXT
//     background / foreground / close
//     window WIDTH HEIGHT
//     step COUNT [MS]         so many frames, each so much later than the last one (16)
//     live MS                 frames for so long by the real clock, as those who meet on one server need them
//     until form|game|offline frames until it is so
//     until NAME              frames until somebody of this name is known
//     packet JSON             as if the server had sent it
//     send JSON               as if the client had sent it
//     /give Master Potion 3   a line that begins with a slash is a command; "Master", password "master", may give it
//     face left|right|up|down turns without a step
//     sent                    prints the packets that were sent since the last time
//     picture FILE.png        what the window shows
//     server stop|start
//     login NAME PASSWORD     types both into an empty form, and enters
//     register NAME PASSWORD  the same for a new character who takes what is offered
//     logout
//     calls                   prints what was asked of the played system since the last time
//     memory                  what the client holds
//     repeat COUNT ... end
//
// With --frames, a line for each frame tells how long it took, the images made and the texts rendered.
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <iostream>
#include <memory>
#include <sstream>

#include "base/log.h"
#include "base/settings.h"
#include "tools/devices.h"
#include "tools/recording_system.h"
#include "tools/server_process.h"
#include "tools/windowless_client.h"

namespace {

using namespace qm;

struct Wishes {
    bool opengl = false;
    Size window, logical;
    std::string frames, script, system;
};

struct BadStep : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The game master needn't register.
void prepare(ServerProcess& server) {
    server.end(SIGTERM);
    write_atomically(server.folder() / "users.json", R"({"Master": "master"})");
    server.start();
}

// None when there is one already.
std::unique_ptr<ServerProcess> start_server() {
    if (getenv("QM_SERVER_HOST")) return nullptr;
    auto server = std::make_unique<ServerProcess>(ServerProcess::Environment{{"QM_GM_IDS", "Master"}});
    prepare(*server);
    setenv("QM_SERVER_HOST", fmt::format("localhost:{}", server->port()).c_str(), 1);
    setenv("QM_TLS_CA", server->certificate().c_str(), 1);
    setenv("QM_SAVE_DIR", (server->folder() / "client").c_str(), 0);
    return server;
}

ClientSettings settings_for(const Wishes& wishes, RecordingSystem& played) {
    if (!getenv("SDL_VIDEODRIVER")) setenv("SDL_VIDEODRIVER", wishes.opengl ? "offscreen" : "dummy", 1);
    ClientSettings settings = ClientSettings::from_environment(wishes.system.empty() ? native_system() : played);
    played.program = settings.save_folder / "QuillMarrowfen.exe";
    settings.window.opengl = settings.window.opengl_without_card = wishes.opengl;
    settings.window.window = wishes.window;
    if (!wishes.logical.empty()) settings.window.logical = wishes.logical;
    return settings;
}

int button_named(const std::string& name) {
    const std::string_view names[] = {"a", "b",  "x",  "y",  "",     "",     "start", "",
                                      "",  "lb", "rb", "up", "down", "left", "right"};
    const auto found = std::find(std::begin(names), std::end(names), name);
    return found == std::end(names) ? std::stoi(name) : int(found - names);
}

class Play {
public:
    explicit Play(const Wishes& wishes)
        : played_(wishes.system == "windows" ? System::Kind::windows : System::Kind::android),
          client_(settings_for(wishes, played_),
                  wishes.system == "windows" ? WindowlessClient::Begin::at_once : WindowlessClient::Begin::at_form) {
        client_.context().net.watch_sending(
            [this](const json::object& packet) { sent_.push_back(write_json(packet)); });
    }

    void run(const std::vector<std::string>& lines) {
        for (std::size_t i = 0; i < lines.size(); ++i) {
            std::istringstream words(lines[i]);
            std::string name;
            words >> name;
            if (name.empty() || name.front() == '#') continue;
            if (name == "repeat") {
                int count = 0;
                words >> count;
                const auto end = std::find(lines.begin() + std::ptrdiff_t(i), lines.end(), "end");
                const std::vector<std::string> inner(lines.begin() + std::ptrdiff_t(i) + 1, end);
                for (int turn = 0; turn < count; ++turn) run(inner);
                i = std::size_t(end - lines.begin());
                continue;
            }
            const std::size_t before = client_.frames().size();
            step(name, words);
            report(lines[i], before);
        }
    }

    void write_frames(const std::string& file) const {
        std::ofstream out(file);
        out << "frame ms images texts\n";
        for (std::size_t i = 0; i < client_.frames().size(); ++i) {
            const auto& [ms, images, texts] = client_.frames()[i];
            out << fmt::format("{} {:.2f} {} {}\n", i, ms, images, texts);
        }
    }

private:
    // What the frames of one step cost, all together.
    void report(const std::string& line, std::size_t before) const {
        double sum = 0, longest = 0;
        std::uint64_t images = 0, texts = 0;
        for (std::size_t i = before; i < client_.frames().size(); ++i) {
            const auto& frame = client_.frames()[i];
            sum += frame.ms;
            longest = std::max(longest, frame.ms);
            images += frame.images;
            texts += frame.texts;
        }
        const std::size_t count = client_.frames().size() - before;
        fmt::print("{:<40} {:4} frames, {:5.2f} ms each, {:6.2f} at most, {} images, {} texts\n", line.substr(0, 40),
                   count, count ? sum / double(count) : 0, longest, images, texts);
    }

    void wait_for(const std::string& what) {
        NetworkClient& net = client_.context().net;
        const bool done = client_.frames_until([&] {
            if (what == "form") return net.connected() && !net.logged_in() && net.mirror().weather().has_value();
            if (what == "game") return net.logged_in();
            if (what == "offline") return !net.connected();
            return net.roster().find(what) != nullptr;
        });
        if (!done) throw BadStep("waited in vain for " + what);
        for (int i = 0; i < 10; ++i) client_.frame();
    }

    void fill_form(std::istream& words) {
        std::string name, password;
        words >> name >> password;
        client_.press(Key::escape); // whatever was chosen
        client_.press(Key::tab);
        client_.press(Key::end);
        for (int i = 0; i < 30; ++i) client_.press(Key::backspace);
        client_.type(name);
        client_.press(Key::tab);
        client_.type(password);
    }

    void step(const std::string& name, std::istringstream& words) {
        std::string word, rest;
        const auto next = [&] {
            words >> word;
            return word;
        };
        const auto number = [&](int fallback) {
            int value = fallback;
            return words >> value ? value : fallback;
        };
        const auto key = [&] {
            const Key found = next() == "enter" ? Key::enter : key_named(word);
            if (found == Key::none) throw BadStep("there is no key " + word);
            return found;
        };
        if (name == "type") {
            std::getline(words >> std::ws, rest);
            client_.type(rest);
        } else if (name == "key") {
            client_.press(key());
        } else if (name == "hold") {
            client_.key_down(key());
        } else if (name == "let") {
            client_.key_up(key());
        } else if (name == "point" || name == "click") {
            const int x = number(0), y = number(0);
            if (name == "click") return client_.click(Point{x, y});
            client_.point({x, y});
            client_.frame();
        } else if (name == "drag") {
            const Point from{number(0), number(0)}, to{number(0), number(0)};
            client_.drag(from, to);
        } else if (name == "wheel") {
            client_.wheel(number(1));
        } else if (name == "step") {
            const int count = number(1), ms = number(16);
            for (int i = 0; i < count; ++i) client_.frame(std::chrono::milliseconds(ms));
        } else if (name == "live") {
            Tick before = tick_now();
            for (const Tick end = before + std::chrono::milliseconds(number(1000)); before < end;) {
                std::this_thread::sleep_for(10ms);
                const auto passed = std::chrono::duration_cast<std::chrono::milliseconds>(tick_now() - before);
                client_.frame(passed);
                before += passed;
            }
        } else if (name == "until") {
            wait_for(next());
        } else if (name == "packet") {
            std::getline(words >> std::ws, rest);
            client_.context().net.receive(parse_json(rest).as_object());
        } else if (name == "sent") {
            for (const std::string& packet : std::exchange(sent_, {})) fmt::print("    {}\n", packet);
        } else if (name == "picture") {
            write_atomically(next(), encode_png(client_.picture()));
        } else if (name == "server") {
            if (!server_) throw BadStep("the server is somebody else's");
            if (next() == "stop") {
                server_->end(SIGTERM);
            } else {
                server_->start();
            }
        } else if (name == "login") {
            fill_form(words);
            client_.press(Key::enter);
            wait_for("game");
        } else if (name == "register") {
            fill_form(words);
            for (int i = 0; i < 3; ++i) client_.press(Key::tab);   // to the button
            for (int i = 0; i < 4; ++i) client_.press(Key::enter); // it, hair, class, yes
            wait_for("game");
            client_.press(Key::enter); // the first-run sheet
        } else if (name == "logout") {
            client_.log_out();
            wait_for("form");
        } else if (name == "memory") {
            print_memory();
        } else if (!step_with_pad(name, words) && !step_with_screen(name, words)) {
            std::getline(words >> std::ws, rest);
            step_in_play(name, rest);
        }
    }

    // These two say whether the step is one of theirs.
    bool step_with_pad(const std::string& name, std::istream& words) {
        const std::string_view steps[] = {"plug", "unplug", "button", "stick", "trigger", "hat"};
        if (std::find(std::begin(steps), std::end(steps), name) == std::end(steps)) return false;
        if (name != "plug" && !pad_) throw BadStep("no controller is plugged in");
        std::string word;
        float x = 0, y = 0;
        if (name == "plug") {
            std::getline(words >> std::ws, word);
            pad_.emplace(client_, word);
        } else if (name == "unplug") {
            pad_.reset();
            client_.frame();
        } else if (name == "button") {
            std::string how;
            words >> word >> how;
            how.empty() ? pad_->press(button_named(word)) : pad_->hold(button_named(word), how == "down");
        } else if (name == "hat") {
            words >> x >> y;
            pad_->hat(int(x), int(y));
        } else {
            words >> word >> x >> y;
            const auto side = word == "left" ? Controller::left_side : Controller::right_side;
            name == "stick" ? pad_->stick(side, x, y) : pad_->trigger(side, x);
        }
        return true;
    }

    bool step_with_screen(const std::string& name, std::istream& words) {
        std::string word;
        Point at;
        if (name == "finger") {
            int finger = 0;
            words >> finger >> word >> at.x >> at.y;
            Touchscreen screen(client_);
            word == "down" ? screen.down(finger, at) : word == "up" ? screen.up(finger, at) : screen.move(finger, at);
        } else if (name == "tap") {
            std::getline(words >> std::ws, word);
            Touchscreen screen(client_);
            std::istringstream(word) >> at.x >> at.y ? screen.tap(at) : screen.tap(word);
        } else if (name == "window") {
            words >> at.x >> at.y;
            resize_window(client_, {at.x, at.y});
        } else if (name == "background" || name == "foreground") {
            change_window(client_, name == "background" ? WindowChange::background : WindowChange::foreground);
        } else if (name == "close") {
            change_window(client_, WindowChange::close);
        } else {
            return false;
        }
        return true;
    }

    void step_in_play(const std::string& name, const std::string& rest) {
        NetworkClient& net = client_.context().net;
        if (name == "press") {
            client_.click(rest);
        } else if (name == "see") {
            if (!client_.frames_until([&] { return client_.shows(rest); })) throw BadStep("never saw " + rest);
        } else if (name == "texts") {
            for (const auto& [text, place] : client_.written())
                fmt::print("    {:4} {:4}  {}\n", place.x, place.y, text);
        } else if (name == "calls") {
            for (const std::string& call : std::exchange(played_.calls, {})) fmt::print("    {}\n", call);
        } else if (name == "send") {
            send(parse_json(rest).as_object());
        } else if (name.front() == '/') {
            send({{"type", "command"}, {"text", rest.empty() ? name : name + " " + rest}});
        } else if (name == "face" && net.logged_in()) {
            const std::string_view ways[] = {"down", "up", "right", "left"};
            const auto way = std::find(std::begin(ways), std::end(ways), rest) - ways;
            if (way == std::ssize(ways)) throw BadStep("there is no way " + rest);
            net.change_character([way](Player& me) { me.direction = static_cast<Direction>(way); });
        } else {
            throw BadStep("unknown step " + name);
        }
    }

    // The server answers in order: when the list of players has come, so has all that the packet brought about.
    void send(json::object packet) {
        NetworkClient& net = client_.context().net;
        bool answered = false;
        net.on("player_list", [&answered](const json::object&) { answered = true; });
        net.send(std::move(packet));
        net.request_player_list();
        client_.frames_until([&] { return answered; });
        net.on("player_list", {});
        client_.frame();
    }

    void print_memory() {
        long pages = 0, resident = 0;
        std::ifstream("/proc/self/statm") >> pages >> resident;
        fmt::print("    {} KB resident, {} texts kept; {}\n", resident * (sysconf(_SC_PAGESIZE) / 1024),
                   client_.context().fonts.kept(), client_.context().window.figures());
    }

    const std::unique_ptr<ServerProcess> server_ = start_server();
    std::vector<std::string> sent_;
    RecordingSystem played_;
    WindowlessClient client_;
    std::optional<Controller> pad_;
};

} // namespace

int main(int count, char** arguments) {
    Wishes wishes;
    for (int i = 1; i < count; ++i) {
        const std::string_view word = arguments[i];
        const auto read_size = [&](Size& size) { return std::sscanf(arguments[++i], "%dx%d", &size.w, &size.h) == 2; };
        if (word == "--gl") {
            wishes.opengl = true;
        } else if (word == "--window" && i + 1 < count) {
            if (!read_size(wishes.window)) return 2;
        } else if (word == "--logical" && i + 1 < count) {
            if (!read_size(wishes.logical)) return 2;
        } else if (word == "--system" && i + 1 < count) {
            wishes.system = arguments[++i];
            if (wishes.system != "windows" && wishes.system != "android") return 2;
        } else if (word == "--frames" && i + 1 < count) {
            wishes.frames = arguments[++i];
        } else {
            wishes.script = word;
        }
    }
    std::vector<std::string> lines;
    std::ifstream file(wishes.script);
    for (std::string line; std::getline(wishes.script == "-" ? std::cin : file, line);) lines.push_back(line);
    if (lines.empty()) return std::fputs("frames: no script; its steps stand at the head of frames.cpp\n", stderr), 2;
    set_log_sink([](std::string_view line) { fmt::print(stderr, "{}\n", line); });
    const bool done = guarded("frames:", [&] {
        Play play(wishes);
        play.run(lines);
        if (!wishes.frames.empty()) play.write_frames(wishes.frames);
    });
    return done ? 0 : 1;
}
