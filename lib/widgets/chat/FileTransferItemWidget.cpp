#include "widgets/chat/FileTransferItemWidget.h"

#include <algorithm>

#include <QDir>
#include <QFileInfo>
#include <QGridLayout>
#include <QPainter>
#include <QStandardPaths>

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

class Status final : public ChatText {
public:
    explicit Status(QWidget* parent) : ChatText(parent) { setTextMargins({indent, 2, indent, 2}); }
};

} // namespace

FileTransferItemWidget::FileTransferItemWidget(CancelHandler onCancel, DownloadHandler onDownload,
                                               const ThemeController& theme, const Info& info,
                                               QWidget* parent)
    : QWidget(parent),
      _onCancel(std::move(onCancel)),
      _onDownload(std::move(onDownload)),
      _info(info),
      _avatar(
          renderSvgPicture(theme.asset(info.incoming ? "Chat.AgentAvatar" : "Chat.CustomerAvatar"), avatar)),
      _status(new Status(this)) {
    // The technician's path means nothing here.
    if (!_info.incoming) {
        if (const auto localSize = QFileInfo(_info.path).size()) _info.size = localSize;
    }
    const auto name = makeDisplayName();
    _progressBar = new FileProgressBar(theme, name, this);
    _progressBar->setHidden(_info.incoming);

    _status->setColor(theme.color("Chat.MessageBoxForeground"));
    _status->setText(_info.incoming ? fill(tr("QMSG_INCOMINGFILETRANSFER"), {name})
                                    : tr("QMSG_WAITINGFORAGENTTOACCEPT"));

    auto* const layout = new QGridLayout(this);
    layout->setContentsMargins(textLeft, 0, margin, 0);
    layout->setHorizontalSpacing(gap);
    layout->setVerticalSpacing(gap);
    layout->setColumnStretch(0, 1);
    layout->addWidget(_status, 0, 0);
    layout->addWidget(_progressBar, 1, 0, 1, 2, Qt::AlignLeft);

    if (_info.incoming) {
        _downloadButton = new QPushButton(tr("QMSG_DOWNLOAD"), this);
        _downloadButton->setObjectName("downloadButton");
        // Return belongs to who writes.
        _downloadButton->setAutoDefault(false);
        auto palette = _downloadButton->palette();
        palette.setColor(QPalette::Button, theme.color("Chat.DownloadButtonBackground"));
        palette.setColor(QPalette::ButtonText, theme.color("Chat.DownloadButtonForeground"));
        palette.setColor(QPalette::Mid, theme.color("Chat.DownloadButtonBorder"));
        _downloadButton->setPalette(palette);
        _downloadButton->setFont(_progressBar->font());
        connect(_downloadButton, &QPushButton::clicked, this, &FileTransferItemWidget::chooseTarget);
        layout->addWidget(_downloadButton, 1, 0, Qt::AlignLeft);
    }
    if (!_info.autoDownload) {
        auto* const cancelButton = new QToolButton(this);
        cancelButton->setObjectName("cancelButton");
        cancelButton->setFixedSize(cancelButtonSize, cancelButtonSize);
        cancelButton->setIconSize({cancelIconSize, cancelIconSize});
        cancelButton->setIcon(renderSvgIcon(theme.asset("Chat.EndSession"), devicePixelRatioF(),
                                            {cancelIconSize, cancelIconSize}));
        cancelButton->setToolTip(tr("QMSG_CANCEL"));
        cancelButton->setAccessibleName(tr("QMSG_CANCEL"));
        connect(cancelButton, &QToolButton::clicked, this, &FileTransferItemWidget::askToCancel);
        layout->addWidget(cancelButton, 0, 1, Qt::AlignTop);
    }
}

// The size stays whole: it is the name that has to be shortened. Not at its end, which tells what the file
// does.
QString FileTransferItemWidget::makeDisplayName() const {
    const auto metrics = fontMetrics();
    const int room = widestName - metrics.horizontalAdvance(describeFile({}, _info.size));
    return describeFile(metrics.elidedText(fileNameOf(_info.path), Qt::ElideMiddle, room), _info.size);
}

void FileTransferItemWidget::updateProgress(qint64 bytesDone) {
    if (!isUnderWay()) return;
    if (_state == State::Waiting) {
        _state = State::Transferring;
        if (_downloadButton) _downloadButton->hide();
        _progressBar->show();
        _status->setText(_info.incoming ? fill(tr("QMSG_RECEIVINGFILE"), {displayName()})
                                        : tr("QMSG_SENDINGFILE"));
    }
    if (_info.size <= 0) return;
    const auto percent = static_cast<int>(std::clamp(bytesDone, 0LL, _info.size) * 100 / _info.size);
    _progressBar->setPercent(std::max(_progressBar->percent(), percent));
}

void FileTransferItemWidget::end(State state) {
    _state = state;
    hide();
}

void FileTransferItemWidget::chooseTarget() {
    if (comesBack(_targetChoice)) return;
    const QDir downloads(QStandardPaths::writableLocation(QStandardPaths::DownloadLocation));
    auto* const dialog = createFileDialog(window());
    _targetChoice = dialog;
    connect(this, &QObject::destroyed, dialog, &QObject::deleteLater);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDirectory(downloads.exists() ? downloads : QDir::home());
    dialog->selectFile(fileNameOf(_info.path));
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        if (_state == State::Waiting) _onDownload(_info.guid.toStdString(), path.toStdString());
    });
    openBeside(dialog);
}

void FileTransferItemWidget::askToCancel() {
    if (comesBack(_cancelQuestion)) return;
    auto* const question = createNotice(tr("QMSG_FILETRANSFER"), tr("QMSG_FILESENDCANCELPROMPT"),
                                        QMessageBox::Yes | QMessageBox::No, this);
    _cancelQuestion = question;
    connect(question, &QMessageBox::buttonClicked, this, [this, question](QAbstractButton* button) {
        const bool isYes = question->buttonRole(button) == QMessageBox::YesRole;
        if (isYes && isUnderWay()) _onCancel(_info.guid.toStdString());
    });
    openBeside(question);
}

void FileTransferItemWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.drawPicture(margin, 0, _avatar);
}
