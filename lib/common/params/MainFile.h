#pragma once

#include <filesystem>
#include <memory>

#include "common/params/JsonFileParams.h"

namespace common {

// Where a main process keeps its parameters: "params.json" for a session, "unattended.json" for an agent.
//
// The servers have written there first. What the client has written bears the salt of its installation. Of
// any other file, the client's own parameters are not seen.
std::unique_ptr<JsonFileParams> openMainFile(const std::filesystem::path& path,
                                             IParams::AccessLevel accessLevel);
// What was known at the first start in a work folder, and the last to be asked at every later one.
std::unique_ptr<IParams> openMandatoryFile(const std::filesystem::path& folder = {});

// Where an installation's files lie: the folder that the parameters name, or that of the program.
void enterWorkFolder(const IParams& params);
// They are there.
inline constexpr char sessionFile[] = "params.json";
inline constexpr char agentFile[] = "unattended.json";
inline constexpr char mandatoryFile[] = "mandatory.json";

} // namespace common
