#pragma once

#include <filesystem>
#include <string>

#include "common/ScopedHandle.h"

namespace common::util {

// Why a file that was downloaded is not to be started. Empty for a program that the signer of the running one
// has signed too, as it stands.
std::string faultOf(const std::filesystem::path& program);

// Starts a program that was downloaded, if it has no such fault. Empty when it has started; else why not.
// Reads both programs whole, so the main thread has better things to do.
std::string startSignedProgram(const std::filesystem::path& program, const std::wstring& arguments,
                               ScopedHandle* process = nullptr);

// For each program that the client puts among the computer's: everybody may run it, and only its owner change
// it. Before, it is brought to the disk, or a loss of power could leave it empty. False when that fails.
bool openToAll(const std::filesystem::path& program);

} // namespace common::util
