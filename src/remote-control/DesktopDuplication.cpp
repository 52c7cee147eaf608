#include "remote-control/DesktopDuplication.h"

#include <algorithm>
#include <cinttypes>

#include "text/Text.h"

namespace rc {
namespace {

using ResultCode = IScreenCapturer::ResultCode;

constexpr D3D_FEATURE_LEVEL levels[] = {D3D_FEATURE_LEVEL_11_1, D3D_FEATURE_LEVEL_10_1,
                                        D3D_FEATURE_LEVEL_10_0, D3D_FEATURE_LEVEL_9_3,
                                        D3D_FEATURE_LEVEL_9_2,  D3D_FEATURE_LEVEL_9_1};

// Calls a function of Windows and takes ownership of its result.
template <typename T, typename Call>
ComPtr<T> receive(HRESULT& result, const Call& call) {
    T* object = nullptr;
    result = call(&object);
    return ComPtr<T>(FAILED(result) ? nullptr : object);
}

std::string describe(IDXGIAdapter1& adapter) {
    DXGI_ADAPTER_DESC1 about{};
    if (FAILED(adapter.GetDesc1(&about))) return "Failed to get description for adapter.";
    return "Description: " + text::toUtf8(about.Description) +
           "\nAdapterLuid: " + std::to_string(about.AdapterLuid.HighPart) +
           std::to_string(about.AdapterLuid.LowPart) + "\nVendorId: " + std::to_string(about.VendorId) +
           "\nDeviceId: " + std::to_string(about.DeviceId) + "\nSubSysId: " + std::to_string(about.SubSysId) +
           "\nRevision: " + std::to_string(about.Revision) + "\n";
}

std::vector<ComPtr<IDXGIOutput>> attachedOutputs(IDXGIAdapter1& adapter) {
    std::vector<ComPtr<IDXGIOutput>> outputs;
    for (UINT index = 0;; ++index) {
        HRESULT result;
        auto output =
            receive<IDXGIOutput>(result, [&](auto** target) { return adapter.EnumOutputs(index, target); });
        if (!output) return outputs;
        DXGI_OUTPUT_DESC about{};
        if (!FAILED(output->GetDesc(&about)) && about.AttachedToDesktop) outputs.push_back(std::move(output));
    }
}

} // namespace

ResultCode DesktopDuplication::init(common::ILogger& logger) {
    HRESULT result;
    factory = receive<IDXGIFactory1>(result, CreateDXGIFactory1);
    if (!factory) {
        logger.error("Failed to create DXGIFactory1. Result: %" PRIu32, static_cast<std::uint32_t>(result));
        return ResultCode::DuplicationFailed;
    }

    RECT all{};
    bool isDenied = false;
    for (UINT index = 0;; ++index) {
        const auto adapter = receive<IDXGIAdapter1>(
            result, [&](auto** target) { return factory->EnumAdapters1(index, target); });
        if (!adapter) break;
        logger.debug("Adapter(%u):\n%s", index, describe(*adapter).c_str());
        const auto candidates = attachedOutputs(*adapter);
        if (candidates.empty()) continue;

        logger.info("Evaluating device monitors:");
        for (const auto& candidate : candidates) {
            DXGI_OUTPUT_DESC about{};
            candidate->GetDesc(&about);
            const auto name = text::toUtf8(about.DeviceName);
            logger.debug("Output device name: %s", name.c_str());

            OutputDuplication output{static_cast<std::int32_t>(outputs.size()),
                                     about.DesktopCoordinates,
                                     about.Rotation,
                                     {},
                                     {},
                                     {}};
            // Each output has a device of its own, since it has a thread of its own.
            ID3D11DeviceContext* context = nullptr;
            output.device = receive<ID3D11Device>(result, [&](auto** target) {
                return D3D11CreateDevice(adapter.get(), D3D_DRIVER_TYPE_UNKNOWN, nullptr, 0, levels,
                                         std::size(levels), D3D11_SDK_VERSION, target, nullptr, &context);
            });
            if (!output.device) {
                logger.error("Failed to create d3d device. Result: %" PRIu32,
                             static_cast<std::uint32_t>(result));
                return ResultCode::DeviceFailed;
            }
            output.context.reset(context);

            const auto output1 = receive<IDXGIOutput1>(
                result, [&](auto** target) { return candidate->QueryInterface(target); });
            if (!output1) {
                logger.error("Failed to create output1 from output.");
                continue;
            }
            output.duplication = receive<IDXGIOutputDuplication>(
                result, [&](auto** target) { return output1->DuplicateOutput(output.device.get(), target); });
            MONITORINFOEXW monitor{};
            monitor.cbSize = sizeof monitor;
            if (!output.duplication || !GetMonitorInfoW(about.Monitor, &monitor)) {
                logger.error("Failed to create outputduplication. Result: %#010" PRIx32,
                             static_cast<std::uint32_t>(result));
                isDenied |= result == E_ACCESSDENIED;
                continue;
            }

            const auto& [left, top, right, bottom] = monitor.rcMonitor;
            logger.info("Position of monitor %s is: (%d, %d, %d, %d) from which the resolution: %dx%d",
                        name.c_str(), left, top, right, bottom, right - left, bottom - top);
            const bool isPrimary = monitor.dwFlags & MONITORINFOF_PRIMARY;
            monitors.insert(isPrimary ? monitors.begin() : monitors.end(),
                            {output.id, text::toUtf8(monitor.szDevice), monitor.rcMonitor, isPrimary, false});
            all = outputs.empty() ? monitor.rcMonitor
                                  : RECT{std::min(all.left, left), std::min(all.top, top),
                                         std::max(all.right, right), std::max(all.bottom, bottom)};
            outputs.push_back(std::move(output));
        }
    }

    if (monitors.empty()) {
        logger.warning("Could not find any monitor with desktop duplication.");
        return isDenied ? ResultCode::DuplicationAccessDenied : ResultCode::DuplicationFailed;
    }
    logger.info("Number of monitors: %zu", monitors.size());
    monitors.push_back({static_cast<std::int32_t>(outputs.size()), {}, all, false, true});
    return ResultCode::Success;
}

} // namespace rc
