/*
 * Lays out the row in which the customer writes: a text field between a button for files and a
 * button for sending. Key presses meant for the field pass through eventFilter first, so Return
 * ends in sendMessage and not in the text. Messages and file paths leave through handlers that are
 * tested before they are called, so an unset one does no harm. A change of the text also starts
 * the draft timer, and a change of the document's size makes fitHeight adapt the field.
 */
#include "widgets/chat/ChatUserInputWidget.h"

#include <algorithm>

#include <QAbstractTextDocumentLayout>
#include <QCoreApplication>
#include <QDir>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QMessageBox>
#include <QMimeData>
#include <QPainter>

#include "widgets/Drawing.h"
#include "widgets/dialogs/FileDialog.h"
#include "widgets/dialogs/Notice.h"

namespace {

constexpr int spacing = 10;
constexpr QSize buttonSize(30, 32);
constexpr int lowestInput = 32;
constexpr int highestInput = 110;
// Between the field's edge and the text.
constexpr int padding = 4;
// If the windows crash, the customer loses what they have typed in this time.
constexpr int draftPauseMs = 300;

// A text of 50,001 characters comes back as its first 50,000 with three dots behind them. Both
// pasting and sending use this, because several pastes can add up to more than the limit.
QString readablePart(const QString& text) {
    constexpr int longest = 50'000;
    return text.size() > longest ? text.left(longest) + "..." : text;
}

// The technician can put megabytes on the clipboard. Pasted here as a whole, they would hold up the buttons.
class Input final : public QTextEdit {
public:
    using QTextEdit::QTextEdit;

protected:
    // The base class gets a new object that holds plain text alone, so no other format of the
    // source reaches the field. Without text, for instance with a bare image, nothing is inserted
    // and a selection stays as it is.
    void insertFromMimeData(const QMimeData* source) override {
        const auto text = readablePart(source->text());
        QMimeData part;
        part.setText(text);
        if (!text.isEmpty()) QTextEdit::insertFromMimeData(&part);
    }
};

} // namespace

ChatUserInputWidget::ChatUserInputWidget(const ThemeController& theme, QWidget* parent)
    : QWidget(parent),
      _theme(theme),
      _sendFileButton(createButton("sendFileButton", "Chat.SendFile", tr("QMSG_ATTENDED_CHAT_SEND_FILE"))),
      _input(new Input(this)),
      _sendMessageButton(
          createButton("sendMessageButton", "Chat.SendMessage", tr("QMSG_ATTENDED_CHAT_SEND_MESSAGE"))) {
    _input->setObjectName("userInput");
    // Puts a single line into the middle of the field.
    _input->document()->setDocumentMargin((lowestInput - _input->fontMetrics().height()) / 2.0);
    _input->setFrameShape(QFrame::NoFrame);
    _input->setAcceptRichText(false);
    _input->setAccessibleName(tr("QMSG_ATTENDED_CHAT_INPUT_PLACEHOLDER"));
    showReconnecting(false);
    // Tab moves on to the next widget instead of writing a tab, so the keyboard can leave the
    // field.
    _input->setTabChangesFocus(true);
    _input->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    _input->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The field has no background of its own, so the rounded one from paintEvent shows through.
    _input->viewport()->setAutoFillBackground(false);
    _input->installEventFilter(this);
    _input->viewport()->installEventFilter(this);
    auto palette = _input->palette();
    palette.setColor(QPalette::Text, theme.color("Chat.MessageBoxForeground"));
    _input->setPalette(palette);
    // The size changes with the text, and with the field's width.
    connect(_input->document()->documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, this,
            &ChatUserInputWidget::fitHeight);

    _draftPause.setSingleShot(true);
    _draftPause.setInterval(draftPauseMs);
    // The text is read when the time is up, so the draft also holds what was typed after the
    // timer's start. Changes at 0, 100 and 200 ms give one call at 300 ms. Until keepDraft has set
    // _onDraft, nothing is reported.
    connect(&_draftPause, &QTimer::timeout, this, [this] {
        if (_onDraft) _onDraft(_input->toPlainText().toStdString());
    });
    // A key does not begin the time anew, so a draft is kept also while the customer types without a pause.
    connect(_input, &QTextEdit::textChanged, this, [this] {
        if (!_draftPause.isActive()) _draftPause.start();
    });

    auto* const layout = new QHBoxLayout(this);
    layout->setObjectName("horizontalLayout");
    layout->setSpacing(spacing);
    layout->setContentsMargins(0, 0, 0, 0);
    // When the field grows, both buttons stay level with its lowest line.
    layout->addWidget(_sendFileButton, 0, Qt::AlignBottom);
    // Leaves room beside the field for the background, which paintEvent draws wider than the field
    // by the same padding.
    layout->addSpacing(padding);
    layout->addWidget(_input, 1);
    layout->addSpacing(padding);
    layout->addWidget(_sendMessageButton, 0, Qt::AlignBottom);
    setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Maximum);
    fitHeight();

    connect(_sendMessageButton, &QToolButton::clicked, this, &ChatUserInputWidget::sendMessage);
    connect(_sendFileButton, &QToolButton::clicked, this, &ChatUserInputWidget::sendFile);
}

