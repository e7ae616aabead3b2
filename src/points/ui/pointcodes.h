#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CodeChoice;
struct PointContext;

/// Changes the code of several points at once.
///     PointCodesDlg(context, names).DoModal();
class PointCodesDlg : public CXGDialog {
    Q_OBJECT
public:
    /// Borrows `context`.
    PointCodesDlg(PointContext &context, const QStringList &names, QWidget *parent = nullptr);

protected:
    void OnOK() override;
    bool PreTranslateMessage(QKeyEvent *key) override;

private:
    void chooseCode();

    PointContext &m_context;
    QStringList m_names;
    QString m_before; // the code that all points have; empty if they differ
    int m_zone = 0; // of a code that was chosen from the list
    CEditEx *m_code;
    CodeChoice *m_choice;
};
