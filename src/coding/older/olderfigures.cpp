#include "coding/older/olderfigures.h"

#include "coding/older/olderfigurefile.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_coding_files.h"

#include <QDir>

namespace {

constexpr int maxReportedNames = 20;

Failure binfig_error(const QString &path)
{
    const bool isNamed = !path.isEmpty();
    return {QStringList{CLoadStr(isNamed ? text::OlderFileError : text::OlderFileUnnamed), path,
        CLoadStr(isNamed ? text::OlderFileAdvice : text::OlderFileUnnamedAdvice)}
                .join(u'\n')};
}

} // namespace

ConversionStage::ConversionStage(const FigureProgress &show, const QString &title, std::size_t total)
    : m_show(show),
      m_title(title),
      m_total(total)
{
}

ConversionStage::~ConversionStage()
{
    if (m_show)
        m_show(m_title, 100);
}

std::optional<Failure> ConversionStage::advance(std::size_t count)
{
    m_done += count;
    const int percent = int(100 * m_done / (m_total + 1));
    if (!m_show || std::exchange(m_percent, percent) == percent || m_show(m_title, percent))
        return std::nullopt;
    return Failure{CLoadStr(text::ConversionCancelled)};
}

OlderFigureReader::OlderFigureReader(const CSvPnts &points, JobQuestions &questions, const FigureProgress &progress)
    : m_lookup(points),
      m_questions(questions),
      m_progress(progress)
{
}

bool OlderFigureReader::exists(const QString &point)
{
    const bool isThere = m_lookup.point_lookup(point);
    if (!isThere && m_missing.size() <= maxReportedNames && !m_missing.contains(point))
        m_missing << point;
    return isThere;
}

QStringList OlderFigureReader::missing() const
{
    return m_missing.size() > maxReportedNames ? m_missing.first(maxReportedNames) << QStringLiteral("…") : m_missing;
}

bool OlderFigureReader::AddElementFromRecord(figure_rec &figure, const OlderElement &element)
{
    const auto add = [&](const QString &name, int kind) {
        Pnt point;
        point.name = name;
        CFigures::NewVertex(figure, point, kind);
    };
    const int straight = figure.type == OlderFigure::Smooth ? SplineCurve : Straight;
    if (figure.vertices.empty()) {
        if (!exists(element.start()))
            return false;
        add(element.start(), straight);
    }
    if (!exists(element.end()) || element.type < OlderElement::Line || element.type > OlderElement::FivePoints)
        return false;
    if (element.type == OlderElement::Line) {
        if (element.end() != figure.last()->point.name)
            add(element.end(), straight);
        return true;
    }
    if (!exists(element.middle()) || element.type == OlderElement::FivePoints)
        return false;
    add(element.middle(),
        element.type == OlderElement::ArcThrough ? ArcThrough
            : element.isLongWay                  ? LongArc
                                                 : ShortArc);
    add(element.end(), Straight);
    return true;
}

// Letter case is ignored, because the devices that wrote these files ignored it.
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

std::unique_ptr<figure_rec> OlderFigureReader::FigureFromRecord(const OlderFigure &record)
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
        if (!AddElementFromRecord(*figure, element))
            break;
    }
    return figure;
}

std::optional<Failure> OlderFigureReader::read(const QString &path, std::vector<std::unique_ptr<figure_rec>> &figures)
{
    QFile file(path);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (file.error() != QFile::NoError)
        return binfig_error(path);
    const OlderFigureFile older
        = path.endsWith(QLatin1String(".fig"), Qt::CaseInsensitive) ? figfile_read(bytes) : binfig_read(bytes);
    const QString title = CLoadStr(text::OlderFiguresTitle);
    if (!older.isIntact)
        m_questions.tell(title, CLoadStr(text::OlderFiguresDamaged).arg(path, QString::number(older.figures.size())));
    std::size_t elements = 0;
    for (const OlderFigure &record : older.figures)
        elements += record.elements.size();
    ConversionStage stage(m_progress, title, elements);
    for (const OlderFigure &record : older.figures) {
        figures.push_back(FigureFromRecord(record));
        if (auto failure = stage.advance(record.elements.size()))
            return failure;
    }
    return std::nullopt;
}
