/*
 * Watches the count of paid rests in the network data, fades the screen when it changes, and
 * queues the morning line once the fade is over or back() cuts it short.
 */
#include "panels/town/inn_night.h"

#include "app/client_context.h"
#include "app/fade_screen.h"
#include "play/play.h"

namespace qm {
namespace {

constexpr FadeOptions NIGHT{.fade_back = true, .hold = 120ms, .step = 18, .delay = 28ms};

} // namespace

InnNight::InnNight(Play& play) : Panel(play, "INN") {}
// Defined here because the header only declares FadeScreen, which unique_ptr must see whole.
InnNight::~InnNight() = default;

void InnNight::update(Tick now) {
    const std::uint32_t rests = play_.net.panels().inn.rests;
    if (std::exchange(rests_seen_, rests) != rests) fade_ = std::make_unique<FadeScreen>(play_.context.io, NIGHT);
    if (!fade_) return;
    fade_->update(now, play_.layout.screen);
    if (fade_->over()) wake();
}

void InnNight::wake() {
    fade_.reset();
    PanelData& told = play_.net.panels();
    told.queue_line(told.inn.morning);
}

void InnNight::draw(Canvas& canvas, const Pointer& pointer) { fade_->draw(canvas, pointer); }

} // namespace qm
