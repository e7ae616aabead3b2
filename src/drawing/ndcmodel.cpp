#include "drawing/ndcmodel.h"

#include "drawing/mappalette.h"
#include "foundation/geometry/cogocalc.h"

#include <utility>

using scene::Colour;

NDCModel::NDCModel() { Flush(); }

void NDCModel::Flush()
{
    m_scene.clear(m_scene.root());
    m_scene.setPalette(mapPalette());
    m_stylesKey = m_scene.segment(m_scene.root(), "style library");
    m_libraryKey = m_scene.segment(m_scene.root(), "include library");
    m_scene.attributes(m_stylesKey).isHidden = m_scene.attributes(m_libraryKey).isHidden = true;
    m_sceneKey = m_scene.segment(m_scene.root(), "scene");
    m_modelKey = m_scene.segment(m_sceneKey, "model");
    m_workareaKey = m_scene.segment(m_sceneKey, "workarea");
    m_scene.attributes(m_sceneKey).setSelectable(scene::Everything, false);
    m_scene.attributes(m_modelKey).setSelectable(scene::Geometry, true);
    m_breakLines = nullptr;
    RestartInk();
    buildStyles();
}

void NDCModel::buildStyles()
{
    scene::Attributes &plain = m_scene.attributes(StyleKey({"fcode", "nocode"}));
    plain.markerSymbol = scene::markerSymbol(u".");
    plain.colour(scene::Markers | scene::Lines | scene::Edges, Colour::Foreground);
    plain.markerSize = 0.5;
    scene::Attributes &layer = m_scene.attributes(StyleKey({"layers", "0"}));
    layer = plain;
    layer.markerSymbol = scene::markerSymbol(u"x");
    m_scene.attributes(StyleKey({"mapfont"})).font = scene::Font{.pixels = 16};

    scene::Attributes &workarea = m_scene.attributes(m_workareaKey);
    workarea.colour(scene::Geometry, Colour::Accent);
    workarea.colour(scene::Texts, Colour::Foreground);
    workarea.markerSymbol = scene::markerSymbol(u"()");
    workarea.markerSize = 0.5;
    workarea.alignment = scene::alignment(u"<v");
    m_scene.setStyle(m_workareaKey, StyleKey({"mapfont"}));
}

NDCModel::Key NDCModel::StyleKey(std::initializer_list<QString> path) { return m_scene.segment(m_stylesKey, path); }
NDCModel::Key NDCModel::LibraryKey(std::initializer_list<QString> path) { return m_scene.segment(m_libraryKey, path); }

void NDCModel::SetViewResolution(int steps) { m_viewResolution = std::clamp(steps, 1, 96); }

void NDCModel::CaptureBreakLines(BreakLineReceiver receiver) { m_breakLines = std::move(receiver); }

void NDCModel::capture(std::span<const PntXYZ> line)
{
    for (std::size_t i = 0; i < line.size(); ++i)
        m_breakLines(line[i], i == 0);
}

void NDCModel::RestartInk() { m_ink = {}; }

NDCModel::Key NDCModel::InsertInk(Key segment, const PntXYZ &vertex)
{
    const bool goesOn = m_ink.segment == segment && (m_breakLines || m_scene.exists(m_ink.line));
    const auto isSame = [](double a, double b) { return (std::isnan(a) && std::isnan(b)) || std::abs(a - b) <= 0.001; };
    if (goesOn && isSame(vertex.x, m_ink.last.x) && isSame(vertex.y, m_ink.last.y) && isSame(vertex.z, m_ink.last.z))
        return 0;
    if (m_breakLines) {
        m_breakLines(vertex, !goesOn);
        m_ink = {segment, 0, vertex};
        return 0;
    }
    Key line = m_ink.line;
    if (!goesOn || !m_scene.append(line, scenePoint(vertex))) {
        const scene::Point first = scenePoint(vertex);
        line = m_scene.insertPolyline(segment, {&first, 1});
    }
    if (line)
        m_ink = {segment, line, vertex};
    return line;
}

NDCModel::Key NDCModel::InsertPolyline(Key segment, std::span<const PntXYZ> points)
{
    RestartInk();
    if (m_breakLines) {
        capture(points);
        return 0;
    }
    std::vector<scene::Point> line;
    line.reserve(points.size());
    for (const PntXYZ &p : points)
        line.push_back(scenePoint(p));
    return m_scene.insertPolyline(segment, line);
}

NDCModel::Key NDCModel::InsertLine(Key segment, const PntXYZ &from, const PntXYZ &to)
{
    const PntXYZ ends[] = {from, to};
    return InsertPolyline(segment, ends);
}

NDCModel::Key NDCModel::InsertMarker(Key segment, const PntXYZ &place)
{
    return m_scene.insertMarker(segment, scenePoint(place));
}

NDCModel::Key NDCModel::InsertText(Key segment, const PntXYZ &place, const QString &text)
{
    return m_scene.insertText(segment, scenePoint(place), text);
}

NDCModel::Key NDCModel::InsertCirclePnt(Key segment, const PntXYZ &first, const PntXYZ &second, const PntXYZ &third)
{
    return m_scene.insertCircle(segment, scenePoint(first), scenePoint(second), scenePoint(third));
}

NDCModel::Key NDCModel::InsertCurveArc(Key segment, const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end)
{
    if (isBent(start, middle, end))
        return m_scene.insertArc(segment, scenePoint(start), scenePoint(middle), scenePoint(end));
    const scene::Point line[] = {scenePoint(start), scenePoint(middle), scenePoint(end)};
    return m_scene.insertPolyline(segment, line);
}

NDCModel::Key NDCModel::InsertShell(Key segment, scene::Net faces)
{
    return m_scene.insertSurface(segment, std::move(faces));
}

NDCModel::Key NDCModel::InsertFigure(
    Key segment, std::span<const PntXYZ> run, const PntXYZ *before, const PntXYZ *after)
{
    if (run.size() < 2)
        return 0;
    return InsertPolyline(segment, smoothVertices(run, before, after, m_viewResolution));
}

NDCModel::Key NDCModel::InsertFigureArc(
    Key segment, const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay, bool *isCounterClockwise)
{
    return InsertFigureArcThrough(segment, start, middleOfArc(start, centre, end, isLongWay), end, isCounterClockwise);
}

NDCModel::Key NDCModel::InsertFigureArcThrough(
    Key segment, const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, bool *isCounterClockwise)
{
    if (!crds_xyDefined(start) || !crds_xyDefined(middle) || !crds_xyDefined(end))
        return 0;
    if (isCounterClockwise)
        *isCounterClockwise = IsArcCounterClockwise(start, end, middle);
    if (!m_breakLines)
        return InsertCurveArc(segment, start, middle, end);
    if (dist(start, middle) + dist(middle, end) >= 0.001)
        capture(arcVerticesThrough(start, middle, end));
    return 0;
}

bool NDCModel::IsArcCounterClockwise(const PntXYZ &start, const PntXYZ &end, const PntXYZ &middle)
{
    return difazm(azm(start, middle), azm(start, end)) < 0;
}
