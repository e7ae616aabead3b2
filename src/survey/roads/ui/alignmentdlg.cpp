#include "survey/roads/ui/alignmentdlg.h"

#include "document/lxdocqm.h"
#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "project/projectsession.h"
#include "shell/mappick.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/ui/alignsettings.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"

CAlignmentDlg::CAlignmentDlg(Workbench &bench, ProjectRoads &roads, bool offersStaking)
    : ListPage(bench, CLoadStr(text::RoadsTitle), QStringLiteral("roads.htm")),
      m_roads(roads),
      m_offersStaking(offersStaking)
{
    SetOkButton(CLoadStr(text::RoadOpenButton), QStringLiteral("folder2-open"));
    SetDoneButton();
    setEmptyText(text::RoadNoneYet);
    showProjectAsBackground();
    addAction(text::RoadNewButton, [this] { createRoad(); });
    m_delete = addAction(text::RoadDeleteButton, [this] { deleteRoad(); });
    addAction(text::RoadMapButton, [this] { lookAtMap(); });
    if (bench.commands.isBound(MapCommand::ImportDesign))
        addAction(text::RoadImportButton, [this] {
            m_bench.commands.run(MapCommand::ImportDesign, {});
            fill(nullptr);
        });
    connect(
        findChild<GridView *>(), &GridView::clicked, this, [this](const QModelIndex &cell) { toggleSet(cell.row()); },
        Qt::QueuedConnection);
}

std::optional<QString> CAlignmentDlg::Open(const QString &selected)
{
    fill(m_roads.find(selected));
    return DoModal() == Extra ? std::optional(m_toStake) : std::nullopt;
}

void CAlignmentDlg::fill(const void *selected)
{
    const AlignmentsCollectionQM &sets = m_roads.design().alignments();
    QList<RowModel::Row> rows;
    m_items.clear();
    for (Alignments *set : sets) {
        const bool isOpen = !m_closedSets.contains(set);
        m_items.append({set});
        rows.append({.texts = {set->getName().isEmpty() ? CLoadStr(text::RoadsTitle) : set->getName()},
            .icon = QLatin1String(isOpen ? "chevron-down" : "chevron-right")});
        for (AlignmentQM *road : isOpen ? set->childList<AlignmentQM>().list() : std::vector<AlignmentQM *>()) {
            m_items.append({set, road});
            rows.append({.texts = {road->getName(), lengthText(*road, road->geometry().length())},
                .icon = QStringLiteral("signpost-split")});
        }
    }
    const auto found = std::ranges::find_if(
        m_items, [selected](const Item &item) { return item.road ? item.road == selected : item.set == selected; });
    const bool isOnlyRoad = sets.size() == 1 && m_items.size() == 2;
    showRows({0, 0}, rows, !selected && isOnlyRoad ? 1 : int(found - m_items.begin()));
}

CAlignmentDlg::Item CAlignmentDlg::selectedItem() const { return m_items.value(selectedRow()); }

void CAlignmentDlg::showSelection()
{
    const AlignmentQM *road = selectedItem().road;
    okButton()->setEnabled(road);
    m_delete->setEnabled(road);
    scene::Scene &scene = m_bench.model.scene();
    const scene::Key segment = newDrawing();
    if (const CoordGeom *line = road ? road->coordGeom().first() : nullptr)
        sketchCentreLine(m_bench.model, segment, *line, true);
    const scene::Box own = road ? scene.extents(road->segmentKey()) : scene::Box();
    fitPlan(own.isEmpty() ? scene.extents(m_bench.model.ModelKey(), true) : own);
}

void CAlignmentDlg::toggleSet(int row)
{
    const Item item = m_items.value(row);
    if (!item.set || item.road)
        return;
    if (!m_closedSets.remove(item.set))
        m_closedSets.insert(item.set);
    fill(item.set);
}

void CAlignmentDlg::createRoad()
{
    Alignments *set = selectedItem().set ? selectedItem().set : m_roads.design().alignments().first();
    const QString proposed = freeName(text::RoadProposedName, set ? set->Alignment().size() + 1 : 1,
        [this](const QString &name) { return m_roads.find(name); });
    const QString setName = set && !set->getName().isEmpty() ? set->getName() : m_bench.project.place().name;
    const auto name = askForName(CLoadStr(text::RoadNewTitle), CLoadStr(text::RoadAskName).arg(setName), proposed,
        [this](const QString &typed) { return m_roads.checkRoadName(typed); });
    if (!name || !succeeds(m_roads.create(set, *name)))
        return;
    m_closedSets.remove(set);
    fill(m_roads.find(*name));
    okButton()->setFocus(); // so that Enter opens the road again
    openSelected();
}

void CAlignmentDlg::openSelected()
{
    AlignmentQM *road = selectedItem().road;
    if (!road)
        return;
    if (CAlignSettings(m_bench, m_roads, *road, m_offersStaking).Open() != Extra)
        return fill(road);
    m_toStake = road->getName();
    EndDialog(Extra);
}

void CAlignmentDlg::deleteRoad()
{
    AlignmentQM *road = selectedItem().road;
    if (!confirmDelete(CLoadStr(text::RoadDeleteTitle), CLoadStr(text::RoadDeleteQuestion).arg(road->getName())))
        return;
    const auto failure = m_roads.remove(*road);
    fill(nullptr);
    succeeds(failure);
}
