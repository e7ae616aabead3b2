#include "survey/roads/ui/templatetool.h"

#include "document/lxdocqm.h"
#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/roadstations.h"
#include "survey/roads/ui/propertypage.h"
#include "survey/roads/ui/zoneeditor.h"
#include "survey/roads/workingcopy.h"
#include "survey/roads/zoneediting.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/theme/theme.h"

#include <QHBoxLayout>
#include <QSlider>

#include <cmath>

namespace {

constexpr int red = 1;

QWidget *rowOf(std::initializer_list<QWidget *> widgets)
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->setSpacing(Theme::gap);
    for (QWidget *widget : widgets) {
        widget->setMinimumHeight(Theme::smallestTarget);
        layout->addWidget(widget, 1);
    }
    return row;
}

bool changesAlongRoad(const Zone &zone)
{
    return !zone.zonewidth().isEmpty() || !zone.zoneslope().isEmpty()
        || (zone.hasValue_EndWidth() && zone.getEndWidth() != zone.getStartWidth())
        || VerticalValue::atEnd(zone).value != VerticalValue::atStart(zone).value;
}

} // namespace

CTemplateTool::CTemplateTool(Workbench &bench, ProjectRoads &roads, AlignmentQM &road)
    : ListPage(bench, {}, templateHelp),
      m_roads(roads),
      m_road(road),
      m_line(road),
      m_holder(&roads.design().gradeModels())
{
    SetOkButton(CLoadStr(text::RoadSaveButton));
    setEmptyText(text::TemplateNoZones);
    addSideButtons();
    addStationControls();
    m_add = addAction(text::RoadAddButton, [this] { addZone(); });
    m_edit = addAction(text::RoadEditButton, [this] { openSelected(); });
    m_atStation = addToggle(text::TemplateAtStation, false, [this] {
        m_stationControls->setVisible(m_atStation->isChecked());
        fill(currentZone());
    });
    addDrawingToggle(text::TemplateSectionButton);
    addAction(text::TemplateMoreButton, [this] { chooseCommand(); });
    setZone(CXGHeader::Keyboard, false); // a key pad for this one field would take half the room of the list
}

bool CTemplateTool::Open(GradeSurfaceQM *roadTemplate, const QString &name)
{
    m_stored = roadTemplate;
    roadTemplate ? deepCopy(m_template, *roadTemplate) : deepCopy(m_template, *newTemplate(name, m_road.getName()));
    SetTitle(CLoadStr(text::TemplateTitle).arg(name));
    setDistance(0);
    return DoModal() == Ok && isToStore();
}

void CTemplateTool::addSideButtons()
{
    const auto button = [this](int caption, int side) {
        auto *made = new CBtn(CLoadStr(caption), {});
        made->setCheckable(true);
        made->setAutoExclusive(true);
        made->setChecked(side == m_side);
        made->setFixedHeight(Theme::smallestTarget);
        connect(made, &CBtn::clicked, this, [this, side] {
            m_side = side;
            fill();
        });
        return made;
    };
    addControl(rowOf({button(text::TemplateLeft, -1), button(text::TemplateRight, 1)}));
}

// The station

void CTemplateTool::addStationControls()
{
    m_station = new StationField(m_bench.units, CEditEx::NoMode);
    m_slider = new QSlider(Qt::Horizontal);
    m_slider->setAccessibleName(CLoadStr(text::ProfileStation));
    const double start = m_line.stations().distanceToInternal(0);
    m_slider->setRange(int(std::floor(start)), int(std::ceil(start + m_line.length())));
    m_stationControls = rowOf({new FormField(CLoadStr(text::ProfileStation), m_station), m_slider});
    addControl(m_stationControls);
    m_stationControls->hide();
    connect(m_station, &QLineEdit::textEdited, this, &CTemplateTool::followTypedStation);
    connect(m_station, &QLineEdit::editingFinished, this, [this] {
        if (isVisible())
            takeTypedStation();
    });
    connect(m_slider, &QSlider::valueChanged, this,
        [this, start](int station) { setDistance(std::clamp(station - start, 0.0, m_line.length())); });
}

