#pragma once

#include "shell/ui/workbench.h"
#include "survey/control/traverse.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/valuecard.h"

class RawWriter;

/// How well the traverse closes, and its three adjustments.
class CTravCloseDlg : public CXGDialog {
public:
    CTravCloseDlg(Workbench &bench, const TraverseClosing &closing, const QStringList &stations);
    /// For the history. Empty for a traverse that is not closed, or was adjusted: then the history has it already.
    QString reportSeen() const;

protected:
    void OnCancel() override;

private:
    Traverse traverse() const;
    void ComputeReport();
    void WriteReport(RawWriter &records) const;
    QStringList reportLines() const;
    QString history() const;
    std::vector<Pnt> points() const { return pointsOf(m_traverse, m_bench.points); }
    bool isAdjusted() const;
    void adjust(const QString &question, int note, const std::vector<Pnt> &adjusted);

    Workbench &m_bench;
    const TraverseClosing m_closing; // as it was known before any adjustment
    const QStringList m_traverse;
    QVector<ValueCard::Row> m_report;
    ValueCard *m_values;
};
