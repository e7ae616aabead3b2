// Reads and writes the text of a template: a section of points, then one of figures whose nodes name those points.
#include "coding/figures.h"
#include "coding/templates/templatefile.h"
#include "foundation/files/filetext.h"
#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_coding_files.h"

namespace {

constexpr double missingInFile = -99999999;
constexpr int maxLineLength = 299; // the rest of a longer line is read as a line of its own
constexpr int codeField = 5;
constexpr int clockwise = 0, counterClockwise = 1; // values for `mode` of TestArcTurn()

bool isInBraces(const QString &field) { return field.startsWith(u'{') && field.endsWith(u'}'); }
bool isWord(const QString &field, const char *word) { return !field.compare(QLatin1String(word), Qt::CaseInsensitive); }

std::optional<double> coordinateIn(const QString &field)
{
    bool isNumber = false;
    const double value = field.toDouble(&isNumber);
    if (!isNumber || !std::isfinite(value))
        return std::nullopt;
    return value == missingInFile ? undefined : value;
}

class TemplateReader {
public:
    TemplateReader(CTemplateFile &contents, double unitMetres) : m_contents(contents), m_unitMetres(unitMetres) { }

    QList<int> read(const QString &text)
    {
        for (const QString &line : text.split(u'\n')) {
            ++m_line;
            for (qsizetype at = 0; at < line.size(); at += maxLineLength) {
                const QString piece = line.mid(at, maxLineLength);
                if (!piece.trimmed().isEmpty() && !readLine(piece, at + maxLineLength < line.size()))
                    m_unread << m_line;
            }
        }
        dropOpenFigure();
        std::ranges::sort(m_unread);
        m_unread.erase(std::unique(m_unread.begin(), m_unread.end()), m_unread.end());
        return m_unread;
    }

private:
    bool readLine(const QString &line, bool isCut)
    {
        QStringList fields = line.split(u',');
        for (QString &field : fields) {
            if (isInBraces(field))
                field = field.mid(1, field.size() - 2);
        }
        QString &keyword = fields.front();
        keyword.remove(0, std::ranges::find_if(keyword, [](QChar c) { return c != u' '; }) - keyword.begin());
        // If the line is cut before the code, the cut may be within the elevation, which would then be another number.
        if (isWord(keyword, "Point"))
            return m_isInPoints && !(isCut && fields.size() <= codeField) && readPoint(fields);
        if (isWord(keyword, "Node"))
            return m_isInFigures && m_figure && readNode(fields.value(1), fields.value(2));
        return isWord(keyword, "Unit") ? readUnit(fields.value(1)) : readMark(keyword);
    }

    /// Reads the file's length unit, given in metres. Programs that do not know this line ignore it.
    bool readUnit(const QString &field)
    {
        const double metres = coordinateIn(field).value_or(undefined);
        if (!(metres > 0) || !m_contents.points().empty())
            return false;
        m_factor = metres / m_unitMetres;
        return true;
    }

    bool readMark(const QString &keyword)
    {
        if (isWord(keyword, "Points_Start") || isWord(keyword, "Points_End")) {
            m_isInPoints = isWord(keyword, "Points_Start");
        } else if (isWord(keyword, "Figures_Start") || isWord(keyword, "Figures_End")) {
            m_isInFigures = isWord(keyword, "Figures_Start");
        } else if (isWord(keyword, "Figure_Start")) {
            dropOpenFigure();
            m_figure = Path();
            m_figureLine = m_line;
            m_turn.reset();
        } else if (isWord(keyword, "Figure_End") && m_figure) {
            m_contents.AddFigure(*std::exchange(m_figure, std::nullopt));
        } else {
            return false;
        }
        return true;
    }

    void dropOpenFigure()
    {
        if (std::exchange(m_figure, std::nullopt))
            m_unread << m_figureLine;
    }

    bool readPoint(const QStringList &fields)
    {
        Pnt point(coordinateIn(fields.value(3)).value_or(undefined), coordinateIn(fields.value(2)).value_or(undefined));
        const auto elevation = coordinateIn(fields.value(4));
        if (fields.value(1).isEmpty() || !crds_xyDefined(point) || !elevation)
            return false;
        point.x *= m_factor;
        point.y *= m_factor;
        point.z = *elevation * m_factor;
        point.name = fields[1];
        point.code = fields.value(codeField);
        m_contents.AddPoint(point);
        return true;
    }