/// Shows the zones at the station while it is typed. While the text is no valid station, the list has no values,
/// because they would belong to another station.
void CTemplateTool::followTypedStation()
{
    const double distance = distanceOfStation(m_line.stations(), m_station->value().value_or(undefined));
    if (isDefined(distance))
        return showDistance(distance);
    showZones(selectedRow(), false);
    setNote({});
}

void CTemplateTool::takeTypedStation()
{
    const double distance = distanceOfStation(m_line.stations(), m_station->value().value_or(undefined));
    if (isDefined(distance))
        return setDistance(distance);
    FormField::of(m_station)->setError(true);
    setNote(m_station->value() ? CLoadStr(text::RoadStationLeftOut)
                               : CLoadStr(text::RoadEntryUnreadable).arg(m_station->text()));
}

void CTemplateTool::setDistance(double distance)
{
    m_station->setValue(m_line.stations().DistanceToStation(distance));
    showDistance(distance);
}

void CTemplateTool::showDistance(double distance)
{
    m_distance = distance;
    const QSignalBlocker quiet(m_slider);
    m_slider->setValue(int(m_line.stations().distanceToInternal(distance)));
    fill(currentZone());
}

std::optional<double> CTemplateTool::shownAt() const
{
    return m_atStation->isChecked() ? std::optional(m_line.stations().DistanceToStation(m_distance)) : std::nullopt;
}

// The list

QStringList CTemplateTool::textsOf(const Zone &zone) const
{
    const double internal = m_line.stations().distanceToInternal(m_distance);
    const double width = shownAt() ? zone.getWidthAtSta(internal) : zone.getStartWidth();
    const VerticalValue defined = VerticalValue::atStart(zone);
    return {zoneLabel(zone), lengthText(zone, std::abs(width)),
        percentText(shownAt() ? zone.getSlopeAtSta(internal) : defined.slope(width)),
        lengthText(zone, shownAt() ? zone.getRiseAtSta(internal) : defined.rise(width))};
}

void CTemplateTool::fill(const Zone *selected)
{
    const ZonesQM *zones = zonesOfSide(m_template, m_side);
    m_listed = zones ? zones->zonesByPriority() : std::vector<Zone *>();
    const double internal = m_line.stations().distanceToInternal(m_distance);
    const auto elsewhere
        = std::erase_if(m_listed, [internal](const Zone *zone) { return !zoneContainsStation(*zone, internal); });
    showZones(int(std::ranges::find(m_listed, selected) - m_listed.begin()));
    QStringList notes;
    if (zones && zones->sides().size() > 1)
        notes << CLoadStr(text::TemplateBothSides);
    if (elsewhere)
        notes << CLoadStr(text::TemplateZonesElsewhere).arg(m_station->text()).arg(elsewhere);
    setNote(notes.join(u' '));
}

void CTemplateTool::showZones(int selected, bool hasStation)
{
    QList<RowModel::Row> rows;
    for (const Zone *zone : m_listed)
        rows.append({.texts = hasStation ? textsOf(*zone) : QStringList{zoneLabel(*zone), {}, {}, {}}});
    showRows({m_side < 0 ? text::TemplateLeftZones : text::TemplateRightZones, text::ZoneWidthValue,
                 text::ZoneSlopeValue, text::TemplateRiseColumn},
        rows, selected);
}

Zone *CTemplateTool::currentZone() const { return selectedRow() >= 0 ? m_listed[std::size_t(selectedRow())] : nullptr; }

QString CTemplateTool::sideName() const { return CLoadStr(m_side < 0 ? text::TemplateLeft : text::TemplateRight); }

void CTemplateTool::showSelection()
{
    m_add->setEnabled(!shownAt());
    m_edit->setEnabled(currentZone() && !shownAt());
    fitDiagram(sketchTemplate(m_bench.model, newDrawing(), m_template, shownAt(), currentZone(), m_side));
}

