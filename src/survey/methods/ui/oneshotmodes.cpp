// The methods that compute a point from each single shot.
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/perproject.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "survey/methods/linemethods.h"
#include "survey/methods/offsetshots.h"
#include "survey/methods/ui/manualdistancedlg.h"
#include "survey/methods/ui/modes.h"
#include "survey/methods/ui/signedfield.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_methods.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

namespace {

// ---- Distance offset

class CDistOffsetDlg : public CXGDialog {
public:
    struct Directions {
        bool radialPositive = true;
        bool sidewaysPositive = true;
        bool verticalPositive = true;
    };

    CDistOffsetDlg(const CSurveyUtility &units, Directions &directions, bool offsetsAsSeen)
        : m_units(units),
          m_radial(
              *form(), units, {text::DistRadial, text::DistForward, text::DistBackward}, directions.radialPositive),
          m_sideways(
              *form(), units, {text::DistSideways, text::DistRight, text::DistLeft}, directions.sidewaysPositive),
          m_vertical(*form(), units, {text::DistVertical, text::DistUp, text::DistDown}, directions.verticalPositive),
          m_view(form()->addCombo(CLoadStr(text::DistSeenFrom),
              {CLoadStr(text::DistFromInstrument), CLoadStr(text::DistFromPrism)}, offsetsAsSeen ? 0 : 1)),
          m_outcome(form()->addNote({}))
    {
        SetTitle(CLoadStr(text::DistOffsetTitle));
        SetOkButton(CLoadStr(text::DistUse));
        SetHelpPage(QStringLiteral("measurement_mode_distance_offset.htm"));
        setFirstField(&m_radial.length());
        const auto follow = [this](SignedField &field, double DistanceOffsets::*offset) {
            field.whenEdited([this, offset](double value) {
                m_offsets.*offset = value;
                showOutcome();
            });
        };
        follow(m_radial, &DistanceOffsets::further);
        follow(m_sideways, &DistanceOffsets::right);
        connect(m_view, &QComboBox::currentIndexChanged, this, [this] { showOutcome(); });
    }

    bool offsetsAsSeen() const { return m_view->currentIndex() == 0; }
    const DistanceOffsets &offsets() const { return m_offsets; }
    bool hasOpenEdit() const override { return true; } // the shot has not been stored anywhere

protected:
    void OnOK() override
    {
        if (!m_radial.readInto(m_offsets.further) || !m_sideways.readInto(m_offsets.right)
            || !m_vertical.readInto(m_offsets.up))
            return;
        m_offsets = fromInstrument();
        CXGDialog::OnOK();
    }
    void OnCancel() override
    {
        if (confirmDiscardMeasured(*this))
            CXGDialog::OnCancel();
    }

private:
    DistanceOffsets fromInstrument() const
    {
        return offsetsAsSeen() ? m_offsets : DistanceOffsets{0 - m_offsets.further, 0 - m_offsets.right, m_offsets.up};
    }

    // Shows where the point lies as seen from the instrument, since forward and right mean different things at the
    // instrument and at the prism.
    void showOutcome()
    {
        const auto [further, right, up] = fromInstrument();
        const auto length = [this](double offset) { return m_units.FormatDistance(std::abs(offset)); };
        m_outcome->setText(further == 0 && right == 0
                ? QString()
                : withSpacedUnits(
                    CLoadStr(text::DistOutcome)
                        .arg(length(further), CLoadStr(further < 0 ? text::DistOutcomeBefore : text::DistOutcomeBehind),
                            length(right), CLoadStr(right < 0 ? text::DistOutcomeLeft : text::DistOutcomeRight))));
    }

