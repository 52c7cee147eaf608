#include "remote-control/ScreenCapturerDeskDup.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"

namespace rc {
namespace {

using namespace std::chrono_literals;

// The longest time to wait for a change. A thread may need this time to end.
constexpr UINT waitMs = 500;
// After failures for this time, another way to capture is needed.
constexpr auto patience = 3s;
// Starting a duplication can take long on a busy computer.
constexpr auto longestStart = 10s;
// Changes of several monitors within this time go into one picture.
constexpr auto gathering = 4ms;
constexpr auto logInterval = 1min;

// Gives access to the pixels of a monitor's picture while this object lives.
class MappedPicture {
public:
    MappedPicture(const OutputDuplication& source, ID3D11Texture2D& picture)
        : _context(source.context.get()), _picture(&picture) {
        D3D11_MAPPED_SUBRESOURCE mapped{};
        D3D11_TEXTURE2D_DESC about{};
        picture.GetDesc(&about);
        if (FAILED(_context->Map(&picture, 0, D3D11_MAP_READ, 0, &mapped))) return;
        _area = {static_cast<std::uint32_t*>(mapped.pData), static_cast<int>(about.Width),
                 static_cast<int>(about.Height), static_cast<int>(mapped.RowPitch / sizeof(std::uint32_t))};
    }
    MappedPicture(MappedPicture&& other) noexcept
        : _context(other._context), _picture(std::exchange(other._picture, nullptr)), _area(other._area) {}
    ~MappedPicture() {
        if (_picture && _area.pixels) _context->Unmap(_picture, 0);
    }

