#include "widgets/chat/ChatText.h"

#include <algorithm>
#include <cmath>

#include <QAbstractTextDocumentLayout>
#include <QAccessibleWidget>
#include <QCache>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QCoreApplication>
#include <QDateTime>
#include <QGuiApplication>
#include <QLocale>
#include <QMenu>
#include <QPainter>
#include <QTextBlock>
#include <QTextCursor>

namespace {

constexpr int timeFontSize = 6;
constexpr int mostLayoutsInUse = 100;

QCache<const ChatText*, QTextDocument>& layoutsInUse() {
    static QCache<const ChatText*, QTextDocument> layouts(mostLayoutsInUse);
    return layouts;
}

// Qt would write a whole paragraph from right to left if it begins with a Hebrew or Arabic name.
void keepSentencesStraight(QTextDocument& document) {
    for (auto block = document.begin(); block != document.end(); block = block.next()) {
        const auto direction = block.text().isRightToLeft() ? Qt::RightToLeft : Qt::LeftToRight;
        if (block.textDirection() == direction) continue;
        QTextBlockFormat format;
        format.setLayoutDirection(direction);
        QTextCursor(block).mergeBlockFormat(format);
    }
}

class AccessibleText final : public QAccessibleWidget {
public:
    explicit AccessibleText(ChatText* widget) : QAccessibleWidget(widget, QAccessible::StaticText) {}

    QString text(QAccessible::Text kind) const override {
        const auto* const chatText = static_cast<const ChatText*>(widget());
        if (kind == QAccessible::Name) return chatText->text();
        if (kind == QAccessible::Description) return chatText->time();
        return QAccessibleWidget::text(kind);
    }
};

QAccessibleInterface* createAccessibleText(const QString&, QObject* object) {
    auto* const text = qobject_cast<ChatText*>(object);
    return text ? new AccessibleText(text) : nullptr;
}

} // namespace

ChatText::ChatText(QWidget* parent) : QWidget(parent) {
    // Qt keeps only one of each factory, and forgets it with the application.
    QAccessible::installFactory(createAccessibleText);
    auto policy = QSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Maximum);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    setFocusPolicy(Qt::ClickFocus);
}

ChatText::~ChatText() {
    layoutsInUse().remove(this);
}

void ChatText::setPassage(Passage passage) {
    _passage = std::move(passage);
    _selection = {};
    _measuredWidth = -1;
    layoutsInUse().remove(this);
    updateGeometry();
    update();
}

void ChatText::setColor(const QColor& color) {
    _color = color;
    update();
}

void ChatText::setTime(qint64 time, const QColor& color) {
    _timeColor = color;
    _time = QLocale().toString(QDateTime::fromMSecsSinceEpoch(time), "hh:mm");
}

void ChatText::setTextMargins(const QMargins& margins) {
    _margins = margins;
}

int ChatText::heightForWidth(int width) const {
    measure(width);
    return _textSize.height() + _margins.top() + _margins.bottom();
}

QSize ChatText::sizeHint() const {
    const int width = std::max(this->width(), _margins.left() + _margins.right() + 1);
    return {width, heightForWidth(width)};
}

QRect ChatText::textRect() const {
    measure(width());
    return {{_margins.left(), _margins.top()}, _textSize};
}

std::unique_ptr<QTextDocument> ChatText::createLayout() const {
    auto document = std::make_unique<QTextDocument>();
    document->setUndoRedoEnabled(false);
    document->setDocumentMargin(0);
    document->setDefaultFont(font());
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    document->setDefaultTextOption(option);
    QTextCursor cursor(document.get());
    for (const auto& words : _passage) {
        QTextCharFormat format;
        format.setFontWeight(words.isBold ? QFont::Bold : QFont::Normal);
        format.setFontItalic(words.isItalic);
        format.setFontUnderline(words.isUnderlined);
        cursor.insertText(words.text, format);
    }
    keepSentencesStraight(*document);
    return document;
}

// Valid until the layout of another text is asked for.
QTextDocument& ChatText::layout() const {
    auto& layouts = layoutsInUse();
    if (auto* const document = layouts.object(this)) return *document;
    auto* const document = createLayout().release();
    layouts.insert(this, document);
    if (_measuredWidth >= 0) document->setTextWidth(_layoutWidth);
    return *document;
}

