#include "exchange/fieldbook/fbkwriter.h"

#include "drawing/runs.h"
#include "exchange/contents.h"
#include "exchange/exportedpoints.h"
#include "exchange/exportfile.h"
#include "exchange/figurespans.h"
#include "exchange/textcodepage.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

namespace {

using Fixed = ExportFile::Fixed;

constexpr int decimals = 6;
constexpr int longestName = 64;
constexpr char lineEnd[] = "\r\n";

/// Returns whether a name may contain this letter. In the format, blanks separate words, quotation marks enclose texts,
/// and "!" begins a comment.
bool isAllowedInName(QChar letter)
{
    return fitsWindows1252(letter) && !letter.isSpace() && letter != u'"' && letter != u'\'' && letter != u'!';
}

QByteArray pointRef(const QString &name) { return "PT " + windows1252Line(name) + lineEnd; }

void WriteFigureTag(ExportFile &file, const char *tag, const QString &name)
{
    file << tag << " " << windows1252Line(name) << lineEnd;
}

} // namespace

FbkWriter::FbkWriter(CQuillmarkDoc &project, ProjectCoding &coding)
    : m_project(project),
      m_coding(coding),
      m_figures(coding.figures()),
      m_pointNames(isAllowedInName, longestName),
      m_figureNames(isAllowedInName, longestName)
{
}

ExchangeOutcome FbkWriter::Export(const QString &path, const QString &projectName, const PercentCallback &progress)
{
    // Each point counts twice, as its name is reserved first.
    ExportFile file(path, 2 * m_project.points().GetCount() + m_figures.GetFigureCount(), progress);
    writeHeader(file, projectName);
    const int points = WritePoints(file);
    const int lines = WriteFigures(file);
    ExchangeOutcome outcome = file.finish();
    if (!outcome.isDone())
        return outcome;
    outcome.addToFirstRemark(
        contentsText(m_project.job(), {{text::ExchangePoints, points}, {text::ExchangeLines, lines}}));
    outcome.addToFirstRemark(leftOutText(m_project, m_coding, {.measurements = false}));
    outcome.remark(remarkOnElevations(text::ExchangeElevationsMissing, *m_project.points().collection()));
    outcome.remark(m_pointNames.remark());
    outcome.remark(m_descriptions.remark());
    return outcome;
}

void FbkWriter::writeHeader(ExportFile &file, const QString &projectName) const
{
    const JobState &job = m_project.job();
    const QString name = DistinctNames(isAllowedInName, longestName).written(projectName);
    const int length = CSurveyUtility::GetUnitCode(job.units.GetDistanceUnits());
    file << "JOB " << windows1252Line(name) << job.now().toString(u"' ! DT'MM-dd-yyyy' TM'HH:mm:ss").toLatin1()
         << lineEnd;
    file << "UNIT "
         << (length == unit::Foot            ? "FOOT"
                    : length == unit::UsFoot ? "USFOOT"
                                             : "METER")
         << " DMS" << lineEnd;
    file << "SCALE FACTOR " << Fixed{job.scale.cogoCalc_getScaleFactor(), decimals} << lineEnd;
    for (const char *line : {"EDM OFFSET 0.0000", "HORIZ ANGLE RIGHT", "VERT ANGLE ZENITH"})
        file << line << lineEnd;
}

int FbkWriter::WritePoints(ExportFile &file)
{
    int count = 0;
    CgPointsQM &points = *m_project.points().collection();
    m_pointNames.expect(points.points().size());
    for (const CgPoint *point : points.points()) {
        file.step();
        m_pointNames.reserve(point->getName());
    }
    for (const int record : exportedRecords(points)) {
        if (const CgPointQM *point = points.pointOfRecord(record)) {
            Pnt plain = point->NewPnt();
            plain.code = exportedCode(*point);
            WritePoint(file, m_pointNames.written(plain.name), plain);
            ++count;
        }
        if (!file.step())
            break;
    }
    return count;
}

void FbkWriter::WritePoint(ExportFile &file, const QString &name, const Pnt &point)
{
    const QString description = point.note.isEmpty() ? point.code : point.code + u' ' + point.note;
    file << "NE SS " << windows1252Line(name) << " " << Fixed{point.y, decimals} << " " << Fixed{point.x, decimals}
         << " " << Fixed{toStored(point.z), decimals} << " \"" << m_descriptions.written(description).replace('"', '\'')
         << "\"" << lineEnd;
}

int FbkWriter::WriteFigures(ExportFile &file)
{
    int count = 0;
    for (std::size_t i = 0; file.step() && i < m_figures.figures().size(); ++i) {
        if (const figure_rec &figure = *m_figures.figures()[i]; figure.first()) {
            WriteFigure(file, figure);
            ++count;
        }
    }
    return count;
}

/// Returns the name of a point on the arc. The format has only arcs through three points, so an arc about a centre gets
/// an extra point halfway. Returns an empty text if there is no such arc.
QString FbkWriter::middleOfArc(ExportFile &file, const figure_rec &figure, const FigureSpan &span)
{
    const auto at = [&](std::size_t i) -> const Pnt & { return figure.vertices[span.first + i].point; };
    if (span.kind == ArcThrough)
        return m_pointNames.written(at(1).name);
    const Pnt halfway(::middleOfArc(at(0), at(1), at(2), span.kind == LongArc));
    if (!crds_xyDefined(halfway))
        return {};
    const QString name = m_pointNames.fresh(QStringLiteral("ARC%1").arg(++m_arcPoints));
    WritePoint(file, name, halfway);
    return name;
}

void FbkWriter::WriteFigure(ExportFile &file, const figure_rec &figure)
{
    // The extra points of arcs are written before the figure's block, because inside it they would join the figure.
    QByteArray block;
    const auto vertexRef = [&](std::size_t i) { return pointRef(m_pointNames.written(figure.vertices[i].point.name)); };
    for (const FigureSpan &span : spansOf(figure)) {
        const QString middle = isArcKind(span.kind) ? middleOfArc(file, figure, span) : QString();
        if (span.kind == SplineCurve) {
            block += QByteArray("MCS") + lineEnd;
            for (std::size_t i = span.first; i <= span.last; ++i)
                block += vertexRef(i);
            block += QByteArray("MCE") + lineEnd;
        } else if (!middle.isEmpty()) {
            block += QByteArray("C3") + lineEnd + vertexRef(span.first) + pointRef(middle) + vertexRef(span.last);
        } else {
            block += vertexRef(span.first) + vertexRef(span.last);
        }
    }
    const QString wish = figure.index ? figure.code + QString::number(figure.index) : figure.code;
    const QString name = m_figureNames.fresh(wish);
    WriteFigureTag(file, "BEG", name);
    file << block;
    WriteFigureTag(file, "END", name);
}
