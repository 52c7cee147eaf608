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

// The objects of Windows that give the pictures of one monitor. They are destroyed in reverse order.
struct OutputDuplication {
    std::int32_t id;
    RECT rect;
    DXGI_MODE_ROTATION rotation;
    ComPtr<ID3D11Device> device;
    ComPtr<ID3D11DeviceContext> context;
    ComPtr<IDXGIOutputDuplication> duplication;
};

// All monitors that can be duplicated now. Their ids are their numbers in the order of Windows.
struct DesktopDuplication {
    ComPtr<IDXGIFactory1> factory;
    std::vector<OutputDuplication> outputs;
    std::vector<MonitorInfo> monitors;

    IScreenCapturer::ResultCode init(common::ILogger& logger);
};

} // namespace rc
