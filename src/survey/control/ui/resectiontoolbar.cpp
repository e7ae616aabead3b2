#include "drawing/ndcmodel.h"
#include "instrument/instruments.h"
#include "instrument/unsavedwork.h"
#include "job/renamedpoint.h"
#include "points/ui/editpoints.h"
#include "points/ui/pointcontext.h"
#include "shell/report.h"
#include "shell/ui/tools/toolbar.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/control/ui/controlmode.h"
#include "survey/control/ui/resectiondlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_setup.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"

static void exchange(UnsavedWork &work, ResectionObs &sight)
{
    work.field("point", sight.point);
    work.field("shot", sight.shot);
    work.field("useAsReference", sight.useAsReference);
    work.field("useForPosition", sight.useForPosition);
    work.field("useForElevation", sight.useForElevation);
}

namespace {

/// Returns a report of the station with the residuals of each sight, so that others can judge it.
QString resectionReport(const CResection &resection, const Pnt &station, const CSurveyUtility &units)
{
    Report report(units, CLoadStr(text::ResectionTitle));
    report.point(CLoadStr(text::SetupOccupied), station)
        .distance(CLoadStr(text::SetupInstrumentHeight), resection.instrumentHeight)
        .line(resection.message);
    for (const ResectionObs &sight : resection.observations) {
        if (!sight.isUsed())
            continue;
        QStringList misses;
        const auto add = [&misses](int column, const QString &miss) {
            if (!miss.isEmpty())
                misses << CLoadStr(column) + u' ' + miss;
        };
        add(text::ResectionColumnAngle, units.FormatAngle(sight.angleResidual));
        add(text::ResectionColumnDistance, units.FormatDistance(sight.distanceResidual));
        add(text::ResectionColumnHeight, units.FormatDistance(sight.heightResidual));
        report.value(resection.nameOf(sight), misses.join(QStringLiteral(", ")));
    }
    return report.text();
}

/// Asks for the known point that is measured next, and shows the station that results from the sights so far.
class CResectionToolbar : public ToolBar {
public:
    static constexpr BarMode barMode = ResectionMode;

    explicit CResectionToolbar(Workbench &bench)
        : ToolBar(bench, barMode),
          m_manager(bench.subjects.get<CSetupManager>()),
          m_status(new CStaticEx)
    {
        m_status->setTextFormat(Qt::PlainText);
        addRow(m_status);
        m_point = addField<PointField>(CLoadStr(text::ResectionKnownPoint));
        m_height = addField<DistanceField>(CLoadStr(text::SetupInstrumentHeight));
        breakRow();
        m_accept = addStoreButton(CLoadStr(text::ResectionAccept));
        m_list = addButton(CLoadStr(text::ResectionSights), "table", Observations);
        addDoneButton();
        connect(&bench.points, &CSvPnts::pointsChanged, this, [this](const std::vector<PointEvent> &events) {
            eachRenamed(events, [this](const QString &from, const QString &to) {
                for (ResectionObs &sight : m_resection.observations) {
                    if (sight.point.name == from)
                        sight.point.name = to;
                }
                refresh();
            });
        });
    }

    void Activate()
    {
        m_resection.RemoveAll();
        m_point->clear();
        open();
    }

    bool HasPoint() const { return m_point->point().has_value(); }
    QString pointName() const { return m_point->name(); }
    int sightCount() const { return m_resection.GetCount(); }
    void exchange(UnsavedWork &work)
    {
        work.field("sights", m_resection.observations);
        work.field("isReferenceChosen", m_resection.isReferenceChosen);
        double height = m_height->value().value_or(undefined);
        work.field("instrumentHeight", height);
        if (work.isReading())
            m_height->setValue(height);
    }

    void AddObservation(const Shot &shot)
    {
        if (const auto point = m_point->point())
            m_resection.AddObservation(*point, shot);
        m_point->clear();
        m_point->setFocus();
        refresh();
    }

protected:
    Outcome recompute(scene::Key sketch) override
    {
        const QString missingPoint = followPoints();
        m_resection.instrumentHeight = m_height->value().value_or(undefined);
        m_resection.Compute(reductionRules(m_bench.job));
        const QString problem = !missingPoint.isEmpty() ? CLoadStr(text::ResectionPointGone).arg(missingPoint)
            : !m_height->value()                        ? CLoadStr(text::ResectionNeedsHeight)
            : m_resection.usedPoints().size() == 1      ? CLoadStr(text::ResectionOneMore)
                                                        : QString();
        const bool canAccept = m_resection.result && problem.isEmpty();
        m_status->setText(problem.isEmpty() ? m_resection.message : problem);
        const bool hasBegun = missingPoint.isEmpty() && m_resection.GetCount() < 2;
        const bool isGood = canAccept && m_resection.isWithin(limit());
        m_status->SetTextColor(isGood ? Tone::Good : hasBegun ? Tone::Text : Tone::Bad);
        m_accept->setRole(isGood ? CBtn::Primary : CBtn::Plain);
        m_list->setEnabled(m_resection.GetCount() > 0);
        DrawResection(sketch);
        const QString next = HasPoint() ? pointName() : QString();
        if (std::exchange(m_next, next) != next)
            emit m_manager.instruments().changed();
        return {.canStore = canAccept};
    }

    void store() override { OnAccept(); }
    void run(int) override { CResectionDlg(m_resection, reductionRules(m_bench.job), limit()).ShowObservations(); }

