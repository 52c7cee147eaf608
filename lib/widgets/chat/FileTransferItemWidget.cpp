/*
 * Shows one file transfer as a status line, a progress bar and buttons. All of it follows from the
 * stored Info: update() replaces that copy and then sets the text, the visible buttons and the
 * percentage anew. The buttons open dialogs that don't block, so the transfer can move on before
 * the customer answers. The answers therefore look at the state again before they call a handler
 * with the file's guid.
 */
#include "widgets/chat/FileTransferItemWidget.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include <QDateTime>
#include <QFileInfo>
#include <QGridLayout>
#include <QPainter>

#include "widgets/Drawing.h"
#include "widgets/Texts.h"
#include "widgets/chat/ChatMetrics.h"
#include "widgets/dialogs/FileDialog.h"
#include "widgets/dialogs/Notice.h"

using namespace chatmetrics;

namespace {

constexpr int widestName = 293;
constexpr int cancelIconSize = 13;
constexpr int cancelButtonSize = 20;

using Status = common::FileTransferInfo::Status;
using Problem = common::FileProblem;

// The sender alone tells the direction: an empty one means that the file goes out from here.
bool isIncoming(const common::FileTransferInfo& info) {
    return !info.sender.empty();
}

// ChatText lets only derived classes set its margins, hence this class.
class StatusText final : public ChatText {
public:
    explicit StatusText(QWidget* parent) : ChatText(parent) { setTextMargins({indent, 2, indent, 2}); }
};

} // namespace

FileTransferItemWidget::FileTransferItemWidget(CancelHandler onCancel, DownloadHandler onDownload,
                                               const ThemeController& theme, const Info& info,
                                               QWidget* parent)
    : QWidget(parent),
      _onCancel(std::move(onCancel)),
      _onDownload(std::move(onDownload)),
      _info(info),
      _avatar(renderSvgPicture(
          theme.asset(isIncoming(info) || info.isFetched() ? "Chat.AgentAvatar" : "Chat.CustomerAvatar"),
          avatar)),
      _status(new StatusText(this)) {
    // displayName() reads _info, which the initialisers have already set. The bar keeps this text
    // for good, as later updates don't change it.
    _progressBar = new FileProgressBar(theme, displayName(), this);
    _status->setColor(theme.color("Chat.MessageBoxForeground"));

    auto* const layout = new QGridLayout(this);
    // The left margin keeps the text clear of the avatar, which paintEvent draws there.
    layout->setContentsMargins(textLeft, 0, margin, 0);
    layout->setHorizontalSpacing(gap);
    layout->setVerticalSpacing(gap);
    layout->setColumnStretch(0, 1);
    layout->addWidget(_status, 0, 0);
    layout->addWidget(_progressBar, 1, 0, 1, 2, Qt::AlignLeft);

    if (isIncoming(_info)) {
        _downloadButton = new QPushButton(tr("QMSG_DOWNLOAD"), this);
        _downloadButton->setObjectName("downloadButton");
        // Return sends the line that the customer writes.
        _downloadButton->setAutoDefault(false);
        auto palette = _downloadButton->palette();
        palette.setColor(QPalette::Button, theme.color("Chat.DownloadButtonBackground"));
        palette.setColor(QPalette::ButtonText, theme.color("Chat.DownloadButtonForeground"));
        palette.setColor(QPalette::Mid, theme.color("Chat.DownloadButtonBorder"));
        _downloadButton->setPalette(palette);
        _downloadButton->setFont(_progressBar->font());
        connect(_downloadButton, &QPushButton::clicked, this, &FileTransferItemWidget::chooseTarget);
        // The button lies in the same cell as the bar. That works because update() hides one of
        // the two.
        layout->addWidget(_downloadButton, 1, 0, Qt::AlignLeft);
    }
    _cancelButton = new QToolButton(this);
    _cancelButton->setObjectName("cancelButton");
    _cancelButton->setFixedSize(cancelButtonSize, cancelButtonSize);
    _cancelButton->setIconSize({cancelIconSize, cancelIconSize});
    _cancelButton->setIcon(
        renderSvgIcon(theme.asset("Chat.EndSession"), devicePixelRatioF(), {cancelIconSize, cancelIconSize}));
    _cancelButton->setToolTip(tr("QMSG_CANCEL"));
    _cancelButton->setAccessibleName(tr("QMSG_CANCEL"));
    connect(_cancelButton, &QToolButton::clicked, this, &FileTransferItemWidget::askToCancel);
    layout->addWidget(_cancelButton, 0, 1, Qt::AlignTop);
    // A screen reader says only the button, and there may be several files.
    for (auto* const button : findChildren<QAbstractButton*>())
        button->setAccessibleDescription(displayName());
    // Comes last, because it needs the status, the bar and the buttons. It gives the row its first
    // text and hides what does not fit the state.
    update(_info);
}

