#include "survey/roads/ui/zoneeditor.h"

#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/roadstations.h"
#include "survey/roads/ui/propertypage.h"
#include "survey/roads/workingcopy.h"
#include "survey/roads/zoneediting.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/forms/formfield.h"

using enum PropertyGrid::Kind;

namespace {

template <class T> std::vector<Element *> asElements(const ChildList<T> &children)
{
    const std::vector<T *> all = children.list();
    return {all.begin(), all.end()};
}

template <class T, class Get, class Set>
PropertyGrid::Number valueOf(int caption, PropertyGrid::Kind kind, T &element, Get get, Set set)
{
    return {caption, kind, std::bind_front(get, &element), std::bind_front(set, &element)};
}

} // namespace

void addVerticalType(PropertyGrid &grid, const std::function<int()> &get, const std::function<void(int)> &set)
{
    grid.addChoice(text::ZoneVerticalType,
        {{text::ZoneSlopeValue, EnumZoneVertType::slope}, {text::ZoneRiseValue, EnumZoneVertType::vertDistance}}, get,
        set);
}

CZoneEditorDlg::CZoneEditorDlg(Workbench &bench, const GradeSurfaceQM &roadTemplate, int side)
    : ListPage(bench, {}, templateHelp),
      m_template(roadTemplate),
      m_side(side),
      m_stations(roadTemplate.alignment()->stations()),
      m_roadEnd(m_stations.distanceToInternal(roadTemplate.alignment()->geometry().length())),
      m_page(new CComboEx)
{
    for (const int each : {Summary, Verticals, Widths, CutFill})
        m_page->AddItem(CLoadStr(text::ZoneSummaryPage), each);
    addControl(new FormField(CLoadStr(text::ZonePageChoice), m_page));
    connect(m_page, &QComboBox::activated, this, [this] { fill(); });
    setEmptyText(text::RoadNoElements);
    m_add = addAction(text::RoadAddButton, [this] { addElement(); });
    m_edit = addAction(text::RoadEditButton, [this] { openSelected(); });
    m_delete = addAction(text::RoadDeleteButton, [this] {
        Element *element = elements()[std::size_t(selectedRow())];
        const auto [start, end] = stationsOf(*element);
        deleteElements({element}, CLoadStr(text::ZoneDeleteElementQuestion).arg(stationAt(start), stationAt(end)));
    });
    m_deleteAll = addAction(
        text::TemplateDeleteAll, [this] { deleteElements(elements(), CLoadStr(text::ZoneDeleteElementsQuestion)); });
}

bool CZoneEditorDlg::Open(Zone &zone)
{
    m_zone = &zone;
    const std::unique_ptr<Zone> before = workingCopyOf(zone, zone.parent());
    SetTitle(CLoadStr(text::ZoneTitle).arg(zoneLabel(zone)));
    fill();
    if (DoModal() == Ok)
        return m_isEdited;
    swapContent(zone, *before);
    return false;
}

CZoneEditorDlg::Page CZoneEditorDlg::page() const { return Page(m_page->currentIndex()); }

std::vector<Element *> CZoneEditorDlg::elements() const
{
    switch (page()) {
    case Verticals:
        return asElements(m_zone->zoneslope());
    case Widths:
        return asElements(m_zone->zonewidth());
    case CutFill:
        return asElements(m_zone->zonecutfill());
    default:
        return {};
    }
}

std::pair<double, double> CZoneEditorDlg::stationsOf(const Element &element) const
{
    const auto of = [](const auto &range) { return std::pair(range.getStaStart(), range.getStaEnd()); };
    return page() == Verticals ? of(static_cast<const ZoneSlope &>(element))
        : page() == Widths     ? of(static_cast<const ZoneWidth &>(element))
                               : of(static_cast<const ZoneCutFill &>(element));
}

QString CZoneEditorDlg::stationAt(double internal) const
{
    return stationText(*m_zone, shownStation(m_stations, internal));
}

/// Draws the section at the end of an element; without one, as the zones are defined.
scene::Box CZoneEditorDlg::sketch(scene::Key segment, const Element *element) const
{
    const double station = element ? shownStation(m_stations, stationsOf(*element).second) : undefined;
    return sketchTemplate(
        m_bench.model, segment, m_template, isDefined(station) ? std::optional(station) : std::nullopt, m_zone, m_side);
}

// The lists

