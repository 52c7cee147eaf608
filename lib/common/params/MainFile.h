#pragma once

#include <filesystem>
#include <memory>

#include "common/params/JsonFileParams.h"

namespace common {

// Where a main process keeps its parameters: "params.json" for a session, "unattended.json" for an agent.
//
// The servers have written there first. What the client has written bears the salt of its installation, and
// whoever saves what comes from elsewhere leaves that out. Of any other file only that is seen which the
// table lets its writer set.
std::unique_ptr<JsonFileParams> openMainFile(const std::filesystem::path& path,
                                             IParams::AccessLevel accessLevel);

// Where an installation's files lie: the folder that the parameters name, or that of the program.
void enterWorkFolder(const IParams& params);
// Both are there.
inline constexpr char sessionFile[] = "params.json";
inline constexpr char agentFile[] = "unattended.json";

} // namespace common
