#include "survey/roads/ui/profileeditor.h"

#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "survey/roads/profileediting.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/ui/propertypage.h"
#include "survey/roads/workingcopy.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"

using enum PropertyGrid::Kind;

namespace {

const QString profileHelp = QStringLiteral("manual_entry_vertical_profile.htm");

QString kindText(const ProfileElement &element)
{
    return CLoadStr(element.kind() == kindPVI      ? text::ProfilePvi
            : element.kind() == kindParaCurve      ? text::ProfileParabola
            : element.kind() == kindUnsymParaCurve ? text::ProfileTwoParabolas
                                                   : text::ProfileArc);
}

QString lengthsText(const ProfileElement &element)
{
    if (const auto curve = dynamic_cast<const ParaCurve *>(&element))
        return lengthText(element, curve->getLength());
    if (const auto two = dynamic_cast<const UnsymParaCurve *>(&element))
        return lengthText(element, two->getLengthIn()) + QStringLiteral(" + ")
            + lengthText(element, two->getLengthOut());
    const auto arc = dynamic_cast<const CircCurve *>(&element);
    return arc ? lengthText(element, arc->getLength()) : QString();
}

int indexOf(const ProfAlign &profile, const ProfileElement &element)
{
    const std::vector<ProfileElement *> all = profile.PVIElements().list();
    return int(std::ranges::find(all, &element) - all.begin());
}

} // namespace

CProfileEditor::CProfileEditor(Workbench &bench, ProjectRoads &roads, AlignmentQM &road)
    : ListPage(bench, {}, profileHelp),
      m_roads(roads),
      m_road(road),
      m_stations(road.stations()),
      m_holder(&road)
{
    SetOkButton(CLoadStr(text::RoadSaveButton));
    setEmptyText(text::RoadNoElements);
    m_add = addAction(text::RoadAddButton, [this] { addElement(nullptr); });
    m_insert = addAction(text::ProfileInsertButton, [this] { addElement(selectedElement()); });
    m_edit = addAction(text::RoadEditButton, [this] { openSelected(); });
    m_delete = addAction(text::RoadDeleteButton, [this] { deleteSelected(); });
    m_highLow = addToggle(text::ProfileHighLowButton, false, [this] { RefillGrid(); });
    addAction(text::ProfileQueryButton, [this] { query(); });
}

bool CProfileEditor::SetProfile(ProfAlignQM *profile, const QString &name)
{
    m_stored = profile;
    profile ? deepCopy(m_profile, *profile) : m_profile.setName(name);
    SetTitle(CLoadStr(text::ProfileTitle).arg(name));
    RefillGrid();
    return DoModal() == Ok && isToStore();
}

// The lists

QString CProfileEditor::stationAt(double distance) const
{
    return stationText(m_road, m_stations.DistanceToStation(distance));
}

void CProfileEditor::RefillGrid(int selected)
{
    m_highLow->isChecked() ? FillHighLowGrid() : FillElementGrid(selected);
}

void CProfileEditor::FillElementGrid(int selected)
{
    const ProfileGeometry geometry = m_profile.geometry();
    QList<RowModel::Row> rows;
    for (const ProfileElement *element : m_profile.PVIElements()) {
        const ProfileGeometry::Vertex &vertex = geometry.vertices()[std::size_t(rows.size())];
        const QString grade = isDefined(vertex.gradeIn) ? QString::number(100 * vertex.gradeIn, 'f', 4) : QString();
        rows.append({.texts = {kindText(*element), stationAt(vertex.distance), lengthText(m_road, vertex.elevation),
                         grade, lengthsText(*element)}});
    }
    showRows(
        {text::ProfileKindColumn, text::ProfileStation, text::ProfileElevation, text::ProfileGrade, text::RoadLength},
        rows, selected);
}

void CProfileEditor::FillHighLowGrid()
{
    QList<RowModel::Row> rows;
    for (const ProfileGeometry::KeyPoint &point : m_profile.geometry().KeyPoints())
        rows.append({.texts = {CLoadStr(point.isHigh ? text::ProfileHighPoint : text::ProfileLowPoint),
                         stationAt(point.distance), lengthText(m_road, point.elevation)}});
    showRows({text::ProfileKindColumn, text::ProfileStation, text::ProfileElevation}, rows, -1);
}

ProfileElement *CProfileEditor::selectedElement() const
{
    const int row = selectedRow();
    return row < 0 || m_highLow->isChecked() ? nullptr : m_profile.PVIElements().list()[std::size_t(row)];
}

void CProfileEditor::showSelection()
{
    const ProfileElement *element = selectedElement();
    const int row = selectedRow();
    if (row >= 0)
        m_distance = element ? m_stations.internalToDistance(element->getStation())
                             : m_profile.geometry().KeyPoints()[std::size_t(row)].distance;
    m_add->setEnabled(!m_highLow->isChecked());
    for (CBtn *button : {m_insert, m_edit, m_delete})
        button->setEnabled(element);
    fitDiagram(sketchProfile(m_bench.model, newDrawing(), m_profile, m_distance, element ? row : -1));
}

// Editing

