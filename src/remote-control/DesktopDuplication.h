#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/logging/ILogger.h"
#include "d3d11.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

struct ComReleaser {
    void operator()(IUnknown* object) const { object->Release(); }
};
template <typename T>
using ComPtr = std::unique_ptr<T, ComReleaser>;

// The graphics system's road to one monitor's pictures. What was made last goes first.
struct OutputDuplication {
    std::int32_t id;
    RECT rect;
    DXGI_MODE_ROTATION rotation;
    ComPtr<ID3D11Device> device;
    ComPtr<ID3D11DeviceContext> context;
    ComPtr<IDXGIOutputDuplication> duplication;
};

// All monitors that can be duplicated now. Their ids count them in the system's order.
struct DesktopDuplication {
    ComPtr<IDXGIFactory1> factory;
    std::vector<OutputDuplication> outputs;
    std::vector<MonitorInfo> monitors;

    IScreenCapturer::ResultCode init(common::ILogger& logger);
};

} // namespace rc
