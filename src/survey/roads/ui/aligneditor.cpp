#include "survey/roads/ui/aligneditor.h"

#include "document/roads/coordgeomqm.h"
#include "document/roads/listname.h"
#include "foundation/text.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/ui/chaineditor.h"
#include "survey/roads/ui/curveeditor.h"
#include "survey/roads/workingcopy.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

enum NewElement { NewLine, NewCurve, NewSpiral, NewTransition, NewChain }; // in the order of the menu

QString gapNote(const AlignmentQM &road)
{
    const AlignmentGeometry line = road.geometry();
    if (line.gaps().empty())
        return {};
    const auto station
        = [&](double distance) { return stationText(road, line.stations().DistanceToStation(distance)); };
    return CLoadStr(text::RoadGapNote).arg(station(line.gaps().front().start), station(line.gaps().front().end));
}

} // namespace

CAlignEditor::CAlignEditor(Workbench &bench, ProjectRoads &roads, AlignmentQM &road)
    : ListPage(
        bench, CLoadStr(text::CentreLineTitle).arg(road.getName()), QStringLiteral("manual_entry_alignment_c_l.htm")),
      m_roads(roads),
      m_road(road),
      m_draft(road)
{
    SetOkButton(CLoadStr(text::RoadSaveButton));
    setEmptyText(text::RoadNoElements);
    addAction(text::RoadAddButton, [this] { addElement(); });
    m_edit = addAction(text::RoadEditButton, [this] { openSelected(); });
    m_delete = addAction(text::RoadDeleteButton, [this] { deleteSelected(); });
    addDrawingToggle(text::RoadSketchButton);
    addAction(text::RoadMapButton, [this] { lookAtMap(); });
}

bool CAlignEditor::OpenAlignment()
{
    ShowElement(-1);
    return DoModal() == Ok && m_draft.isChanged();
}

FollowRules CAlignEditor::rules() const
{
    const auto &program = m_bench.settings->program;
    return {.turns = program.dynamicHorizontal, .smooths = program.forceTangential};
}

void CAlignEditor::ShowElement(int index, const RoadDraft::Report &report)
{
    m_isEdited = m_draft.isChanged();
    QList<RowModel::Row> rows;
    for (const QStringList &texts : describeElements(m_draft.road()))
        rows.append({.texts = texts});
    showRows({text::RoadElementColumn, text::RoadLength, text::RoadEndStation}, rows, index);
    setNote(gapNote(m_draft.road()));
    if (report)
        CPrompt(report->title).ShowMessage(report->text);
}

void CAlignEditor::showSelection()
{
    const CoordGeomType *current = m_draft.road().ElementAt(selectedRow());
    m_edit->setEnabled(current && current->kind() != kindIrregularLine);
    m_delete->setEnabled(current);
    const scene::Key segment = newDrawing();
    fitPlan(sketchCentreLine(m_bench.model, segment, m_draft.centreLine()));
    if (current)
        sketchElements(m_bench.model, segment, {current});
}

/// Shows the draft on the map, and hides the stored road meanwhile.
void CAlignEditor::lookAtMap()
{
    const auto showDraft = [this](bool isShown) {
        if (m_road.segmentKey())
            m_bench.model.scene().attributes(m_road.segmentKey()).isHidden = isShown;
        m_draft.road().DrawStationLabels(m_bench.model, !isShown);
    };
    showDraft(true);
    showOnMap(
        [this](scene::Key sketch) {
            const scene::Box box = sketchCentreLine(m_bench.model, sketch, m_draft.centreLine());
            if (const CoordGeomType *current = m_draft.road().ElementAt(selectedRow()))
                sketchElements(m_bench.model, sketch, {current});
            return box;
        },
        [showDraft] { showDraft(false); });
}

void CAlignEditor::addElement()
{
    const int kind = chooseEntry({CLoadStr(text::RoadLineElement), CLoadStr(text::RoadCurveElement),
        CLoadStr(text::RoadSpiralElement), CLoadStr(text::TransitionTitle), CLoadStr(text::RoadChainElement)});
    if (kind < 0)
        return;
    const int index = selectedRow() >= 0 ? selectedRow() + 1 : int(m_draft.elements().size());
    if (kind != NewChain && !crds_xyDefined(m_draft.jointBefore(index).place))
        return tell(CLoadStr(text::RoadJointUnknown));
    RoadDraft::Elements added = askForElements(kind, index);
    if (added.empty())
        return;
    const int last = index + int(added.size()) - 1;
    ShowElement(last, m_draft.insert(index, std::move(added), rules()));
}

RoadDraft::Elements CAlignEditor::askForElements(int kind, int index)
{
    RoadDraft::Elements made;
    const auto add = [&made]<class T>(std::unique_ptr<T> element) -> T & {
        return static_cast<T &>(*made.emplace_back(std::move(element)));
    };
    bool isGiven = false;
    if (kind == NewTransition) {
        Spiral &entry = add(m_draft.newSpiral(index));
        Curve &curve = add(m_draft.newCurve(index));
        Spiral &exit = add(m_draft.newSpiral(index));
        isGiven = CSCSEditor(m_bench, m_draft, index).SetSpiralCurveSpiral(entry, curve, exit);
    } else {
        if (kind == NewLine)
            add(m_draft.newLine(index));
        else if (kind == NewCurve)
            add(m_draft.newCurve(index));
        else if (kind == NewSpiral)
            add(m_draft.newSpiral(index));
        else
            add(m_draft.newChain());
        isGiven = edit(*made.front(), index);
    }
    if (!isGiven)
        made.clear();
    return made;
}

bool CAlignEditor::edit(CoordGeomType &element, int index)
{
    if (const auto line = dynamic_cast<Line *>(&element))
        return CLineEditor(m_bench, m_draft, index).SetLine(*line);
    if (const auto curve = dynamic_cast<Curve *>(&element))
        return CCurveEditor(m_bench, &m_draft, index).SetCurve(*curve);
    if (const auto spiral = dynamic_cast<Spiral *>(&element))
        return CSpiralEditor(m_bench, m_draft, index).SetSpiral(*spiral);
    const auto chain = dynamic_cast<Chain *>(&element);
    return chain
        && CChainEditor(
            m_bench, m_draft, index, namesOf(m_road.namedProfiles()) + namesOf(m_draft.road().namedProfiles()))
               .EditChain(*chain);
}

void CAlignEditor::openSelected()
{
    const int index = selectedRow();
    std::unique_ptr<CoordGeomType> copy = workingCopyOf(*m_draft.road().ElementAt(index), &m_draft.centreLine());
    if (edit(*copy, index))
        ShowElement(index, m_draft.replace(index, std::move(copy), rules()));
}

void CAlignEditor::deleteSelected()
{
    const int index = selectedRow();
    if (confirmDelete(CLoadStr(text::RoadDeleteElementTitle), CLoadStr(text::RoadDeleteElementQuestion).arg(index + 1)))
        ShowElement(-1, m_draft.remove(index, rules()));
}

void CAlignEditor::OnOK()
{
    if (m_draft.isChanged() && !succeeds(m_roads.store(m_road, m_draft)))
        return;
    if (const auto made = m_draft.road().namedProfiles(); !made.empty()) {
        RoadChoices choices = m_roads.choicesOf(m_road);
        choices.profile = made.back().first;
        succeeds(m_roads.choose(m_road, choices));
    }
    ListPage::OnOK();
}
