#include "widgets/dialogs/Dialog.h"

#include <algorithm>

#include <QGridLayout>
#include <QGuiApplication>
#include <QShowEvent>

#include "widgets/Drawing.h"
#include "widgets/Title.h"

namespace {

constexpr int spacing = 12;
constexpr int logoSize = 64;
// Longer lines are broken.
constexpr int widestText = 300;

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
    // When it appears, Qt's box would make the yes the default.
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
