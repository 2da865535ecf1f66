#pragma once

#include <map>
#include <string>

#include "base/json.h"
#include "tools/server_process.h"

namespace qm {

// A server process with accounts and characters as an earlier one would have left them, which tells what it takes of
// the machine.
class MeasuredServer : public ServerProcess {
public:
    static constexpr const char* PASSWORD = "password"; // of all accounts

    MeasuredServer(Environment settings, const std::map<std::string, json::object>& characters);

    double cpu_seconds() const;
    double memory_kb() const;
};

} // namespace qm
