#pragma once

#include "foundation/geometry/transformrecords.h"
#include "survey/localization/sitefit.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class Instruments;
class QLabel;
class TypedField;
struct Workbench;

/// Edits the nine parameters of the local transformation, gets them from point pairs or a receiver, and applies them.
class CLTParamDlg : public CXGDialog {
    Q_OBJECT
public:
    CLTParamDlg(Workbench &bench, Instruments &instruments, SiteFit &fit);

    void LoadParameters();
    /// Records changed parameters at the end, however the dialog was closed.
    int DoModal() override;

protected:
    void OnInitDialog() override { LoadParameters(); }
    void OnOK() override { OnApply(); }
    void OnCancel() override;

private:
    struct Row {
        TypedField *field;
        double LocalTransformation::*parameter;
    };

    void FillParameterGrid();
    /// Reads all fields. Returns false, and changes nothing, if an entry was refused.
    bool takeFields();
    void OnEditPairs();
    void OnScaleFromGnss();
    void OnApply();
    bool hasReceiver() const;

    Workbench &m_bench;
    Instruments &m_instruments;
    SiteFit &m_fit;
    std::vector<Row> m_rows;
    CBtn *m_scaleFromGnss;
    QLabel *m_shiftAtSite;
};
