// What a program file tells about itself: see winver.h. It stands among what a signature covers.

#include <array>
#include <utility>

#include "lib/common/Constants.h"

namespace {

#ifndef IS_NEXT
constexpr char step = 0;
#else
constexpr char step = IS_NEXT;
#endif

// The first digit counts the steps.
template <std::size_t... Index>
constexpr std::array<char, sizeof...(Index)> copy(std::index_sequence<Index...>) {
    return {static_cast<char>(common::clientVersion[Index] + (Index == 0 ? step : 0))...};
}

[[gnu::section(".version"), gnu::used]] constexpr auto version =
    copy(std::make_index_sequence<sizeof(common::clientVersion)>());

} // namespace
