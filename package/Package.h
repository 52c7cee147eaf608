#pragma once

namespace package {

// Installs or updates an agent, as the command line says. Returns the exit code.
int run();

} // namespace package
