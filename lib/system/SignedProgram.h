#pragma once

#include <filesystem>
#include <string>

#include "common/ScopedHandle.h"

namespace common::util {

// Returns why a downloaded file must not be started. Empty for an unchanged program with the signer of the
// running one.
std::string faultOf(const std::filesystem::path& program);

// Starts a downloaded program unless it has a fault. Returns an empty text, or why it was not started. Reads
// both programs whole, which takes too long for the main thread.
std::string startSignedProgram(const std::filesystem::path& program, const std::wstring& arguments,
                               ScopedHandle* process = nullptr);

// Lets all users run a program, and only its owner change it. Writes it to the disk first: a loss of power
// could leave it empty. Returns false when that fails.
bool openToAll(const std::filesystem::path& program);

} // namespace common::util
