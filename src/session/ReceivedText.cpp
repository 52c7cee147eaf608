#include "session/ReceivedText.h"

#include "text/Text.h"

namespace solvane::service {

std::string beginningOf(const flatbuffers::String* received, std::size_t longest) {
    return received ? std::string(text::beginningOf({received->c_str(), received->size()}, longest))
                    : std::string();
}

} // namespace solvane::service
