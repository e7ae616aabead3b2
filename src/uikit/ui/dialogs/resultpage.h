#pragma once

#include "uikit/resultsheet.h"
#include "uikit/ui/dialogs/xgdialog.h"

/// Shows the results of a measurement or calculation: the main figures in large type with their verdicts, and the rest
/// on cards.
///     ResultPage(CLoadStr(text::InverseTitle), ResultSheet::ofReport(report)).DoModal();
class ResultPage : public CXGDialog {
    Q_OBJECT
public:
    ResultPage(const QString &title, const ResultSheet &sheet, QWidget *parent = nullptr);

    const ResultSheet &sheet() const { return m_sheet; }

protected:
    void OnCommand(int command) override { EndDialog(command); }

private:
    void addFigures();
    void addBlock(QWidget *card, const QString &heading = {});
    void addGroup(const ResultSheet::Group &group);

    ResultSheet m_sheet;
};
