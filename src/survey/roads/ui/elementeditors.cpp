#include "survey/roads/ui/elementeditors.h"

#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/roadsketch.h"
#include "text_survey_roads.h"

#include <cmath>

using enum PropertyGrid::Kind;

static const QString centreLineHelp = QStringLiteral("manual_entry_alignment_c_l.htm");

ElementEditor::ElementEditor(Workbench &bench, int title, const QString &helpPage, const RoadDraft *draft, int index)
    : PropertyPage(bench, CLoadStr(title), helpPage),
      m_draft(draft),
      m_impossibleText(text::RoadValuesMissing)
{
    if (!draft)
        return;
    m_stations = draft->road().stations();
    m_start = m_stations.distanceToInternal(draft->distanceBefore(index));
}

bool ElementEditor::run(std::vector<const CoordGeomType *> elements)
{
    m_elements = std::move(elements);
    if (!m_elements.front()->pieces().empty())
        m_solution = Solution::Solved;
    return DoModal() == Ok;
}

void ElementEditor::addRotation(const std::function<int()> &get, const std::function<void(int)> &set)
{
    grid().addChoice(text::RoadRotation,
        {{text::RoadClockwise, EnumClockwise::cw}, {text::RoadCounterClockwise, EnumClockwise::ccw}}, get, set);
}

void ElementEditor::showStation(int caption, const std::function<double()> &along)
{
    grid().addStation(m_stations, {caption, Station, [this, along] { return m_start + along(); }});
}

void ElementEditor::showPlace(int northingCaption, int eastingCaption, const std::function<PntXYZ()> &get)
{
    grid().add(PropertyGrid::Place{northingCaption, eastingCaption, get});
}

void ElementEditor::showStart(const CoordGeomType &element)
{
    showStation(text::RoadStartStation, [] { return 0; });
    showPlace(text::RoadStartNorthing, text::RoadStartEasting, [&element] { return planPlaceOf(element.getStart()); });
}

void ElementEditor::showEnd(const CoordGeomType &element)
{
    showPlace(text::RoadEndNorthing, text::RoadEndEasting, whenSolved([&element] { return endOf(element).place; }));
    grid().add({text::RoadEndDirection, Direction, whenSolved([&element] { return endOf(element).direction; })});
}

void ElementEditor::draw()
{
    const scene::Key segment = newDrawing();
    scene::Box box = m_draft ? sketchCentreLine(m_bench.model, segment, m_draft->centreLine()) : scene::Box();
    if (m_solution == Solution::Solved || !isEdited()) {
        const scene::Box own = sketchElements(m_bench.model, segment, m_elements);
        box = m_solution == Solution::Solved || box.isEmpty() ? own : box;
    }
    fitPlan(box);
}

QString ElementEditor::problem() const
{
    if (m_solution == Solution::Solved)
        return {};
    return CLoadStr(m_solution == Solution::Incomplete ? int(text::RoadValuesMissing) : m_impossibleText);
}

/// An element that was only viewed stays exactly as it is, even if it can't be computed.
void ElementEditor::OnOK()
{
    if (grid().commit())
        isEdited() ? PropertyPage::OnOK() : OnCancel();
}

// Lines

CLineEditor::CLineEditor(Workbench &bench, const RoadDraft &draft, int index)
    : ElementEditor(bench, text::RoadLineElement, centreLineHelp, &draft, index)
{
}

bool CLineEditor::SetLine(Line &line)
{
    m_line = &line;
    line.UpdateLengthAndDir();
    const auto setLength = [&line](double length) {
        line.setLength(length);
        line.ComputeFromStartDirection();
    };
    grid().add({text::RoadLength, Size, [&line] { return line.getLength(); }, setLength});
    grid().add({text::RoadDirection, Direction, [&line] { return line.getDir(); },
        [&line](double azimuth) {
            line.setDir(azimuth);
            line.ComputeFromStartDirection();
        }});
    grid().add(PropertyGrid::Place{text::RoadEndNorthing, text::RoadEndEasting,
        [&line] { return planPlaceOf(line.getEnd()); }, [this](const PntXYZ &place) { setEnd(place); }});
    grid().addStation(m_stations,
        {.caption = text::RoadEndStation,
            .kind = Station,
            .get = [this] { return m_start + m_line->getLength(); },
            .set = [this, setLength](double station) { setLength(station - m_start); },
            .refusal
            = [this](double station) { return station > m_start ? QString() : CLoadStr(text::RoadEndBeforeStart); }});
    if (!line.getEnd())
        line.setEnd(std::make_unique<End>());
    grid().addPoint(
        text::RoadEndPoint, [&line] { return line.getEnd()->getPntRef(); },
        [this](const QString &name) { return setEndPoint(name); });
    grid().addPoint(
        text::RoadStartPoint, [&line] { return line.getStart() ? line.getStart()->getPntRef() : QString(); }, {},
        [] { return false; });
    showStart(line);
    return run({&line});
}

