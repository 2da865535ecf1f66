#include "update/hand_over.h"

#include <algorithm>
#include <cctype>

#include "base/log.h"
#include "base/text.h"
#include "update/download.h"

namespace qm {
namespace {

constexpr const char* SCRIPT_NAME = "qm_updater.cmd";
constexpr const char* OLD_SCRIPT_NAME = "qm_updater.ps1";

// Fixed text: a name with %, & or ^ in it would change what the script does, and one with an umlaut would be misread.
// So names come in variables, and stand only within quotes.
//
// - A pipe can hang in a process without a console, so the list of tasks goes through a file. `timeout` fails there, so
//   `ping` makes the pauses.
// - Windows' own programs are called by their whole path: the game may lie in a folder full of downloads.
// - A line is expanded before any of it runs, so one line can clear the variables and still start what they named.
constexpr std::string_view SCRIPT = R"(@echo off
setlocal EnableExtensions DisableDelayedExpansion
echo [qm_updater] waiting for game to exit...
set "QM_UPDATER_TRIES=0"

:wait
"%SystemRoot%\System32\tasklist.exe" /NH /FI "PID eq %QM_UPDATER_PID%" >qm_updater.txt 2>nul
"%SystemRoot%\System32\find.exe" " %QM_UPDATER_PID% " qm_updater.txt >nul 2>nul
if errorlevel 1 goto ended
set /A QM_UPDATER_TRIES+=1
if %QM_UPDATER_TRIES% GEQ 10 goto kill
call :rest
goto wait

:kill
"%SystemRoot%\System32\taskkill.exe" /F /PID "%QM_UPDATER_PID%" >nul 2>nul

:ended
del qm_updater.txt >nul 2>nul
set "QM_UPDATER_TRIES=0"

:replace
move /Y ".\%QM_UPDATER_NEW%" ".\%QM_UPDATER_EXE%" >nul 2>nul
if not errorlevel 1 goto replaced
set /A QM_UPDATER_TRIES+=1
if %QM_UPDATER_TRIES% GEQ 20 goto not_replaced
call :rest
goto replace

:replaced
call :forget
call :rest
setlocal
set "QM_UPDATER_EXE=" & set "QM_UPDATER_NEW=" & start "" ".\%QM_UPDATER_EXE%"
endlocal
if errorlevel 1 goto start_new
if exist ".\%QM_UPDATER_NEW%" del ".\%QM_UPDATER_NEW%" >nul 2>nul
goto done

:rest
"%SystemRoot%\System32\ping.exe" -n 2 127.0.0.1 >nul 2>nul
exit /B 0

:forget
if defined QM_UPDATER_FORGET for %%v in (%QM_UPDATER_FORGET%) do set "%%v="
set "QM_UPDATER_FORGET="
set "QM_UPDATER_PID="
set "QM_UPDATER_TRIES="
exit /B 0

:not_replaced
call :forget

:start_new
if not exist ".\%QM_UPDATER_NEW%" goto done
set "QM_UPDATER_EXE=" & set "QM_UPDATER_NEW=" & start "" ".\%QM_UPDATER_NEW%"

:done
del qm_updater.cmd & exit
)";

// Whoever started the client may forbid its children to leave his job, or to go without a console.
struct Way {
    unsigned flags;
    std::string_view failure;
};
constexpr unsigned UNSEEN = Shell::no_window | Shell::new_process_group;
constexpr Way WAYS[] = {
    {UNSEEN | Shell::detached_process | Shell::breakaway_from_job, "[PATCH][WARN] spawn failed (breakaway):"},
    {UNSEEN | Shell::detached_process, "[PATCH][WARN] spawn failed (detached):"},
    {UNSEEN, "[PATCH][WARN] spawn failed:"},
};
constexpr std::int64_t LAST_FAILURE_OF_THE_SHELL = 32;

std::string bare_name(const fs::path& file) {
    const std::u8string name = file.filename().u8string();
    return {name.begin(), name.end()};
}

// The script reads this list without quotes, so nothing but plain words gets into it.
std::string plain_names(std::vector<std::string> names) {
    std::erase_if(names, [](const std::string& name) {
        return !std::ranges::all_of(name, [](unsigned char c) { return std::isalnum(c) || c == '_'; });
    });
    return join(names, " ");
}

void write_script(const fs::path& folder) {
    std::error_code ignored;
    fs::remove(folder / OLD_SCRIPT_NAME, ignored);
    try {
        write_atomically(folder / SCRIPT_NAME, replace_all(std::string(SCRIPT), "\n", "\r\n"));
    } catch (const std::system_error& error) {
        throw UpdateError(error.what());
    }
}

void launch(Shell& shell, const Shell::Script& script) {
    const std::string path = (script.folder / script.name).string();
    bool opened = false;
    guarded(fmt::format("[PATCH][WARN] ShellExecute failed for {}:", path),
            [&] { opened = shell.open(script) > LAST_FAILURE_OF_THE_SHELL; });
    if (opened) return log_line("[PATCH] Updater launched (cmd): {}", path);
    for (const Way& way : WAYS) {
        if (!guarded(way.failure, [&] { shell.start(script, way.flags); })) continue;
        return log_line("[PATCH] Updater launched (cmd spawn): {}", path);
    }
    log_line("[PATCH][ERR] Failed to spawn updater process.");
}

} // namespace

void hand_over(System& system, const fs::path& new_build, const std::vector<std::string>& shipped) {
    const fs::path program = system.program_file();
    log_line("[PATCH] Preparing relaunch: exe={}  new={}", program.string(), new_build.string());
    Shell* shell = system.shell();
    if (!shell) {
        return log_line(
            "[PATCH][WARN] Non-Windows: cannot hot-replace running binary. Saved new exe next to the current one.");
    }
    write_script(program.parent_path());
    launch(*shell, {program.parent_path(),
                    SCRIPT_NAME,
                    {{"QM_UPDATER_EXE", bare_name(program)},
                     {"QM_UPDATER_NEW", bare_name(new_build)},
                     {"QM_UPDATER_PID", std::to_string(system.process_id())},
                     {"QM_UPDATER_FORGET", plain_names(shipped)}}});
}

} // namespace qm
