#include "job/csvtable.h"

#include <QRegularExpression>

namespace {

constexpr qsizetype longestLine = 1998; // a longer line continues in the next row

QStringList cellsOf(QStringView line, QChar separator)
{
    QStringList cells;
    QString cell;
    bool isInQuotes = false;
    for (qsizetype at = 0; at < line.size(); ++at) {
        const QChar letter = line[at];
        if (letter == u'"' && isInQuotes && line.mid(at + 1).startsWith(u'"'))
            cell += line[++at];
        else if (letter == u'"' && (isInQuotes || cell.isEmpty()))
            isInQuotes = !isInQuotes;
        else if (letter != separator || isInQuotes)
            cell += letter;
        else if (separator != u' ' || !cell.isEmpty())
            cells << std::exchange(cell, {});
    }
    if (!cell.isEmpty())
        cells << cell;
    return cells;
}

QString FormatNumber(const QString &cell, int decimals)
{
    static const QRegularExpression number(QStringLiteral(R"(^[-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?)"));
    const auto match = number.match(cell);
    return match.hasMatch() ? QString::number(match.captured().toDouble(), 'f', decimals) : cell;
}

} // namespace

QList<QStringList> readCsvTable(const QString &text, QChar separator, int decimals)
{
    QList<QStringView> lines = QStringView(text).split(u'\n');
    if (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    QList<QStringList> rows;
    for (QStringView line : lines) {
        line.chop(line.endsWith(u'\r') ? 1 : 0);
        do {
            rows << cellsOf(line.left(longestLine), separator);
            line = line.mid(longestLine);
        } while (!line.isEmpty());
    }
    if (decimals >= 0)
        for (QStringList &row : rows)
            for (QString &cell : row)
                cell = FormatNumber(cell, decimals);
    return rows;
}
