// What the customer has decided counts whatever state the main process is in. It finds that written down at
// its start; one that runs already is asked what the technician may do, and ended when it does not say in
// time that the customer has been obeyed, or can't even be asked.

#include "consent/CustomersWord.h"

#include <utility>

#include "process-checker/ProcessCheckerApplication.h"

using consent::CustomersWord;
using consent::No;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace solvane::processchecker {
namespace {

constexpr std::int64_t questionPeriod = 400;
constexpr int mostQuestions = 5;
// So long a process may take on a slow computer until it is linked.
constexpr int mostTriesToReach = 25;

SharingStateResponse::State customersWord() {
    using State = SharingStateResponse::State;
    if (CustomersWord().stands(No::Ended)) return State::Ended;
    return CustomersWord().refuses() ? State::Paused : State::Open;
}

} // namespace

// The windows have written it down, and the last one counts.
void ProcessCheckerApplication::hearCustomer() {
    // Who says it again and again gives a process that hangs no more time.
    if (_questionsLeft == 0) _questionsLeft = mostQuestions;
    if (std::exchange(_isWordWatched, true)) return;
    repeat([this](int) { return _isWordWatched = watchWord(); }, questionPeriod);
}

void ProcessCheckerApplication::onSharingState(SharingStateResponse::State state) {
    if (state >= customersWord()) _questionsLeft = 0;
}

bool ProcessCheckerApplication::watchWord() {
    if (_finalQuit || _questionsLeft == 0) return false;
    // It shows nothing any more on its way down.
    const auto state = _machine.state();
    if (state == State::ApplicationStopping || state == State::ApplicationStopped) return true;
    const bool isAsked = _ipcController->sendSync(ApplicationType::Attended,
                                                  persistence::json_serialize(SharingStateRequest{}));
    // An agent lives on without a session.
    if (!isAsked && isAgent()) return false;
    _triesToReach = isAsked ? 0 : _triesToReach + 1;
    if (isAsked ? --_questionsLeft > 0 : _triesToReach < mostTriesToReach) return true;
    _triesToReach = 0;
    // Written down, it holds for the next one.
    _logger.warning("The main process does not obey the customer, kill it.");
    _bundle.killMainComponent();
    _machine.raiseEvent(Event::MainApplicationStopped);
    return false;
}

} // namespace solvane::processchecker