    // Empty when the pixels can't be read.
    const PixelArea& area() const { return _area; }

private:
    ID3D11DeviceContext* const _context;
    ID3D11Texture2D* _picture;
    PixelArea _area{};
};

std::string toText(HRESULT result) {
    char text[16];
    std::snprintf(text, sizeof text, "%#010x", static_cast<unsigned>(result));
    return text;
}

} // namespace

ScreenCapturerDeskDup::ScreenCapturerDeskDup(bool drawCursor, int framesPerSecond)
    : _drawCursor(drawCursor), _interval(1000 / std::clamp(framesPerSecond, 1, 1000)) {}

ScreenCapturerDeskDup::~ScreenCapturerDeskDup() {
    _logger.debug("stopCapturing");
    {
        const std::lock_guard lock(_mutex);
        _isRunning = false;
        _isCapturing = false;
        _changed.notify_all();
    }
    if (_thread.joinable()) _thread.join();
    _logger.debug("Release all outputs.");
}

void ScreenCapturerDeskDup::setDelegate(IDisplayObserver* delegate) {
    const std::lock_guard lock(_delegateMutex);
    IScreenCapturer::setDelegate(delegate);
}

IScreenCapturer::ResultCode ScreenCapturerDeskDup::init() {
    _thread = std::thread([this] { run(); });
    Lock lock(_mutex);
    _changed.wait_for(lock, longestStart, [this] { return _result.has_value(); });
    return _result.value_or(ResultCode::Unknown);
}

std::vector<ScreenSharingRect> ScreenCapturerDeskDup::getScreenSharingRects() const {
    const std::lock_guard lock(_mutex);
    return _shared;
}

MonitorList ScreenCapturerDeskDup::getMonitorList() const {
    const std::lock_guard lock(_mutex);
    return _monitors;
}

std::int32_t ScreenCapturerDeskDup::getSelectedMonitorId() const {
    const std::lock_guard lock(_mutex);
    return _monitors.selectedMonitorId;
}

bool ScreenCapturerDeskDup::selectMonitor(std::int32_t monitorId) {
    const std::lock_guard lock(_mutex);
    if (_outputs.empty()) {
        _logger.error("DesktopDuplication map is empty.");
        return false;
    }
    const auto* chosen = _monitors.find(monitorId);
    if (!chosen) {
        if (_monitors.find(_monitors.selectedMonitorId)) {
            _logger.error(
                "MonitorInfo not found for active desktop duplication. id: %d. active monitor ID: %d. "
                "mi size: %zu",
                monitorId, _monitors.selectedMonitorId, _monitors.monitors.size());
            return false;
        }
        chosen = &_monitors.monitors.front();
        _logger.trace("First available valid monitor(id: %d) selected instead of requested monitor(id: %d)",
                      chosen->id, monitorId);
    }

    _area = chosen->rect;
    _monitors.selectedMonitorId = chosen->id;
    _shared.clear();
    for (const auto& monitor : _monitors.monitors) {
        if (monitor.isAllMonitors || (!chosen->isAllMonitors && monitor.id != chosen->id)) continue;
        _shared.push_back({monitor.id, monitor.rect});
    }
    for (const auto& output : _outputs) {
        output->isShown = chosen->isAllMonitors || output->source.id == chosen->id;
        output->isNew = false;
        output->failingSince.reset();
    }
    _canvas.clear();
    showAnew();
    return true;
}

void ScreenCapturerDeskDup::setFilteredWindows(const std::vector<HWND>& windows) {
    const std::lock_guard lock(_mutex);
    _hasHiddenWindows = !windows.empty();
    if (_hasHiddenWindows) _logger.error("Windows can't be hidden in this way, so there is no picture.");
    showAnew();
}

bool ScreenCapturerDeskDup::startCapturing() {
    _logger.debug("startCapturing");
    const std::lock_guard lock(_mutex);
    _isCapturing = true;
    showAnew();
    return true;
}

bool ScreenCapturerDeskDup::stopCapturing() {
    _logger.debug("stopCapturing");
    const std::lock_guard lock(_mutex);
    _isCapturing = false;
    return true;
}

void ScreenCapturerDeskDup::pauseCapturing() {
    _logger.debug("pauseCapturing");
    const std::lock_guard lock(_mutex);
    _isCapturing = false;
}

void ScreenCapturerDeskDup::OnVideoFrameSinkChange(qdmmedialib::IVideoFrameSink* sink) {
    _logger.debug("OnVideoFrameSinkChange");
    const std::lock_guard lock(_mutex);
    _sink = sink;
    showAnew();
}

void ScreenCapturerDeskDup::simulateError() {
    const std::lock_guard lock(_mutex);
    _isErrorSimulated = true;
    showAnew();
}

// A technician begins to watch and needs a picture, even if the screen does not change. A picture from before
// may be outdated.
void ScreenCapturerDeskDup::showAnew() {
    for (const auto& output : _outputs) {
        if (!output->isShown) continue;
        output->isNew = output->isWatching && output->picture;
        output->isAskedFor = !output->isNew;
    }
    _changed.notify_all();
}

bool ScreenCapturerDeskDup::hasNews() const {
    return isWanted() && std::any_of(_outputs.begin(), _outputs.end(),
                                     [](const auto& output) { return output->isShown && output->isNew; });
}

IScreenCapturer::ResultCode ScreenCapturerDeskDup::attachAndDuplicate() {
    const HDESK desktop = OpenInputDesktop(0, FALSE, GENERIC_ALL);
    if (!desktop) {
        const auto error = GetLastError();
        _logger.error("Cant open current desktop. Error: %u", error);
        return error == ERROR_ACCESS_DENIED ? ResultCode::DuplicationAccessDenied
                                            : ResultCode::DuplicationFailed;
    }
    const bool isAttached = SetThreadDesktop(desktop);
    CloseDesktop(desktop);
    if (!isAttached) {
        _logger.error("Cant attach desktop to thread.");
        return ResultCode::DuplicationFailed;
    }

    DesktopDuplication desktops;
    const auto result = desktops.init(_logger);
    if (result != ResultCode::Success) {
        _logger.warning("Init desktop duplication failed: %s", resultCodeToString(result));
        return result;
    }
    const std::lock_guard lock(_mutex);
    _factory = std::move(desktops.factory);
    _monitors.monitors = std::move(desktops.monitors);
    for (auto& source : desktops.outputs) {
        _outputs.push_back(std::make_unique<Output>(Output{std::move(source)}));
    }
    return result;
}

void ScreenCapturerDeskDup::run() {
    const auto result = attachAndDuplicate();
    Lock lock(_mutex);
    _result = result;
    _changed.notify_all();
    if (result != ResultCode::Success) return;
    for (const auto& output : _outputs) {
        output->thread = std::thread([this, &output = *output] { watch(output); });
    }

    bool isBroken = false;
    while (true) {
        const auto isWoken = [this] { return !_isRunning || _isConfigurationChanged || hasNews(); };
        if (const auto since = failingSince()) {
            isBroken = !_changed.wait_until(lock, *since + patience, isWoken) && failingSince() == since;
        } else {
            _changed.wait(lock, [&] { return isWoken() || failingSince(); });
        }
        if (!_isRunning || _isConfigurationChanged || isBroken) break;
        if (!hasNews()) continue;
        if (_shared.size() > 1) _changed.wait_for(lock, gathering, [this] { return !_isRunning; });
        if (hasNews()) sendPicture();
    }

    const bool isOver = !_isRunning;
    _isRunning = false;
    _changed.notify_all();
    lock.unlock();
    for (const auto& output : _outputs) output->thread.join();
    if (isOver) return;
    const std::lock_guard delegateLock(_delegateMutex);
    if (!hasDelegate()) return;
    if (isBroken) {
        delegate()->reinitScreenCapture();
    } else {
        delegate()->onDisplayChanged();
    }
}

void ScreenCapturerDeskDup::watch(Output& output) {
    Lock lock(_mutex);
    while (true) {
        _changed.wait(lock, [&] { return !_isRunning || (isWanted() && output.isShown && !output.isNew); });
        // Wait before taking the picture, so that it is as new as possible.
        _changed.wait_until(lock, _nextFrame, [this] { return !_isRunning; });
        if (!_isRunning) return;
        if (!isWanted() || !output.isShown) continue;

        const auto result = _isErrorSimulated ? E_FAIL : take(lock, output);
        noteResult(output, result);
        if (_isConfigurationChanged) return;
        if (FAILED(result) && result != DXGI_ERROR_WAIT_TIMEOUT) {
            _changed.wait_for(lock, _interval, [this] { return !_isRunning; });
        }
    }
}

HRESULT ScreenCapturerDeskDup::take(Lock& lock, Output& output) {
    auto& duplication = *output.source.duplication;
    const bool isAskedFor = std::exchange(output.isAskedFor, false);
    output.isWatching = !isAskedFor;
    lock.unlock();
    DXGI_OUTDUPL_FRAME_INFO information{};
    IDXGIResource* resource = nullptr;
    auto result = duplication.AcquireNextFrame(isAskedFor ? 0 : waitMs, &information, &resource);
    lock.lock();
    output.isWatching = false;

    if (!FAILED(result)) {
        const ComPtr<IDXGIResource> desktop(resource);
        bool isNew = false;
        if (information.LastPresentTime != 0) {
            result = keepPicture(output, *desktop);
            isNew = !FAILED(result);
        }
        if (_drawCursor) {
            readPointer(output, information);
            isNew |= information.LastMouseUpdateTime != 0;
        }
        duplication.ReleaseFrame();
        output.isNew |= isNew && output.picture;
    }
    // Nothing has changed, but a technician needs the picture.
    if (isAskedFor && output.picture) output.isNew = true;
    if (output.isNew) _changed.notify_all();
    return result;
}

// Copies the picture, since Windows frees it with the frame.
HRESULT ScreenCapturerDeskDup::keepPicture(Output& output, IDXGIResource& desktop) {
    ID3D11Texture2D* texture = nullptr;
    if (const auto result = desktop.QueryInterface(&texture); FAILED(result)) {
        logErrorRateLimited(_logger, logInterval, "Could not query texture image");
        return result;
    }
    const ComPtr<ID3D11Texture2D> acquired(texture);
    D3D11_TEXTURE2D_DESC about{};
    acquired->GetDesc(&about);
    about.MipLevels = about.ArraySize = 1;
    about.SampleDesc = {1, 0};
    about.Usage = D3D11_USAGE_STAGING;
    about.BindFlags = about.MiscFlags = 0;
    about.CPUAccessFlags = D3D11_CPU_ACCESS_READ;
    if (const auto result = output.source.device->CreateTexture2D(&about, nullptr, &texture);
        FAILED(result)) {
        logErrorRateLimited(_logger, logInterval, "Could not create 2D texture");
        return result;
    }
    output.picture.reset(texture);
    output.source.context->CopyResource(texture, acquired.get());
    return S_OK;
}

void ScreenCapturerDeskDup::readPointer(Output& output, const DXGI_OUTDUPL_FRAME_INFO& information) {
    // Read the shape even while the pointer is on another monitor: otherwise Windows does not report its
    // moves.
    if (UINT size = information.PointerShapeBufferSize; size > 0) {
        std::vector<std::uint8_t> shape(size);
        DXGI_OUTDUPL_POINTER_SHAPE_INFO about{};
        auto& duplication = *output.source.duplication;
        auto result = duplication.GetFramePointerShape(size, shape.data(), &size, &about);
        if (result == DXGI_ERROR_MORE_DATA) {
            shape.resize(size);
            result = duplication.GetFramePointerShape(size, shape.data(), &size, &about);
        }
        if (!FAILED(result)) _pointer.setShape(about, std::move(shape));
    }
    const auto& [position, isVisible] = information.PointerPosition;
    if (isVisible) {
        _pointer.moveTo({position.x + output.source.rect.left, position.y + output.source.rect.top},
                        information.LastMouseUpdateTime);
    }
}

std::optional<ScreenCapturerDeskDup::Clock::time_point> ScreenCapturerDeskDup::failingSince() const {
    std::optional<Clock::time_point> first;
    for (const auto& output : _outputs) {
        if (output->failingSince && (!first || *output->failingSince < *first)) first = output->failingSince;
    }
    return first;
}

void ScreenCapturerDeskDup::noteResult(Output& output, HRESULT result) {
    // No change is no failure when there is already a picture.
    const bool isQuiet = result == DXGI_ERROR_WAIT_TIMEOUT && output.picture;
    if (result == DXGI_ERROR_ACCESS_LOST) {
        logErrorRateLimited(_logger, logInterval,
                            "The desktop duplication interface is invalid(desktop/mode switch, etc).");
        _isConfigurationChanged = true;
    } else if (!_factory->IsCurrent()) {
        _logger.info("Changed monitor configuration.");
        _isConfigurationChanged = true;
    } else if (!FAILED(result) || isQuiet) {
        output.failingSince.reset();
        return;
    } else {
        if (_isErrorSimulated) {
            _logger.logThrottled(logInterval, common::ILogger::Level::Info, _logger.fullName(),
                                 "Simulate screen capture error", {});
        } else {
            logErrorRateLimited(_logger, logInterval,
                                "Could not get next frame with desktop duplication. Error: %s",
                                toText(result).c_str());
        }
        if (output.failingSince) return;
        output.failingSince = Clock::now();
    }
    _changed.notify_all();
}

void ScreenCapturerDeskDup::sendPicture() {
    _nextFrame = std::max(_nextFrame + _interval, Clock::now());
    const int width = _area.right - _area.left, height = _area.bottom - _area.top;
    const auto size = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);

