// The methods that combine a sight to the point with a shot to a prism beside or below it.
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "instrument/unsavedwork.h"
#include "job/jobstate.h"
#include "shell/ui/workbench.h"
#include "survey/methods/offsetshots.h"
#include "survey/methods/ui/modes.h"
#include "survey/setup/ui/methodpage.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_methods.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"
#include "units/shownunits.h"

#include <QLabel>

namespace {

struct OffsetShots {
    std::optional<Shot> angleShot;
    std::optional<Shot> distanceShot;
    std::array<double, 2> shotHeights{}; // instrument heights at the two shots
    bool nextHasDistance = false;
};

class CAngleOffsetDlg : public MethodPage {
public:
    CAngleOffsetDlg(CSetupManager &manager, bool isRemoteHeight, OffsetShots &shots)
        : MethodPage(manager),
          m_isRemoteHeight(isRemoteHeight),
          m_shots(shots),
          m_rows({{}, CLoadStr(text::AngleColumnSight), CLoadStr(text::AngleColumnPrism)})
    {
        SetTitle(CLoadStr(isRemoteHeight ? text::RemoteHeightTitle : text::AngleOffsetTitle));
        SetHelpPage(isRemoteHeight ? QStringLiteral("Measurement_Mode_Remote_Height.htm")
                                   : QStringLiteral("Measurement_Mode_Angle_Offset.htm"));
        SetOkButton(CLoadStr(text::MethodStore));
        SetDoneButton();
        m_sight = addButton(CLoadStr(text::AngleColumnSight), "eye", Sight);
        m_prism = addButton(CLoadStr(text::AngleColumnPrism), "prism", Prism);
        m_status->setWordWrap(true);
        m_grid->setSelectionMode(QAbstractItemView::NoSelection);
        setContent({m_status, m_grid}, m_grid);
        Fill();
    }

protected:
    void OnCommand(int command) override
    {
        m_shots.nextHasDistance = command == Prism;
        EndDialog(Ok);
    }
    void OnOK() override
    {
        const std::optional<Shot> shot = combined();
        if (!shot)
            return;
        const Shot sight = onFaceOne(*m_shots.angleShot);
        TscStat how;
        how.method = m_isRemoteHeight ? TscStat::VerticalAngleOffset : TscStat::HorizontalAngleOffset;
        how.lastOffsetShot = onFaceOne(*m_shots.distanceShot);
        how.offset = {.rightAngle = sight.horizontal, .verticalAngle = sight.zenith};
        if (storeOffsetShot(m_manager, *shot, how))
            m_shots = {};
        Fill();
    }

private:
    enum Command { Sight = 1151, Prism = 1157 };

    std::optional<Shot> combined() const
    {
        if (!m_shots.angleShot || !m_shots.distanceShot)
            return std::nullopt;
        return (m_isRemoteHeight ? remoteHeightShot : angleOffsetShot)(
            *m_shots.angleShot, *m_shots.distanceShot, reductionRules(m_manager.bench().job));
    }
    QStringList columnOf(const std::optional<Shot> &shot, double instrumentHeight, bool hasDistance) const
    {
        if (!shot)
            return {};
        const CSurveyUtility &units = m_manager.bench().units;
        const auto length = [&](double value) { return hasDistance ? units.FormatDistance(value) : "--"; };
        return {units.FormatAngle(shot->horizontal), units.FormatAngle(shot->zenith), length(shot->slope),
            length(shot->targetHeight), units.FormatDistance(instrumentHeight)};
    }
    QString status() const
    {
        if (!m_shots.angleShot || !m_shots.distanceShot)
            return CLoadStr(m_isRemoteHeight ? text::RemoteHeightIncomplete : text::AngleIncomplete);
        const std::optional<Shot> shot = combined();
        if (!shot)
            return CLoadStr(m_isRemoteHeight ? text::MethodTooSteep : text::AngleTooWide);
        const JobState &job = m_manager.bench().job;
        const double length = (m_isRemoteHeight ? heightAboveGround : distanceInPlan)(
            *shot, *m_shots.distanceShot, reductionRules(job));
        return withSpacedUnits(CLoadStr(m_isRemoteHeight ? text::RemoteHeightResult : text::AngleResult)
                                   .arg(job.units.FormatDistance(length)));
    }
    void Fill()
    {
        const QStringList sight = columnOf(m_shots.angleShot, m_shots.shotHeights[0], false);
        const QStringList prism = columnOf(m_shots.distanceShot, m_shots.shotHeights[1], true);
        QList<RowModel::Row> rows;
        for (const int label :
            {text::ShotCircle, text::ShotZenith, text::ShotSlope, text::ShotTarget, text::ShotHeight})
            rows << RowModel::Row{{CLoadStr(label), sight.value(rows.size()), prism.value(rows.size())}};
        m_rows.setRows(rows);
        m_grid->fitColumns();
        m_status->setText(status());
        CBtn *next = combined() ? okButton() : m_shots.angleShot && !m_shots.distanceShot ? m_prism : m_sight;
        setPrimaryButton(next);
        setFirstField(next);
        okButton()->setEnabled(next == okButton());
        emit m_manager.instruments().changed(); // the unstored shots have changed
    }

    const bool m_isRemoteHeight;
    OffsetShots &m_shots;
    RowModel m_rows;
    GridView *m_grid = new GridView(&m_rows);
    QLabel *m_status = new QLabel;
    CBtn *m_sight;
    CBtn *m_prism;
};

class AngleOffsetTool : public PagedMethod {
public:
    AngleOffsetTool(CSetupManager &manager, MeasureMode mode)
        : PagedMethod(manager, mode, mode == MeasureMode::RemoteHeight ? text::RemoteHeightBar : text::AngleOffsetBar)
    {
    }
    Want want() const override
    {
        return {.quantity = m_shots.nextHasDistance ? Want::AnglesAndDistance : Want::AnglesOnly, .needsSetup = true};
    }

    QString unstored() const override
    {
        return shotsText(m_shots.angleShot.has_value() + m_shots.distanceShot.has_value());
    }

    void exchange(UnsavedWork &work) override
    {
        work.field("sight", m_shots.angleShot);
        work.field("prism", m_shots.distanceShot);
        work.field("heightAtSight", m_shots.shotHeights[0]);
        work.field("heightAtPrism", m_shots.shotHeights[1]);
    }

protected:
    void reset() override { m_shots = {}; }
    void SetObservation(const Reading &reading) override
    {
        (m_shots.nextHasDistance ? m_shots.distanceShot : m_shots.angleShot) = reading.shot;
        m_shots.shotHeights[m_shots.nextHasDistance] = m_manager.bench().job.orientation.instrumentHeight;
    }
    std::optional<QString> runPage() override
    {
        const bool isRemoteHeight = m_mode == MeasureMode::RemoteHeight;
        if (CAngleOffsetDlg(m_manager, isRemoteHeight, m_shots).DoModal() != CXGDialog::Ok)
            return std::nullopt;
        const bool isAtPrism = m_shots.nextHasDistance;
        return CLoadStr(isRemoteHeight ? (isAtPrism ? text::RemoteHeightAimAtPrism : text::RemoteHeightAim)
                                       : (isAtPrism ? text::AngleAimAtPrism : text::AngleAimAtPoint));
    }

private:
    OffsetShots m_shots;
};

} // namespace

std::unique_ptr<MeasureTool> makeAngleOffsetTool(CSetupManager &manager, MeasureMode mode)
{
    return std::make_unique<AngleOffsetTool>(manager, mode);
}
