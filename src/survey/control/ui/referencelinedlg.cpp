#include "datamodel/xml/enumerations.h"
#include "foundation/pointnames.h"
#include "instrument/unsavedwork.h"
#include "mapview/ndcview.h"
#include "project/projectsession.h"
#include "shell/ui/tools/viewbars.h"
#include "survey/control/localstation.h"
#include "survey/control/ui/controlmode.h"
#include "survey/setup/ui/methodpage.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_setup.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QLabel>

namespace {

const QString referenceLineSketch = QStringLiteral("referenceline");

/// Points that are stored together with the set-up that uses them.
struct ComingPoints : PointSource {
    std::optional<Pnt> pointRecord(const QString &name) const override
    {
        for (const PointToStore &point : points) {
            if (point.record.name == name)
                return point.record;
        }
        return std::nullopt;
    }
    std::vector<PointToStore> points;
};

/// Asks for the direction and lengths of the line, and shows how well the measured marks fit.
class CReferenceLineDlg : public MethodPage {
public:
    enum Wish { MeasureFirst = 3, MeasureSecond };

    CReferenceLineDlg(CSetupManager &manager, ReferenceLine &line)
        : MethodPage(manager),
          m_bench(manager.bench()),
          m_line(line)
    {
        SetTitle(CLoadStr(text::RefLineTitle));
        SetHelpPage(QStringLiteral("reference-line.htm"));
        SetHeaderStyle(OkExtraCancel);
        SetOkButton(CLoadStr(text::RefLineAccept));
        SetExtraButton(CLoadStr(text::RefLineMap), QStringLiteral("map"));
        const auto icon = [](const Shot &shot) { return isDefined(shot.slope) ? "check-circle-fill" : "bullseye"; };
        m_marks = form()->addButtons({{CLoadStr(text::RefLineFirst), icon(line.firstShot)},
            {CLoadStr(text::RefLineSecond), icon(line.secondShot)}});
        connect(m_marks.first(), &CBtn::clicked, this, [this] { measure(MeasureFirst); });
        connect(m_marks.last(), &CBtn::clicked, this, [this] { measure(MeasureSecond); });
        addNumber<DistanceField>(text::SetupInstrumentHeight, line.instrumentHeight);
        addNumber<DirectionField>(text::RefLineDirection, line.lineDirection);
        addNumber<DistanceField>(text::RefLineToA, line.lengthToA);
        addNumber<DistanceField>(text::RefLineAB, line.lengthAB);
        addNumber<DistanceField>(text::RefLineFromB, line.lengthFromB);
        m_error = form()->addHeading({});
        UpdateResults();
    }

protected:
    void OnCommand(int) override
    {
        const scene::Key sketch = DrawReferenceLine();
        ToolBar::of<CMapViewBar>(m_bench).Activate();
        m_bench.map.ZoomToObject(sketch);
        m_bench.map.UpdateSafe();
    }

    void OnOK() override
    {
        if (!m_layout || !m_layout->station)
            return;
        ComingPoints coming;
        if (!namePoints(coming.points))
            return CPrompt(title()).ShowMessage(CLoadStr(text::RefLineNoNames));
        SetupRecord setup{.orientation = COrientate(&coming)};
        setup.orientation.SetOccupiedPoint(coming.points[0].record.name);
        setup.orientation.SetBacksightPoint(coming.points[1].record.name);
        setup.orientation.backsightShot = m_line.firstShot;
        setup.orientation.instrumentHeight = m_line.instrumentHeight;
        ComputeOrientationResult(setup, m_bench.job);
        const auto writePoints = [&](RawWriter &records) {
            for (const PointToStore &point : coming.points)
                records.WriteStorePoint(point.record);
            writeSights(records, m_line.instrumentHeight, m_line.firstShot, m_line.secondShot);
        };
        if (!m_manager.CommitSetup(setup, {coming.points, writePoints}))
            return;
        m_bench.project.nextPointId().SetNextPointIdText(coming.points.back().record.name);
        recordStationElevation(m_manager, m_line.firstShot, coming.points[1].record);
        CXGDialog::OnOK();
    }

private:
    template <class Field> void addNumber(int label, double &value)
    {
        auto *field = addField<Field>(*form(), CLoadStr(label), m_bench.units);
        field->setValue(value);
        m_fields.append(field);
        connect(field, &QLineEdit::textChanged, this, [this, field, &value] {
            value = field->value().value_or(undefined);
            UpdateResults();
        });
    }

    void measure(Wish mark)
    {
        double read = 0; // not used: the values are known already, and this only refuses invalid texts
        if (std::ranges::all_of(m_fields, [&read](TypedField *field) { return field->readOptionalInto(read); }))
            EndDialog(mark);
    }

