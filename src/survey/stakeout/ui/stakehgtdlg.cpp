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
    const auto from = points.pointRecord(taken);
    if (!from)
        *this = {elevation};
    else if (isDefined(from->z + above))
        elevation = from->z + above;
}

CStakeHgtDlg::CStakeHgtDlg(Workbench &bench, ChosenElevation &chosen) : m_bench(bench), m_chosen(chosen)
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
        m_shown = {.taken = list.pickedPoint(), .above = 0};
        m_shown.follow(bench.points);
        m_field->setValue(m_shown.elevation);
    });
}

void CStakeHgtDlg::OnOK()
{
    double typed = undefined;
    if (!m_field->readInto(typed))
        return;
    if (!(std::abs(typed - m_shown.elevation) <= stakeRounding))
        std::tie(m_shown.elevation, m_shown.above) = std::pair(typed, aboveTaken(typed));
    if (isDefined(m_shown.above))
        m_shown.marks.push_back(m_shown.above);
    m_chosen = m_shown;
    CXGDialog::OnOK();
}

/// Marks of a floor lie in its storey. What is farther off is likely to be of something else, and so is what is typed
/// after a mark of the floor, such as a drain. Only the floor itself, its metre mark and what was marked before come
/// again.
double CStakeHgtDlg::aboveTaken(double typed) const
{
    const double metre = m_bench.units.ConvertDistance(1, unit::Metre, unit::Display),
                 above = typed - m_bench.points.pointRecord(m_shown.taken).value_or(Pnt()).z;
    std::vector<double> usual{0, metre};
    usual.insert(usual.end(), m_shown.marks.begin(), m_shown.marks.end());
    const auto found
        = std::ranges::find_if(usual, [above](double mark) { return std::abs(mark - above) <= stakeRounding; });
    return found != usual.end() ? *found : m_isTakenNow && std::abs(above) <= 3 * metre ? above : undefined;
}
