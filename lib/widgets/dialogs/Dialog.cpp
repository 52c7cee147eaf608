#include "widgets/dialogs/Dialog.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <QApplication>
#include <QCursor>
#include <QGridLayout>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QShowEvent>
#include <QTimer>
#include <QWindow>

#include "widgets/Drawing.h"
#include "widgets/Foreground.h"
#include "widgets/Room.h"
#include "widgets/Title.h"
#include "wingdi.h"

namespace {

constexpr int spacing = 12;
constexpr int logoSize = 64;
// Longer lines are broken.
constexpr int widestText = 300;

// Over the middle of the window, or of the screen without one, if there is room. No question hides another
// one, nor the buttons at the window's top, and none lies under the mouse.
QPoint findPlace(const Dialog& dialog, const QWidget* window) {
    constexpr int titleBar = 30;
    constexpr int buttons = 60;
    const auto room = roomOn(*(window ? window : &dialog)->screen());
    const auto size = sizeWithFrame(dialog);
    QRect around({}, size);
    around.moveCenter(room.center());
    // Who clicks on there has not answered, and somebody else may have laid the mouse.
    std::vector<QRect> taken{QRect(QCursor::pos(), QSize(1, 1))};
    for (const auto* const other : QApplication::topLevelWidgets()) {
        // Also one that has just been there.
        if (other != &dialog && other->windowHandle() && qobject_cast<const Dialog*>(other))
            taken.push_back(other->geometry().adjusted(0, -titleBar, 0, 0));
    }
    QRect buttonsOfWindow;
    if (window) {
        around = window->geometry();
        buttonsOfWindow = {around.x(), around.y() - titleBar, around.width(), titleBar + buttons};
    }

    QRect middle({}, size);
    middle.moveCenter(around.center());
    const int aside = (around.width() + size.width()) / 2 + 1;
    // Where there is little room, the sharing bar has the same ones.
    for (const auto& spared : {buttonsOfWindow, QRect()}) {
        for (const int x : {0, -aside, aside}) {
            for (const int y : {0, 1, -1, 2, -2, 3}) {
                const auto place = middle.translated(x, y * size.height());
                const auto isInTheWay = [&](const QRect& each) { return each.intersects(place); };
                if (room.contains(place) && !isInTheWay(spared) &&
                    std::none_of(taken.begin(), taken.end(), isInTheWay))
                    return place.topLeft();
            }
        }
    }
    // The buttons count more than what lies below them.
    return movedInto(room, middle.translated(0, size.height())).topLeft();
}

// Where the text needs several lines, they are about as long as each other.
int balancedWidth(const QLabel& label) {
    const auto metrics = label.fontMetrics();
    int widestWord = 0;
    for (const auto& word : label.text().split(' '))
        widestWord = std::max(widestWord, metrics.horizontalAdvance(word) + spacing);
    int width = std::max(std::min(metrics.horizontalAdvance(label.text()) + spacing, widestText), widestWord);
    const int height = label.heightForWidth(width);
    if (height <= metrics.lineSpacing()) return width;
    // A single word is as high in no room at all.
    while (width > widestWord && label.heightForWidth(width - 1) == height) --width;
    return width;
}

} // namespace

Dialog::Dialog(QWidget* parent) : QDialog(parent) {
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowFlag(Qt::WindowMaximizeButtonHint, false);
}

QLabel* Dialog::createLogo() {
    auto* const logo = new QLabel(this);
    logo->setObjectName("logo");
    logo->setFixedSize(logoSize, logoSize);
    logo->setAccessibleName(QGuiApplication::applicationDisplayName());
    logo->setPixmap(loadImage(":/qtPlatform/vdklogo.png", devicePixelRatioF(), logo->size()));
    return logo;
}

QLabel* Dialog::createText(const char* name, const QString& text) {
    auto* const label = new QLabel(this);
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setText(text);
    const int width = balancedWidth(*label);
    // A long title makes the dialog wider than its texts, which still need all their lines.
    label->setFixedSize(width, label->heightForWidth(width));
    return label;
}

