#pragma once

#include <functional>
#include <memory>

#include "app/client_settings.h"
#include "app/options.h"
#include "app/typefaces.h"
#include "engine/effect_sheets.h"
#include "engine/sound/audio.h"
#include "engine/window.h"
#include "net/network_client.h"
#include "ui/screens.h"
#include "world/draw/frame.h"
#include "world/world.h"

namespace qm {

// What the whole client shares, from its start to its end. It is passed by reference to whatever needs more than one
// piece of it. The members stand in the order in which the client starts.
struct ClientContext {
    // Throws AssetError without the data, DisplayError without a display.
    ClientContext(ClientSettings settings_, Loudspeakers loudspeakers, ClientClock clock_ = {});

    const ClientSettings settings;
    const ClientClock clock;
    asio::io_context io;
    const Assets assets;
    Window window;
    AudioManager audio; // after the window, since two threads mustn't start or end the library at once
    Fonts fonts;
    const Typefaces type;
    const NetworkSettings network;
    NetworkClient net;
    Options options;

    EffectSheets effects{assets};
    SheetStore sheets;
    Wardrobe wardrobe;
    MapShelf maps;
    WorldFrame world_frame;
    const WorldParts world{assets, maps, sheets, wardrobe, world_frame, net, &audio, &options.all()};

    Screens screens;
};

} // namespace qm
