#include "widgets/chat/ChatColumn.h"

#include <algorithm>
#include <utility>

#include <QCoreApplication>
#include <QEvent>

namespace {

constexpr std::size_t pageLength = 100;

int heightOf(const QWidget& item, int width) {
    return item.hasHeightForWidth() ? item.heightForWidth(width) : item.sizeHint().height();
}

} // namespace

ChatColumn::ChatColumn(const QMargins& margins, int spacing, QWidget* parent)
    : QWidget(parent), _margins(margins), _spacing(spacing) {
    auto policy = QSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void ChatColumn::append(QWidget* item) {
    if (_items.size() < pageLength) return add(item);
    if (!_page || _page->_items.size() >= pageLength) {
        _page = new ChatColumn({}, _spacing, this);
        add(_page);
    }
    item->setParent(_page);
    _page->add(item);
}

void ChatColumn::setFooter(QWidget* item) {
    delete std::exchange(_footer, item);
    if (item) prepare(*item);
    layOut();
}

void ChatColumn::add(QWidget* item) {
    _items.push_back(item);
    prepare(*item);
    // Screen readers go by the order of the widgets.
    if (_footer) _footer->raise();
    layOut();
}

void ChatColumn::prepare(QWidget& item) const {
    // Given its final width at once, since a long text is slow to lay out for each new width.
    item.resize(width() - _margins.left() - _margins.right(), item.height());
    if (isVisible()) item.show();
}

void ChatColumn::layOut() {
    _measuredWidth = -1;
    updateGeometry();
    // updateGeometry() only tells the parent, and this column has to be arranged, too.
    QCoreApplication::postEvent(this, new QEvent(QEvent::LayoutRequest));
}

std::vector<QWidget*> ChatColumn::shownItems() const {
    auto items = _items;
    if (_footer) items.push_back(_footer);
    items.erase(std::remove_if(items.begin(), items.end(), [](const auto* item) { return item->isHidden(); }),
                items.end());
    return items;
}

int ChatColumn::heightForWidth(int width) const {
    if (width == _measuredWidth) return _measuredHeight;
    const int itemWidth = width - _margins.left() - _margins.right();
    int height = 0;
    for (const auto* const item : shownItems()) height += heightOf(*item, itemWidth) + _spacing;
    _measuredWidth = width;
    _measuredHeight = std::max(0, height - _spacing) + _margins.top() + _margins.bottom();
    return _measuredHeight;
}

bool ChatColumn::event(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest) {
        _measuredWidth = -1;
        arrange();
        updateGeometry();
    }
    return QWidget::event(event);
}

void ChatColumn::resizeEvent(QResizeEvent* event) {
    arrange();
    QWidget::resizeEvent(event);
}

// Items that do not fill the column stand at its bottom.
void ChatColumn::arrange() {
    const int itemWidth = width() - _margins.left() - _margins.right();
    int top = std::max(0, height() - heightForWidth(width())) + _margins.top();
    for (auto* const item : shownItems()) {
        const int itemHeight = heightOf(*item, itemWidth);
        item->setGeometry(_margins.left(), top, itemWidth, itemHeight);
        top += itemHeight + _spacing;
    }
}
