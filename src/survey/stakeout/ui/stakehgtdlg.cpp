#include "survey/stakeout/ui/stakehgtdlg.h"

#include "job/points/pointstore.h"
#include "points/ui/pointdatabase.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/recordedstake.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/surveyutility.h"

void ChosenElevation::follow(const CSvPnts &points)
{
    const auto from = points.pointRecord(point);
    if (!from)
        *this = {elevation};
    else if (isDefined(from->z))
        elevation = from->z + above;
}

CStakeHgtDlg::CStakeHgtDlg(Workbench &bench, ChosenElevation &chosen) : m_units(bench.units), m_chosen(chosen)
{
    SetTitle(CLoadStr(text::StkElevationDialog));
    SetHelpPage(QStringLiteral("Stake_Elevation.htm"));
    SetOkButton(CLoadStr(text::StkStake), QStringLiteral("stake"));
    m_field = addField<DistanceField>(*form(), CLoadStr(text::StkElevation), bench.units, CEditEx::FromCalculator);
    chosen.follow(bench.points);
    m_shown = chosen;
    m_field->setValue(m_shown.elevation);
    const CBtn *fromPoint = form()->addButtons({{CLoadStr(text::StkFromPoint), QStringLiteral("list-ul")}}).first();
    connect(fromPoint, &CBtn::clicked, this, [this, &bench] {
        CCgPointDBFDlg list(bench.pointDesk);
        if (list.DoModalInMode(CCgPointDBFDlg::Pick) != Ok)
            return;
        m_isTakenNow = true;
        m_shown = {.point = list.pickedPoint()};
        m_shown.follow(bench.points);
        m_field->setValue(m_shown.elevation);
    });
}

void CStakeHgtDlg::OnOK()
{
    double typed = undefined;
    if (!m_field->readInto(typed))
        return;
    if (const double above = typed - m_shown.elevation; !(std::abs(above) <= stakeRounding))
        m_shown = isOverPoint(above) ? ChosenElevation{typed, m_shown.point, above} : ChosenElevation{typed};
    m_chosen = m_shown;
    CXGDialog::OnOK();
}

/// Marks of a floor lie in its storey. What is farther off is likely to be of something else, and so is what is typed
/// after a mark at the floor itself, such as a drain. Only the metre mark often follows that.
bool CStakeHgtDlg::isOverPoint(double above) const
{
    const double metre = m_units.ConvertDistance(1, unit::Metre, unit::Display);
    return !m_shown.point.isEmpty() && m_shown.above == 0
        && (m_isTakenNow ? std::abs(above) <= 3 * metre : std::abs(above - metre) <= stakeRounding);
}
