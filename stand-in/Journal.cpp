#include "Journal.h"

#include <fstream>
#include <stdexcept>

Journal::Journal(std::filesystem::path file) : _file(std::move(file)) {
    std::uintmax_t size = 0;
    for (const auto& line : lines()) size += line.size() + 1;
    // Remove a last line that was not written completely.
    if (std::filesystem::exists(_file)) std::filesystem::resize_file(_file, size);
}

std::vector<std::string> Journal::lines() const {
    std::vector<std::string> all;
    std::ifstream file(_file, std::ios::binary);
    for (std::string line; std::getline(file, line) && !file.eof();) all.push_back(line);
    return all;
}

void Journal::add(const std::string& line) const {
    if (_file.empty()) return;
    std::ofstream file(_file, std::ios::app | std::ios::binary);
    std::error_code error;
    const auto size = std::filesystem::file_size(_file, error);
    if (file << line << '\n' && file.flush()) return;
    file.close();
    if (!error) std::filesystem::resize_file(_file, size, error);
    throw std::runtime_error("this can't be kept in " + _file.string());
}
