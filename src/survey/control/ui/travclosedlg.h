#pragma once

#include "shell/ui/workbench.h"
#include "survey/control/closurereport.h"
#include "survey/control/traverseadjustment.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/valuecard.h"

class RawWriter;

/// Shows how well a traverse closes, and offers three adjustments.
class CTravCloseDlg : public CXGDialog {
public:
    CTravCloseDlg(Workbench &bench, const TraverseClosing &closing, const QStringList &stations);
    /// Returns the report for the history. Returns an empty text if the traverse is not closed, or was adjusted: the
    /// history has that report already.
    QString reportForHistory() const;

protected:
    void OnCancel() override;

private:
    using Row = ClosureReport::Row;

    Traverse traverse() const;
    void ComputeReport();
    void WriteReport(RawWriter &records) const;
    QString history() const;
    bool isAdjusted() const;
    void adjust(TraverseAdjustment::Kind kind, const QString &question);
    void undoAdjustment();

    Workbench &m_bench;
    const TraverseClosing m_closing; // as it was known before any adjustment
    const QStringList m_traverse;
    std::optional<ClosureReport> m_report;
    ValueCard *m_values;
};
