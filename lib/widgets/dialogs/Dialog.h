#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>

// The base of every dialog. Has the size of its content, and room for its title. Opens in front, with the
// focus on the dialog itself: what the customer is typing elsewhere must not press a button here.
class Dialog : public QDialog {
    Q_OBJECT

public:
    explicit Dialog(QWidget* parent);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    QLabel* createLogo();
    // Fills the dialog with the logo, a text beside it, and below them the place for the buttons. What comes
    // first has lines of its own.
    void createQuestion(const QString& text, const QString& first = {});
    // To a question. None is the default one: Return presses only the one that has the focus.
    QPushButton* addButton(const QString& text, QDialogButtonBox::ButtonRole role);

    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QLabel* createText(const char* name, const QString& text);
    void fit();

    QDialogButtonBox* _buttonBox = nullptr;
};
