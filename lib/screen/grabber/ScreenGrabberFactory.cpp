#include "screen/grabber/ScreenGrabberFactory.h"

#include <algorithm>

#include "screen/grabber/BitBltGrabber.h"
#include "screen/grabber/ScreenGrabber.h"

namespace {

struct Row {
    QDMGrabber type;
    std::unique_ptr<IQDMScreenGrabberImpl> (*create)(CQDMCaptureScope& scope);
};

template <typename Grabber>
std::unique_ptr<IQDMScreenGrabberImpl> create(CQDMCaptureScope& scope) {
    return std::make_unique<Grabber>(scope);
}

constexpr Row grabbers[] = {
    {QDMGrabber::BitBlt, create<CQDMScreenGrabberBitBltImpl>},
};

bool isKnown(QDMGrabber type) {
    return type == QDMGrabber::Magnifier || type == QDMGrabber::Compositor || type == QDMGrabber::MegaGrabber;
}

} // namespace

std::unique_ptr<IQDMScreenGrabber> CQDMScreenGrabberFactory::Create(QDMGrabber type,
                                                                    CQDMCaptureScope& scope) const {
    const bool isWindowScope = scope.GetKind() == CQDMCaptureScope::WindowScope;
    if (isWindowScope) {
        type = QDMGrabber::Compositor;
    } else if (type == QDMGrabber::Automatic) {
        type = QDMGrabber::Magnifier;
    } else if (!isKnown(type)) {
        type = QDMGrabber::BitBlt;
    }

    const auto* row = std::find_if(std::begin(grabbers), std::end(grabbers),
                                   [&](const Row& candidate) { return candidate.type == type; });
    if (row == std::end(grabbers)) {
        // The others show all of the screen, and hide windows less well.
        if (scope.UsesWindows()) return nullptr;
        Log(QDMLogLevel::Warning, "Fallback.");
        if (type == QDMGrabber::Magnifier) {
            Log(QDMLogLevel::Warning,
                "Screen grabber with support was supposed to create, but the current system is incapable of "
                "creating a screen grabber with support.");
        }
        row = grabbers;
    }
    return std::make_unique<CQDMScreenGrabber>(row->create(scope), _statistics);
}
