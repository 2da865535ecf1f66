#include "app/client_context.h"

namespace qm {
namespace {

// Without a pack, or the pass phrase of one, the loose files may serve. When not even the letters are among them, this
// throws what is wrong with the pack.
Assets usable_assets() {
    Assets assets = Assets::find();
    if (!assets.pack() || assets.exists(Fonts::DEFAULT_FILE)) assets.read_bytes(Fonts::DEFAULT_FILE);
    return assets;
}

} // namespace

ClientContext::ClientContext(ClientSettings settings_, std::unique_ptr<Mixer> mixer, ClientClock clock_)
    : settings(std::move(settings_)),
      clock(std::move(clock_)),
      assets(usable_assets()),
      audio(assets, std::move(mixer)),
      window(settings.window),
      fonts(assets, settings.texts_kept),
      type(fonts),
      network(NetworkSettings::from_environment(assets, settings.save_folder)),
      net(io, network, clock),
      options(settings.save_folder, audio, net),
      sheets(assets, settings.save_folder / "psprites"),
      wardrobe(sheets),
      maps(assets),
      world_frame(fonts, assets, effects) {}

} // namespace qm