// Runs while the constructor still initialises the members. It reads _theme, which must therefore
// stay declared before the buttons.
QToolButton* ChatUserInputWidget::createButton(const char* name, const char* asset, const QString& text) {
    auto* const button = new QToolButton(this);
    button->setObjectName(name);
    button->setFixedSize(buttonSize);
    button->setIconSize(buttonSize);
    button->setIcon(renderSvgIcon(_theme.asset(asset), devicePixelRatioF(), buttonSize));
    button->setToolTip(text);
    button->setAccessibleName(text);
    return button;
}

// The document's height includes its margins, and its fraction is cut off: 20 gives 32, 75.6 gives
// 75, and 200 gives 110, from where on the field scrolls.
void ChatUserInputWidget::fitHeight() {
    const int height = static_cast<int>(_input->document()->size().height());
    _input->setFixedHeight(std::clamp(height, lowestInput, highestInput));
}

void ChatUserInputWidget::showReconnecting(bool isReconnecting) {
    _input->setPlaceholderText(isReconnecting ? tr("QMSG_RECONNECTING")
                                              : tr("QMSG_ATTENDED_CHAT_INPUT_PLACEHOLDER"));
}

// With the focus taken, the keys that follow go to the field directly. This one is sent as an
// event, so it passes eventFilter as well, and a Return handed in here sends the message.
void ChatUserInputWidget::write(QKeyEvent& key) {
    takeFocus();
    QCoreApplication::sendEvent(_input, &key);
}

// The callback is set before the text goes in, so the insertion already counts as a change and is
// reported to it after the pause. A new cursor stands at the document's start, which puts the
// draft first wherever the customer is typing.
void ChatUserInputWidget::keepDraft(const QString& draft, std::function<void(const std::string&)> onChange) {
    _onDraft = std::move(onChange);
    QTextCursor(_input->document()).insertText(draft);
}

// Trimming comes before the test, so a text of blanks and empty lines is not sent, but the field
// is still emptied. Clearing a text is a change too, so the empty draft is reported after the
// pause.
void ChatUserInputWidget::sendMessage() {
    const auto text = readablePart(_input->toPlainText().trimmed());
    if (!text.isEmpty() && sendMessageHandler) sendMessageHandler(text.toStdString());
    _input->clear();
}

void ChatUserInputWidget::sendFile() {
    // Without a canSendFileHandler, sending counts as allowed.
    if (canSendFileHandler && !canSendFileHandler()) {
        if (comesBack(_fileNotice)) return;
        _fileNotice = new QMessageBox(QMessageBox::Information, tr("QMSG_FILETRANSFER"),
                                      tr("QMSG_FILETRANSFERDESC"), QMessageBox::Ok, this);
        openBeside(_fileNotice);
        return;
    }
    // The pointer becomes null by itself once the dialog is deleted, so a stale one is not touched
    // here.
    if (comesBack(_fileChoice)) return;
    auto* const dialog = createFileDialog(window());
    _fileChoice = dialog;
    dialog->setFileMode(QFileDialog::ExistingFile);
    dialog->setDirectory(QDir::home());
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        if (sendFileHandler) sendFileHandler(path.toStdString());
    });
    openBeside(dialog);
}

// A false lets the field handle the key itself, while true keeps Return from also writing a line
// break. The modifiers must be exactly Shift for a new line: Ctrl+Shift+Return sends.
bool ChatUserInputWidget::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress) return QWidget::eventFilter(watched, event);
    const auto* const key = static_cast<QKeyEvent*>(event);
    if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter) return false;
    if (key->modifiers() == Qt::ShiftModifier) {
        _input->insertPlainText("\n");
        // Beyond its greatest height the field scrolls, and the new line could lie below the
        // visible part.
        _input->ensureCursorVisible();
    } else {
        sendMessage();
    }
    return true;
}

void ChatUserInputWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(_theme.color("Chat.MessageBoxBackground"));
    // The radius is 16, half of the lowest height, so a field with one line has fully round ends.
    painter.drawRoundedRect(_input->geometry().adjusted(-padding, 0, padding, 0), lowestInput / 2,
                            lowestInput / 2);
}
