#include "survey/stakeout/ui/stakeinfodlg.h"

#include "foundation/geometry/cogocalc.h"
#include "job/points/pointstore.h"
#include "points/ui/pointdatabase.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/stakereadout.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"

CStakeInfoDlg::CStakeInfoDlg(Workbench &bench, Instrument &instrument, const StakeTarget &target)
    : m_bench(bench),
      m_instrument(instrument),
      m_design(target.design)
{
    const QString name = m_design.name.isEmpty() ? CLoadStr(text::StkUnnamed) : m_design.name;
    SetTitle(CLoadStr(text::StkTurnTitle).arg(name));
    if (target.line || !m_design.code.isEmpty()) // the full title includes an offset from the point
        SetSubtitle(stakeTitle(target, bench.units));
    SetHelpPage(QStringLiteral("Point_Staking_Toolbar.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::StkGoOn));
    SetExtraButton(CLoadStr(text::StkSetZero), QStringLiteral("compass"));
    m_values = form()->addValues({});
    if (instrument.telescope()->isMotorised())
        m_turns = form()->addSwitch(CLoadStr(text::StkTurnInstrument), true);
    setBusy(false);
    showSight();
}

bool CStakeInfoDlg::turns() const { return m_turns && m_turns->isChecked(); }

std::optional<Shot> CStakeInfoDlg::sight() const
{
    return sightTo(m_design, m_instrument.telescope()->targetHeight(Want::Foresight), m_bench.job);
}

void CStakeInfoDlg::showSight()
{
    const Shot shot = sight().value_or(Shot());
    const CSurveyUtility &units = m_bench.units;
    m_values->setRows({{CLoadStr(text::StkCircle), units.FormatAngle(shot.horizontal)},
        {CLoadStr(text::StkZenith),
            isDefined(m_design.z) ? units.FormatAngle(shot.zenith) : CLoadStr(text::StkNoElevation)},
        {CLoadStr(text::StkSlopeDistance), units.FormatDistance(shot.slope)},
        {CLoadStr(text::StkHorizontalDistance), units.FormatDistance(hdist(shot))}});
}

void CStakeInfoDlg::setBusy(bool isBusy)
{
    okButton()->setEnabled(!isBusy);
    cancelButton()->setEnabled(!isBusy);
    extraButton()->setEnabled(!isBusy && m_instrument.telescope()->canSetCircle());
}

void CStakeInfoDlg::OnOK()
{
    m_instrument.telescope()->stopFollowing();
    CXGDialog::OnOK();
}

void CStakeInfoDlg::OnCommand(int)
{
    const auto shot = sight();
    if (!shot
        || !CPrompt(title()).confirmDestructive(CLoadStr(text::StkSetZeroQuestion), text::StkSetZero, text::StkCancel))
        return;
    setBusy(true);
    setCircleToZeroAt(
        shot->horizontal, m_instrument, m_bench.job, m_bench.points.raw(),
        [&bench = m_bench] { bench.subjects.get<CSetupManager>().ClearOrientation(); },
        [this, self = QPointer(this)](const std::optional<Failure> &failure) {
            if (!self)
                return;
            setBusy(false);
            showSight();
            if (failure && !failure->text.isEmpty())
                CPrompt(title()).ShowMessage(failure->text);
            if (!sight())
                EndDialog(Cancel);
        });
}

CStakeHgtDlg::CStakeHgtDlg(Workbench &bench, double &elevation) : m_elevation(elevation)
{
    SetTitle(CLoadStr(text::StkElevationDialog));
    SetHelpPage(QStringLiteral("Stake_Elevation.htm"));
    SetOkButton(CLoadStr(text::StkStake), QStringLiteral("stake"));
    m_field = addField<DistanceField>(*form(), CLoadStr(text::StkElevation), bench.units, CEditEx::FromCalculator);
    m_field->setValue(elevation);
    const CBtn *fromPoint = form()->addButtons({{CLoadStr(text::StkFromPoint), QStringLiteral("list-ul")}}).first();
    connect(fromPoint, &CBtn::clicked, this, [this, &bench] {
        CCgPointDBFDlg list(bench.pointContext);
        if (list.DoModalInMode(CCgPointDBFDlg::Pick) == Ok)
            m_field->setValue(bench.points.pointRecord(list.pickedPoint()).value_or(Pnt()).z);
    });
}

void CStakeHgtDlg::OnOK()
{
    if (m_field->readInto(m_elevation))
        CXGDialog::OnOK();
}
