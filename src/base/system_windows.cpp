/*
 * Answers through the Windows API what `System`, `Shell` and the environment functions promise.
 * Names and values are converted with `wide` and `narrow` where they cross into it. Both ways of
 * starting a script first put its variables into this process's own environment, from which the
 * interpreter inherits them. One `WindowsSystem` serves the whole run and owns the shell that it
 * hands out.
 */
#include "base/system.h"

#include "base/environment.h"
#include "base/wide_windows.h"

#include <shellapi.h>
#include <shlobj.h>

namespace qm {
namespace {

class WindowsShell final : public Shell {
public:
    // The script itself can't be opened: its whole path, with whatever signs the player likes, would then become a part
    // of the interpreter's command. So the interpreter is opened, and finds the script in its working folder.
    std::int64_t open(const Script& script) override {
        // ShellExecuteW takes no environment, so the variables must be set here before the call.
        // They stay set afterwards.
        add_variables(script);
        const HINSTANCE result = ShellExecuteW(nullptr, L"open", interpreter().c_str(), arguments(script).c_str(),
                                               script.folder.c_str(), SW_HIDE);
        // Despite its type this is no handle, but a number to compare with 32.
        return reinterpret_cast<std::intptr_t>(result);
    }

    void start(const Script& script, unsigned flags) override {
        add_variables(script);
        std::wstring command = L"cmd.exe " + arguments(script); // the call may write into it
        STARTUPINFOW start{};
        start.cb = sizeof start;
        PROCESS_INFORMATION process{};
        // The interpreter's path is passed apart from the command, whose first word is then just
        // the name that it sees for itself. The null environment means a copy of this process's
        // own, with the variables added above, and FALSE keeps open handles from being inherited.
        if (!CreateProcessW(interpreter().c_str(), command.data(), nullptr, nullptr, FALSE, translated(flags), nullptr,
                            script.folder.c_str(), &start, &process)) {
            fail("CreateProcess");
        }
        // Closing the handles doesn't end the process; it only gives up this program's hold on it.
        CloseHandle(process.hThread);
        CloseHandle(process.hProcess);
    }

private:
    static void add_variables(const Script& script) {
        for (const auto& [name, value] : script.variables) {
            if (!set_environment_variable(name, value)) fail("cannot set " + name);
        }
    }

    static std::wstring interpreter() {
        std::wstring folder(MAX_PATH, L'\0');
        // The full path keeps a cmd.exe in some other folder from being found first. The call
        // returns the length without the final zero, and the text is cut to that.
        folder.resize(GetSystemDirectoryW(folder.data(), MAX_PATH));
        return folder + L"\\cmd.exe";
    }

    // Without the commands that a user may have set to run in every interpreter.
    static std::wstring arguments(const Script& script) { return L"/D /C .\\" + wide(script.name); }

    // Flags combine bit by bit: 9, which is `no_window` and `breakaway_from_job`, gives
    // CREATE_NO_WINDOW and CREATE_BREAKAWAY_FROM_JOB.
    static DWORD translated(unsigned flags) {
        DWORD result = 0;
        if (flags & no_window) result |= CREATE_NO_WINDOW;
        if (flags & new_process_group) result |= CREATE_NEW_PROCESS_GROUP;
        if (flags & detached_process) result |= DETACHED_PROCESS;
        if (flags & breakaway_from_job) result |= CREATE_BREAKAWAY_FROM_JOB;
        return result;
    }
};

class WindowsSystem final : public System {
public:
    Kind kind() const override { return Kind::windows; }

    // The usual call answers with the version for which the program says that it was made.
    std::optional<Version> version() const override {
        using Ask = LONG(WINAPI*)(OSVERSIONINFOW*);
        const auto found = GetProcAddress(GetModuleHandleW(L"ntdll.dll"), "RtlGetVersion");
        const auto ask = reinterpret_cast<Ask>(reinterpret_cast<void*>(found));
        OSVERSIONINFOW told{};
        // The call wants the size of the structure filled in beforehand.
        told.dwOSVersionInfoSize = sizeof told;
        // 0 is the status for success.
        if (!ask || ask(&told) != 0) return std::nullopt;
        return Version{static_cast<int>(told.dwMajorVersion), static_cast<int>(told.dwMinorVersion),
                       static_cast<int>(told.dwBuildNumber)};
    }

    std::filesystem::path program_file() const override {
        std::wstring file(MAX_PATH, L'\0');
        while (true) {
            const DWORD length = GetModuleFileNameW(nullptr, file.data(), static_cast<DWORD>(file.size()));
            // A path that doesn't fit is cut off and the buffer's full size returned, so an equal
            // length means another round with twice the room: 260, then 520. A failure returns 0,
            // which gives the empty path.
            if (length < file.size()) return file.substr(0, length);
            file.resize(file.size() * 2);
        }
    }

    std::int64_t process_id() const override { return GetCurrentProcessId(); }

    std::filesystem::path user_folder() const override {
        wchar_t* found = nullptr;
        std::filesystem::path folder;
        if (SHGetKnownFolderPath(FOLDERID_LocalAppData, KF_FLAG_DEFAULT, nullptr, &found) == S_OK) folder = found;
        // Has to be called whether the folder was found or not, and accepts null. By now `folder`
        // has its own copy.
        CoTaskMemFree(found);
        return folder;
    }

    Shell* shell() override { return &shell_; }

private:
    WindowsShell shell_;
};

} // namespace

std::optional<std::string> environment_variable(const char* name) {
    const std::wstring wide_name = wide(name);
    std::wstring value(256, L'\0');
    while (true) {
        SetLastError(ERROR_SUCCESS); // an empty variable has no length either
        const DWORD length = GetEnvironmentVariableW(wide_name.c_str(), value.data(), static_cast<DWORD>(value.size()));
        if (length == 0 && GetLastError() != ERROR_SUCCESS) return std::nullopt;
        // When the buffer is too small, the call returns the size needed, with the final zero. For
        // 300 characters that is 301, and the next round returns 300, which fits. The loop also
        // copes with a value that grows in between.
        if (length < value.size()) return narrow(std::wstring_view(value).substr(0, length));
        value.resize(length);
    }
}

bool set_environment_variable(const std::string& name, const std::string& value) {
    return SetEnvironmentVariableW(wide(name).c_str(), wide(value).c_str());
}

System& native_system() {
    // Made at the first call, and kept until the program ends, so the reference stays good.
    static WindowsSystem system;
    return system;
}

void secure_standard_streams() {} // neither happens there

} // namespace qm
