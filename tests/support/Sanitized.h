#pragma once

// Whether the program was built with the address sanitizer, which keeps freed memory and needs memory of its
// own.
#ifdef __SANITIZE_ADDRESS__
constexpr bool isSanitized = true;
#else
constexpr bool isSanitized = false;
#endif
