#pragma once

#include <functional>
#include <string>

#include <QDialog>
#include <QPicture>
#include <QPointer>
#include <QPushButton>
#include <QToolButton>
#include <QWidget>

#include "common/FileTransferInfo.h"
#include "widgets/chat/ChatText.h"
#include "widgets/chat/FileProgressBar.h"
#include "widgets/theme/ThemeController.h"

// A file on its way, in either direction: what is happening to it, how far it has come, and what the customer
// can do about it.
class FileTransferItemWidget final : public QWidget {
    Q_OBJECT

public:
    using Info = common::FileTransferInfo;
    using CancelHandler = std::function<void(const std::string& guid)>;
    using DownloadHandler =
        std::function<void(const std::string& guid, const std::string& path, std::int64_t replacedTime)>;

    FileTransferItemWidget(CancelHandler onCancel, DownloadHandler onDownload, const ThemeController& theme,
                           const Info& info, QWidget* parent);

    const Info& info() const { return _info; }
    bool isUnderWay() const;
    // The file's name and size, shortened to what there is room for.
    QString displayName() const;
    // The line for the file's state, also for the one in which it ends.
    QString text() const;

    void update(const Info& info);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString textOfProblem() const;
    void chooseTarget();
    void askToCancel();
    void sayThatItIsOver();

    const CancelHandler _onCancel;
    const DownloadHandler _onDownload;
    Info _info;
    const QPicture _avatar;
    ChatText* const _status;
    FileProgressBar* _progressBar = nullptr;
    // Null for an outgoing transfer.
    QPushButton* _downloadButton = nullptr;
    QToolButton* _cancelButton = nullptr;
    QPointer<QDialog> _targetChoice;
    QPointer<QDialog> _cancelQuestion;
};
