#pragma once

#include <optional>

#include "app/client_context.h"

namespace qm {

// The picture behind the login form: the town as it is at this hour, with whoever walks there.
class TownView final : public ModalScreen {
public:
    explicit TownView(ClientContext& context) : context_(context) {}

    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    ClientContext& context_;
    std::optional<World> town_;
    Tick next_try_{};
};

} // namespace qm