    bool readNode(const QString &name, const QString &word)
    {
        const Pnt *point = m_contents.FindPlacedPoint(name);
        if (!point || word.isEmpty())
            return false;
        auto &vertices = m_figure->vertices;
        // The file has the direction in which an arc turns. Only with its end is it known whether that is the long way
        // round.
        if (const auto turn = std::exchange(m_turn, std::nullopt);
            turn && CFigures::TestArcTurn(vertices[vertices.size() - 2].point, vertices.back().point, *point, *turn))
            vertices.back().kind = LongArc;
        const bool isKnown = readConnection(word);
        const bool lacksStart = isArcKind(m_kind) && (vertices.empty() || isArcKind(vertices.back().kind));
        if (lacksStart) {
            m_kind = Straight;
            m_turn.reset();
        }
        vertices.push_back({*point, m_kind});
        return isKnown && !lacksStart;
    }

    /// Sets the kind of a node from its word. An unknown word leaves the kind of the node before and returns false.
    bool readConnection(const QString &word)
    {
        if (isWord(word, "Tangent")) {
            m_kind = Straight;
        } else if (isWord(word, "Spline")) {
            m_kind = SplineCurve;
        } else if (isWord(word, "Arc-Pnt")) {
            m_kind = ArcThrough;
        } else if (isWord(word, "Arc-CW") || isWord(word, "Arc-CCW")) {
            m_kind = ShortArc;
            m_turn = isWord(word, "Arc-CW") ? clockwise : counterClockwise;
        } else {
            return false;
        }
        return true;
    }

    CTemplateFile &m_contents;
    double m_unitMetres; // the project's length unit
    double m_factor = 1; // from the file's unit to the project's
    QList<int> m_unread;
    int m_line = 0;
    bool m_isInPoints = false;
    bool m_isInFigures = false;
    std::optional<Path> m_figure; // the figure being read
    int m_figureLine = 0;
    int m_kind = Straight;
    std::optional<int> m_turn; // direction of the arc whose centre was the last node
};

QString asField(const QString &text) { return isInBraces(text) ? u'{' + text + u'}' : text; }
QString asField(double value) { return QString::number(isDefined(value) ? value : missingInFile, 'f', 4); }

const char *connectionWord(const std::vector<PathVertex> &vertices, std::size_t at)
{
    const int kind = vertices[at].kind;
    if (kind == SplineCurve)
        return "Spline";
    if (!isArcKind(kind) || at == 0 || at + 1 == vertices.size())
        return "Tangent";
    if (kind == ArcThrough)
        return "Arc-Pnt";
    const bool isClockwiseLong
        = CFigures::TestArcTurn(vertices[at - 1].point, vertices[at].point, vertices[at + 1].point, clockwise);
    return isClockwiseLong == (kind == LongArc) ? "Arc-CW" : "Arc-CCW";
}

} // namespace

QList<int> CTemplateFile::readText(const QString &text, double unitMetres)
{
    Clear();
    return TemplateReader(*this, unitMetres).read(text);
}

std::optional<Failure> CTemplateFile::Read(const QString &path, QList<int> &unread, double unitMetres)
{
    const std::optional<QByteArray> bytes = readSmallFile(path);
    unread = readText(textFromFile(bytes.value_or(QByteArray())), unitMetres);
    return bytes ? std::nullopt : std::optional(Failure{CLoadStr(text::TemplateNotOpened).arg(path)});
}

std::optional<Failure> CTemplateFile::Write(const QString &path, double unitMetres) const
{
    QString text = QStringLiteral("Unit,%1\nPoints_Start\n").arg(unitMetres, 0, 'g', 12);
    for (const TemplateSelect &entry : m_points) {
        const Pnt &point = entry.point;
        if (point.name.contains(u',') || point.code.contains(u','))
            return Failure{CLoadStr(text::TemplateCannotHold).arg(path, point.name)};
        text
            += QStringLiteral("  Point,%1,%2,%3,%4,%5\n")
                   .arg(asField(point.name), asField(point.y), asField(point.x), asField(point.z), asField(point.code));
    }
    text += QLatin1String("Points_End\n\nFigures_Start\n");
    for (const Path &figure : m_figures) {
        text += QLatin1String("  Figure_Start\n");
        for (std::size_t i = 0; i < figure.vertices.size(); ++i)
            text += QStringLiteral("    Node,%1,%2\n")
                        .arg(asField(figure.vertices[i].point.name), QLatin1String(connectionWord(figure.vertices, i)));
        text += QLatin1String("  Figure_End\n");
    }
    return writeWholeFile(path, textForFile(text + QLatin1String("Figures_End\n\n")));
}
