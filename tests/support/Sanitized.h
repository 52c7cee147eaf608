#pragma once

// The sanitizer keeps what has been given back, and has memory of its own beside it.
#ifdef __SANITIZE_ADDRESS__
constexpr bool isSanitized = true;
#else
constexpr bool isSanitized = false;
#endif
