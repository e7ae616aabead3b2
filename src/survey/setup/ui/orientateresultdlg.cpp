#include "survey/setup/ui/orientateresultdlg.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "survey/setup/checks.h"
#include "text_setup.h"
#include "text_totalstation_ui.h"
#include "totalstation/profile/profilet2.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/form.h"
#include "units/shownunits.h"

std::array<LimitsList::Row, 2> fitRows(const SetupRecord &setup, const JobState &job, const CProfileT2 &profile)
{
    const CSurveyUtility &units = job.units;
    const auto row = [&units](DifferenceText::Of what, double difference, double limit) {
        const auto [name, length] = describeDifference(what, difference, units);
        const QString limitText = CLoadStr(text::SummaryLimit).arg(units.FormatDistance(limit));
        return LimitsList::Row{
            name, isDefined(difference) ? limitText : QString(), length, LimitsList::stateOf(difference, limit)};
    };
    return {row(DifferenceText::Distance, setup.distanceDifference, units.fromMetres(profile.ToleranceDistance)),
        row(DifferenceText::Elevation, setup.elevationDifference,
            elevationTolerance(setup.distanceInPlan, profile.ToleranceVertAngle))};
}

/// Returns whether the known distance fits the measured one within `tolerance` if it is computed with `scaleHere`
/// instead of the project's scale factor.
static bool fitsWith(double scaleHere, const SetupRecord &setup, const JobState &job, double tolerance)
{
    const double known = setup.computedDistance * job.scale.cogoCalc_getScaleFactor() / scaleHere;
    return std::abs(setup.computedDistance + setup.distanceDifference - known) <= tolerance;
}

COrientateResultDlg::COrientateResultDlg(
    SetupRecord &setup, const JobState &job, const CProfileT2 &profile, Offers offers)
    : m_setup(setup),
      m_job(job)
{
    SetTitle(CLoadStr(text::SummaryTitle));
    SetHelpPage(QStringLiteral("Backsight_Summary.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::SummaryAccept));
    SetExtraButton(CLoadStr(text::SummaryAgain), QStringLiteral("arrow-repeat"));
    auto *checks = new LimitsList;
    CBtn *next = okButton();
    const auto rows = fitRows(setup, job, profile);
    const double tolerance = job.units.fromMetres(profile.ToleranceDistance);
    const bool lacksScale = rows[0].state == LimitsList::Bad && fitsWith(offers.scaleHere, setup, job, tolerance);
    for (const LimitsList::Row &row : rows)
        checks->addRow(row);
    if ((rows[0].state == LimitsList::Bad && !lacksScale) || rows[1].state == LimitsList::Bad)
        next = extraButton();
    form()->addWidget(checks, true);
    if (lacksScale)
        form()->addNote(CLoadStr(text::SummaryLacksScale));
    setPrimaryButton(next);
    setFirstField(next);
    addCircleChoice(offers.canSetCircle);
    if (setup.isTraverseStation && offers.offersReciprocal)
        connect(form()->addSwitch(CLoadStr(text::SummaryReciprocal)), &SwitchBtn::toggled, this,
            [&setup](bool isOn) { setup.storesTraversePoint = isOn; });
    addShot(offers.scaleHere);
    form()->addNote(CLoadStr(text::SummarySecondBacksight));
}

void COrientateResultDlg::addCircleChoice(bool canSetCircle)
{
    if (!canSetCircle) {
        m_setup.circle = CircleChoice::KeepReading;
        return;
    }
    CComboEx *choice = form()->addCombo(CLoadStr(text::SummaryCircle));
    SetupRecord tried = m_setup;
    for (const auto &[circle, caption] : {std::pair{CircleChoice::Azimuth, text::SummaryCircleAzimuth},
             {CircleChoice::Zero, text::SummaryCircleZero}, {CircleChoice::KeepReading, text::SummaryCircleKeep}}) {
        tried.circle = circle;
        choice->AddItem(
            withSpacedUnits(CLoadStr(caption).arg(m_job.units.FormatAngle(wantedReading(tried, m_job.units)))),
            int(circle));
    }
    choice->SelectData(int(m_setup.circle));
    connect(choice, &QComboBox::currentIndexChanged, this,
        [this, choice] { m_setup.circle = CircleChoice(choice->GetSelectedData()); });
}

void COrientateResultDlg::addShot(double scaleHere)
{
    const CSurveyUtility &units = m_job.units;
    const Shot &shot = m_setup.orientation.backsightShot;
    const auto addCard = [this](QVector<ValueCard::Row> rows) {
        rows.removeIf([](const ValueCard::Row &row) { return row.value.isEmpty(); });
        form()->addWidget(new ValueCard(rows), true);
    };
    addCard({{CLoadStr(text::StationCircleReading), units.FormatAngle(shot.horizontal)},
        {CLoadStr(text::StationZenithAngle), units.FormatAngle(shot.zenith)},
        {CLoadStr(text::StationSlopeDistance), units.FormatDistance(shot.slope)},
        {CLoadStr(text::SetupTargetHeight), units.FormatDistance(shot.targetHeight)},
        {CLoadStr(text::SetupMeasuredDistance),
            units.FormatDistance(reduceSight(shot, reductionRules(m_job)).horizontal)}});
    ValueCard::Row scale{CLoadStr(text::SummaryScale), QString::number(m_job.scale.cogoCalc_getScaleFactor(), 'f', 6)};
    if (isDefined(scaleHere)) {
        scale.value += u',';
        scale.unit = CLoadStr(text::SummaryScaleHere).arg(scaleHere, 0, 'f', 6);
    }
    addCard({{CLoadStr(text::SetupKnownDistance), units.FormatDistance(m_setup.computedDistance)}, scale,
        {CLoadStr(text::SummaryElevation), units.FormatDistance(m_setup.backsightElevation)},
        {CLoadStr(text::SetupInstrumentHeight), units.FormatDistance(m_setup.orientation.instrumentHeight)}});
}
