#include "exchange/dxf/ndcdxf.h"

#include "exchange/contents.h"
#include "exchange/exportedpoints.h"
#include "exchange/exportfile.h"
#include "exchange/figurespans.h"
#include "exchange/textcodepage.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "text_exchange.h"

namespace {

using Fixed = ExportFile::Fixed;

constexpr int decimals = 6, labelDecimals = 3;
constexpr double labelIndent = 0.25, labelSpacing = 1.25; // as multiples of the text height
constexpr double widestArcStep = 1; // degrees
const QString defaultLayer = NDCDxf::layerWithoutCode.toString();

/// Returns the text as a value line. Letters that Windows-1252 lacks are written as \U+03A9. A caret is written as a
/// caret and a blank, because a caret alone begins a control code.
QByteArray dxfText(const QString &text)
{
    QString escaped;
    escaped.reserve(text.size());
    for (const QChar letter : text) {
        if (letter == u'^')
            escaped += QLatin1String("^ ");
        else if (letter < u' ' || fitsWindows1252(letter))
            escaped += letter;
        else
            escaped += QString::asprintf("\\U+%04X", letter.unicode());
    }
    return windows1252Line(escaped);
}

/// Returns the name of a layer without the characters for which CAD programs refuse the whole file. If `name` is empty,
/// returns `otherwise`.
QByteArray dxfLayer(const QString &name, const QString &otherwise = defaultLayer)
{
    QString layer = name.trimmed();
    const auto isForbidden = [](QChar letter) { return QStringView(u"<>/\\\":;?*|=,`").contains(letter); };
    std::replace_if(layer.begin(), layer.end(), isForbidden, u'_');
    return dxfText(layer.isEmpty() ? otherwise : layer);
}

QByteArray heightText(const NDCDxf::Options &options)
{
    return QByteArray::number(options.textHeight, 'f', QLocale::FloatingPointShortest);
}

/// The groups with the layer and the colour of an entity.
struct Look {
    QByteArray layer, colour;
};

Look lookOf(const QString &layer, int colour)
{
    return {" 8\n" + dxfLayer(layer) + '\n', " 62\n" + QByteArray::number(colour) + '\n'};
}

void writePlace(ExportFile &file, const PntXYZ &place)
{
    file << " 10\n"
         << Fixed{place.x, decimals} << "\n 20\n"
         << Fixed{place.y, decimals} << "\n 30\n"
         << Fixed{isDefined(place.z) ? place.z : 0, decimals} << "\n";
}

void WriteVertex(ExportFile &file, const PntXYZ &place, const Look &look, const char *flags)
{
    file << " 0\nVERTEX\n" << look.layer;
    writePlace(file, place);
    file << look.colour << " 70\n" << flags << "\n";
}

/// Writes the labels of a point, one below the other to its right.
class Labels {
public:
    explicit Labels(const NDCDxf::Options &options) : m_options(options), m_height(heightText(options)) { }

    std::vector<QByteArray> layers() const
    {
        const std::pair<bool, QByteArray> all[] = {{m_options.ids, m_idLayer}, {m_options.elevations, m_elevationLayer},
            {m_options.notes, m_noteLayer}, {m_options.descriptions, m_codeLayer}};
        std::vector<QByteArray> used;
        for (const auto &[isOn, layer] : all)
            if (isOn && m_options.points)
                used.push_back(layer);
        return used;
    }

    void write(ExportFile &file, const CgPoint &point, const QString &code, PntXYZ place) const
    {
        place.x += labelIndent * m_options.textHeight;
        const auto line = [&](const auto &text, const QByteArray &layer) {
            file << " 0\nTEXT\n 1\n" << text << "\n 8\n" << layer << "\n";
            writePlace(file, place);
            file << " 40\n " << m_height << "\n";
            place.y -= labelSpacing * m_options.textHeight;
        };
        if (m_options.ids)
            line(dxfText(point.getName()), m_idLayer);
        if (m_options.descriptions && !code.isEmpty())
            line(dxfText(code), m_codeLayer);
        if (m_options.elevations && isDefined(place.z))
            line(Fixed{place.z, labelDecimals}, m_elevationLayer);
        if (m_options.notes && point.hasValue_Note())
            line(dxfText(point.getNote()), m_noteLayer);
    }

private:
    const NDCDxf::Options &m_options;
    QByteArray m_height;
    QByteArray m_idLayer = dxfLayer(m_options.idLayer, NDCDxf::Options().idLayer);
    QByteArray m_codeLayer = dxfLayer(m_options.descriptionLayer, NDCDxf::Options().descriptionLayer);
    QByteArray m_elevationLayer = dxfLayer(m_options.elevationLayer, NDCDxf::Options().elevationLayer);
    QByteArray m_noteLayer = dxfLayer(m_options.noteLayer, NDCDxf::Options().noteLayer);
};

} // namespace

QString NDCDxf::LayerOfCode(const QString &code) const
{
    const FEATURE_CONTROL *feature = m_coding.codes().library().fcf_findFeatNotDefault(code);
    return code.isEmpty() || !feature || feature->lineLayer.isEmpty() ? defaultLayer : feature->lineLayer;
}

/// Returns the layer of a code. A code that the code list lacks, because it came with a file, gets a layer of its own
/// name, so that the office can tell it apart.
QString NDCDxf::layerFor(const QString &code) const
{
    const bool isListed = m_coding.codes().library().fcf_findFeatNotDefault(code);
    return code.isEmpty() || isListed ? LayerOfCode(code) : code;
}

int NDCDxf::PointColourOfCode(const QString &code) const
{
    const FEATURE_CONTROL *feature = m_coding.codes().library().fcf_findFeatNotDefault(code);
    return feature ? feature->symbolColour : 0;
}

