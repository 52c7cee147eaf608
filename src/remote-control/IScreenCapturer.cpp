#include "remote-control/IScreenCapturer.h"

#include <iterator>

#include <boost/assert.hpp>

namespace rc {

const char* IScreenCapturer::resultCodeToString(ResultCode code) {
    static constexpr const char* texts[] = {
        "Success",
        "couldn't start screen server",
        "couldn't create screen server screen",
        "couldn't start screen capture",
        "couldn't enumerate monitors",
        "couldn't set the capture scope",
        "couldn't find primary monitor",
        "unsupported color depth",
        "create d3d device failed",
        "create desktop duplication failed",
        "create desktop duplication access denied",
        "Unknown Error",
    };
    const auto index = static_cast<std::size_t>(code);
    BOOST_ASSERT_MSG(index < std::size(texts), "Unhandled Enum value");
    return index < std::size(texts) ? texts[index] : "";
}

} // namespace rc