void CLineEditor::solve() { m_solution = m_line->pieces().empty() ? Solution::Incomplete : Solution::Solved; }

void CLineEditor::setEnd(const PntXYZ &place)
{
    setPlanPlace(*m_line->getEnd(), place);
    m_line->resetValue_Length();
    m_line->UpdateLengthAndDir();
}

bool CLineEditor::setEndPoint(const QString &name)
{
    End &end = *m_line->getEnd();
    if (name.isEmpty()) {
        setPlanPlace(end, planPlaceOf(&end));
        end.resetValue_PntRef();
        return true;
    }
    if (!m_line->FindPoint(name))
        return false;
    end.setPntRef(name);
    m_line->resetValue_Length();
    m_line->UpdateLengthAndDir();
    return true;
}

// Spirals

CSpiralEditor::CSpiralEditor(Workbench &bench, const RoadDraft &draft, int index)
    : ElementEditor(bench, text::RoadSpiralElement, centreLineHelp, &draft, index)
{
    m_impossibleText = text::SpiralImpossible;
}

bool CSpiralEditor::SetSpiral(Spiral &spiral)
{
    m_spiral = &spiral;
    spiral.setDirStart(startOf(spiral).direction);
    if (spiral.getLength() > 0)
        m_solution = Solution::Impossible; // run() changes this if the spiral has a geometry
    const auto setStartRadius = [&spiral](double radius) {
        spiral.setRadiusStart(radius);
        if (isDefined(radius) && spiral.getRadiusEnd() == 0) // a new spiral that leads out of a curve
            spiral.setRadiusEndInfinite(true);
    };
    addRotation([&spiral] { return spiral.getRot(); }, [&spiral](int rotation) { spiral.setRot(rotation); });
    grid().add({text::SpiralStartRadius, SpiralRadius,
        [&spiral] { return spiral.radiusStartIsInfinite() ? HUGE_VAL : spiral.getRadiusStart(); }, setStartRadius});
    grid().add({text::SpiralEndRadius, SpiralRadius, [&spiral] { return spiral.getRadiusEnd(); },
        [&spiral](double radius) { spiral.setRadiusEnd(radius); }});
    grid().add({text::RoadLength, Size, [&spiral] { return spiral.getLength() > 0 ? spiral.getLength() : undefined; },
        [&spiral](double length) { spiral.setLength(length); }});
    grid().add({text::SpiralAngle, Angle,
        whenSolved([&spiral] { return std::abs(difazm(startOf(spiral).direction, endOf(spiral).direction)); })});
    showStart(spiral);
    grid().add({text::RoadStartDirection, Direction, [&spiral] { return spiral.getDirStart(); }});
    showStation(text::RoadEndStation, [&spiral] { return spiral.getLength(); });
    showEnd(spiral);
    showPlace(text::RoadPiNorthing, text::RoadPiEasting, whenSolved([&spiral] { return planPlaceOf(spiral.getPI()); }));
    return run({&spiral});
}

CSCSEditor::CSCSEditor(Workbench &bench, const RoadDraft &draft, int index)
    : ElementEditor(bench, text::TransitionTitle, centreLineHelp, &draft, index)
{
    m_impossibleText = text::TransitionImpossible;
}

bool CSCSEditor::SetSpiralCurveSpiral(Spiral &entry, Curve &curve, Spiral &exit)
{
    m_entry = &entry;
    m_curve = &curve;
    m_exit = &exit;
    addRotation([this] { return m_group.rotation; }, [this](int rotation) { m_group.rotation = rotation; });
    const auto addSize = [this](int caption, double &size) {
        grid().add({caption, Size, [&size] { return size; }, [&size](double value) { size = value; }});
    };
    addSize(text::TransitionEntryLength, m_group.entryLength);
    addSize(text::TransitionExitLength, m_group.exitLength);
    addSize(text::RoadRadius, m_group.radius);
    addSize(text::TransitionCurveLength, m_group.curveLength);
    showStart(entry);
    grid().add({text::RoadStartDirection, Direction, [&entry] { return entry.getDirStart(); }});
    showStation(text::TransitionCurveStation, [this] { return m_group.entryLength; });
    showPlace(text::TransitionCurveNorthing, text::TransitionCurveEasting,
        whenSolved([&curve] { return startOf(curve).place; }));
    showStation(text::TransitionExitStation, [this] { return m_group.entryLength + m_group.curveLength; });
    showPlace(
        text::TransitionExitNorthing, text::TransitionExitEasting, whenSolved([&exit] { return startOf(exit).place; }));
    showStation(
        text::RoadEndStation, [this] { return m_group.entryLength + m_group.curveLength + m_group.exitLength; });
    showEnd(exit);
    return run({&entry, &curve, &exit});
}
