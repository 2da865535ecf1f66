#include "output/place.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace output {

Files::Files(const std::filesystem::path& folder) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (!entry.is_regular_file()) continue;
        std::ifstream stream(entry.path(), std::ios::binary);
        if (!stream) throw std::runtime_error("cannot read " + entry.path().string());
        files_[entry.path().lexically_relative(folder).generic_string()] = {std::istreambuf_iterator<char>(stream), {}};
    }
}

const std::string* Files::find(std::string_view name) const {
    const auto file = files_.find(name);
    return file == files_.end() ? nullptr : &file->second;
}

void Files::add(std::string name, std::string bytes) {
    const std::lock_guard lock(busy_);
    const auto [file, is_new] = files_.try_emplace(std::move(name), std::move(bytes));
    if (!is_new) throw std::logic_error("two pictures, maps or sounds are called " + file->first);
}

Place Place::operator/(std::string_view part) const {
    return Place(files_, name_.empty() ? std::string(part) : name_ + '/' + std::string(part));
}

std::string small_letters(std::string_view text) {
    std::string small(text);
    std::transform(small.begin(), small.end(), small.begin(), [](char letter) {
        return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + 32) : letter;
    });
    return small;
}

} // namespace output
