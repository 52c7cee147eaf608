#pragma once

#include <functional>
#include <memory>

// What the Qt platform's factories hand out. Releasing it ends the object on the Qt thread, where it lives;
// do so before the platform is shut down.
template <typename T>
using QtOwned = std::unique_ptr<T, std::function<void(T*)>>;
