#pragma once

#include <functional>
#include <memory>

#include "common/params/IParams.h"
#include "remote-control/CaptureOptions.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

namespace ScreenCapturerFactory {

// Null after the error was reported. The fallback captures in another way, after the first one has failed. It
// is the only one that can choose windows.
std::unique_ptr<IScreenCapturer> create(common::IParams& params,
                                        const std::function<void(IScreenCapturer::ResultCode)>& onError,
                                        bool useFallbackCapture, const CaptureOptions& options = {});

} // namespace ScreenCapturerFactory
} // namespace rc
