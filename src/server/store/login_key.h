#pragma once

#include <string>
#include <string_view>

#include "server/store/accounts.h"

namespace qm {

// What a client gets at each login for the next one, on whichever machine it runs. It lets nobody in, and only tells
// the account's player from strangers who guess his password. The server keeps none: each is signed with the stored
// password, and so ends with that.
std::string new_login_key(const Accounts::Entry& account);

// The part of the key by which its owner may be known and noted, which is no key by itself. Empty when the key isn't
// one of this account.
std::string_view owner_of_login_key(std::string_view key, const Accounts::Entry& account);

} // namespace qm
