#include "widgets/dialogs/FileDialog.h"

#include <algorithm>

#include <QHeaderView>
#include <QListView>
#include <QStandardPaths>
#include <QTreeView>

#include "widgets/Title.h"

QDir downloadsFolder() {
    const QDir downloads(QStandardPaths::writableLocation(QStandardPaths::DownloadLocation));
    return downloads.exists() ? downloads : QDir::home();
}

QFileDialog* createFileDialog(QWidget* parent) {
    auto* const dialog = new QFileDialog(parent);
    // The system's own dialog has neither of these. Qt gives them a width that cuts most sizes, dates and
    // places.
    if (auto* const files = dialog->findChild<QTreeView*>("treeView")) {
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
    if (auto* const places = dialog->findChild<QListView*>("sidebar"))
        places->setMinimumWidth(places->sizeHintForColumn(0) + 2 * places->frameWidth());
    dialog->resize(dialog->width(), std::min(dialog->height(), highestBelowTitle(*dialog)));
    return dialog;
}
