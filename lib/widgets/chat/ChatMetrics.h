#pragma once

#include <QSize>

// The columns in which everything in the chat stands: a portrait or a sign at the left, then the words.
namespace chatmetrics {

inline constexpr int margin = 9;
inline constexpr int avatarSize = 30;
inline constexpr int gap = 6;
inline constexpr int textLeft = margin + avatarSize + gap;
// The words of a bubble begin this far inside of it, and those without a bubble stand in line with them.
inline constexpr int indent = 10;

inline constexpr QSize avatar(avatarSize, avatarSize);

} // namespace chatmetrics
