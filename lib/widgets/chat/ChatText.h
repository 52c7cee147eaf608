#pragma once

#include <memory>

#include <QMargins>
#include <QTextDocument>
#include <QWidget>

#include "widgets/chat/Passages.h"

// One text in the chat, which the customer can select and copy, and which a screen reader reads.
//
// A long chat has thousands of texts. So there is no text box inside: the text is laid out when it is
// measured or painted, and only the latest layouts are kept.
class ChatText : public QWidget {
    Q_OBJECT

public:
    explicit ChatText(QWidget* parent);
    ~ChatText() override;

    void setText(const QString& text) { setPassage(Passage{Words{text}}); }
    void setPassage(Passage passage);
    QString text() const { return textOf(_passage); }
    void setColor(const QColor& color);
    // In milliseconds since 1970. The time of day shows at the right while the mouse is over the text.
    void setTime(qint64 time, const QColor& color);
    QString time() const { return _time; }
    void selectAll();

    int heightForWidth(int width) const override;
    QSize sizeHint() const override;

protected:
    // The room around the text. The time shows in the right margin.
    void setTextMargins(const QMargins& margins);
    // The place of the text itself, without the margins.
    QRect textRect() const;

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Selection {
        int anchor = 0;
        int position = 0;
    };

    QTextDocument& layout() const;
    std::unique_ptr<QTextDocument> createLayout() const;
    void measure(int width) const;
    int positionAt(const QPoint& point) const;
    void select(const Selection& selection);
    void selectWordAt(int position);
    void copy() const;
    void paintTime(QPainter& painter) const;

    Passage _passage;
    QColor _color;
    QString _time;
    QColor _timeColor;
    QMargins _margins;
    Selection _selection;
    // The text's size is the one in a widget of this width.
    mutable int _measuredWidth = -1;
    mutable int _layoutWidth = 0;
    mutable QSize _textSize;
};