    void UpdateResults()
    {
        m_layout = layOut(m_line, reductionRules(m_bench.job));
        const bool isSolved = m_layout && m_layout->station;
        const QString error = isSolved ? m_bench.units.FormatDistance(m_layout->lineError) : QString();
        m_error->setText(isSolved ? withSpacedUnits(CLoadStr(text::RefLineError).arg(error)) : QString());
        okButton()->setEnabled(isSolved);
        CBtn *next = isSolved ? okButton() : m_marks[isDefined(m_line.firstShot.slope)];
        setPrimaryButton(next);
        setFirstField(next);
        extraButton()->setEnabled(m_layout.has_value());
    }

    scene::Key DrawReferenceLine()
    {
        NDCModel &model = m_bench.model;
        const scene::Key sketch = model.OpenSketch(referenceLineSketch);
        for (const PntXYZ &place : {m_layout->pointA, m_layout->pointB})
            model.InsertSketchMarker(sketch, place, scene::Colour::Accent, QStringLiteral("(*)"), 3);
        model.InsertSketchLine(sketch, m_layout->firstPoint, m_layout->secondPoint, {.weight = 3});
        if (m_layout->station)
            model.MarkPosition(sketch, *m_layout->station, Mark::Station);
        return sketch;
    }

    bool namePoints(std::vector<PointToStore> &points) const
    {
        QString name = m_bench.project.nextPointId().GetNextPointIdString();
        for (const PntXYZ &place :
            {*m_layout->station, m_layout->firstPoint, m_layout->pointA, m_layout->pointB, m_layout->secondPoint}) {
            if ((!points.empty() && !CPntNames().IncrementName(name)) || !m_bench.points.MakeUniqueName(name))
                return false;
            // Stored as computed points, because their places follow from the line and not from the station.
            points.push_back({.record = Pnt(place), .origin = PointOrigin::computed({})});
            points.back().record.name = name;
        }
        return true;
    }

    Workbench &m_bench;
    ReferenceLine &m_line;
    std::optional<ReferenceLayout> m_layout;
    QList<TypedField *> m_fields;
    QList<CBtn *> m_marks;
    QLabel *m_error;
};

class ReferenceLineTool : public ControlMode {
public:
    explicit ReferenceLineTool(CSetupManager &manager)
        : ControlMode(manager, MeasureMode::ReferenceLine, text::RefLineTitle)
    {
    }
    bool enter() override
    {
        m_line = {};
        begin();
        return false;
    }
    void leave() override
    {
        ControlMode::leave();
        hideTopoBar(false);
        m_manager.bench().model.DeleteSketch(referenceLineSketch);
        m_manager.bench().map.UpdateSafe();
    }
    bool take(const Reading &reading) override
    {
        (m_isMeasuringSecond ? m_line.secondShot : m_line.firstShot) = *reading.shot;
        showDialogSoon();
        return true;
    }
    QString unstored() const override
    {
        return shotsText(isDefined(m_line.firstShot.slope) + isDefined(m_line.secondShot.slope));
    }
    void exchange(UnsavedWork &work) override
    {
        work.field("direction", m_line.lineDirection);
        work.field("toA", m_line.lengthToA);
        work.field("AB", m_line.lengthAB);
        work.field("fromB", m_line.lengthFromB);
        work.field("instrumentHeight", m_line.instrumentHeight);
        work.field("first", m_line.firstShot);
        work.field("second", m_line.secondShot);
    }
    std::vector<Choice> choices() override { return {dialogChoice(text::RefLineTitle), endChoice(text::ControlEnd)}; }

private:
    void showDialog() override
    {
        const int wish = CReferenceLineDlg(m_manager, m_line).DoModal();
        m_isMeasuringSecond = wish == CReferenceLineDlg::MeasureSecond;
        if (!m_isMeasuringSecond && wish != CReferenceLineDlg::MeasureFirst)
            return endMode();
        awaitShot(CLoadStr(m_isMeasuringSecond ? text::RefLineMeasureSecond : text::RefLineMeasureFirst));
        hideTopoBar(true);
    }

    void hideTopoBar(bool isHidden)
    {
        CMainFrame &frame = m_manager.bench().frame;
        frame.situation().hidesTopoBar = isHidden;
        frame.RecalcBars();
    }

    ReferenceLine m_line;
    bool m_isMeasuringSecond = false;
};

} // namespace

std::unique_ptr<MeasureTool> makeReferenceLineTool(CSetupManager &manager)
{
    return std::make_unique<ReferenceLineTool>(manager);
}
