#pragma once

namespace package {

// What the process does, as its command line says; its exit code.
int run();

} // namespace package
