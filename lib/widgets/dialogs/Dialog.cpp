#include "widgets/dialogs/Dialog.h"

#include <algorithm>

#include <QApplication>
#include <QGridLayout>
#include <QScreen>
#include <QShowEvent>

#include "widgets/Drawing.h"

namespace {

constexpr int spacing = 12;
constexpr int logoSize = 64;
// Longer lines are broken.
constexpr int widestText = 300;
// The window's buttons at the right of the title, and as much at its left: many desktops centre it.
constexpr int besideTitle = 140;
constexpr int widestTitle = 600;

// Where the text needs several lines, they are about as long as each other.
int balancedWidth(const QLabel& label) {
    const auto metrics = label.fontMetrics();
    int widestWord = 0;
    for (const auto& word : label.text().split(' '))
        widestWord = std::max(widestWord, metrics.horizontalAdvance(word) + spacing);
    int width = std::max(std::min(metrics.horizontalAdvance(label.text()) + spacing, widestText), widestWord);
    const int height = label.heightForWidth(width);
    if (height <= metrics.lineSpacing()) return width;
    // A single word has the same height in any width.
    while (width > widestWord && label.heightForWidth(width - 1) == height) --width;
    return width;
}

} // namespace

int titleWidth(const QWidget& window) {
    // Qt adds the program's name.
    const auto program = QGuiApplication::applicationDisplayName();
    auto title = window.windowTitle();
    if (title.isEmpty()) {
        title = program;
    } else if (!title.endsWith(program)) {
        title += " \u2014 " + program;
    }
    auto font = QApplication::font("QMdiSubWindowTitleBar");
    font.setBold(true);
    const int room = window.screen()->availableGeometry().width() - besideTitle;
    return std::min({QFontMetrics(font).horizontalAdvance(title) + besideTitle, widestTitle, room});
}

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
    // A long title makes the dialog wider than this text, which still needs the height of all its lines.
    label->setFixedSize(width, label->heightForWidth(width));
    return label;
}

void Dialog::createQuestion(const QString& text, const QString& first) {
    setObjectName(metaObject()->className());

    auto* const texts = new QVBoxLayout;
    if (!first.isEmpty()) texts->addWidget(createText("firstLabel", first));
    texts->addWidget(createText("dialogLabel", text));

    _buttonBox = new QDialogButtonBox(this);
    _buttonBox->setObjectName("buttonBox");
    _buttonBox->installEventFilter(this);
    connect(_buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(_buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const layout = new QGridLayout(this);
    layout->setObjectName("mainLayout");
    layout->setSpacing(spacing);
    layout->setContentsMargins(spacing, spacing, spacing, spacing);
    layout->addWidget(createLogo(), 0, 0);
    layout->setColumnStretch(1, 1);
    layout->addLayout(texts, 0, 1, Qt::AlignLeft | Qt::AlignVCenter);
    layout->addWidget(_buttonBox, 1, 0, 1, 2);
}

QPushButton* Dialog::addButton(const QString& text, QDialogButtonBox::ButtonRole role) {
    auto* const button = _buttonBox->addButton(text, role);
    button->setAutoDefault(false);
    return button;
}

bool Dialog::eventFilter(QObject* watched, QEvent* event) {
    // When the box appears, Qt would make the yes the default button, and Return would press it.
    return (watched == _buttonBox && event->type() == QEvent::Show) || QDialog::eventFilter(watched, event);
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
    if (windowTitle().isEmpty()) setAccessibleName(QGuiApplication::applicationDisplayName());
    raise();
    if (!testAttribute(Qt::WA_ShowWithoutActivating)) activateWindow();
    setFocus(Qt::OtherFocusReason);
    QDialog::showEvent(event);
}
