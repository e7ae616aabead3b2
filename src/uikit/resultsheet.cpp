#include "uikit/resultsheet.h"

#include <QRegularExpression>
#include <QStringList>

void ResultSheet::add(const QString &label, const QString &value)
{
    if (value.isEmpty())
        return;
    if (groups.isEmpty())
        addGroup({});
    groups.last().rows.append({label, value});
}

void ResultSheet::enlarge(const QString &wording)
{
    const QString label = wording.section(u':', 0, 0);
    for (Group &group : groups) {
        for (qsizetype i = 0; i < group.rows.size(); ++i) {
            if (group.rows[i].label == label)
                return figures.append(group.rows.takeAt(i));
        }
    }
}

ResultSheet ResultSheet::ofReport(const QString &report, const QString &title)
{
    static const QRegularExpression lineEnd(QStringLiteral("\r?\n"));
    const QString between = QStringLiteral(": "), indent = QStringLiteral("  ");
    ResultSheet sheet;
    const QStringList lines = report.split(lineEnd);
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QString line = lines[i].trimmed();
        const qsizetype end = line.indexOf(between);
        if (line.endsWith(u'.')) {
            sheet.addGroup(line);
            sheet.addGroup({});
        } else if (end > 0)
            sheet.add(line.first(end), line.sliced(end + between.size()));
        else if (lines[i].startsWith(indent))
            for (const QString &coordinate : line.split(indent, Qt::SkipEmptyParts))
                sheet.add(coordinate.section(u' ', 0, 0), coordinate.section(u' ', 1));
        else if (!line.isEmpty() && !(i == 0 && line == title))
            sheet.addGroup(line);
        else if (line.isEmpty() && !sheet.groups.isEmpty() && !sheet.groups.last().rows.isEmpty())
            sheet.addGroup({});
    }
    return sheet;
}

QString ResultSheet::text() const
{
    QStringList lines;
    const auto addRows = [&lines](const QList<Row> &rows) {
        for (const Row &row : rows)
            lines << row.label + u' ' + row.value;
    };
    addRows(figures);
    for (const Group &group : groups) {
        if (!group.heading.isEmpty())
            lines << group.heading;
        addRows(group.rows);
    }
    return lines.join(u'\n');
}
