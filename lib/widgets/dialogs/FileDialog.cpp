#include "widgets/dialogs/FileDialog.h"

#include <QAbstractButton>
#include <QHeaderView>
#include <QListView>
#include <QPointer>
#include <QStandardPaths>
#include <QTreeView>

#include "widgets/dialogs/Notice.h"

namespace {

// Asks in place of QFileDialog, whose own boxes block all other windows of this process: the customer could
// press neither "Pause" nor a question's "Not now".
class FileDialog final : public QFileDialog {
public:
    explicit FileDialog(QWidget* parent) : QFileDialog(parent) {
        setOption(DontConfirmOverwrite);
        // Otherwise QFileDialog can remove files, and asks before it does.
        setOption(ReadOnly);
    }

protected:
    void accept() override {
        const QFileInfo file(selectedFiles().value(0));
        const bool isSaving = acceptMode() == AcceptSave;
        if (file.isDir() || file.exists() != isSaving) return QFileDialog::accept();
        if (comesBack(_notice)) return;
        _notice =
            isSaving ? createNotice(windowTitle(),
                                    tr("%1 already exists.\nDo you want to replace it?").arg(file.fileName()),
                                    QMessageBox::Yes | QMessageBox::No, this)
                     : createNotice(windowTitle(),
                                    tr("%1\nFile not found.\nPlease verify the correct file name was given.")
                                        .arg(file.fileName()),
                                    QMessageBox::Ok, this);
        connect(_notice, &QMessageBox::buttonClicked, this,
                [this, notice = _notice](QAbstractButton* button) {
                    if (notice->buttonRole(button) == QMessageBox::YesRole) QFileDialog::accept();
                });
        openBeside(_notice);
    }

private:
    QPointer<QMessageBox> _notice;
};

} // namespace

QDir downloadsFolder() {
    const QDir downloads(QStandardPaths::writableLocation(QStandardPaths::DownloadLocation));
    return downloads.exists() ? downloads : QDir::home();
}

QFileDialog* createFileDialog(QWidget* parent) {
    auto* const dialog = new FileDialog(parent);
    // Qt's own widths would cut most sizes, dates and places.
    if (auto* const files = dialog->findChild<QTreeView*>("treeView")) {
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
    if (auto* const places = dialog->findChild<QListView*>("sidebar"))
        places->setMinimumWidth(places->sizeHintForColumn(0) + 2 * places->frameWidth());
    return dialog;
}