int NDCDxf::LineColourOfCode(const QString &code) const
{
    const FEATURE_CONTROL *feature = m_coding.codes().library().fcf_findFeatNotDefault(code);
    return feature ? feature->lineColour : 0;
}

ExchangeOutcome NDCDxf::ExportDxf(const QString &path, const Options &chosen, const ExchangeProgress &progress)
{
    Options options = chosen;
    if (!(options.textHeight > 0))
        options.textHeight = Options().textHeight;
    m_points = m_lines = m_contours = 0;
    ExportFile file(path, m_project.points().GetCount() + m_coding.figures().GetFigureCount(), progress);
    file << " 0\nSECTION\n 2\nHEADER\n 9\n$DWGCODEPAGE\n 3\nANSI_1252\n 9\n$PDMODE\n 70\n    3\n 9\n$PDSIZE\n 40\n"
         << heightText(options) << "\n 0\nENDSEC\n";
    writeTables(file, options);
    file << " 0\nSECTION\n 2\nENTITIES\n";
    if (options.points)
        writePoints(file, options);
    const int flatFigures = options.lines ? writeFigures(file) : 0;
    const QStringList surfaces = options.contours ? writeContours(file) : QStringList();
    file << " 0\nENDSEC\n 0\nEOF";
    ExchangeOutcome outcome = file.finish();
    if (!outcome.isDone())
        return outcome;
    outcome.addToFirstRemark(contentsText(m_project.job(),
        {{options.ids ? text::ExchangePoints : text::ExchangeNamelessPoints, m_points}, {text::ExchangeLines, m_lines},
            {text::ExchangeContours, m_contours}}));
    if (m_contours > 0)
        outcome.addToFirstRemark(CLoadStr(text::ExchangeContoursOf).arg(surfaces.join(QStringLiteral(", "))));
    outcome.addToFirstRemark(leftOutText(m_project, m_coding, {.contours = m_contours > 0}));
    if (options.points)
        outcome.remark(remarkOnElevations(text::ExchangeFlatPoints, *m_project.points().collection()));
    if (flatFigures)
        outcome.remark(CLoadStr(text::ExchangeFlatLines).arg(flatFigures));
    return outcome;
}

void NDCDxf::writeTables(ExportFile &file, const Options &options) const
{
    std::vector<QByteArray> layers = Labels(options).layers();
    layers.insert(layers.begin(), dxfLayer(defaultLayer));
    // In the oldest version of the format, names in the table of layers have no blanks or dots. Entities may name
    // layers that are not in the table.
    for (const auto &code : m_coding.codes().automap())
        if (const QString &name = code->feature().lineLayer; !name.contains(u' ') && !name.contains(u'.'))
            layers.push_back(dxfLayer(name));
    if (options.contours)
        layers.emplace_back("CONTOUR");
    file << " 0\nSECTION\n 2\nTABLES\n 0\nTABLE\n 2\nLAYER\n";
    QSet<QByteArray> written;
    for (const QByteArray &layer : layers) {
        if (!written.contains(layer.toUpper()))
            file << " 0\nLAYER\n 2\n" << layer << "\n 70\n0\n 62\n7\n 6\nCONTINUOUS\n";
        written.insert(layer.toUpper());
    }
    file << " 0\nENDTAB\n 0\nENDSEC\n";
}

void NDCDxf::writePoints(ExportFile &file, const Options &options)
{
    const Labels labels(options);
    QHash<QString, Look> looks;
    CgPointsQM &points = *m_project.points().collection();
    for (const int record : exportedRecords(points)) {
        const CgPointQM *point = points.pointOfRecord(record);
        if (!point)
            continue;
        const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
        const QString code = exportedCode(*point);
        Look &look = looks[code];
        if (look.layer.isEmpty())
            look = lookOf(layerFor(code), PointColourOfCode(code));
        file << " 0\nPOINT\n" << look.layer;
        writePlace(file, place);
        file << look.colour;
        labels.write(file, *point, code, place);
        ++m_points;
        if (!file.step())
            break;
    }
}

int NDCDxf::writeFigures(ExportFile &file)
{
    const auto &figures = m_coding.figures().figures();
    int withoutElevation = 0;
    for (std::size_t i = 0; file.step() && i < figures.size(); ++i) {
        const figure_rec &figure = *figures[i];
        const auto line = flattened(figure, widestArcStep, m_project.programSettings().display.viewResolution);
        if (line.size() < 2)
            continue;
        const Look look = lookOf(layerFor(figure.code), LineColourOfCode(figure.code));
        file << " 0\nPOLYLINE\n" << look.layer << " 10\n0.0\n 20\n0.0\n 30\n0.0\n" << look.colour << " 66\n1\n 70\n8\n";
        for (const PntXYZ &vertex : line)
            WriteVertex(file, vertex, look, "32");
        file << " 0\nSEQEND\n" << look.layer << look.colour;
        ++m_lines;
        withoutElevation += lacksElevation(line);
    }
    return withoutElevation;
}

QStringList NDCDxf::writeContours(ExportFile &file)
{
    const auto &shownContours = m_project.design().surfaces().shownContours;
    if (!shownContours)
        return {};
    const Look look{" 8\nCONTOUR\n", {}};
    return shownContours([&](double elevation, const std::vector<PntXYZ> &line) {
        if (line.size() < 2 || !file.step())
            return;
        ++m_contours;
        file << " 0\nPOLYLINE\n"
             << look.layer << " 10\n0.0\n 20\n0.0\n 30\n"
             << Fixed{elevation, decimals} << "\n 66\n1\n 70\n0\n";
        for (const PntXYZ &vertex : line)
            WriteVertex(file, {vertex.x, vertex.y, elevation}, look, "0");
        file << " 0\nSEQEND\n" << look.layer;
    });
}
