#include "shell/ui/tools/viewbars.h"

#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "mapview/ndcview.h"
#include "mapview/ui/ndccontrol.h"
#include "text_shell.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/pagestack.h"

#include <QVBoxLayout>

CMapViewBar::CMapViewBar(Workbench &bench) : ToolBar(bench, barMode)
{
    CBtn *back = addButton(CLoadStr(text::BackFromMap), "arrow-left", Escape);
    back->setRole(CBtn::Primary);
    back->setTip(CLoadStr(text::BackFromMapTip));
}

void CMapViewBar::Activate(std::function<void()> back)
{
    if (m_bench.frame.isOpen(barMode))
        return;
    m_back = std::move(back);
    m_bench.frame.pages().hidePages();
    open();
}

void CMapViewBar::showSketch(scene::Key sketch, std::function<void()> back)
{
    Activate(std::move(back));
    const auto [low, high] = m_bench.model.scene().extents(sketch, true);
    if (low.x <= high.x)
        m_bench.map.BringAllIntoView({surveyPoint(low), {low.x, high.y}, surveyPoint(high), {high.x, low.y}});
}

void CMapViewBar::ended()
{
    m_bench.frame.pages().restorePages();
    if (const auto back = std::exchange(m_back, nullptr))
        back();
}

CNDCSectionViewbar::CNDCSectionViewbar(Workbench &bench) : m_frame(bench.frame), m_control(new CNDCControl(bench.model))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 1);
    layout->addWidget(m_control);
}

CNDCSectionViewbar &CNDCSectionViewbar::of(Workbench &bench)
{
    if (!bench.frame.sectionView())
        bench.frame.setSectionView(new CNDCSectionViewbar(bench));
    return *static_cast<CNDCSectionViewbar *>(bench.frame.sectionView());
}

scene::Key CNDCSectionViewbar::Activate()
{
    m_frame.showTool(SectionViewMode);
    return m_control->SegmentKey();
}
