/*
 * Names the system and recognizes Android, from the answers of a `System` and, for Android, the
 * environment as well.
 */
#include "base/system.h"

#include "base/settings.h"

namespace qm {

std::string_view System::name() const {
    return kind() == Kind::windows ? "windows" : kind() == Kind::android ? "android" : "linux";
}

bool runs_on_android(System& system) {
    return system.kind() == System::Kind::android || system.activity() ||
           !text_setting("ANDROID_ARGUMENT", "").empty() || !text_setting("ANDROID_PRIVATE", "").empty();
}

} // namespace qm
