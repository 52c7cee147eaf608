#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "text/NonInitializingBuffer.h"

// Base64 with the standard alphabet and padding, and no line breaks. Decoding accepts text with or without
// its padding; a character that has no place in it throws boost::archive::iterators::dataflow_exception.

namespace conversion {

std::string Base64Encode(const void* bytes, std::size_t length);
// Throws the same for a single character after the last group of four.
core::NonInitializingBuffer<unsigned char> Base64Decode(std::string_view text);

} // namespace conversion

namespace common::util {

std::string base64Encode(const void* bytes, std::size_t length);
// Encodes the text as UTF-16, little-endian.
std::string base64Encode(const std::wstring& text);
std::vector<std::uint8_t> base64DecodeToBytes(std::string_view text);
// Reads the decoded bytes as UTF-16, little-endian. An odd last byte is dropped.
std::wstring base64DecodeToWString(std::string_view text);

// Two lower-case digits for each byte.
std::string toHex(const void* bytes, std::size_t length);

} // namespace common::util
