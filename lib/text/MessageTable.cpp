#include "text/MessageTable.h"

#include <lzf.h>

#include <cstdint>

#include "text/Text.h"

namespace common {
namespace {

// Reads little-endian numbers and texts that end in a zero byte. After the first failure everything fails.
class Reader {
public:
    explicit Reader(std::string_view data) : _rest(data) {}

    bool failed() const { return _failed; }

    std::uint32_t number() {
        if (_rest.size() < 4) return fail(), 0;
        std::uint32_t value = 0;
        for (int i = 3; i >= 0; --i) value = (value << 8) | static_cast<std::uint8_t>(_rest[i]);
        _rest.remove_prefix(4);
        return value;
    }

    std::wstring text() {
        const auto end = _rest.find('\0');
        if (end == std::string_view::npos) return fail(), std::wstring();
        const auto utf8 = _rest.substr(0, end);
        _rest.remove_prefix(end + 1);
        auto wide = text::toWide(utf8);
        // A malformed text loses characters when it is made wide.
        if (text::toUtf8(wide) != utf8) fail();
        return wide;
    }

    std::vector<std::wstring> texts() {
        number(); // always 0
        std::vector<std::wstring> texts;
        for (auto left = number(); left > 0 && !_failed; --left) texts.push_back(text());
        return texts;
    }

private:
    void fail() { _failed = true; }

    std::string_view _rest;
    bool _failed = false;
};

std::optional<std::string> decompress(std::string_view packed) {
    // No three bytes stand for more than this, so a damaged length cannot ask for gigabytes.
    constexpr std::size_t longestCopy = 264;
    Reader header(packed);
    const auto size = header.number();
    if (header.failed() || size > packed.size() * longestCopy) return {};
    packed.remove_prefix(4);
    std::string data(size, '\0');
    if (lzf_decompress(packed.data(), static_cast<unsigned>(packed.size()), data.data(), size) != size)
        return {};
    return data;
}

} // namespace

std::optional<MessageTable> unpackMessageTable(std::string_view packed) {
    const auto data = decompress(packed);
    if (!data) return {};
    Reader reader(*data);
    MessageTable table;
    for (auto left = reader.number(); left > 0 && !reader.failed(); --left) {
        table.languages.push_back({reader.text(), {}});
    }
    table.english = reader.texts();
    for (auto& language : table.languages) {
        if (reader.failed()) break;
        language.texts = reader.texts();
    }
    if (reader.failed()) return {};
    return table;
}

} // namespace common
