#pragma once

#include <filesystem>
#include <string>

namespace common::util {

// Starts a program that was downloaded, if the signer of the running one has signed it too, as it stands.
// Empty when it has started; else why not. Reads both programs whole, so the main thread has better things to
// do.
std::string startSignedProgram(const std::filesystem::path& program, const std::wstring& arguments);

} // namespace common::util
