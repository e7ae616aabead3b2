#pragma once

#include "survey/control/traverse.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/valuecard.h"

class RawWriter;
struct Workbench;

/// How well the traverse closes, and its three adjustments.
class CTravCloseDlg : public CXGDialog {
public:
    CTravCloseDlg(Workbench &bench, const TraverseClosing &closing);

protected:
    void OnCancel() override;

private:
    Traverse traverse() const;
    void ComputeReport();
    void WriteReport(RawWriter &records) const;
    void adjust(const QString &question, int note, const std::vector<Pnt> &adjusted);

    Workbench &m_bench;
    const TraverseClosing m_closing; // as it was known before any adjustment
    QVector<ValueCard::Row> m_report;
    ValueCard *m_values;
};
