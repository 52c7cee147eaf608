#pragma once

#include <vector>

#include <QMargins>
#include <QWidget>

// Widgets below each other, each as high as it has to be in this width. Unlike Qt's own layouts it adds one
// to thousands of others without asking each of them for its sizes again: the later ones stand in columns of
// their own, of which only the last still changes.
class ChatColumn : public QWidget {
    Q_OBJECT

public:
    ChatColumn(const QMargins& margins, int spacing, QWidget* parent);

    void append(QWidget* item);
    // Stays below all that come, in place of the one before it. May be null.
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
    // With the footer.
    std::vector<QWidget*> shownItems() const;
    void arrange();

    const QMargins _margins;
    const int _spacing;
    std::vector<QWidget*> _items;
    // The last of these columns, once there is one.
    ChatColumn* _page = nullptr;
    QWidget* _footer = nullptr;
    // Of all items in this width, until one of them changes.
    mutable int _measuredWidth = -1;
    mutable int _measuredHeight = 0;
};
