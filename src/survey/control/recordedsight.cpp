#include "survey/control/recordedsight.h"

#include "survey/control/rawedit.h"
#include "survey/control/recordline.h"

QString heightsAt(const QStringList &lines, const decltype(RecordChange::inserted) &inserted, qsizetype line)
{
    for (auto next = inserted.rbegin();; --line) {
        while (next != inserted.rend() && next->first > line)
            ++next;
        if (next != inserted.rend() && next->first == line && isRecord(next->second, "LS"))
            return next->second;
        if (line == 0)
            return {};
        if (isRecord(lines[line - 1], "LS"))
            return lines[line - 1];
    }
}

RecordedRules::RecordedRules(const QStringList &lines, qsizetype line) : units(unitsAt(lines, line))
{
    constexpr int scaleField = 3, curvatureField = 4;
    const QString modes = recordAbove(lines, line, QLatin1String("MO"));
    if (const double recorded = numberIn(modes, scaleField); recorded > 0)
        scale = recorded;
    curvature = fieldOf(modes, curvatureField).toInt() == 1;
}
