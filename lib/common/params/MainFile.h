#pragma once

#include <filesystem>
#include <memory>

#include "common/params/JsonFileParams.h"

namespace common {

// Opens the main process's file of parameters: "params.json" for a session, "unattended.json" for an agent.
//
// The servers have written its first content, and must not set the client's own parameters (see
// isClientsOwn). So these count only in a file with the salt of this installation.
std::unique_ptr<JsonFileParams> openMainFile(const std::filesystem::path& path,
                                             IParams::AccessLevel accessLevel);
// Opens the parameters of the installation's first start, which are kept in its work folder for later starts.
std::unique_ptr<IParams> openMandatoryFile(const std::filesystem::path& folder = {});

// Makes the installation's folder the current directory: the one that the parameters name, or the program's.
void enterWorkFolder(const IParams& params);
// The files in that folder.
inline constexpr char sessionFile[] = "params.json";
inline constexpr char agentFile[] = "unattended.json";
inline constexpr char mandatoryFile[] = "mandatory.json";

} // namespace common
