#include "screen/grabber/BitBltGrabber.h"

#include "screen/capture/DibSection.h"
#include "screen/capture/ScreenUpdate.h"
#include "screen/display/Utility.h"

namespace {

// Closes the device context of openMonitor.
class DeviceContext {
public:
    explicit DeviceContext(HDC handle) : handle(handle) {}
    ~DeviceContext() {
        if (handle) DeleteDC(handle);
    }
    DeviceContext(const DeviceContext&) = delete;
    DeviceContext& operator=(const DeviceContext&) = delete;

    const HDC handle;
};

} // namespace

CQDMScreenGrabberBitBltImpl::CQDMScreenGrabberBitBltImpl(CQDMCaptureScope& scope)
    : TQDMLogFacilityW("ScrGrabberImpl"), _scope(scope) {
    Log(QDMLogLevel::Debug, "BitBlt screen grabber was successfully created.");
    // This option is for older systems only.
    if (_scope.GetKind() != CQDMCaptureScope::RectScope) {
        Log(QDMLogLevel::Info,
            "Direct Draw screen grabber could not be initialized! Fallback to BitBlt grabber.");
    }
}

CQDMScreenGrabberBitBltImpl::~CQDMScreenGrabberBitBltImpl() {
    Log(QDMLogLevel::Debug, "BitBlt screen grabber was successfully deleted.");
}

HDC CQDMScreenGrabberBitBltImpl::openMonitor() const {
    const auto* const device = _scope.GetMonitor().deviceName.c_str();
    return CQDMUtility::CreateDisplayDC(device, device);
}

QDMGrabResult CQDMScreenGrabberBitBltImpl::GrabToDibSection(CQDMDIBSection& image, const CQDMRect& rect) {
    const DeviceContext context(openMonitor());
    if (!context.handle) return QDMGrabResult::Failed;
    // In the device context of a monitor, coordinates begin at the monitor's corner.
    const bool isWholeDesktop =
        _scope.GetKind() == CQDMCaptureScope::RectScope || _scope.GetMonitor().IsWholeDesktop();
    const auto& area = _scope.GetArea();
    const POINT offset = isWholeDesktop ? POINT{area.left, area.top} : POINT{};
    return image.Blit(context.handle, rect, offset, SRCCOPY) ? QDMGrabResult::Done : QDMGrabResult::Failed;
}

bool CQDMScreenGrabberBitBltImpl::OnScreenEvent(DWORD updateFlags) {
    if (!(updateFlags & CQDMScreenUpdate::CompositionChanged)) return false;
    Log(QDMLogLevel::Info, "Desktop Window Manager (DWM) state change was detected.");
    return true;
}

std::shared_ptr<CQDMImageBuffer> CQDMScreenGrabberBitBltImpl::CreateImageBuffer() {
    const DeviceContext context(openMonitor());
    if (!context.handle) return nullptr;
    const auto& area = _scope.GetArea();
    return CQDMDIBSection::Create(context.handle, static_cast<std::uint32_t>(area.Width()),
                                  static_cast<std::uint32_t>(area.Height()),
                                  _scope.GetMonitor().bitsPerPixel);
}
