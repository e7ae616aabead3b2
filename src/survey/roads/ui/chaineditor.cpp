#include "survey/roads/ui/chaineditor.h"

#include "datamodel/roads/alignment.h"
#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/tools/selectlinebar.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/workbench.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/roadsketch.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"

CChainEditor::CChainEditor(Workbench &bench, RoadDraft &draft, int index, const QStringList &profiles)
    : ListPage(bench, CLoadStr(text::RoadChainElement), QStringLiteral("manual_entry_alignment_c_l.htm")),
      m_draft(draft),
      m_index(index),
      m_profiles(profiles)
{
    showProjectAsBackground();
    addAction(text::ChainPickButton, [this] { pickPoint(); });
    addAction(text::ChainLineButton, [this] { pickLine(); });
    m_remove = addAction(text::ChainRemoveButton, [this] {
        const int row = selectedRow();
        if (confirmDelete(title(), CLoadStr(text::ChainRemoveQuestion).arg(m_chain->pointRefs()[std::size_t(row)])))
            RemovePointName(row);
    });
    addAction(text::ChainClearButton, [this] { clear(); });
}

bool CChainEditor::EditChain(Chain &chain)
{
    m_chain = &chain;
    m_bench.coding.figures().matchPointGeometry(); // stores in the points which of them lie on arcs
    FillGrid();
    return DoModal() == Ok && m_isEdited;
}

void CChainEditor::FillGrid()
{
    QList<RowModel::Row> rows;
    for (std::size_t i = 0; i < m_chain->pointRefs().size(); ++i) {
        const QString &name = m_chain->pointRefs()[i];
        const CgPoint *point = m_chain->FindPoint(name);
        if (!point) {
            rows.append({.texts = {name}, .icon = QStringLiteral("exclamation-triangle")});
            continue;
        }
        rows.append(
            {.texts = {name, lengthText(*m_chain, point->getNorthing()), lengthText(*m_chain, point->getEasting())},
                .icon = QLatin1String(m_chain->isCurvePoint(i) ? "curve" : "dot")});
    }
    showRows({text::ChainPointColumn, text::ChainNorthingColumn, text::ChainEastingColumn}, rows, -1);
}

void CChainEditor::showSelection()
{
    const bool isUsable = m_chain->CheckPoints() && !m_chain->pieces().empty();
    okButton()->setEnabled(isUsable);
    setNote(isUsable ? QString() : CLoadStr(text::ChainNeedsPoints));
    const int row = selectedRow();
    m_remove->setEnabled(row >= 0);
    const scene::Key segment = newDrawing();
    const scene::Box road = sketchCentreLine(m_bench.model, segment, m_draft.centreLine());
    const scene::Box own = sketchElements(m_bench.model, segment, {m_chain});
    if (const CgPoint *point = row >= 0 ? m_chain->FindPoint(m_chain->pointRefs()[std::size_t(row)]) : nullptr)
        sketchMark(m_bench.model, segment, {point->getEasting(), point->getNorthing()}, scene::Colour::Foreground);
    fitPlan(own.isEmpty() ? road : own);
}

void CChainEditor::pickPoint()
{
    m_bench.frame.pages().hidePages();
    ToolBar::of<CSelectPointToolbar>(m_bench).start(
        CLoadStr(text::ChainPickPrompt), {}, [&bench = m_bench, self = QPointer(this)](const auto &name) {
            bench.frame.pages().restorePages();
            if (!self || !name)
                return;
            self->AddPointName(*name);
            self->FillGrid();
        });
}

void CChainEditor::pickLine()
{
    m_bench.frame.pages().hidePages();
    ToolBar::of<CSelectLineToolbar>(m_bench).start([&bench = m_bench, self = QPointer(this)](const auto &line) {
        bench.frame.pages().restorePages();
        if (self && line)
            self->LoadChain(line->path);
    });
}

void CChainEditor::AddPointName(const QString &name)
{
    if (!std::ranges::count(m_chain->pointRefs(), name))
        append(name, false);
}

void CChainEditor::append(const QString &name, bool isOnArc)
{
    if (name.isEmpty())
        return;
    std::vector<QString> names = m_chain->pointRefs();
    names.push_back(name);
    setNames(std::move(names));
    if (isOnArc) // the point itself may be a corner of another line
        makeCurvePoint(*m_chain, name);
}

/// Adds the points of a line that aren't in the chain yet. The line may pass a point twice, as a closed line does.
void CChainEditor::LoadChain(const Path &line)
{
    const std::vector<QString> present = m_chain->pointRefs();
    bool isCurved = false;
    for (const PathVertex &vertex : line.vertices) {
        isCurved |= vertex.kind != Straight;
        const bool isOnLine = vertex.kind != ShortArc && vertex.kind != LongArc; // not the centre of an arc
        if (isOnLine && !std::ranges::count(present, vertex.point.name))
            append(vertex.point.name, vertex.kind == ArcThrough);
    }
    FillGrid();
    if (isCurved)
        tell(CLoadStr(text::ChainLineCurved));
}

void CChainEditor::RemovePointName(int row)
{
    std::vector<QString> names = m_chain->pointRefs();
    names.erase(names.begin() + row);
    setNames(std::move(names));
    FillGrid();
}

void CChainEditor::setNames(std::vector<QString> names)
{
    m_chain->changePointRefs(std::move(names));
    m_isEdited = true;
}

void CChainEditor::clear()
{
    if (!confirmDelete(title(), CLoadStr(text::ChainClearQuestion)))
        return;
    setNames({});
    FillGrid();
}

void CChainEditor::offerProfile()
{
    if (!CPrompt(CLoadStr(text::RoadNewProfile))
             .confirmAction(CLoadStr(text::ChainProfileQuestion), text::ChainProfileButton, text::ChainNoProfileButton))
        return;
    const auto isTaken = [this](const QString &name) { return m_profiles.contains(name); };
    const auto name = askForName(CLoadStr(text::RoadNewProfile), CLoadStr(text::RoadAskProfileName),
        freeName(text::ChainProposedProfile, 1, isTaken), refusing(isTaken, text::RoadProfileNameTaken));
    if (name && !m_draft.CreateProfileFromChain(*m_chain, m_draft.distanceBefore(m_index), *name))
        tell(CLoadStr(text::ChainWithoutElevation));
}

void CChainEditor::OnOK()
{
    offerProfile();
    ListPage::OnOK();
}
