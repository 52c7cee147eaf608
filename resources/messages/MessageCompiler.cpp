// Packs the message files of all languages into the table that the client's programs carry.
//   compile-messages OUTPUT.cpp en.txt OTHER.txt ...
// A language has the name of its file. The build fails when a translation has other numbers or placeholders
// than the English texts.

#include <lzf.h>

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <regex>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

using Texts = std::map<std::size_t, std::string>;

Texts readTexts(const std::filesystem::path& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error(path.string() + ": cannot be read");
    const std::regex pattern(R"( *(\d+) (.*\S))");
    Texts texts;
    int number = 0;
    for (std::string line; std::getline(file, line);) {
        ++number;
        if (line.empty() || line.front() == '#') continue;
        std::smatch parts;
        if (!std::regex_match(line, parts, pattern) ||
            !texts.emplace(std::stoul(parts[1]), parts[2]).second) {
            throw std::runtime_error(path.string() + ":" + std::to_string(number) +
                                     ": expected a new number and its text");
        }
    }
    return texts;
}

std::vector<std::string> placeholders(const std::string& text) {
    static const std::regex pattern(R"(\$\{\d+\}|%\d)");
    std::vector<std::string> found{std::sregex_token_iterator(text.begin(), text.end(), pattern), {}};
    std::sort(found.begin(), found.end());
    return found;
}

void check(const std::filesystem::path& path, const Texts& texts, const Texts& english) {
    for (const auto& [number, text] : texts) {
        const auto original = english.find(number);
        if (original == english.end() || placeholders(text) != placeholders(original->second)) {
            throw std::runtime_error(path.string() + ": message " + std::to_string(number) +
                                     " has other placeholders than the English one, or there is none");
        }
    }
}

void append(std::string& table, std::uint32_t number) {
    for (int shift = 0; shift < 32; shift += 8) table += static_cast<char>(number >> shift);
}

void append(std::string& table, const Texts& texts, std::size_t count) {
    append(table, 0);
    append(table, static_cast<std::uint32_t>(count));
    for (std::size_t i = 0; i < count; ++i) {
        const auto text = texts.find(i);
        if (text != texts.end()) table += text->second;
        table += '\0';
    }
}

std::string pack(const std::string& table) {
    std::string packed;
    append(packed, static_cast<std::uint32_t>(table.size()));
    std::string data(table.size(), '\0');
    const auto size = lzf_compress(table.data(), static_cast<unsigned>(table.size()), data.data(),
                                   static_cast<unsigned>(data.size()));
    if (size == 0) throw std::runtime_error("the messages cannot be compressed");
    return packed.append(data, 0, size);
}

void run(const std::vector<std::filesystem::path>& files) {
    const auto english = readTexts(files.at(1));
    if (english.empty() || english.rbegin()->first != english.size() - 1) {
        throw std::runtime_error(files[1].string() + ": a number is missing");
    }
    const std::vector translations(files.begin() + 2, files.end());
    std::string table;
    append(table, static_cast<std::uint32_t>(translations.size()));
    for (const auto& file : translations) table += file.stem().string() + '\0';
    append(table, english, english.size());
    for (const auto& file : translations) {
        const auto texts = readTexts(file);
        check(file, texts, english);
        append(table, texts, english.size());
    }

    std::ofstream output(files[0]);
    output << "#include \"platform/system/Resource.h\"\n\nstatic const BYTE data[] = {";
    for (const auto byte : pack(table)) output << static_cast<int>(static_cast<std::uint8_t>(byte)) << ",";
    output << "};\nextern \"C\" __attribute__((visibility(\"default\"))) const platform::Resource "
              "resource_10_102 = {"
              "sizeof data, data};\n";
    if (!output.flush()) throw std::runtime_error(files[0].string() + ": cannot be written");
}

} // namespace

int main(int count, char** arguments) {
    try {
        run({arguments + 1, arguments + count});
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
