#pragma once

#include <functional>
#include <memory>

#include "common/params/IParams.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

namespace ScreenCapturerFactory {

// Null after the error was reported. The fallback captures in another way, after the first one has failed.
std::unique_ptr<IScreenCapturer> create(common::IParams& params,
                                        const std::function<void(IScreenCapturer::ResultCode)>& onError,
                                        bool useFallbackCapture);

} // namespace ScreenCapturerFactory
} // namespace rc
