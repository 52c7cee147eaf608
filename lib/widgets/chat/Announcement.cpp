#include "widgets/chat/Announcement.h"

#include <QAccessibleWidget>

namespace {

QAccessibleInterface* createAccessible(const QString&, QObject* object) {
    auto* const announcement = qobject_cast<Announcement*>(object);
    return announcement ? new QAccessibleWidget(announcement, QAccessible::Notification) : nullptr;
}

} // namespace

Announcement::Announcement(QWidget* parent) : QWidget(parent) {
    QAccessible::installFactory(createAccessible);
    setFixedSize(0, 0);
}

// A screen reader says a notification when it appears.
void Announcement::say(const QString& text) {
    setAccessibleName(text);
    QAccessibleEvent appearance(this, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&appearance);
}
