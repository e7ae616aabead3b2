#include "coding/older/olderfigures.h"

#include "coding/older/olderfigurefile.h"
#include "foundation/text.h"
#include "text_coding_files.h"

#include <QDir>

namespace {

constexpr int mostNamesTold = 20;

bool AddElementFromRecord(figure_rec &figure, const OlderElement &element, const CSvPnts &points, QStringList &missing)
{
    const auto exists = [&](const QString &name) {
        if (!points.PointExists(name))
            missing << name;
        return points.PointExists(name);
    };
    const auto add = [&](const QString &name, int kind) {
        Pnt point;
        point.name = name;
        CFigures::NewVertex(figure, point, kind);
    };
    const int straight = figure.type == OlderFigure::Smooth ? SplineCurve : Straight;
    if (figure.vertices.empty()) {
        if (!exists(element.start))
            return false;
        add(element.start, straight);
    }
    if (!exists(element.end) || element.type < OlderElement::Line || element.type > OlderElement::FivePoints)
        return false;
    if (element.type == OlderElement::Line) {
        if (element.end != figure.last()->point.name)
            add(element.end, straight);
        return true;
    }
    if (!exists(element.middle) || element.type == OlderElement::FivePoints)
        return false;
    add(element.middle, element.type == OlderElement::ArcThrough ? ArcThrough : element.isLongWay ? LongArc : ShortArc);
    add(element.end, Straight);
    return true;
}

} // namespace

// The devices that wrote these files made nothing of letter case.
QString olderFigureFileOf(const QString &table)
{
    const QFileInfo place(table);
    const QString project = place.completeBaseName().section(u'_', 0, -2);
    const QStringList files = place.dir().entryList({QStringLiteral("*.qm2"), QStringLiteral("*.fig")}, QDir::Files);
    for (const char *ending : {".qm2", ".fig"}) {
        for (const QString &file : files) {
            if (file.compare(project + QLatin1String(ending), Qt::CaseInsensitive) == 0)
                return place.dir().filePath(file);
        }
    }
    return {};
}

std::unique_ptr<figure_rec> FigureFromRecord(const OlderFigure &record, const CSvPnts &points, QStringList &missing)
{
    auto figure = CFigures::AllocFigure();
    figure->id = record.id;
    figure->index = record.index;
    figure->type = record.type;
    figure->status = record.isClosed;
    figure->name = record.name;
    figure->code = record.code;
    if (record.type != OlderFigure::Plain && record.type != OlderFigure::AlsoPlain
        && record.type != OlderFigure::Smooth)
        return figure;
    for (const OlderElement &element : record.elements) {
        if (!AddElementFromRecord(*figure, element, points, missing))
            break;
    }
    return figure;
}

std::optional<Failure> readOlderFigures(const QString &path, const CSvPnts &points, JobQuestions &questions,
    std::vector<std::unique_ptr<figure_rec>> &figures, QStringList &missing)
{
    QFile file(path);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (file.error() != QFile::NoError)
        return Failure{QStringList{CLoadStr(text::OlderFileError), path, CLoadStr(text::OlderFileAdvice)}.join(u'\n')};
    const OlderFigureFile older
        = path.endsWith(QLatin1String(".fig"), Qt::CaseInsensitive) ? figfile_read(bytes) : binfig_read(bytes);
    const QString title = CLoadStr(text::OlderFiguresTitle);
    if (!older.isSound
        && !questions.askYesNo(
            title, CLoadStr(text::OlderFiguresDamaged).arg(path, QString::number(older.figures.size()))))
        return Failure{CLoadStr(text::OlderFiguresRefused).arg(path)};
    for (const OlderFigure &record : older.figures)
        figures.push_back(FigureFromRecord(record, points, missing));
    missing.removeDuplicates();
    if (missing.size() > mostNamesTold)
        missing = missing.first(mostNamesTold) << QStringLiteral("…");
    return std::nullopt;
}
