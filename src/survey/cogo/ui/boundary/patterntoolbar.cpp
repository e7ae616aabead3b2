#include "survey/cogo/ui/boundary/patterntoolbar.h"

#include "shell/ui/tools/toolresults.h"
#include "survey/cogo/ui/boundary/patterndlg.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFileInfo>

CPatternToolbar::CPatternToolbar(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_base = addField<PointField>(CLoadStr(text::PatternBase));
    m_direction = addField<DirectionField>(CLoadStr(text::CogoDirection));
    m_direction->setValue(0);
    pairDirectionField(m_base, m_direction);
    breakRow();
    addStoreButton();
    addCommand(text::PatternOpen, "folder2-open", Open);
    addCommand(text::PatternEdit, "pencil", Edit);
    addSmallDoneButton();
}

ToolBar::Outcome CPatternToolbar::recompute(scene::Key sketch)
{
    const auto base = m_base->point();
    if (base)
        markKnown(sketch, *base);
    if (const QString problem = entryProblem(); !problem.isEmpty())
        return {problem};
    if (m_path.isEmpty())
        return {CLoadStr(text::PatternNeedsFile)};
    QString summary = CLoadStr(text::PatternSummary).arg(m_pattern.size()).arg(QFileInfo(m_path).fileName());
    if (scale() != 1) // unlike the other tools, patterns ignore the scale factor
        summary += u' ' + CLoadStr(text::PatternOnGrid);
    if (!base)
        return {summary + u' ' + CLoadStr(text::PatternNeedsBase)};
    const auto azimuth = m_direction->value();
    if (!azimuth)
        return {summary + u' ' + CLoadStr(text::PatternNeedsDirection)};
    for (const PatternEntry &entry : m_pattern)
        markResult(sketch, placed(entry, *base, *azimuth));
    return {summary, !m_pattern.empty()};
}

void CPatternToolbar::store()
{
    QStringList stored;
    if (const auto failure
        = storePattern(m_bench.project, m_pattern, *m_base->point(), *m_direction->value(), sourcePoints(), stored))
        CPrompt(CLoadStr(text::PatternTitle)).ShowMessage(failure->text);
    else
        showStoredNotice(stored);
}

void CPatternToolbar::run(int command)
{
    QString path;
    if (command == Edit) {
        CPatternDlg page(m_bench, m_path);
        page.DoModal();
        path = page.path();
    } else if (command == Open) {
        path = choosePatternFile(m_bench, false);
    }
    if (path.isEmpty())
        return;
    m_path = path;
    m_pattern = openPattern(m_bench, path); // read again, because it may have been edited
}
