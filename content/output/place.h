// Where painters put what they make. Nothing of it touches the disk: a painter's work can be compared, checked and
// shown as well as written.
#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <string>
#include <string_view>

namespace output {

// Bytes by name, such as "tiles/tileset.png". Several threads may put their work into one of these.
class Files {
public:
    Files() = default;
    explicit Files(const std::filesystem::path& folder); // begins with what is in the folder

    void add(std::string name,
             std::string bytes); // throws when there is one of that name: one of the two would be lost

    const std::map<std::string, std::string, std::less<>>& all() const { return files_; }
    const std::string* find(std::string_view name) const; // null when there is no such file
    void replace(std::string_view name, std::string bytes) {
        files_.insert_or_assign(std::string(name), std::move(bytes));
    }
    void remove(std::string_view name) { files_.erase(std::string(name)); }

private:
    std::mutex busy_;
    std::map<std::string, std::string, std::less<>> files_;
};

// A name below the data folder that is put together like a path: (data / "tiles" / "tileset.png").write(bytes).
class Place {
public:
    explicit Place(Files& files, std::string name = "") : files_(files), name_(std::move(name)) {}

    Place operator/(std::string_view part) const;
    void write(std::string bytes) const { files_.add(name_, std::move(bytes)); }

private:
    Files& files_;
    std::string name_;
};

// "Skeleton King" becomes "skeleton king": letters beyond ASCII stay as they are.
std::string small_letters(std::string_view text);

} // namespace output
