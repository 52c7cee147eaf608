#pragma once

#include <functional>
#include <memory>

#include "common/params/IParams.h"
#include "remote-control/CaptureOptions.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

namespace ScreenCapturerFactory {

// Reports an error and returns null when the capturer can't be made. The fallback is for the time after the
// first way to capture has failed. Only the fallback can show single windows.
std::unique_ptr<IScreenCapturer> create(common::IParams& params,
                                        const std::function<void(IScreenCapturer::ResultCode)>& onError,
                                        bool useFallbackCapture, const CaptureOptions& options = {});

} // namespace ScreenCapturerFactory
} // namespace rc
