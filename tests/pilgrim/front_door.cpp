/*
 * Brings a new player in by typing and pressing keys in a windowless client, waiting for the
 * expected text on its screen before going on. The client learns where the server is from
 * environment variables that are set for the length of let_in(). close() belongs at the end, after
 * everybody has come in.
 */
#include "pilgrim/front_door.h"

#include "base/text.h"
#include "checkout.h"
#include "front/new_character.h"
#include "tools/playground.h"
#include "tools/windowless_client.h"

namespace qm {
namespace {

// Only this client is to find the server.
class Directions {
public:
    // The first three replace what is set, so the client can't end up at another server or save
    // folder; the last three give way to values from outside.
    explicit Directions(const ServerProcess& server) {
        setenv("QM_SERVER_HOST", fmt::format("localhost:{}", server.port()).c_str(), 1);
        setenv("QM_TLS_CA", server.certificate().c_str(), 1);
        setenv("QM_SAVE_DIR", (server.folder() / "client").c_str(), 1);
        setenv("QM_ASSET_DIR", QM_SOURCE_DIR "/data", 0);
        setenv("SDL_VIDEODRIVER", "dummy", 0);
        setenv("QM_USE_OPENGL", "0", 0);
    }
    ~Directions() {
        for (const char* name : {"QM_SERVER_HOST", "QM_TLS_CA", "QM_SAVE_DIR"}) unsetenv(name);
    }
};

} // namespace

void FrontDoor::let_in(const std::string& name, const std::string& jobclass) {
    // Has to stand before the client, whose settings are read from the environment.
    const Directions directions(server_);
    WindowlessClient client(ClientSettings::from_environment());
    const auto wait_for = [&](std::string_view what, const std::function<bool()>& done) {
        if (client.frames_until(done)) return;
        throw std::runtime_error(fmt::format("{} waits for {} and reads: {}", name, what, join(client.texts(), " | ")));
    };
    const auto see = [&](std::string_view text) { wait_for(text, [&] { return client.shows(text); }); };
    client.type(name);
    client.press(Key::tab);
    client.type(Playground::PASSWORD);
    for (int i = 0; i < 3; ++i) client.press(Key::tab); // past "Remember me" and the login
    client.press(Key::enter);
    see("Preview");
    for (std::size_t i = 0; i < name.size(); ++i) client.press(i % 2 ? Key::down : Key::right); // to everybody his own
    client.press(Key::enter);
    see("Character Creation");
    // The first class offered takes no step, the third takes two. A name that isn't offered runs
    // through them all and fails the check at the end.
    for (const OfferedClass& offered : CLASS_CHOICES) {
        if (offered.name == jobclass) break;
        client.press(Key::right);
    }
    client.press(Key::enter);
    see("Confirm Selection");
    client.press(Key::enter);
    wait_for("the game", [&] { return client.context().net.logged_in(); });
    if (client.context().net.roster().local()->jobclass != jobclass)
        throw std::runtime_error(name + " is no " + jobclass);
}

const fs::path& FrontDoor::close() {
    // Ended before the folder is handed out, so the server writes nothing more to it.
    if (!server_.end(SIGTERM)) throw std::runtime_error("the server did not end in order: " + server_.log());
    return server_.folder();
}

} // namespace qm