    const bool isCanvasOld = _canvas.size() == size;
    // A monitor that is shown alone needs no extra copy.
    std::optional<MappedPicture> alone;
    PixelArea area{nullptr, width, height, width};
    for (const auto& output : _outputs) {
        if (!output->isShown || !output->picture) continue;
        const auto& source = output->source;
        MappedPicture mapped(source, *output->picture);
        const auto& picture = mapped.area();
        const bool isUpright = source.rotation <= DXGI_MODE_ROTATION_IDENTITY;
        if (_shared.size() == 1 && isUpright && picture.width == width && picture.height == height &&
            picture.pitch == width) {
            area = picture;
            alone.emplace(std::move(mapped));
        } else if (!isCanvasOld || output->isNew) {
            if (_canvas.size() != size) _canvas.assign(size, 0);
            area.pixels = _canvas.data();
            copyUpright(area, {source.rect.left - _area.left, source.rect.top - _area.top}, picture,
                        source.rotation);
        }
        output->isNew = false;
    }
    if (!alone) area.pixels = _canvas.data();
    _changed.notify_all();

    if (_drawCursor) {
        POINT cursor{};
        if (GetCursorPos(&cursor)) _pointer.follow(cursor);
        _pointer.draw(area, {_area.left, _area.top});
    }
    auto* const frame = qdmmedialib::IVideoFrame::CreateFromARGB(area.pixels, size * sizeof(std::uint32_t),
                                                                 width, height, true, 0, 0);
    if (_drawCursor) _pointer.remove();
    if (!frame) {
        logErrorRateLimited(_logger, logInterval, "Frame could not be sent. Frame is invalid.");
        return;
    }
    _sink->push(frame);
    if (std::exchange(_isFirstFrameSent, true)) return;
    _metrics.report({common::metrics::tags::healthyFirstFrameSent,
                     {{common::metrics::names::version, std::string(common::clientVersion)}}});
}

} // namespace rc
