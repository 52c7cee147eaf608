#pragma once

// The basic types, with the same sizes as on Windows.
// Simulated: only names.

#include <cstddef>
#include <cstdint>

using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using ULONG = std::uint32_t;
using LONG = std::int32_t;
using UINT = unsigned int;
using BOOL = int;
using DWORD64 = std::uint64_t;
using LONG_PTR = std::intptr_t;
using ULONG_PTR = std::uintptr_t;
union LARGE_INTEGER {
    std::int64_t QuadPart;
};
using UINT_PTR = std::uintptr_t;
using SIZE_T = std::uintptr_t;

using WPARAM = UINT_PTR;
using LPARAM = LONG_PTR;
using LRESULT = LONG_PTR;

// 32 bits wide here. Convert data for other programs with text::toUtf16.
using WCHAR = wchar_t;
using LPWSTR = WCHAR*;
using LPCWSTR = const WCHAR*;
using LPSTR = char*;
using LPCSTR = const char*;

using HANDLE = void*;
using HINSTANCE = void*;
using HMODULE = void*;
using HWND = void*;

constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(static_cast<LONG_PTR>(-1));
constexpr DWORD INFINITE = 0xFFFFFFFF;
// The size of a path with its final zero, for calls that don't take a size.
constexpr std::size_t MAX_PATH = 260;