    const CSurveyUtility &m_units;
    SignedField m_radial;
    SignedField m_sideways;
    SignedField m_vertical;
    CComboEx *m_view;
    QLabel *m_outcome;
    DistanceOffsets m_offsets;
};

class DistanceOffsetTool : public SetupTool {
public:
    explicit DistanceOffsetTool(CSetupManager &manager)
        : SetupTool(manager, text::DistOffsetBar),
          m_directions(manager.bench().project, [] { return std::make_unique<CDistOffsetDlg::Directions>(); })
    {
    }
    bool enter() override { return m_manager.CheckSetupComplete(true); }
    bool take(const Reading &reading) override
    {
        bool &isAtInstrument = m_manager.station().station().GetProfile().UserAtInstrument;
        CDistOffsetDlg dialog(m_manager.bench().units, *m_directions, isAtInstrument);
        if (dialog.DoModal() != CXGDialog::Ok)
            return false;
        if (std::exchange(isAtInstrument, dialog.offsetsAsSeen()) != dialog.offsetsAsSeen())
            m_manager.bench().settings.save();
        const DistanceOffsets &offsets = dialog.offsets();
        TscStat how;
        how.method = TscStat::DistanceOffset;
        how.distanceOffsetShot = *reading.shot;
        how.offset = {.alongSight = offsets.further, .acrossSight = offsets.right, .vertical = offsets.up};
        return storeOffsetShot(m_manager, distanceOffsetShot(*reading.shot, offsets), how);
    }

private:
    PerProject<CDistOffsetDlg::Directions> m_directions;
};

// ---- Angles with a typed distance

class ManualDistanceTool : public SetupTool {
public:
    explicit ManualDistanceTool(CSetupManager &manager) : SetupTool(manager, text::ManualDistanceBar) { }
    Want want() const override { return {.quantity = Want::AnglesOnly, .needsSetup = true}; }
    bool take(const Reading &reading) override
    {
        CManualDistanceDlg dialog(CLoadStr(text::ManualDistanceTitle), CManualDistanceDlg::SlopeOrHorizontal,
            m_manager.bench().units, m_manager.station().station());
        if (dialog.DoModal() != CXGDialog::Ok)
            return false;
        const auto shot = shotWithDistance(
            *reading.shot, dialog.distance(), dialog.isSlope(), reductionRules(m_manager.bench().job));
        if (!shot)
            CPrompt(dialog.title()).ShowMessage(CLoadStr(text::MethodTooSteep));
        if (!shot || !storeOffsetShot(m_manager, *shot, {}))
            return false;
        m_manager.station().station().RestoreSight(); // with its distance, the sight has used up a height for one shot
        return true;
    }
};

// ---- Points on a wall

class CPlanarProjDlg : public CXGDialog {
public:
    explicit CPlanarProjDlg(Workbench &bench) : m_bench(bench)
    {
        SetTitle(CLoadStr(text::PlaneTitle));
        SetOkButton(CLoadStr(text::AnswerUse));
        SetHelpPage(QStringLiteral("measurement_mode_planar_projection.htm"));
        m_first = addPoint(text::PlaneFirst, text::PlanePickFirst, bench.job.station.referenceA);
        m_second = addPoint(text::PlaneSecond, text::PlanePickSecond, bench.job.station.referenceB);
        setFirstField(m_first);
    }

protected:
    void OnOK() override
    {
        const auto first = m_first->require();
        const auto second = first ? m_second->require() : std::nullopt;
        if (!second)
            return;
        if (!hasDirection({*first, *second}))
            return CPrompt(title()).ShowMessage(CLoadStr(text::MethodSamePoints));
        m_bench.job.station.referenceA = *first;
        m_bench.job.station.referenceB = *second;
        CXGDialog::OnOK();
    }

private:
    PointField *addPoint(int label, int pickCaption, const Pnt &point)
    {
        auto *field = addField<PointField>(*form(), CLoadStr(label), m_bench.units);
        field->setText(point.name);
        auto *pick = new CBtn(CLoadStr(pickCaption), QStringLiteral("map"));
        form()->addWidget(pick, true);
        connect(pick, &CBtn::clicked, this, [this, field, label] { pickInto(field, label); });
        return field;
    }
    void pickInto(PointField *field, int prompt)
    {
        m_bench.model.InsertSketchLine(openMethodSketch(m_bench), m_first->point().value_or(Pnt()),
            m_second->point().value_or(Pnt()), {.pattern = scene::LinePattern::Dashed});
        pickPointFor(m_bench, *field, CLoadStr(prompt));
    }

    Workbench &m_bench;
    PointField *m_first;
    PointField *m_second;
};

class PlanarTool : public SetupTool {
public:
    explicit PlanarTool(CSetupManager &manager) : SetupTool(manager, text::PlaneBar) { }
    Want want() const override { return {.quantity = Want::AnglesOnly, .needsSetup = true}; }
    bool enter() override { return m_manager.CheckSetupComplete(true) && RunPlanarProjection(); }
    bool take(const Reading &reading) override
    {
        Workbench &bench = m_manager.bench();
        TscStat how = bench.job.station;
        how.method = TscStat::VerticalPlane;
        const auto now = [&](const Pnt &point) { return bench.points.pointRecord(point.name); };
        const auto a = now(how.referenceA), b = now(how.referenceB);
        const auto station = bench.job.orientation.GetOccupiedPoint();
        const auto shot = a && b && station ? shotOntoPlane(*reading.shot, *station,
                              azimuthOfSight(bench, *reading.shot), *a, *b, reductionRules(bench.job))
                                            : std::nullopt;
        if (!shot)
            CPrompt(CLoadStr(text::PlaneTitle)).ShowMessage(CLoadStr(a && b ? text::PlaneMissed : text::PlaneGone));
        return shot && storeOffsetShot(m_manager, *shot, how);
    }

private:
    bool RunPlanarProjection()
    {
        const bool isChosen = CPlanarProjDlg(m_manager.bench()).DoModal() == CXGDialog::Ok;
        clearMethodSketch(m_manager.bench());
        if (!isChosen)
            m_manager.instruments().RestoreMeasureMode();
        return isChosen;
    }
};

} // namespace

std::unique_ptr<MeasureTool> makeDistanceOffsetTool(CSetupManager &manager)
{
    return std::make_unique<DistanceOffsetTool>(manager);
}

std::unique_ptr<MeasureTool> makeManualDistanceTool(CSetupManager &manager)
{
    return std::make_unique<ManualDistanceTool>(manager);
}

std::unique_ptr<MeasureTool> makePlanarTool(CSetupManager &manager) { return std::make_unique<PlanarTool>(manager); }