QList<RowModel::Row> CZoneEditorDlg::summaryRows() const
{
    const Zone &zone = *m_zone;
    const auto row = [](int caption, const QString &value) {
        return RowModel::Row{.texts = {CLoadStr(caption), value}};
    };
    const auto verticalRow = [&](const VerticalValue &vertical, int slopeCaption, int riseCaption) {
        return vertical.type == EnumZoneVertType::slope ? row(slopeCaption, percentText(vertical.value))
                                                        : row(riseCaption, lengthText(zone, vertical.value));
    };
    return {row(text::ZoneName, zone.getName()), row(text::ZonePriority, QString::number(zone.getPriority())),
        row(text::RoadStartStation, stationAt(zone.getStaStart())),
        row(text::ZoneStartWidth, lengthText(zone, zone.getStartWidth())),
        verticalRow(VerticalValue::atStart(zone), text::ZoneStartSlope, text::ZoneStartRise),
        row(text::RoadEndStation, stationAt(zone.getStaEnd())),
        row(text::ZoneEndWidth, lengthText(zone, zone.getEndWidth())),
        verticalRow(VerticalValue::atEnd(zone), text::ZoneEndSlope, text::ZoneEndRise)};
}

QStringList CZoneEditorDlg::textsOf(const Element &element) const
{
    const auto [start, end] = stationsOf(element);
    QStringList texts{stationAt(start), stationAt(end)};
    if (const auto width = dynamic_cast<const ZoneWidth *>(&element))
        return texts << lengthText(element, width->getStartWidth()) << lengthText(element, width->getEndWidth());
    if (const auto slopes = dynamic_cast<const ZoneCutFill *>(&element))
        return texts << percentText(slopes->getCutSlope()) << percentText(slopes->getFillSlope());
    const auto &slope = static_cast<const ZoneSlope &>(element);
    const VerticalValue first = VerticalValue::atStart(slope), last = VerticalValue::atEnd(slope);
    const double firstWidth = m_zone->getWidthAtSta(start), lastWidth = m_zone->getWidthAtSta(end);
    return texts << percentText(first.slope(firstWidth)) << percentText(last.slope(lastWidth))
                 << lengthText(element, first.rise(firstWidth)) << lengthText(element, last.rise(lastWidth));
}

void CZoneEditorDlg::fill(int selected)
{
    m_page->setItemText(Verticals, CLoadStr(text::ZoneVerticalsPage).arg(m_zone->zoneslope().size()));
    m_page->setItemText(Widths, CLoadStr(text::ZoneWidthsPage).arg(m_zone->zonewidth().size()));
    m_page->setItemText(CutFill, CLoadStr(text::ZoneCutFillPage).arg(m_zone->zonecutfill().size()));
    QList<RowModel::Row> rows;
    for (const Element *element : elements())
        rows.append({.texts = textsOf(*element)});
    constexpr int from = text::RoadStartStation, to = text::RoadEndStation;
    if (page() == Summary)
        showRows({0, 0}, summaryRows(), -1);
    else if (page() == Verticals)
        showRows({from, to, text::ZoneStartSlope, text::ZoneEndSlope, text::ZoneStartRise, text::ZoneEndRise}, rows,
            selected);
    else if (page() == Widths)
        showRows({from, to, text::ZoneStartWidth, text::ZoneEndWidth}, rows, selected);
    else
        showRows({from, to, text::ZoneCutSlope, text::ZoneFillSlope}, rows, selected);
}

void CZoneEditorDlg::showSelection()
{
    const Element *element = page() != Summary && selectedRow() >= 0 ? elements()[std::size_t(selectedRow())] : nullptr;
    m_add->setEnabled(page() != Summary);
    m_deleteAll->setEnabled(!elements().empty());
    m_edit->setEnabled(element);
    m_delete->setEnabled(element);
    fitDiagram(sketch(newDrawing(), element));
}

// Editing

/// Adds an element with the values of the zone, so that it changes nothing until other values are typed.
void CZoneEditorDlg::addElement()
{
    const auto append = [this]<class T>(const ChildList<T> &list) {
        T *range = list.append(std::make_unique<T>());
        range->setStaStart(m_zone->getStaStart());
        range->setStaEnd(m_zone->hasValue_StaEnd() ? m_zone->getStaEnd() : m_roadEnd);
        return range;
    };
    if (page() == Verticals) {
        VerticalValue::set(
            *append(m_zone->zoneslope()), VerticalValue::atStart(*m_zone), VerticalValue::atEnd(*m_zone));
    } else if (page() == Widths) {
        ZoneWidth *width = append(m_zone->zonewidth());
        width->setStartWidth(m_zone->getStartWidth());
        width->setEndWidth(m_zone->getEndWidth());
    } else {
        append(m_zone->zonecutfill());
    }
    Element *added = elements().back();
    if (!edit(*added)) {
        m_zone->takeChild(added);
        return;
    }
    m_isEdited = true;
    fill(int(elements().size()) - 1);
}

