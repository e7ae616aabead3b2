#include "drawing/ndcmodel.h"
#include "foundation/somenames.h"
#include "instrument/heldwork.h"
#include "instrument/instruments.h"
#include "job/points/ellipsoidalheight.h"
#include "job/renamedpoint.h"
#include "points/ui/editpoints.h"
#include "points/ui/pointdesk.h"
#include "project/projectcoordsys.h"
#include "shell/report.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/tools/toolbar.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/control/ui/controlmode.h"
#include "survey/control/ui/resectiondlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_control.h"
#include "text_setup.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/prompt.h"

static void exchange(HeldWork &work, ResectionObs &sight)
{
    work.field("point", sight.point);
    work.field("shot", sight.shot);
    work.field("useAsReference", sight.useAsReference);
    work.field("useForPosition", sight.useForPosition);
    work.field("useForElevation", sight.useForElevation);
}

namespace {

/// With what each sight lacks to fit, so that others can judge the station.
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

constexpr qsizetype namedInBar = 2; // more would take the map's room, and the page of the sights has them all

/// Names the known point that is measured next, and shows the station that the sights give so far.
class CResectionToolbar : public ToolBar {
public:
    static constexpr BarMode barMode = ResectionMode;

    explicit CResectionToolbar(Workbench &bench)
        : ToolBar(bench, barMode),
          m_manager(bench.subjects.get<CSetupManager>()),
          m_status(new CStaticEx),
          m_misfit(new CStaticEx)
    {
        for (CStaticEx *row : {m_status, m_misfit}) {
            row->setTextFormat(Qt::PlainText);
            addRow(row);
        }
        m_point = addField<KnownPointField>(CLoadStr(text::ResectionKnownPoint));
        m_height = addField<DistanceField>(CLoadStr(text::SetupInstrumentHeight));
        breakRow();
        addStoreButton(CLoadStr(text::ResectionAccept));
        m_list = addButton(CLoadStr(text::ResectionSights), "table", Observations);
        addDoneButton();
        connect(&bench.points, &CSvPnts::pointsChanged, this, [this](const std::vector<PointNews> &news) {
            eachRenamed(news, [this](const QString &from, const QString &to) {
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
    void exchange(HeldWork &work)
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
        if (const auto point = m_point->point()) {
            m_resection.AddObservation(*point, shot);
            m_resection.replaceMisfits(tolerance(), reductionRules(m_bench.job));
        }
        m_point->clear();
        m_point->setFocus();
        refresh();
    }

protected:
    Outcome recompute(scene::Key sketch) override
    {
        const QString gone = followPoints();
        m_resection.instrumentHeight = m_height->value().value_or(undefined);
        m_resection.Compute(reductionRules(m_bench.job));
        const QString problem = !gone.isEmpty()    ? CLoadStr(text::ResectionPointGone).arg(gone)
            : !m_height->value()                   ? CLoadStr(text::ResectionNeedsHeight)
            : m_resection.usedPoints().size() == 1 ? CLoadStr(text::ResectionOneMore)
                                                   : QString();
        const bool canAccept = m_resection.result && problem.isEmpty();
        m_status->setText(problem.isEmpty() ? m_resection.message : problem);
        const SightsFit fit = canAccept ? fitOfSights(namedInBar) : SightsFit();
        m_status->SetTextColor(!canAccept ? Tone::Bad : fit.isGood ? Tone::Good : Tone::Text);
        m_misfit->setText(fit.remark);
        m_misfit->SetTextColor(fit.isGood ? Tone::Text : Tone::Bad);
        m_misfit->setVisible(!fit.remark.isEmpty());
        m_list->setEnabled(m_resection.GetCount() > 0);
        DrawResection(sketch);
        const QString next = HasPoint() ? pointName() : QString();
        if (std::exchange(m_next, next) != next)
            emit m_manager.instruments().changed();
        return {.canStore = canAccept};
    }

    void store() override { OnAccept(); }
    void run(int) override
    {
        CResectionDlg(m_resection, reductionRules(m_bench.job), [this] {
            return fitOfSights(mostNames);
        }).ShowObservations();
    }

    bool mayEnd() override { return m_manager.instruments().mayLeaveMode(); }
    void ended() override
    {
        if (m_manager.instruments().mode() == MeasureMode::Resection)
            m_manager.instruments().RestoreMeasureMode();
    }

private:
    enum Command { Observations = FirstOwnCommand };

    /// Known points count as they are now. Returns the name of one that is needed and was deleted.
    QString followPoints()
    {
        QString gone;
        for (ResectionObs &observation : m_resection.observations) {
            if (const auto point = m_bench.points.pointRecord(observation.point.name))
                observation.point = *point;
            else if (observation.isUsed() || observation.useAsReference)
                gone = observation.point.name;
        }
        return gone;
    }

    double tolerance() const
    {
        const double metres = m_manager.station().station().GetProfile().ToleranceDistance;
        return m_bench.units.ConvertDistance(metres, unit::Metre, unit::Display);
    }

    std::vector<CResection::Misfit> misfits() const
    {
        return m_resection.misfits(tolerance(), reductionRules(m_bench.job));
    }

    /// Names so many of the sights beyond the tolerance, or of those that gave way to a better one.
    SightsFit fitOfSights(qsizetype most) const
    {
        const auto wrong = misfits();
        if (!wrong.empty())
            return {false, misfitText(wrong, most), wrong};
        QStringList replaced;
        for (const ResectionObs &sight : m_resection.observations) {
            if (m_resection.isReplaced(sight))
                replaced += m_resection.nameOf(sight);
        }
        return {true, replaced.isEmpty() ? QString() : CLoadStr(text::ResectionLeftOut).arg(shortList(replaced, most))};
    }

    /// Empty when all fit.
    QString misfitText(const std::vector<CResection::Misfit> &misfits, qsizetype most) const
    {
        if (misfits.empty())
            return {};
        QStringList sights, points;
        for (const CResection::Misfit &misfit : misfits) {
            const QString sight
                = misfit.sight ? CLoadStr(text::ResectionNthSight).arg(misfit.point).arg(misfit.sight) : misfit.point;
            sights += CLoadStr(text::ResectionMisfit).arg(sight, m_bench.units.FormatDistance(misfit.length));
            points += misfit.point;
        }
        if (sights.size() > most)
            sights = sights.first(most) << QStringLiteral("…");
        const QString last = points.takeLast();
        const QString remark = isDefined(misfits.front().length)
            ? CLoadStr(text::ResectionMisfits).arg(sights.join(QStringLiteral(", ")))
            : CLoadStr(text::ResectionDisagree).arg(someNames(points), last);
        return (QStringList(remark) + heightRemarks()).join(u' ');
    }

    /// An ellipsoidal height fits no elevation. To choose a geoid now would end the resection.
    QStringList heightRemarks() const
    {
        QStringList ellipsoidal;
        bool hasElevation = false;
        for (const ResectionObs &sight : m_resection.observations) {
            const CgPointQM *point = sight.useForElevation ? m_bench.points.FindPoint(sight.point.name) : nullptr;
            if (point && m_bench.points.ellipsoidal().contains(*point))
                ellipsoidal << sight.point.name;
            else if (point)
                hasElevation |= isDefined(point->getElevation());
        }
        if (ellipsoidal.isEmpty() || !hasElevation)
            return {};
        return {CLoadStr(text::ResectionEllipsoidal).arg(shortList(ellipsoidal, namedInBar))};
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
        if (const QString remark = misfitText(misfits(), mostNames); !remark.isEmpty()
            && CPrompt(CLoadStr(text::ResectionTitle))
                    .AskYesNo(remark + u' ' + CLoadStr(text::ResectionUseAnyway), 0, {},
                        CLoadStr(text::AnswerUseAnyway), CLoadStr(text::AnswerCancel))
                != 1)
            return;
        const CResection accepted = m_resection; // storing the station refreshes the bar
        CDlgEditPnts dialog(m_bench.pointDesk);
        dialog.SetSubtitle(CLoadStr(text::ResectionStation));
        dialog.writeRecords = [&](RawWriter &records, const Pnt &point) {
            accepted.writeRecords(records, m_bench.units);
            records.WriteStorePoint(point);
        };
        Pnt station = accepted.GetStationPoint();
        if (dialog.DoModal(station, PointOrigin::station(accepted.instrumentHeight)) != CXGDialog::Ok)
            return;
        AppendCogoHistory(m_bench, resectionReport(accepted, station, m_bench.units));
        m_height->clear(); // the next free station has its own
        if (m_manager.instruments().holdsOnly())
            return end();
        m_manager.ClearOrientation(); // the instrument stands on the new point, whatever follows
        end();
        const ResectionObs *reference = accepted.FindReference();
        if (!reference || reference->point.name == station.name)
            return;
        SetupRecord setup{.orientation = COrientate(&m_bench.points)};
        setup.orientation.SetOccupiedPoint(station.name);
        setup.orientation.restOn(accepted.control());
        setup.orientation.SetBacksightPoint(reference->point.name);
        setup.orientation.instrumentHeight = accepted.instrumentHeight;
        setup.orientation.heightSet = true;
        setup.orientation.backsightShot = reference->shot;
        setup.orientation.observationSet = true;
        setup.zeroByOthers = accepted.zeroWithoutReference();
        const auto review
            = m_manager.ReviewSetup(setup, {.hasLeftBacksight = reference != &accepted.observations.back()});
        if (review == CSetupManager::MeasureAgain || review == CSetupManager::Failed)
            m_manager.awaitBacksight(setup);
    }

    CSetupManager &m_manager;
    CResection m_resection;
    CStaticEx *m_status;
    CStaticEx *m_misfit;
    PointField *m_point;
    DistanceField *m_height;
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
    Want want() const override
    {
        return {.quantity = m_quantity,
            .least = Want::CircleReading,
            .of = QStringLiteral("known ") + (isOpen() ? bar().pointName() : QString())};
    }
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
    QString unstored() const override { return isOpen() ? shotsInWords(bar().sightCount()) : QString(); }
    bool take(const Reading &reading) override
    {
        bar().AddObservation(*reading.shot);
        return true;
    }
    void exchange(HeldWork &work) override
    {
        bar().exchange(work);
        if (work.isReading())
            bar().open();
    }
    std::vector<Choice> choices() override
    {
        std::vector<Choice> all = quantityChoices(m_quantity);
        all.push_back(endChoice(text::ControlEnd));
        return all;
    }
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
