#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CodeChoice;
struct PointDesk;

/// One code for several points.
///     PointCodesDlg(desk, names).DoModal();
class PointCodesDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The desk is borrowed.
    PointCodesDlg(PointDesk &desk, const QStringList &names, QWidget *parent = nullptr);

protected:
    void OnOK() override;
    bool PreTranslateMessage(QKeyEvent *key) override;

private:
    void chooseCode();

    PointDesk &m_desk;
    QStringList m_names;
    QString m_before; // the code that all have; empty where they differ
    int m_zone = 0; // of a code that was chosen from the list
    CEditEx *m_code;
    CodeChoice *m_choice;
};
