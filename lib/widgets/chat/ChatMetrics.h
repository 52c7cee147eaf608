#pragma once

#include <QSize>

// The columns of the chat: a portrait or a sign at the left, then the text.
namespace chatmetrics {

inline constexpr int margin = 9;
inline constexpr int avatarSize = 30;
inline constexpr int gap = 6;
inline constexpr int textLeft = margin + avatarSize + gap;
// A bubble's text begins this far inside of it. Text without a bubble stands in line with it.
inline constexpr int indent = 10;

inline constexpr QSize avatar(avatarSize, avatarSize);

} // namespace chatmetrics
