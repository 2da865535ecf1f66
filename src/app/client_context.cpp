#include "app/client_context.h"

#include <algorithm>

#include "net/login_keys.h"

namespace qm {
namespace {

// Without a pack, or the pass phrase of one, the loose files may serve. When not even the letters are among them, this
// throws what is wrong with the pack.
Assets usable_assets() {
    Assets assets = Assets::find();
    if (!assets.pack() || assets.exists(Fonts::DEFAULT_FILE)) assets.read_bytes(Fonts::DEFAULT_FILE);
    return assets;
}

// A game comes with all names of its server, since the one that leads there from here may lead nowhere from elsewhere.
// A server that the player names himself stays the first.
NetworkSettings find_server(const ClientSettings& settings, const Assets& assets) {
    NetworkSettings network = NetworkSettings::from_environment(assets, settings.save_folder);
    if (std::ranges::count(settings.shipped, "QM_SERVER_HOST") > 0)
        put_known_first(settings.save_folder, network.hosts);
    return network;
}

} // namespace

ClientContext::ClientContext(ClientSettings settings_, Loudspeakers loudspeakers, ClientClock clock_)
    : settings(std::move(settings_)),
      clock(std::move(clock_)),
      assets(usable_assets()),
      window(settings.window),
      audio(assets, std::move(loudspeakers)),
      fonts(assets, settings.texts_kept),
      type(fonts),
      network(find_server(settings, assets)),
      net(io, network, clock),
      options(settings.save_folder, audio, net),
      sheets(assets, settings.save_folder / "psprites"),
      wardrobe(sheets),
      maps(assets),
      world_frame(fonts, assets, effects) {}

} // namespace qm