    bool mayEnd() override { return m_manager.instruments().confirmLeaveMode(); }
    void ended() override
    {
        if (m_manager.instruments().mode() == MeasureMode::Resection)
            m_manager.instruments().RestoreMeasureMode();
    }

private:
    enum Command { Observations = FirstOwnCommand };

    /// Returns the limit for the distance to a backsight.
    double limit() const
    {
        return m_bench.units.fromMetres(m_manager.station().station().GetProfile().ToleranceDistance);
    }

    /// Updates the known points from the project. Returns the name of a deleted one that is still needed, otherwise an
    /// empty text.
    QString followPoints()
    {
        QString missingPoint;
        for (ResectionObs &observation : m_resection.observations) {
            if (const auto point = m_bench.points.pointRecord(observation.point.name))
                observation.point = *point;
            else if (observation.isUsed() || observation.useAsReference)
                missingPoint = observation.point.name;
        }
        return missingPoint;
    }

    void DrawResection(scene::Key sketch)
    {
        NDCModel &model = m_bench.model;
        const Pnt station = m_resection.GetStationPoint();
        if (m_resection.result)
            model.MarkPosition(sketch, station, Mark::Station);
        for (const ResectionObs &known : m_resection.usedPoints()) {
            if (m_resection.result)
                model.InsertSketchLine(sketch, station, known.point,
                    {.pattern = scene::linePattern(known.useForPosition ? u"----" : u"- - "), .weight = 2});
            else
                model.InsertSketchMarker(sketch, known.point, scene::Colour::Soft, QStringLiteral("(*)"), 4);
        }
        if (const auto next = m_point->point())
            model.InsertSketchMarker(sketch, *next, scene::Colour::Accent, QStringLiteral("(*)"), 4);
    }

    void OnAccept()
    {
        const CResection accepted = m_resection; // a copy, because storing the station refreshes the toolbar
        CDlgEditPnts dialog(m_bench.pointContext);
        dialog.SetSubtitle(CLoadStr(text::ResectionStation));
        dialog.writeRecords = [&](RawWriter &records, const Pnt &point) {
            accepted.writeRecords(records, m_bench.units);
            records.WriteStorePoint(point);
        };
        Pnt station = accepted.GetStationPoint();
        if (dialog.DoModal(station, PointOrigin::measuredAuxiliary()) != CXGDialog::Ok)
            return;
        AppendCogoHistory(m_bench, resectionReport(accepted, station, m_bench.units));
        m_height->clear(); // the next free station has another instrument height
        m_manager.ClearOrientation(); // the instrument stands on the new point, whatever follows
        end();
        const ResectionObs *reference = accepted.FindReference();
        if (!reference || reference->point.name == station.name)
            return;
        SetupRecord setup{.orientation = COrientate(&m_bench.points)};
        setup.orientation.SetOccupiedPoint(station.name);
        setup.orientation.SetBacksightPoint(reference->point.name);
        setup.orientation.instrumentHeight = accepted.instrumentHeight;
        setup.orientation.heightSet = true;
        setup.orientation.backsightShot = reference->shot;
        setup.orientation.observationSet = true;
        const auto review
            = m_manager.ReviewSetup(setup, {.hasLeftBacksight = reference != &accepted.observations.back()});
        if (review == CSetupManager::MeasureAgain || review == CSetupManager::Failed)
            m_manager.awaitBacksight(setup);
    }

    CSetupManager &m_manager;
    CResection m_resection;
    CStaticEx *m_status;
    PointField *m_point;
    DistanceField *m_height;
    CBtn *m_accept;
    CBtn *m_list;
    QString m_next; // known point to be measured
};

class ResectionTool : public SetupTool {
public:
    explicit ResectionTool(CSetupManager &manager) : SetupTool(manager, text::ResectionTitle) { }
    QString caption() const override
    {
        return m_quantity == Want::AnglesOnly ? CLoadStr(text::ResectionBarAngles) : SetupTool::caption();
    }
    Want want() const override { return {.quantity = m_quantity, .least = Want::CircleReading}; }
    bool enter() override
    {
        m_quantity = Want::AnglesAndDistance;
        bar().Activate();
        return true;
    }
    void leave() override
    {
        if (isOpen())
            bar().end();
    }
    bool isReady() const override { return isOpen() && bar().HasPoint(); }
    QString unstored() const override { return isOpen() ? shotsText(bar().sightCount()) : QString(); }
    bool take(const Reading &reading) override
    {
        bar().AddObservation(*reading.shot);
        return true;
    }
    void exchange(UnsavedWork &work) override
    {
        bar().exchange(work);
        if (work.isReading())
            bar().open();
    }
    std::vector<Choice> choices() override { return quantityChoices(m_quantity, endChoice(text::ControlEnd)); }
    QString helpPage() const override { return QStringLiteral("measurement_mode_resection.htm"); }

private:
    bool isOpen() const { return m_manager.bench().frame.isOpen(ResectionMode); }
    CResectionToolbar &bar() const { return ToolBar::of<CResectionToolbar>(m_manager.bench()); }

    Want::Quantity m_quantity = Want::AnglesAndDistance;
};

} // namespace

std::unique_ptr<MeasureTool> makeResectionTool(CSetupManager &manager)
{
    return std::make_unique<ResectionTool>(manager);
}
