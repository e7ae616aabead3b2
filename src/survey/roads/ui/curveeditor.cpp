#include "survey/roads/ui/curveeditor.h"

#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/workbench.h"
#include "text_survey_roads.h"
#include "units/surveyutility.h"

using enum PropertyGrid::Kind;

CCurveEditor::CCurveEditor(Workbench &bench, const RoadDraft *draft, int index)
    : ElementEditor(bench, draft ? int(text::RoadCurveElement) : int(text::CurveCalculatorTitle),
        QStringLiteral("curve_calculator.htm"), draft, index)
{
    m_impossibleText = text::CurveImpossible;
    if (draft)
        return;
    // Lengths are grid lengths here, but ground lengths in the other calculations.
    if (bench.job.scale.cogoCalc_getScaleFactor() != 1)
        SetSubtitle(CLoadStr(text::CurveOnGrid));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::CurveStoreEnd), QStringLiteral("geo-alt"));
    SetExtraButton(CLoadStr(text::CurveStoreCentre), QStringLiteral("bullseye"));
    SetDoneButton();
}

bool CCurveEditor::SetCurve(Curve &curve)
{
    m_curve = &curve;
    if (!curve.getStart() || !curve.getCenter() || !curve.getEnd())
        return false;
    curve.Validate();
    addGivenValues();
    grid().add({text::RoadChordDirection, Direction, whenSolved([&curve] { return curve.chordDir; })});
    grid().add({text::RoadTangent, Size, whenSolved([&curve] { return curve.getTangent(); })});
    grid().endGroup();
    addPoint(*curve.getCenter(), {text::RoadCentrePoint, text::RoadCentreNorthing, text::RoadCentreEasting},
        Curve::fromCenter);
    showStation(text::RoadStartStation, [] { return 0; });
    addPoint(
        *curve.getStart(), {text::RoadStartPoint, text::RoadStartNorthing, text::RoadStartEasting}, Curve::fromStart);
    // The centre determines the start direction.
    grid().add({text::RoadStartDirection, Direction, [&curve] { return curve.getDirStart(); },
        [&curve](double azimuth) { curve.setDirStart(azimuth); }, [this] { return !isGiven(Curve::fromCenter); }});
    showStation(text::RoadEndStation, whenSolved([&curve] { return curve.getLength(); }));
    addPoint(*curve.getEnd(), {text::RoadEndPoint, text::RoadEndNorthing, text::RoadEndEasting}, Curve::fromEnd);
    grid().add({text::RoadEndDirection, Direction, whenSolved([&curve] { return curve.getDirEnd(); })});
    showStation(text::RoadPiStation, whenSolved([&curve] { return curve.getTangent(); }));
    showPlace(text::RoadPiNorthing, text::RoadPiEasting, whenSolved([&curve] {
        return traversed(planPlaceOf(curve.getStart()), curve.getDirStart(), curve.getTangent());
    }));
    return run({&curve});
}

void CCurveEditor::addGivenValues()
{
    Curve &curve = *m_curve;
    QList<std::pair<int, int>> combinations;
    for (const CurveCombination &each : curveCombinations())
        combinations.append({each.caption, each.given});
    grid().addChoice(
        text::CurveGiven, combinations, [&curve] { return curve.calcMask; },
        [&curve](int given) { curve.calcMask = given; });
    addRotation([&curve] { return curve.getRot(); }, [&curve](int rotation) { curve.setRot(rotation); });

    const auto addAttribute = [&](int caption, PropertyGrid::Kind kind, int given, auto get, auto set) {
        addValue(caption, kind, given, std::bind_front(get, &curve), std::bind_front(set, &curve));
    };
    const auto addDegree = [&](int caption, int given, double &degree) {
        addValue(
            caption, Angle, given, [&degree] { return degree > 0 ? degree : undefined; },
            [&degree](double value) { degree = value; });
    };
    addAttribute(text::RoadRadius, Size, Curve::fromRadius, &Curve::getRadius, &Curve::setRadius);
    addAttribute(text::RoadArcLength, Size, Curve::fromLength, &Curve::getStoredLength, &Curve::setLength);
    addAttribute(text::RoadChord, Size, Curve::fromChord, &Curve::getChord, &Curve::setChord);
    addAttribute(text::RoadDelta, Angle, Curve::fromDelta, &Curve::getDelta, &Curve::setDelta);
    addDegree(text::RoadDegreeArc, Curve::fromDegArc, curve.degArc);
    addDegree(text::RoadDegreeChord, Curve::fromDegChord, curve.degChord);
}

void CCurveEditor::addValue(int caption, PropertyGrid::Kind kind, int given, const std::function<double()> &get,
    const std::function<void(double)> &set)
{
    const auto isEditable = [this, given] { return isGiven(given); };
    grid().add(
        {caption, kind, [this, isEditable, get] { return isEditable() ? get() : whenSolved(get)(); }, set, isEditable});
}

void CCurveEditor::addPoint(PointType &point, const PointCaptions &captions, int given)
{
    const auto isEditable = [this, given] { return given == Curve::fromStart ? !m_draft : isGiven(given); };
    const auto setPoint = [this, &point, given](const QString &name) {
        const auto found = m_bench.points.pointRecord(name);
        if (!found && !name.isEmpty())
            return false;
        if (found)
            setPlanPlace(point, *found);
        m_pointNames[given] = name;
        return true;
    };
    const auto place = [&point] { return planPlaceOf(&point); };
    grid().addPoint(
        captions.name, [this, given] { return m_pointNames.value(given); }, setPoint, isEditable);
    grid().add(PropertyGrid::Place{captions.northing, captions.easting,
        [this, given, place] { return isGiven(given) ? place() : whenSolved(place)(); },
        [this, &point, given](const PntXYZ &typed) {
            setPlanPlace(point, typed);
            m_pointNames.remove(given);
        },
        isEditable});
}

void CCurveEditor::solve()
{
    m_solution = solveCurve(*m_curve);
    for (const int point : {Curve::fromCenter, Curve::fromEnd})
        if (!isGiven(point))
            m_pointNames.remove(point);
}

void CCurveEditor::storePoint(const PointType &point)
{
    if (isUsable())
        storeComputedPoint(m_bench, planPlaceOf(&point), m_pointNames.values());
}

void CCurveEditor::OnOK() { m_draft ? ElementEditor::OnOK() : storePoint(*m_curve->getEnd()); }

void CCurveEditor::OnCommand(int) { storePoint(*m_curve->getCenter()); }

void ShowCurveCalculator(Workbench &bench)
{
    CurveQM curve;
    curve.Init();
    curve.setDirStart(0);
    for (PointType *point : std::initializer_list<PointType *>{curve.getCenter(), curve.getEnd()})
        setPlanPlace(*point, {});
    CCurveEditor(bench, nullptr).SetCurve(curve);
}