QDialogButtonBox* Dialog::createQuestion(const QString& text, const QString& first) {
    setObjectName(metaObject()->className());

    auto* const texts = new QVBoxLayout;
    if (!first.isEmpty()) texts->addWidget(createText("firstLabel", first));
    texts->addWidget(createText("dialogLabel", text));

    auto* const buttonBox = new QDialogButtonBox(this);
    buttonBox->setObjectName("buttonBox");
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const layout = new QGridLayout(this);
    layout->setObjectName("mainLayout");
    layout->setSpacing(spacing);
    layout->setContentsMargins(spacing, spacing, spacing, spacing);
    layout->addWidget(createLogo(), 0, 0);
    layout->setColumnStretch(1, 1);
    layout->addLayout(texts, 0, 1, Qt::AlignLeft | Qt::AlignVCenter);
    layout->addWidget(buttonBox, 1, 0, 1, 2);
    return buttonBox;
}

void Dialog::createGraveQuestion(const QString& text, const QString& yes, const QString& no) {
    auto* const buttonBox = createQuestion(text);
    buttonBox->addButton(yes, QDialogButtonBox::AcceptRole);
    buttonBox->addButton(no, QDialogButtonBox::RejectRole)->setDefault(true);
}

void Dialog::replace(Dialog& other) {
    _interrupted = other._interrupted;
    other.deleteLater();
}

// Window managers would give the keyboard to the chat, where the rest of a password would be sent.
void Dialog::done(int result) {
    const auto interrupted = std::exchange(_interrupted, nullptr);
    const bool givesBack = isActiveWindow() && interrupted;
    if (givesBack) SetForegroundWindow(interrupted);
    QDialog::done(result);
    // One that hears of both at once may think that the keyboard has gone with this window.
    if (givesBack) SetForegroundWindow(interrupted);
}

bool Dialog::event(QEvent* event) {
    const bool isTaken = QDialog::event(event);
    const auto type = event->type();
    if (type == QEvent::Polish || type == QEvent::LayoutRequest || type == QEvent::WindowTitleChange) fit();
    return isTaken;
}

void Dialog::fit() {
    if (!layout()) return;
    auto size = layout()->totalSizeHint().expandedTo({titleWidth(*this), 0});
    if (layout()->hasHeightForWidth()) size.setHeight(layout()->totalHeightForWidth(size.width()));
    setFixedSize(size);
}

void Dialog::showEvent(QShowEvent* event) {
    if (!_interrupted) _interrupted = GetForegroundWindow();
    if (windowTitle().isEmpty()) setAccessibleName(QGuiApplication::applicationDisplayName());
    if (parentWidget()) parentWidget()->raise();
    raise();
    testAttribute(Qt::WA_ShowWithoutActivating) ? takeKeyboardAtRest() : activateWindow();
    setFocus(Qt::OtherFocusReason);
    QDialog::showEvent(event);

    if (event->spontaneous()) return;
    if (isOverWindow()) windowHandle()->setTransientParent(_window->windowHandle());
    if (parentWidget()) findRoom();
}

void Dialog::takeKeyboardAtRest() {
    if (const int ms = msUntilRest()) return QTimer::singleShot(ms, this, &Dialog::takeKeyboardAtRest);
    if (!isVisible() || isActiveWindow()) return;
    _interrupted = GetForegroundWindow();
    _interruptedEntry = QApplication::focusWidget();
    activateWindow();
}

void Dialog::typeOn(QKeyEvent& event) {
    setFocus(Qt::OtherFocusReason);
    if (_interruptedEntry) QCoreApplication::sendEvent(_interruptedEntry, &event);
    if (_interrupted) SetForegroundWindow(_interrupted);
}

void Dialog::openOver(QWidget* window) {
    _window = window;
    window->installEventFilter(this);
}

bool Dialog::isOverWindow() const {
    return _window && _window->isVisible();
}

void Dialog::findRoom() {
    move(findPlace(*this, isOverWindow() ? _window.data() : nullptr));
}

// One that has just appeared does not know its place yet.
bool Dialog::eventFilter(QObject* watched, QEvent* event) {
    if (watched == _window && event->type() == QEvent::Move && isVisible()) findRoom();
    return QDialog::eventFilter(watched, event);
}