void CProfileEditor::addElement(const ProfileElement *before)
{
    std::unique_ptr<ProfileElement> kinds[]
        = {std::make_unique<PVI>(), std::make_unique<ParaCurve>(), std::make_unique<UnsymParaCurve>()};
    const int kind = chooseEntry({kindText(*kinds[0]), kindText(*kinds[1]), kindText(*kinds[2])});
    if (kind < 0)
        return;
    auto &element = static_cast<ProfileElement &>(*insertChild(m_profile, before, std::move(kinds[kind])));
    if (!edit(element))
        m_profile.takeChild(&element);
}

/// Adds the grade, because plans often give grades. A typed grade sets the elevation.
void CProfileEditor::addGrade(PropertyGrid &grid, ProfileElement &element, int index)
{
    const auto vertex = [this](int number) { return m_profile.geometry().vertices()[std::size_t(number)]; };
    const auto rise = [=](double grade) { return grade / 100 * (vertex(index).distance - vertex(index - 1).distance); };
    grid.add({text::ProfileGradeToHere, Slope, [=] { return 100 * vertex(index).gradeIn; },
        [=, &element](double grade) { element.setElevation(vertex(index - 1).elevation + rise(grade)); },
        [=] { return index > 0 && isDefined(vertex(index - 1).distance + vertex(index - 1).elevation); },
        [=](double grade) { return isDefined(rise(grade)) ? QString() : CLoadStr(text::ProfileStationFirst); }});
}

void CProfileEditor::addLengths(PropertyGrid &grid, ProfileElement &element)
{
    const auto add = [&grid](int caption, auto *curve, auto get, auto set) {
        if (curve)
            grid.add({caption, Size, std::bind_front(get, curve), std::bind_front(set, curve)});
    };
    const auto two = dynamic_cast<UnsymParaCurve *>(&element);
    add(text::RoadLength, dynamic_cast<ParaCurve *>(&element), &ParaCurve::getLength, &ParaCurve::setLength);
    add(text::ProfileLengthIn, two, &UnsymParaCurve::getLengthIn, &UnsymParaCurve::setLengthIn);
    add(text::ProfileLengthOut, two, &UnsymParaCurve::getLengthOut, &UnsymParaCurve::setLengthOut);
    add(text::RoadRadius, dynamic_cast<CircCurve *>(&element), &CircCurve::getRadius, &CircCurve::setRadius);
}

bool CProfileEditor::edit(ProfileElement &element)
{
    const int index = indexOf(m_profile, element);
    const auto vertex = [this, index] { return m_profile.geometry().vertices()[std::size_t(index)]; };
    RowEditor editor(m_bench, kindText(element), profileHelp,
        [&](scene::Key segment) { return sketchProfile(m_bench.model, segment, m_profile, vertex().distance, index); });
    editor.grid().addStation(m_stations,
        {text::ProfileStation, Station, [&] { return element.getStation(); },
            [&](double station) { element.setStation(station); }});
    editor.grid().add({text::ProfileElevation, Coordinate, [&] { return element.getElevation(); },
        [&](double elevation) { element.setElevation(elevation); }});
    addGrade(editor.grid(), element, index);
    addLengths(editor.grid(), element);
    editor.check = [&] {
        const bool hasLengths = element.kind() == kindCircCurve || isDefined(vertex().lengthIn + vertex().lengthOut);
        return hasLengths && isDefined(element.getStation() + element.getElevation())
            ? QString()
            : CLoadStr(text::RoadValuesMissing);
    };
    if (!editor.edit(element))
        return false;
    if (editor.isEdited())
        updateArcLengthsAround(m_profile, index);
    m_isEdited |= editor.isEdited();
    RefillGrid(index);
    return true;
}

void CProfileEditor::openSelected()
{
    if (ProfileElement *element = selectedElement())
        edit(*element);
}

void CProfileEditor::deleteSelected()
{
    const ProfileElement *element = selectedElement();
    if (!confirmDelete(CLoadStr(text::RoadDeleteElementTitle),
            CLoadStr(text::ProfileDeleteQuestion)
                .arg(stationAt(m_distance), lengthText(m_road, element->getElevation()))))
        return;
    m_profile.takeChild(element);
    updateArcLengthsAround(m_profile, selectedRow());
    m_isEdited = true;
    RefillGrid();
}

void CProfileEditor::query()
{
    const ProfileGeometry geometry = m_profile.geometry();
    RowEditor page(m_bench, CLoadStr(text::ProfileQueryTitle), profileHelp,
        [this](scene::Key segment) { return sketchProfile(m_bench.model, segment, m_profile, m_distance, -1); });
    page.SetHeaderStyle(CancelOnly);
    page.SetDoneButton();
    page.grid().addStation(m_stations,
        {text::ProfileStation, Station, [this] { return m_stations.distanceToInternal(m_distance); },
            [this](double station) { m_distance = m_stations.internalToDistance(station); }});
    page.grid().add({text::ProfileElevation, Coordinate, [&] { return geometry.ElevationAtDistance(m_distance); }});
    page.check = [&] {
        return isDefined(geometry.ElevationAtDistance(m_distance)) ? QString() : CLoadStr(text::ProfileNoElevation);
    };
    page.DoModal();
    RefillGrid();
}

void CProfileEditor::OnOK()
{
    if (const auto fault = isToStore() ? checkProfile(m_profile) : std::nullopt) {
        m_highLow->setChecked(false);
        RefillGrid(fault->index);
        return tell(fault->text);
    }
    if (!isToStore() || succeeds(m_roads.store(m_road, m_stored, m_profile)))
        ListPage::OnOK();
}
