#include "widgets/dialogs/Dialog.h"

#include <algorithm>
#include <utility>

#include <QApplication>
#include <QGridLayout>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QWindow>

#include "widgets/Drawing.h"
#include "widgets/Title.h"
#include "wingdi.h"

namespace {

constexpr int spacing = 12;
constexpr int logoSize = 64;
// Longer lines are broken.
constexpr int widestText = 300;

// One question never hides another: the next one stands below it, or above where there is no room.
void makeRoom(Dialog& dialog) {
    const auto available = dialog.screen()->availableGeometry();
    auto place = dialog.frameGeometry();
    for (const auto* const other : QApplication::topLevelWidgets()) {
        const auto taken = other->frameGeometry();
        const bool isInTheWay = other != &dialog && other->isVisible() &&
                                qobject_cast<const Dialog*>(other) && taken.intersects(place);
        if (!isInTheWay) continue;
        place.moveTop(taken.bottom() + 1);
        if (!available.contains(place)) place.moveBottom(taken.top() - 1);
    }
    dialog.move(place.topLeft());
}

// Where the text needs several lines, they are about as long as each other.
int balancedWidth(const QLabel& label) {
    int width = std::min(label.fontMetrics().horizontalAdvance(label.text()) + spacing, widestText);
    const int height = label.heightForWidth(width);
    if (height <= label.fontMetrics().lineSpacing()) return width;
    while (label.heightForWidth(width - 1) == height) --width;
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

QDialogButtonBox* Dialog::createQuestion(const QString& text) {
    setObjectName(metaObject()->className());

    auto* const label = new QLabel(this);
    label->setObjectName("dialogLabel");
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setText(text);
    label->setFixedWidth(balancedWidth(*label));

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
    layout->addWidget(label, 0, 1, Qt::AlignLeft | Qt::AlignVCenter);
    layout->addWidget(buttonBox, 1, 0, 1, 2);
    return buttonBox;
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
    activateWindow();
    setFocus(Qt::OtherFocusReason);
    QDialog::showEvent(event);

    if (!_window || !_window->isVisible() || event->spontaneous()) return;
    windowHandle()->setTransientParent(_window->windowHandle());
    placeOver();
}

void Dialog::openOver(QWidget* window) {
    _window = window;
    window->installEventFilter(this);
}

void Dialog::placeOver() {
    adjustPosition(_window);
    makeRoom(*this);
}

// One that has just appeared does not know its place yet.
bool Dialog::eventFilter(QObject* watched, QEvent* event) {
    if (watched == _window && event->type() == QEvent::Move && isVisible()) placeOver();
    return QDialog::eventFilter(watched, event);
}

// Return presses the button that has the focus, also where no button is the default one.
void Dialog::keyPressEvent(QKeyEvent* event) {
    auto* const button = qobject_cast<QPushButton*>(focusWidget());
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && button) {
        button->click();
        return;
    }
    QDialog::keyPressEvent(event);
}
