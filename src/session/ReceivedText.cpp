#include "session/ReceivedText.h"

#include <algorithm>

namespace solvane::service {

std::string beginningOf(const flatbuffers::String* text, std::size_t longest) {
    if (!text) return {};
    const char* const characters = text->c_str();
    auto end = std::min<std::size_t>(text->size(), longest);
    // The last one has a zero behind it.
    const auto isInsideCharacter = [&] { return (characters[end] & 0xC0) == 0x80; };
    while (end > 0 && isInsideCharacter()) --end;
    return {characters, end};
}

} // namespace solvane::service
