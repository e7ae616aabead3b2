#include "survey/stakeout/ui/stakehgtdlg.h"

#include "job/points/pointstore.h"
#include "points/ui/pointdatabase.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/recordedstake.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

CStakeHgtDlg::CStakeHgtDlg(Workbench &bench, double &elevation, QString &point)
    : m_bench(bench),
      m_elevation(elevation),
      m_point(point),
      m_picked(point)
{
    SetTitle(CLoadStr(text::StkElevationDialog));
    SetHelpPage(QStringLiteral("Stake_Elevation.htm"));
    SetOkButton(CLoadStr(text::StkStake), QStringLiteral("stake"));
    m_field = addField<DistanceField>(*form(), CLoadStr(text::StkElevation), bench.units, CEditEx::FromCalculator);
    if (!point.isEmpty()) // it may have been corrected since
        elevation = bench.points.pointRecord(point).value_or(Pnt()).z;
    m_field->setValue(elevation);
    const CBtn *fromPoint = form()->addButtons({{CLoadStr(text::StkFromPoint), QStringLiteral("list-ul")}}).first();
    connect(fromPoint, &CBtn::clicked, this, [this, &bench] {
        CCgPointDBFDlg list(bench.pointDesk);
        if (list.DoModalInMode(CCgPointDBFDlg::Pick) != Ok)
            return;
        m_picked = list.pickedPoint();
        m_field->setValue(bench.points.pointRecord(m_picked).value_or(Pnt()).z);
    });
}

void CStakeHgtDlg::OnOK()
{
    if (!m_field->readInto(m_elevation))
        return;
    const double ofPicked = m_bench.points.pointRecord(m_picked).value_or(Pnt()).z;
    m_point = std::abs(ofPicked - m_elevation) <= stakeRounding ? m_picked : QString(); // another one was typed
    CXGDialog::OnOK();
}
