#pragma once

#include "foundation/geometry/transformrecords.h"
#include "survey/localization/sitefit.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class Instruments;
class QLabel;
class TypedField;
struct Workbench;

/// The nine parameters of the local transformation, and the ways to get and to apply them.
class CLTParamDlg : public CXGDialog {
    Q_OBJECT
public:
    CLTParamDlg(Workbench &bench, Instruments &instruments, SiteFit &fit);

    void LoadParameters();
    /// However it ends, changed parameters are written to the raw data file.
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
    /// False: an entry was refused, and nothing has changed.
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
