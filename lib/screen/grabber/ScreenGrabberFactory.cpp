#include "screen/grabber/ScreenGrabberFactory.h"

#include <algorithm>

#include "screen/grabber/BitBltGrabber.h"
#include "screen/grabber/BlackoutGrabber.h"
#include "screen/grabber/MagnifierGrabber.h"
#include "screen/grabber/MegaGrabber.h"
#include "screen/grabber/ScreenCompositor.h"
#include "screen/grabber/ScreenGrabber.h"

namespace {

struct Row {
    QDMGrabber type;
    // Returns null when this computer can't use the grabber.
    std::unique_ptr<IQDMScreenGrabberImpl> (*create)(CQDMCaptureScope& scope,
                                                     const QDMSupportProcessArguments& arguments);
};

template <typename Grabber>
std::unique_ptr<IQDMScreenGrabberImpl> create(CQDMCaptureScope& scope, const QDMSupportProcessArguments&) {
    auto grabber = std::make_unique<Grabber>(scope);
    return grabber->IsReady() ? std::move(grabber) : nullptr;
}

std::unique_ptr<IQDMScreenGrabberImpl> createBitBlt(CQDMCaptureScope& scope,
                                                    const QDMSupportProcessArguments& arguments) {
    if (scope.HasExclusions()) return create<CQDMBlackoutGrabber>(scope, arguments);
    return std::make_unique<CQDMScreenGrabberBitBltImpl>(scope);
}

// For a monitor, it shows all windows and the desktop.
std::unique_ptr<IQDMScreenGrabberImpl> createCompositor(CQDMCaptureScope& scope,
                                                        const QDMSupportProcessArguments& arguments) {
    const bool isWindowScope = scope.GetKind() == CQDMCaptureScope::WindowScope;
    return isWindowScope ? create<CQDMScreenCompositor>(scope, arguments)
                         : create<CQDMMegaGrabber>(scope, arguments);
}

// Unknown types use the first row.
constexpr Row grabbers[] = {
    {QDMGrabber::BitBlt, createBitBlt},
    {QDMGrabber::Magnifier, CQDMScreenGrabberMagnifierIPC::Create},
    {QDMGrabber::Compositor, createCompositor},
    {QDMGrabber::MegaGrabber, create<CQDMMegaGrabber>},
};

} // namespace

std::unique_ptr<IQDMScreenGrabber> CQDMScreenGrabberFactory::Create(QDMGrabber type,
                                                                    CQDMCaptureScope& scope) const {
    const bool isWindowScope = scope.GetKind() == CQDMCaptureScope::WindowScope;
    if (isWindowScope) {
        type = QDMGrabber::Compositor;
    } else if (type == QDMGrabber::Automatic) {
        type = QDMGrabber::Magnifier;
    }
    const auto* const row = std::find_if(std::begin(grabbers), std::end(grabbers),
                                         [&](const Row& candidate) { return candidate.type == type; });
    const auto create = row == std::end(grabbers) ? createBitBlt : row->create;
    auto grabber = create(scope, _supportArguments);
    if (!grabber) {
        // The other grabbers would show the whole screen.
        if (scope.UsesWindows()) return nullptr;
        Log(QDMLogLevel::Warning, "Fallback.");
        if (type == QDMGrabber::Magnifier) {
            Log(QDMLogLevel::Warning,
                "Screen grabber with support was supposed to create, but the current system is incapable of "
                "creating a screen grabber with support.");
        }
        grabber = createBitBlt(scope, _supportArguments);
    }
    return std::make_unique<CQDMScreenGrabber>(std::move(grabber), _statistics);
}
