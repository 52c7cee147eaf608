#pragma once

#include <functional>
#include <string>

#include <QDialog>
#include <QPicture>
#include <QPointer>
#include <QPushButton>
#include <QToolButton>
#include <QWidget>

#include "widgets/chat/ChatText.h"
#include "widgets/chat/FileProgressBar.h"
#include "widgets/theme/ThemeController.h"

// A file on its way, in either direction: what is happening to it, how far it has come, and what the customer
// can do about it.
class FileTransferItemWidget final : public QWidget {
    Q_OBJECT

public:
    enum class State { Waiting, Transferring, Finished, Cancelled, Failed };

    struct Info {
        QString guid;
        // The local file of an outgoing transfer, or the name under which the technician offers one.
        QString path;
        bool incoming = false;
        qint64 size = 0;
        // Nobody is asked about it.
        bool autoDownload = false;
    };

    using CancelHandler = std::function<void(const std::string& guid)>;
    using DownloadHandler = std::function<void(const std::string& guid, const std::string& path)>;

    FileTransferItemWidget(CancelHandler onCancel, DownloadHandler onDownload, const ThemeController& theme,
                           const Info& info, QWidget* parent);

    bool isIncoming() const { return _info.incoming; }
    bool isUnderWay() const { return _state == State::Waiting || _state == State::Transferring; }
    // The file's name and size, shortened to what there is room for.
    QString displayName() const { return _progressBar->text(); }

    void updateProgress(qint64 bytesDone);
    // Nothing more will come, and the item hides.
    void end(State state);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString makeDisplayName() const;
    void chooseTarget();
    void askToCancel();

    const CancelHandler _onCancel;
    const DownloadHandler _onDownload;
    Info _info;
    State _state = State::Waiting;
    const QPicture _avatar;
    ChatText* const _status;
    FileProgressBar* _progressBar = nullptr;
    // Null for an outgoing transfer.
    QPushButton* _downloadButton = nullptr;
    QPointer<QDialog> _targetChoice;
    QPointer<QDialog> _cancelQuestion;
};
