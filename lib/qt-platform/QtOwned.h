#pragma once

#include <functional>
#include <memory>

// The pointer type of the Qt platform's factories. Releasing it destroys the object on the Qt thread. Release
// it before the platform is shut down.
template <typename T>
using QtOwned = std::unique_ptr<T, std::function<void(T*)>>;