// All other states count as ended. update() and the answers of the dialogs rely on this.
bool FileTransferItemWidget::isUnderWay() const {
    return _info.status == Status::New || _info.status == Status::InProgress;
}

// Shortens the name in its middle: its ending tells what kind of file it is.
QString FileTransferItemWidget::displayName() const {
    const auto path = QString::fromStdString(_info.path.empty() ? _info.name : _info.path);
    const auto metrics = fontMetrics();
    // The size is never shortened. If its part takes 53 of the 293 pixels, the name gets the
    // remaining 240.
    const int room = widestName - metrics.horizontalAdvance(describeFile({}, _info.size));
    return describeFile(metrics.elidedText(fileNameOf(path), Qt::ElideMiddle, room), _info.size);
}

// Used for the status line and, through sayThatItIsOver, for the notice after a late answer. Only
// the waiting and the failed states add a line from textOfProblem().
QString FileTransferItemWidget::text() const {
    const bool isTheirs = isIncoming(_info);
    switch (_info.status) {
        case Status::New:
            if (isTheirs) return fill(tr("QMSG_INCOMINGFILETRANSFER"), {displayName()}) + textOfProblem();
            return _info.isFetched() ? tr("QMSG_FILEFETCHEDBYAGENT") : tr("QMSG_WAITINGFORAGENTTOACCEPT");
        case Status::InProgress:
            // The order matters: a cut connection hides everything else, and a fetched file does
            // not wait for anyone to accept it. A transfer on hold reads just as it did before it
            // began.
            if (_info.problem == Problem::Cut) return tr("QMSG_RECONNECTING");
            if (_info.isFetched()) return tr("QMSG_FILEFETCHEDBYAGENT");
            if (_info.problem == Problem::OnHold) {
                return isTheirs ? fill(tr("QMSG_INCOMINGFILETRANSFER"), {displayName()})
                                : tr("QMSG_WAITINGFORAGENTTOACCEPT");
            }
            return isTheirs ? fill(tr("QMSG_RECEIVINGFILE"), {displayName()}) : tr("QMSG_SENDINGFILE");
        case Status::Finished:
            return fill(isTheirs            ? tr("QMSG_FILERECEIVED")
                        : _info.isFetched() ? tr("QMSG_FILEFETCHED")
                                            : tr("QMSG_FILESENT"),
                        {displayName()});
        case Status::Cancelled: {
            // An empty cancelledBy stands for the customer, who is addressed without quotation
            // marks.
            const auto who =
                _info.cancelledBy.empty() ? tr("QMSG_MESSAGE_YOU") : quote(nameOf(_info.cancelledBy));
            return fill(tr("QMSG_FILESENDCANCELLED"), {who, displayName()});
        }
        default:
            return fill(isTheirs ? tr("QMSG_FAILEDTORECEIVE") : tr("QMSG_FAILEDTOSEND"), {displayName()}) +
                   textOfProblem();
    }
}

// A further line for a problem that the customer can solve.
QString FileTransferItemWidget::textOfProblem() const {
    constexpr std::pair<Problem, const char*> texts[] = {
        {Problem::Unreadable, "QMSG_FILEUNREADABLE"},
        {Problem::Changed, "QMSG_FILECHANGED"},
        {Problem::NoRoom, "QMSG_FILENOROOM"},
        {Problem::NotWritable, "QMSG_FILENOTWRITABLE"},
    };
    const auto* const found = std::find_if(std::begin(texts), std::end(texts),
                                           [this](const auto& text) { return text.first == _info.problem; });
    // Problems that are not in the table, such as Cut and OnHold, add nothing, not even an empty
    // line.
    if (found == std::end(texts)) return {};
    // A file that still waits has only its place against it.
    const bool isWaiting = _info.status == Status::New;
    // For a waiting file without enough room, this gives a line break, the text for NoRoom, a
    // blank and the hint about another place.
    return '\n' + QObject::tr(found->second) + (isWaiting ? ' ' + tr("QMSG_FILEOTHERPLACE") : "");
}

