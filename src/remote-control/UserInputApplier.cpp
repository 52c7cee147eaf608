#include "remote-control/UserInputApplier.h"

#include <algorithm>
#include <boost/assert.hpp>
#include <chrono>
#include <utility>

#include "screen/keyboard/TransportKeys.h"
#include "text/Text.h"

namespace rc {
namespace {

using Mouse = CQDMMouseEventArgs;

// How often to look whether the customer has stopped using mouse and keys.
constexpr std::int64_t localControlCheckMs = 1000;
constexpr std::int64_t lineCheckMs = 1000;
constexpr int mostSilentLooks = 3;
// The same failure can happen a thousand times. Log it only at this interval.
constexpr auto errorInterval = std::chrono::seconds(10);
// Half a notch of the wheel.
constexpr int wheelStep = 60;

struct MouseAction {
    int action;
    int button;
};
// The index is the number in the page's message.
constexpr MouseAction mouseActions[] = {{Mouse::Move, Mouse::None},
                                        {Mouse::Press, Mouse::Left},
                                        {Mouse::Release, Mouse::Left},
                                        {-1, 0},
                                        {Mouse::Press, Mouse::Right},
                                        {Mouse::Release, Mouse::Right},
                                        {-1, 0},
                                        {Mouse::Press, Mouse::Middle},
                                        {Mouse::Release, Mouse::Middle},
                                        {-1, 0},
                                        {Mouse::Wheel, Mouse::None}};

} // namespace

UserInputApplier::UserInputApplier(std::unique_ptr<common::ITaskQueue> queue,
                                   std::unique_ptr<IQDMTerminalInputServer> server)
    : _queue(std::move(queue)), _server(std::move(server)) {
    BOOST_ASSERT_MSG(_server, "_terminalInput should not be null");
}

UserInputApplier::~UserInputApplier() {
    _queue->finish([] {}, true);
    deinit();
}

bool UserInputApplier::init(int localKind, int remoteKind) {
    if (_isStarted) return true;
    _isStarted = _server->Start();
    if (!_isStarted) {
        _logger.error("initialized - IQDMTerminalInputServer->Start() failed!");
        return false;
    }
    _logger.info("initialized");
    const bool isSwapped = localKind + remoteKind == 3 && localKind * remoteKind == 2;
    _server->SwapAltCmdKeys(isSwapped);
    _logger.debug("LegacySwapAltCmdKeys switched %s", isSwapped ? "true" : "false");
    _server->SetLocalInputPriority(true);
    return true;
}

void UserInputApplier::deinit() {
    if (!std::exchange(_isStarted, false)) return;
    // Also releases held keys and buttons.
    _server->Stop();
    _logger.info("DeInit succeed!");
}

void UserInputApplier::setShown(bool isShown) {
    if (!isShown) ReleaseAllPressedButtons();
    _isShown = isShown;
}

bool UserInputApplier::ReleaseAllPressedButtons() {
    if (!isReady()) return false;
    const bool isReleased = _server->ReleasePressedButtons();
    if (isReleased) {
        _logger.trace("ReleaseAllPressedButtons!");
    } else {
        _logger.error("ReleaseAllPressedButtons failed");
    }
    return isReleased;
}

bool UserInputApplier::ApplyCtrlAltDel() {
    _logger.trace("ApplyCtrlAltDel");
    if (!_isStarted || !hasDelegate()) return false;
    delegate()->requestCtrlAltDel();
    return true;
}

bool UserInputApplier::forcePaste() {
    using namespace transportkeys;
    ApplyKeyboardKey(0, leftCtrl, true);
    ApplyKeyboardKey(0, v, true);
    ApplyKeyboardKey(0, v, false);
    return ApplyKeyboardKey(0, leftCtrl, false);
}

void UserInputApplier::onDataChannelMessage(const datachannel::ToCustomer& message) {
    apply(message);
    if (_server->IsHolding()) watchHeldInput();
}

void UserInputApplier::watchHeldInput() {
    if (std::exchange(_isWatching, true)) return;
    _silentLooks = 0;
    _queue->push(
        [this](bool& runAgain, std::uint32_t) {
            _silentLooks = std::exchange(_hasTraffic, false) ? 0 : _silentLooks + 1;
            runAgain = _isWatching = _server->IsHolding() && _silentLooks < mostSilentLooks;
            if (_silentLooks == mostSilentLooks) {
                _logger.warning("The technician is gone, and lets go of everything");
                ReleaseAllPressedButtons();
            } else if (runAgain && hasDelegate()) {
                delegate()->sendPing();
            }
        },
        lineCheckMs);
}

void UserInputApplier::apply(const datachannel::ToCustomer& message) {
    using Payload = datachannel::InboundPayload;
    switch (message.payload_type()) {
        case Payload::MouseEvent:
            onMouse(*message.payload_as_MouseEvent());
            break;
        case Payload::CharacterEvent:
            onCharacter(flatbuffers::GetString(message.payload_as_CharacterEvent()->text()));
            break;
        case Payload::TransportKeyEvent: {
            const auto& event = *message.payload_as_TransportKeyEvent();
            ApplyKeyboardKey(0, event.key_code(), !event.released());
            break;
        }
        case Payload::KeyboardEvent: {
            const auto& event = *message.payload_as_KeyboardEvent();
            ApplyKeyboardKey(event.action(), event.key(), event.character(), event.modifier());
            break;
        }
        default:
            // Older versions of the page send the types 1 and 2. They are ignored.
            if (const auto number = static_cast<int>(message.payload_type()); number == 1 || number == 2)
                break;
            logWarningRateLimited(_logger, errorInterval, "Unhandled datachannel message!!!");
    }
}

// -- Keys

void UserInputApplier::onCharacter(const std::string& text) {
    // Only the first character counts. It has at most four bytes.
    constexpr std::size_t longest = 4;
    const auto characters = text::toWide(std::string_view(text).substr(0, longest));
    if (characters.empty()) return;
    const auto character = static_cast<int>(characters.front());
    ApplyKeyboardKey(character, 0, true);
    ApplyKeyboardKey(character, 0, false);
}

bool UserInputApplier::ApplyKeyboardKey(int character, int transportKey, bool isDown) {
    constexpr int keyWithCharacter = 4;
    return ApplyKeyboardKey(keyWithCharacter + isDown, transportKey, character, 0);
}

bool UserInputApplier::ApplyKeyboardKey(int action, int key, int character, int modifier) {
    if (!isReady()) return false;
    CQDMKeyboardEventArgs event;
    event.action = action;
    event.key = key;
    event.character = character;
    event.modifier = modifier;
    return isApplied(_server->OnKeyboardEvent(event), "ApplyKeyboardKey");
}

// -- The mouse

std::optional<POINT> UserInputApplier::placeOf(const datachannel::Position* position) const {
    const double x = position ? position->x() : 0, y = position ? position->y() : 0;
    // The values from the page may also be no numbers (NaN).
    const bool isInside = x >= -1 && x <= 1 && y >= -1 && y <= 1;
    if (!isInside || _rects.empty()) return {};
    RECT all = _rects.front().rect;
    for (const auto& [id, rect] : _rects) {
        all = {std::min(all.left, rect.left), std::min(all.top, rect.top), std::max(all.right, rect.right),
               std::max(all.bottom, rect.bottom)};
    }
    // The right and bottom edges are the first pixels outside.
    const auto place = [](LONG start, LONG end, double share) {
        return std::min(end - 1, start + static_cast<LONG>((end - start) * ((share + 1) * 0.5)));
    };
    const POINT point{place(all.left, all.right, x), place(all.top, all.bottom, y)};
    const bool isSeen = std::any_of(_rects.begin(), _rects.end(), [&](const ScreenSharingRect& each) {
        const auto& [left, top, right, bottom] = each.rect;
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    });
    return isSeen ? std::optional(point) : std::nullopt;
}

void UserInputApplier::onMouse(const datachannel::MouseEvent& event) {
    const auto number = static_cast<std::size_t>(event.action());
    if (number >= std::size(mouseActions) || mouseActions[number].action < 0) return;
    CQDMMouseEventArgs step;
    step.action = mouseActions[number].action;
    step.button = mouseActions[number].button;
    if (step.action == Mouse::Wheel) {
        const auto delta = event.wheel_delta();
        // Each message means one step, however far the wheel was turned. Positive values turn it towards the
        // technician.
        step.y = delta == 0 ? 0 : delta > 0 ? -wheelStep : wheelStep;
        if (step.y) ApplyMouseEvent(step);
        return;
    }
    const auto place = placeOf(event.position());
    if (!place && step.action != Mouse::Release) {
        _logger.trace("Mouse coordinates is out of the range of any monitor (multimonitor), discard move");
        return;
    }
    step.x = place.value_or(_lastPlace).x;
    step.y = place.value_or(_lastPlace).y;
    if (ApplyMouseEvent(step)) _lastPlace = {step.x, step.y};
}

bool UserInputApplier::ApplyMouseEvent(const CQDMMouseEventArgs& event) {
    return isReady() && isApplied(_server->OnMouseEvent(event), "ApplyMouseEvent");
}

// -- The customer's own input

bool UserInputApplier::isApplied(DWORD result, const char* what) {
    if (result == QDMLocallyOverridden) noteLocalControl();
    if (result == QDMSuccess || result == QDMLocallyOverridden) return true;
    logErrorRateLimited(_logger, errorInterval, "%s failed: QDMERROR = %u", what, result);
    return false;
}

void UserInputApplier::noteLocalControl() {
    _wasRejected = true;
    if (std::exchange(_isLocallyControlled, true)) return;
    _logger.info("Agent and customer concurrent control started");
    if (hasDelegate()) delegate()->customerControllingAction(true);
    _queue->push(
        [this](bool& runAgain, std::uint32_t) {
            runAgain = std::exchange(_wasRejected, false);
            if (runAgain) return;
            _isLocallyControlled = false;
            _logger.info("Agent and customer concurrent control ended");
            if (hasDelegate()) delegate()->customerControllingAction(false);
        },
        localControlCheckMs);
}

} // namespace rc