// The map

void CTemplateTool::lookAtMap()
{
    const QString plan = CLoadStr(text::TemplateInPlan), space = CLoadStr(text::TemplateInSpace);
    const QString filled = CLoadStr(text::TemplateFilled);
    const int look = chooseEntry({plan, filled.arg(plan), space, filled.arg(space)});
    if (look < 0)
        return;
    showOnMap([&](scene::Key sketch) { return drawOnMap(sketch, look >= 2, look % 2 == 1); },
        [this] {
            m_template.ResetZones(m_bench.model);
            m_road.DrawStationLabels(m_bench.model, true);
        });
}

scene::Box CTemplateTool::drawOnMap(scene::Key sketch, bool isInSpace, bool isFilled)
{
    NDCModel &model = m_bench.model;
    if (!m_holder.segmentKey())
        m_holder.CreateNDCSegment({});
    m_template.BuildGraphics(model, isInSpace, isFilled);
    for (const ZonesQM *zones : m_template.zoneSets())
        for (const Zone *zone : zones->zone())
            if (zone->segmentKey())
                model.scene().attributes(zone->segmentKey()).facePattern
                    = zone == currentZone() ? scene::FacePattern::Hatched : scene::FacePattern::Solid;
    m_road.DrawStationLabels(model);

    const double station = m_line.stations().DistanceToStation(m_distance);
    const GradeSurfaceQM::Extents extents = m_template.ComputeSectionExtents(station);
    const auto left = m_line.PointAtDistance(m_distance, std::fmin(extents.left, 0));
    const auto right = m_line.PointAtDistance(m_distance, std::fmax(extents.right, 0));
    if (left && right)
        model.InsertSketchLine(sketch, {left->x, left->y}, {right->x, right->y}, {.weight = 2});
    if (const auto built = m_template.BuildCrossSection(station, false); built.surface && isInSpace)
        built.surface->DrawSection(model, model.CreateLineStyleSegment(sketch, {.colour = red, .weight = 3}));
    return model.scene().extents(m_road.segmentKey());
}

// Editing

void CTemplateTool::changed(const Zone *selected)
{
    m_isEdited = true;
    fill(selected);
}

void CTemplateTool::addZone()
{
    ZonesQM &zones = ensureZonesOfSide(m_template, m_side);
    const StationNumbers &stations = m_line.stations();
    Zone *zone = appendZone(zones, CLoadStr(text::TemplateProposedZone).arg(zones.zone().size() + 1),
        stations.distanceToInternal(0), stations.distanceToInternal(m_line.length()));
    edit(*zone) ? changed(zone) : zones.zone().remove(zone);
}

/// Edits one zone. A value that is entered here applies from the start to the end of the zone.
bool CTemplateTool::edit(Zone &zone)
{
    using enum PropertyGrid::Kind;
    RowEditor editor(m_bench, CLoadStr(text::TemplateZoneTitle), templateHelp,
        [&](scene::Key segment) { return sketchTemplate(m_bench.model, segment, m_template, {}, &zone, m_side); });
    editor.remark = [&] { return changesAlongRoad(zone) ? CLoadStr(text::TemplateZoneVaries) : QString(); };
    PropertyGrid &grid = editor.grid();
    const auto type = [&] { return VerticalValue::atStart(zone).type; };
    const auto given = [&](int wanted) { return VerticalValue::atStart(zone).as(wanted, zone.getStartWidth()); };
    const auto setVertical = [&](const VerticalValue &value) { VerticalValue::set(zone, value, value); };
    const auto addVertical = [&](int caption, PropertyGrid::Kind kind, int wanted) {
        grid.add({.caption = caption,
            .kind = kind,
            .get = [=] { return given(wanted).value; },
            .set =
                [=, &zone](double value) {
                    zone.zoneslope().clear();
                    setVertical({value, wanted});
                },
            .isEditable = [=] { return type() == wanted; },
            .isRise = true});
    };
    grid.add({text::ZoneWidthValue, Width, [&] { return zone.getStartWidth(); },
        [&](double width) {
            zone.zonewidth().clear();
            zone.setStartWidth(width);
            zone.setEndWidth(width);
        }});
    addVertical(text::ZoneSlopeValue, Slope, EnumZoneVertType::slope);
    addVertical(text::ZoneRiseValue, Coordinate, EnumZoneVertType::vertDistance);
    addVerticalType(grid, type, [&](int wanted) { setVertical(given(wanted)); });
    grid.addName(
        text::ZoneName, [&] { return zone.getName(); }, [&](const QString &name) { zone.setName(name); });
    const bool isTaken = editor.edit(zone);
    m_isEdited |= isTaken && editor.isEdited();
    return isTaken;
}

