#pragma once

#include <vector>

#include <QMargins>
#include <QWidget>

// Widgets below each other, each as high as it has to be in this width. It stays quick with thousands of
// them, where Qt's own layouts ask each widget for its size again: all but the first hundred widgets stand in
// columns of their own, and only the last of these columns still changes.
class ChatColumn : public QWidget {
    Q_OBJECT

public:
    ChatColumn(const QMargins& margins, int spacing, QWidget* parent);

    void append(QWidget* item);
    // A widget that stays below all others, in place of the former footer. May be null.
    void setFooter(QWidget* item);
    const QWidget& newest() const { return _page ? _page->newest() : *_items.back(); }

    int heightForWidth(int width) const override;
    QSize sizeHint() const override { return {width(), heightForWidth(width())}; }
    QSize minimumSizeHint() const override { return {0, 0}; }

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void add(QWidget* item);
    void prepare(QWidget& item) const;
    void layOut();
    std::vector<QWidget*> shownItems() const;
    void arrange();

    const QMargins _margins;
    const int _spacing;
    std::vector<QWidget*> _items;
    // The last of the inner columns, if there are any.
    ChatColumn* _page = nullptr;
    QWidget* _footer = nullptr;
    // The height for this width, until an item changes.
    mutable int _measuredWidth = -1;
    mutable int _measuredHeight = 0;
};