template <class Range> void CZoneEditorDlg::addStations(PropertyGrid &grid, Range &range)
{
    grid.addStation(
        m_stations, valueOf(text::RoadStartStation, Station, range, &Range::getStaStart, &Range::setStaStart));
    grid.addStation(m_stations, valueOf(text::RoadEndStation, Station, range, &Range::getStaEnd, &Range::setStaEnd));
}

void CZoneEditorDlg::addVerticals(PropertyGrid &grid, ZoneSlope &slope)
{
    const auto type = [&slope] { return VerticalValue::atStart(slope).type; };
    const auto valueAt = [this, &slope](bool isEnd, int wanted) {
        return isEnd ? VerticalValue::atEnd(slope).as(wanted, m_zone->getWidthAtSta(slope.getStaEnd()))
                     : VerticalValue::atStart(slope).as(wanted, m_zone->getWidthAtSta(slope.getStaStart()));
    };
    addVerticalType(grid, type,
        [&slope, valueAt](int wanted) { VerticalValue::set(slope, valueAt(false, wanted), valueAt(true, wanted)); });
    const auto add = [&](int caption, bool isEnd, int given) {
        const auto set = [&slope, valueAt, isEnd, given](double value) {
            const VerticalValue typed{value, given}, other = valueAt(!isEnd, given);
            VerticalValue::set(slope, isEnd ? other : typed, isEnd ? typed : other);
        };
        grid.add({.caption = caption,
            .kind = given == EnumZoneVertType::slope ? Slope : Coordinate,
            .get = [=] { return valueAt(isEnd, given).value; },
            .set = set,
            .isEditable = [=] { return type() == given; },
            .isRise = true});
    };
    add(text::ZoneStartSlope, false, EnumZoneVertType::slope);
    add(text::ZoneEndSlope, true, EnumZoneVertType::slope);
    add(text::ZoneStartRise, false, EnumZoneVertType::vertDistance);
    add(text::ZoneEndRise, true, EnumZoneVertType::vertDistance);
}

bool CZoneEditorDlg::edit(Element &element)
{
    RowEditor editor(m_bench, CLoadStr(text::RoadElementColumn), templateHelp,
        [&](scene::Key segment) { return sketch(segment, &element); });
    PropertyGrid &grid = editor.grid();
    if (const auto slope = dynamic_cast<ZoneSlope *>(&element)) {
        addStations(grid, *slope);
        addVerticals(grid, *slope);
    } else if (const auto width = dynamic_cast<ZoneWidth *>(&element)) {
        addStations(grid, *width);
        grid.add(valueOf(text::ZoneStartWidth, Width, *width, &ZoneWidth::getStartWidth, &ZoneWidth::setStartWidth));
        grid.add(valueOf(text::ZoneEndWidth, Width, *width, &ZoneWidth::getEndWidth, &ZoneWidth::setEndWidth));
    } else if (const auto sides = dynamic_cast<ZoneCutFill *>(&element)) {
        addStations(grid, *sides);
        grid.add(valueOf(text::ZoneCutSlope, SideSlope, *sides, &ZoneCutFill::getCutSlope, &ZoneCutFill::setCutSlope));
        grid.add(
            valueOf(text::ZoneFillSlope, SideSlope, *sides, &ZoneCutFill::getFillSlope, &ZoneCutFill::setFillSlope));
    }
    editor.check = [&] {
        const auto [start, end] = stationsOf(element);
        return end > start ? QString() : CLoadStr(text::RoadEndBeforeStart);
    };
    const bool isTaken = editor.edit(element);
    m_isEdited |= isTaken && editor.isEdited();
    return isTaken;
}

void CZoneEditorDlg::openSelected()
{
    const int row = selectedRow();
    if (page() != Summary && edit(*elements()[std::size_t(row)]))
        fill(row);
}

void CZoneEditorDlg::deleteElements(const std::vector<Element *> &elements, const QString &question)
{
    if (!confirmDelete(CLoadStr(text::RoadDeleteElementTitle), question))
        return;
    for (const Element *element : elements)
        m_zone->takeChild(element);
    m_isEdited = true;
    fill();
}
