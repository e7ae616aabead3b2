#include "survey/stakeout/ui/stakehgtdlg.h"

#include "job/points/pointstore.h"
#include "points/ui/pointdatabase.h"
#include "shell/ui/workbench.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

CStakeHgtDlg::CStakeHgtDlg(Workbench &bench, double &elevation) : m_elevation(elevation)
{
    SetTitle(CLoadStr(text::StkElevationDialog));
    SetHelpPage(QStringLiteral("Stake_Elevation.htm"));
    SetOkButton(CLoadStr(text::StkStake), QStringLiteral("stake"));
    m_field = addField<DistanceField>(*form(), CLoadStr(text::StkElevation), bench.units, CEditEx::FromCalculator);
    m_field->setValue(elevation);
    const CBtn *fromPoint = form()->addButtons({{CLoadStr(text::StkFromPoint), QStringLiteral("list-ul")}}).first();
    connect(fromPoint, &CBtn::clicked, this, [this, &bench] {
        CCgPointDBFDlg list(bench.pointDesk);
        if (list.DoModalInMode(CCgPointDBFDlg::Pick) == Ok)
            m_field->setValue(bench.points.pointRecord(list.pickedPoint()).value_or(Pnt()).z);
    });
}

void CStakeHgtDlg::OnOK()
{
    if (m_field->readInto(m_elevation))
        CXGDialog::OnOK();
}