// An ended transfer can't come back to life: after Cancelled, a late InProgress is dropped.
// Another end state is still taken over. The test needs the old state, so it must stay before the
// assignment.
void FileTransferItemWidget::update(const Info& info) {
    const bool isLate = !isUnderWay() && (info.status == Status::New || info.status == Status::InProgress);
    if (isLate) return;
    _info = info;
    const bool isMoving = _info.status == Status::InProgress;
    if (_downloadButton) _downloadButton->setHidden(isMoving);
    // An incoming file shows its download button until it moves, and again after that. An outgoing
    // one has no such button, so its bar stays visible.
    _progressBar->setHidden(_downloadButton && !isMoving);
    // An automatic download offers no cancel button unless it has run into a problem.
    _cancelButton->setHidden(isIncoming(_info) && _info.isAutoDownload && _info.problem == Problem::None);
    _status->setText(text());
    // An empty file would mean a division by zero, so its bar keeps its percentage.
    if (_info.size > 0) {
        const auto done = std::clamp<qint64>(_info.progress, 0, _info.size);
        // The bar never goes back. With a size of 2000, a progress of 500 gives 25 percent, and a
        // later 300, which would be 15, leaves it at 25.
        _progressBar->setPercent(
            std::max(_progressBar->percent(), static_cast<int>(done * 100 / _info.size)));
    }
}

void FileTransferItemWidget::chooseTarget() {
    if (comesBack(_targetChoice)) return;
    auto* const dialog = createFileDialog(window());
    _targetChoice = dialog;
    // The dialog is created for the window and could outlive this row, so the row's end takes it
    // along.
    connect(this, &QObject::destroyed, dialog, &QObject::deleteLater);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDirectory(downloadsFolder());
    dialog->selectFile(fileNameOf(QString::fromStdString(_info.name)));
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        // The transfer may have changed while the dialog was open. If it has ended, the customer
        // is told so. If it is already running, the choice is ignored, since a target is taken
        // only by a waiting file.
        if (!isUnderWay()) return sayThatItIsOver();
        if (_info.status != Status::New) return;
        // The customer has agreed to replace the file that is there now, and not a later one.
        const QFileInfo there(path);
        // Hands over the existing file's time of change in milliseconds since 1970, or 0 if there
        // is no file at that path.
        _onDownload(_info.guid, path.toStdString(),
                    there.exists() ? there.lastModified().toMSecsSinceEpoch() : 0);
    });
    openBeside(dialog);
}

void FileTransferItemWidget::askToCancel() {
    // A question would take so long that the technician had the file before its answer.
    if (_info.isFetched()) return _onCancel(_info.guid);
    if (comesBack(_cancelQuestion)) return;
    auto* const question = createNotice(tr("QMSG_FILETRANSFER"), tr("QMSG_FILESENDCANCELPROMPT"),
                                        QMessageBox::Yes | QMessageBox::No, this);
    _cancelQuestion = question;
    connect(question, &QMessageBox::buttonClicked, this, [this, question](QAbstractButton* button) {
        // Any other answer leaves the transfer as it is.
        if (question->buttonRole(button) != QMessageBox::YesRole) return;
        // The file may have arrived or failed while the question stood open, and then there is
        // nothing left to cancel.
        if (!isUnderWay()) return sayThatItIsOver();
        _onCancel(_info.guid);
    });
    openBeside(question);
}

// _info already holds the end state here, so text() says how the transfer ended.
void FileTransferItemWidget::sayThatItIsOver() {
    openBeside(createNotice(tr("QMSG_FILETRANSFER"), text(), QMessageBox::Ok, window()));
}

void FileTransferItemWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.drawPicture(margin, 0, _avatar);
}