void ChatText::measure(int width) const {
    if (width == _measuredWidth) return;
    auto& document = layout();
    _layoutWidth = std::max(1, width - _margins.left() - _margins.right());
    document.setTextWidth(_layoutWidth);
    const int idealWidth = static_cast<int>(std::ceil(document.idealWidth()));
    // Text that is written from right to left has to begin at the right of its bubble.
    document.setTextWidth(_layoutWidth = idealWidth);
    _textSize = {idealWidth, static_cast<int>(std::ceil(document.size().height()))};
    _measuredWidth = width;
}

void ChatText::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    paintTime(painter);

    const auto place = textRect();
    const auto visible = event->rect().translated(-place.topLeft());
    painter.translate(place.topLeft());
    auto& document = layout();
    QAbstractTextDocumentLayout::PaintContext context;
    context.clip = visible;
    context.palette.setColor(QPalette::Text, _color);
    if (_selection.anchor != _selection.position) {
        QAbstractTextDocumentLayout::Selection selected;
        selected.cursor = QTextCursor(&document);
        selected.cursor.setPosition(_selection.anchor);
        selected.cursor.setPosition(_selection.position, QTextCursor::KeepAnchor);
        selected.format.setBackground(QColor(42, 98, 193));
        selected.format.setForeground(Qt::white);
        context.selections.append(selected);
    }
    document.documentLayout()->draw(&painter, context);
}

void ChatText::paintTime(QPainter& painter) const {
    if (!underMouse() || _time.isEmpty()) return;
    auto small = font();
    small.setPointSize(timeFontSize);
    painter.setFont(small);
    painter.setPen(_timeColor);
    painter.drawText(rect().adjusted(0, _margins.top(), -2, 0), Qt::AlignTop | Qt::AlignRight, _time);
}

void ChatText::resizeEvent(QResizeEvent* event) {
    measure(width());
    QWidget::resizeEvent(event);
}

void ChatText::changeEvent(QEvent* event) {
    if (event->type() == QEvent::FontChange) {
        _measuredWidth = -1;
        layoutsInUse().remove(this);
        updateGeometry();
    }
    QWidget::changeEvent(event);
}

void ChatText::enterEvent(QEvent* event) {
    // Not in the constructor: a cursor costs memory, and the chat has thousands of texts.
    setCursor(Qt::IBeamCursor);
    update();
    QWidget::enterEvent(event);
}

void ChatText::leaveEvent(QEvent* event) {
    update();
    QWidget::leaveEvent(event);
}

int ChatText::positionAt(const QPoint& point) const {
    const auto place = textRect();
    return layout().documentLayout()->hitTest(point - place.topLeft(), Qt::FuzzyHit);
}

void ChatText::select(const Selection& selection) {
    _selection = selection;
    update();
}

void ChatText::selectAll() {
    select({0, layout().characterCount() - 1});
}

void ChatText::selectWordAt(int position) {
    QTextCursor cursor(&layout());
    cursor.setPosition(position);
    cursor.select(QTextCursor::WordUnderCursor);
    select({cursor.anchor(), cursor.position()});
}

void ChatText::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    const int position = positionAt(event->pos());
    select({event->modifiers() & Qt::ShiftModifier ? _selection.anchor : position, position});
}

void ChatText::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() & Qt::LeftButton) select({_selection.anchor, positionAt(event->pos())});
}

void ChatText::mouseDoubleClickEvent(QMouseEvent* event) {
    selectWordAt(positionAt(event->pos()));
}

void ChatText::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::Copy)) {
        copy();
    } else if (event->matches(QKeySequence::SelectAll)) {
        selectAll();
    } else {
        QWidget::keyPressEvent(event);
    }
}

void ChatText::focusOutEvent(QFocusEvent* event) {
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason) select({});
    QWidget::focusOutEvent(event);
}

void ChatText::copy() const {
    QTextCursor cursor(&layout());
    cursor.setPosition(_selection.anchor);
    cursor.setPosition(_selection.position, QTextCursor::KeepAnchor);
    if (!cursor.hasSelection()) return;
    QGuiApplication::clipboard()->setText(cursor.selectedText().replace(QChar::ParagraphSeparator, '\n'));
}

void ChatText::contextMenuEvent(QContextMenuEvent* event) {
    const auto word = [](const char* text) {
        return QCoreApplication::translate("QWidgetTextControl", text);
    };
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto* const copyAction = menu->addAction(word("&Copy"), this, &ChatText::copy);
    copyAction->setEnabled(_selection.anchor != _selection.position);
    menu->addAction(word("Select All"), this, &ChatText::selectAll);
    menu->popup(event->globalPos());
}