void CTemplateTool::openSelected()
{
    if (Zone *zone = currentZone(); !shownAt() && edit(*zone))
        fill(zone);
}

void CTemplateTool::chooseCommand()
{
    const struct {
        int caption;
        bool needsZone;
        std::function<void()> run;
    } commands[] = {
        {text::TemplateZoneDetails, true, [this] { editAlongRoad(); }},
        {text::TemplateMoveUp, true, [this] { moveZone(-1); }},
        {text::TemplateMoveDown, true, [this] { moveZone(1); }},
        {text::TemplateCopyToRight, false, [this] { copySide(-1); }},
        {text::TemplateCopyToLeft, false, [this] { copySide(1); }},
        {text::TemplateDeleteZone, true, [this] { deleteZone(); }},
        {text::TemplateDeleteAll, false, [this] { deleteAll(); }},
        {text::TemplateOnMap, false, [this] { lookAtMap(); }},
    };
    QStringList captions;
    for (const auto &command : commands)
        captions << CLoadStr(command.caption);
    const int chosen = chooseEntry(captions);
    if (chosen >= 0)
        commands[chosen].needsZone && !currentZone() ? tell(CLoadStr(text::TemplateNoZoneChosen))
                                                     : commands[chosen].run();
}

void CTemplateTool::editAlongRoad()
{
    if (Zone *zone = currentZone(); CZoneEditorDlg(m_bench, m_template, m_side).Open(*zone))
        changed(zone);
}

void CTemplateTool::moveZone(int rows)
{
    const int other = selectedRow() + rows;
    if (other < 0 || other >= int(m_listed.size()))
        return;
    swapPriorities(*currentZone(), *m_listed[std::size_t(other)]);
    changed(currentZone());
}

void CTemplateTool::copySide(int from)
{
    const ZonesQM &source = ensureZonesOfSide(m_template, from);
    ZonesQM &target = ensureZonesOfSide(m_template, -from);
    if (!target.zone().isEmpty()
        && !CPrompt(CLoadStr(text::TemplateCopyTitle))
                .confirmAction(CLoadStr(from < 0 ? text::TemplateReplaceRight : text::TemplateReplaceLeft),
                    text::TemplateReplaceButton, text::RoadKeepButton))
        return;
    copyZones(source, target);
    changed();
}

void CTemplateTool::deleteZone()
{
    Zone *zone = currentZone();
    if (!confirmDelete(CLoadStr(text::TemplateDeleteZone),
            CLoadStr(text::TemplateDeleteQuestion).arg(sideName(), zoneLabel(*zone))))
        return;
    zonesOfSide(m_template, m_side)->zone().remove(zone);
    changed();
}

void CTemplateTool::deleteAll()
{
    if (!confirmDelete(CLoadStr(text::TemplateDeleteAll), CLoadStr(text::TemplateDeleteAllQuestion).arg(sideName())))
        return;
    ensureZonesOfSide(m_template, m_side).zone().clear();
    changed();
}

void CTemplateTool::OnOK()
{
    if (!isToStore() || succeeds(m_roads.store(m_stored, m_template)))
        ListPage::OnOK();
}
