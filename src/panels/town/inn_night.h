#pragma once

#include <cstdint>
#include <memory>

#include "play/panel.h"

namespace qm {

class FadeScreen;

// When a night at the inn is paid, the screen goes dark and light again, and then a line says how one has slept.
class InnNight final : public Panel {
public:
    explicit InnNight(Play& play);
    ~InnNight() override;

    Grip grip() const override { return fade_ ? Grip::modal : Grip::closed; }
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override { wake(); }

private:
    void wake();

    std::unique_ptr<FadeScreen> fade_;
    std::uint32_t rests_seen_ = 0;
};

} // namespace qm
