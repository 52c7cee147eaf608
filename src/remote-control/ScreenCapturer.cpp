#include "remote-control/ScreenCapturer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "text/Text.h"

namespace rc {
namespace {

constexpr auto logInterval = std::chrono::minutes(1);

bool hasUsableDepth(const CQDMMonitor& monitor) {
    return monitor.bitsPerPixel == 16 || monitor.bitsPerPixel == 32;
}

} // namespace

void FrameWindowFilter::setWindows(const std::vector<HWND>& handles) {
    _windows.clear();
    for (const HWND handle : handles) _windows.emplace(handle);
}

bool FrameWindowFilter::AddFilteredWindows(CQDMWindows& windows) const {
    windows.insert(_windows.begin(), _windows.end());
    return !_more || _more->AddFilteredWindows(windows);
}

ScreenCapturer::ScreenCapturer(bool drawCursor, int framesPerSecond, const CaptureOptions& options)
    : _options(options),
      _drawCursor(drawCursor),
      _interval(1000 / std::clamp(framesPerSecond, 1, 1000)),
      _filter(options.hidden),
      _server(CreateScreenServer()) {
    if (!_server) return;
    if (options.effects) _server->ApplyVisualEffects(options.effects);
    if (drawCursor) _server->RegisterMouseEventHandler(*this);
    _screen = _server->CreateScreen();
}

ScreenCapturer::~ScreenCapturer() {
    {
        const std::lock_guard lock(_mutex);
        _isRunning = false;
        _changed.notify_all();
    }
    if (_thread.joinable()) _thread.join();
    if (_server && _drawCursor) _server->UnregisterMouseEventHandler(*this);
}

void ScreenCapturer::OnCursorShape(const CQDMCursor& cursor) {
    // Ignore an invisible pointer: when it appears again, it has the same shape.
    if (!cursor.isVisible) return;
    const DXGI_OUTDUPL_POINTER_SHAPE_INFO about{DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR, cursor.width,
                                                cursor.height, 4 * cursor.width, cursor.hotspot};
    const std::lock_guard lock(_pointerMutex);
    if (!_pointer.setShape(about, cursor.pixels)) {
        _logger.warning("Unsupported cursor dimensions: bitDepth = 32, width = %u, height = %u", cursor.width,
                        cursor.height);
        return;
    }
    _hotspot = cursor.hotspot;
    _isPictureDue = true;
}

void ScreenCapturer::OnCursorPosition(POINT position) {
    const std::lock_guard lock(_pointerMutex);
    _pointerPosition = position;
    _isPictureDue = true;
}

IScreenCapturer::ResultCode ScreenCapturer::init() {
    if (!_server) return ResultCode::ScreenServerNotStarted;
    if (!_screen) return ResultCode::ScreenNotCreated;
    const std::lock_guard lock(_mutex);
    if (_screen->IsRunning()) _screen->Stop();
    DWORD providers = _options.providers;
    if (_screen->Start(providers, _options.grabber) != QDMSuccess) return ResultCode::CaptureNotStarted;

    std::vector<CQDMMonitor> monitors;
    if (_server->EnumerateMonitors(monitors) == 0) return ResultCode::NoMonitors;
    _monitors = {};
    _sources.clear();
    const auto primary = std::find_if(monitors.begin(), monitors.end(),
                                      [](const CQDMMonitor& monitor) { return monitor.IsPrimary(); });
    if (primary == monitors.end()) return ResultCode::NoPrimaryMonitor;
    if (!hasUsableDepth(*primary)) {
        _logger.error("color depth is invalid: %u bit", primary->bitsPerPixel);
        return ResultCode::UnsupportedColorDepth;
    }
    // The entry for the whole desktop is already the last one.
    std::rotate(monitors.begin(), primary, primary + 1);
    for (const auto& monitor : monitors) list(monitor, static_cast<std::int32_t>(_sources.size()));
    if (!show(0, monitors.front())) return ResultCode::ScopeNotSet;
    if (!_thread.joinable()) _thread = std::thread([this] { run(); });
    return ResultCode::Success;
}

void ScreenCapturer::list(const CQDMMonitor& monitor, std::int32_t id) {
    const bool isAll = monitor.IsWholeDesktop();
    _monitors.monitors.push_back({id, isAll ? std::string() : text::toUtf8(monitor.displayName), monitor.rect,
                                  monitor.IsPrimary(), isAll});
    _sources.emplace(id, monitor);
}

bool ScreenCapturer::show(std::int32_t id, const CQDMMonitor& monitor) {
    // With single windows, the choice is made again for each picture.
    _sharedWindows.clear();
    // Even an empty filter would exclude some ways to capture.
    const auto error = _screen->SetCaptureScope({monitor, _filter.isNeeded() ? &_filter : nullptr});
    if (error != QDMSuccess) {
        _logger.error("SelectMonitor, SetCaptureScope failed! error = %u, Fallback to previous", error);
        return false;
    }
    _monitors.selectedMonitorId = id;
    _shared.clear();
    for (const auto& candidate : _monitors.monitors) {
        if (candidate.isAllMonitors || (!monitor.IsWholeDesktop() && candidate.id != id)) continue;
        _shared.push_back({candidate.id, candidate.rect});
    }
    return true;
}

std::vector<ScreenSharingRect> ScreenCapturer::getScreenSharingRects() const {
    const std::lock_guard lock(_mutex);
    return _shared;
}

MonitorList ScreenCapturer::getMonitorList() const {
    const std::lock_guard lock(_mutex);
    return _monitors;
}

std::int32_t ScreenCapturer::getSelectedMonitorId() const {
    const std::lock_guard lock(_mutex);
    return _monitors.selectedMonitorId;
}

bool ScreenCapturer::selectMonitor(std::int32_t monitorId) {
    const auto id = static_cast<std::int8_t>(monitorId);
    _logger.debug("Selecting monitor: %d", id);
    const std::lock_guard lock(_mutex);
    auto chosen = _sources.find(id);
    if (chosen == _sources.end()) {
        _logger.error("SelectMonitor, invalid monitorId = %d", id);
        return false;
    }
    if (!chosen->second.Refresh()) {
        const auto selected = _sources.find(_monitors.selectedMonitorId);
        if (selected != _sources.end() && selected->second.Refresh()) {
            _logger.error("SelectMonitor, selectedMonitor is invalid, monitorId = %d", id);
            return false;
        }
        chosen = std::find_if(_sources.begin(), _sources.end(),
                              [](auto& source) { return source.second.Refresh(); });
        if (chosen == _sources.end()) {
            _logger.error("Cannot select any active monitor.");
            return false;
        }
        _logger.trace("First available valid monitor(id: %d) selected instead of requested monitor(id: %d)",
                      chosen->first, id);
    }
    const auto& monitor = chosen->second;
    if (!hasUsableDepth(monitor)) {
        _logger.error(
            "SelectMonitor, color depth of selected monitor is invalid, monitorId = %d, color depth = %u",
            chosen->first, monitor.bitsPerPixel);
        return false;
    }
    if (!show(chosen->first, monitor)) {
        _logger.warning("Cannot set capture scope, monitorId = %d", chosen->first);
        return false;
    }
    _logger.info("SelectMonitor, monitorId = %d", chosen->first);
    return true;
}

void ScreenCapturer::setFilteredWindows(const std::vector<HWND>& windows) {
    const std::lock_guard lock(_mutex);
    _filter.setWindows(windows);
    if (_sources.empty()) return;
    const auto id = _monitors.selectedMonitorId;
    show(id, _sources.at(id));
}

bool ScreenCapturer::startCapturing() {
    _logger.debug("startCapturing");
    const std::lock_guard lock(_mutex);
    _isCapturing = true;
    _changed.notify_all();
    return true;
}

bool ScreenCapturer::stopCapturing() {
    _logger.debug("stopCapturing");
    pauseCapturing();
    return true;
}

void ScreenCapturer::pauseCapturing() {
    const std::lock_guard lock(_mutex);
    _isCapturing = false;
}

void ScreenCapturer::OnVideoFrameSinkChange(qdmmedialib::IVideoFrameSink* sink) {
    _logger.debug("OnVideoFrameSinkChange");
    const std::lock_guard lock(_mutex);
    _sink = sink;
    _isPictureDue = true;
    _changed.notify_all();
}

void ScreenCapturer::simulateError() {
    const std::lock_guard lock(_mutex);
    _isErrorSimulated = true;
}

void ScreenCapturer::run() {
    std::unique_lock lock(_mutex);
    while (_isRunning) {
        if (!isWanted()) {
            _changed.wait(lock);
            continue;
        }
        const auto next = Clock::now() + _interval;
        sendPicture();
        _changed.wait_until(lock, next, [this] { return !_isRunning; });
    }
}

void ScreenCapturer::sendPicture() {
    if (_isErrorSimulated) {
        _logger.logThrottled(logInterval, common::ILogger::Level::Info, _logger.fullName(),
                             "Simulate screen capture error", {});
        return;
    }
    auto* const picture = takePicture();
    if (!picture) return;
    _logger.trace("Frame sent.");
    _sink->push(picture);
    if (std::exchange(_isFirstFrameSent, true)) return;
    _metrics.report({common::metrics::tags::healthyFirstFrameSent,
                     {{common::metrics::names::version, std::string(common::clientVersion)}}});
}

bool ScreenCapturer::findSharedWindows(CQDMWindows& windows) const {
    CQDMWindows hidden;
    if (!_options.shared->AddFilteredWindows(windows) || !_filter.AddFilteredWindows(hidden)) return false;
    for (const auto& window : hidden) windows.erase(window);
    return true;
}

// Returns null when nothing has changed, or when the capture has failed.
qdmmedialib::IVideoFrame* ScreenCapturer::takePicture() {
    if (_options.shared) {
        CQDMWindows windows;
        if (!findSharedWindows(windows)) return nullptr;
        if (windows.empty()) return toMediaFrame(placeOnMonitor(nullptr, {}), selectedMonitor().rect);
        // A filter would show more windows than the chosen ones.
        if (windows != _sharedWindows && _screen->SetCaptureScope({windows, nullptr}) != QDMSuccess)
            return nullptr;
        _sharedWindows = std::move(windows);
    }
    CQDMFrame frame;
    if (!takeChanges(frame)) return nullptr;
    qdmmedialib::IVideoFrame* picture = nullptr;
    // Without changes, the image may be a mix of an old and a new picture.
    if (!frame.changes.IsEmpty()) {
        const CQDMRect area = _screen->GetCaptureScope().GetArea();
        auto& image = _options.shared ? placeOnMonitor(&frame, area) : *frame.image;
        const auto& corner = _options.shared ? selectedMonitor().rect : area;
        keepPicture(image, corner);
        _isPictureDue = false;
        picture = toMediaFrame(image, corner);
    } else if (_last && _isPictureDue.exchange(false)) {
        picture = toMediaFrame(*_last, _lastArea);
    }
    _screen->ReleaseFrame();
    return picture;
}

// Changes come in several parts. Wait for more of them until the next picture is due.
bool ScreenCapturer::takeChanges(CQDMFrame& frame) {
    for (const auto end = Clock::now() + _interval;; _screen->ReleaseFrame()) {
        if (const auto error = _screen->GetNextFrame(frame); error != QDMSuccess) {
            logWarningRateLimited(_logger, logInterval, "GetNextFrame error: %u", error);
            return false;
        }
        if (frame.changes.IsEmpty()) return true;
        if (!(frame.flags & CQDMFrame::MorePending) || Clock::now() >= end) return true;
    }
}

// Keeps a copy for changes of the pointer, and for a technician who begins to watch later. It is not needed
// when each picture is complete.
void ScreenCapturer::keepPicture(CQDMImageBuffer& image, const CQDMRect& area) {
    if (_screen->GetSubscribedProviders() & QDMFullscreenUpdatedProvider) return;
    const auto& about = image.GetImageInfo();
    if (!_last || !_last->GetImageInfo().HasFormatOf(about)) {
        _last = std::make_unique<CQDMByteArrayImageBuffer>(about);
    }
    _last->CopyFrom(image, about.GetRect());
    _lastArea = area;
}

// Copies the frame to its place on the monitor and makes the rest black. Without a frame, everything is
// black.
CQDMImageBuffer& ScreenCapturer::placeOnMonitor(const CQDMFrame* frame, const CQDMRect& area) {
    const auto& monitor = selectedMonitor();
    const auto about =
        CQDMImageInfo::Make(static_cast<std::uint32_t>(monitor.rect.Width()),
                            static_cast<std::uint32_t>(monitor.rect.Height()), monitor.bitsPerPixel, true);
    if (!_board || !_board->GetImageInfo().HasFormatOf(about)) {
        _board = std::make_unique<CQDMByteArrayImageBuffer>(about);
    } else {
        _board->Clear(about.GetRect());
    }
    CQDMRect part = area;
    if (!frame || !part.Intersect(monitor.rect)) return *_board;
    const auto& source = frame->image->GetImageInfo();
    const auto size = static_cast<std::size_t>(part.Width()) * about.bitsPerPixel / 8;
    for (LONG y = part.top; y < part.bottom; ++y) {
        std::memcpy(_board->GetData() + about.GetOffset(part.left - monitor.rect.left, y - monitor.rect.top),
                    frame->image->GetData() + source.GetOffset(part.left - area.left, y - area.top), size);
    }
    return *_board;
}

qdmmedialib::IVideoFrame* ScreenCapturer::toMediaFrame(CQDMImageBuffer& image, const CQDMRect& area) {
    const auto& about = image.GetImageInfo();
    const int width = static_cast<int>(about.width), height = static_cast<int>(about.height);
    const auto copy = [&](auto create) {
        return create(image.GetData(), about.imageSize, width, height, about.isTopDown, 0, 0);
    };
    if (about.bitsPerPixel == 16) return copy(qdmmedialib::IVideoFrame::CreateFromARGB1555);
    if (!_drawCursor) return copy(qdmmedialib::IVideoFrame::CreateFromARGB);

    // Draw the pointer only for this picture: it must not stay in the stored one.
    const std::lock_guard lock(_pointerMutex);
    const PixelArea pixels{reinterpret_cast<std::uint32_t*>(image.GetData() + about.firstRowOffset), width,
                           height, static_cast<int>(about.rowStep / 4)};
    _pointer.moveTo({_pointerPosition.x - _hotspot.x, _pointerPosition.y - _hotspot.y});
    _pointer.draw(pixels, {area.left, area.top});
    auto* const picture = copy(qdmmedialib::IVideoFrame::CreateFromARGB);
    _pointer.remove();
    return picture;
}

} // namespace rc
