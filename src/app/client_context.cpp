#include "app/client_context.h"

#include "app/options.h"
#include "app/remembered_name.h"

namespace qm {
namespace {

// Who had muted the game isn't greeted with music.
json::object options_of_last_player(const fs::path& save_folder) {
    const auto name = remembered_name(save_folder);
    return name ? load_options(save_folder, *name)
                : json::object{{"Master Volume", 1.0}, {"Music Volume", 0.8}, {"SFX Volume", 0.9}, {"Mute All", false}};
}

// Without a pack the loose files may serve. When not even the letters are among them, this throws what is wrong with
// the pack.
Assets usable_assets() {
    Assets assets = Assets::find();
    if (!assets.pack()) assets.read_bytes(Fonts::DEFAULT_FILE);
    return assets;
}

} // namespace

ClientContext::ClientContext(ClientSettings settings_, std::unique_ptr<Mixer> mixer, ClientClock clock_)
    : settings(std::move(settings_)),
      clock(std::move(clock_)),
      assets(usable_assets()),
      options(options_of_last_player(settings.save_folder)),
      audio(assets, std::move(mixer)),
      window(settings.window),
      fonts(assets, settings.texts_kept),
      type(fonts),
      network(NetworkSettings::from_environment(assets, settings.save_folder)),
      net(io, network, clock),
      sheets(assets, settings.save_folder / "psprites"),
      wardrobe(sheets),
      maps(assets),
      world_frame(fonts, assets, effects) {
    audio.update_from_options(options);
}

} // namespace qm
