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

/// Encodes texts in the first code page that has all letters of the drawing. If there is none, uses Windows-1252 and
/// writes the letters that it lacks as \U+03A9, which not every program reads in the name of a layer.
class DxfTexts {
public:
    /// `letters` are those of the drawing beyond ASCII.
    explicit DxfTexts(const QSet<QChar> &letters)
    {
        const QString all(letters.values().constData(), letters.size());
        for (const char *codePage :
            {"1252", "1250", "1251", "1253", "1254", "1257", "1255", "1256", "1258", "874", "936", "949"})
            if (inCodePage(all, codePage)) {
                m_codePage = codePage;
                break;
            }
        for (const QChar letter : letters)
            if (const auto bytes = inCodePage({&letter, 1}, m_codePage))
                m_bytes.insert(letter, *bytes);
    }

    const QByteArray &codePage() const { return m_codePage; }

    /// Returns the text as a value line. A caret is written as a caret and a blank, because a caret alone begins a
    /// control code.
    QByteArray text(const QString &text) const
    {
        QByteArray line;
        line.reserve(text.size());
        for (const QChar letter : text) {
            if (letter == u'^')
                line += "^ ";
            else if (letter.unicode() < 0x80)
                line += letter < u' ' ? ' ' : letter.toLatin1();
            else if (const auto bytes = m_bytes.constFind(letter); bytes != m_bytes.cend())
                line += *bytes;
            else
                line += QString::asprintf("\\U+%04X", letter.unicode()).toLatin1();
        }
        return line;
    }

    /// Returns the name of a layer without the characters for which CAD programs refuse the whole file. If `name` is
    /// empty, returns `otherwise`.
    QByteArray layer(const QString &name, const QString &otherwise = NDCDxf::layerWithoutCode.toString()) const
    {
        QString layer = name.trimmed();
        const auto isForbidden = [](QChar letter) { return QStringView(u"<>/\\\":;?*|=,`").contains(letter); };
        std::replace_if(layer.begin(), layer.end(), isForbidden, u'_');
        return text(layer.isEmpty() ? otherwise : layer);
    }

private:
    QByteArray m_codePage = "1252";
    QHash<QChar, QByteArray> m_bytes;
};

namespace {

using Fixed = ExportFile::Fixed;

constexpr int decimals = 6, labelDecimals = 3;
constexpr double labelIndent = 0.25, labelSpacing = 1.25; // as multiples of the text height
constexpr double widestArcStep = 1; // degrees
const QString defaultLayer = NDCDxf::layerWithoutCode.toString();

QByteArray heightText(const NDCDxf::Options &options)
{
    return QByteArray::number(options.textHeight, 'f', QLocale::FloatingPointShortest);
}

/// The groups with the layer and the colour of an entity.
struct Look {
    QByteArray layer, colour;
};

Look lookOf(const QByteArray &layer, int colour)
{
    return {" 8\n" + layer + '\n', " 62\n" + QByteArray::number(colour) + '\n'};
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
    Labels(const NDCDxf::Options &options, const DxfTexts &texts)
        : m_options(options),
          m_texts(texts),
          m_height(heightText(options))
    {
    }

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
            line(m_texts.text(point.getName()), m_idLayer);
        if (m_options.descriptions && !code.isEmpty())
            line(m_texts.text(code), m_codeLayer);
        if (m_options.elevations && isDefined(place.z))
            line(Fixed{place.z, labelDecimals}, m_elevationLayer);
        if (m_options.notes && point.hasValue_Note())
            line(m_texts.text(point.getNote()), m_noteLayer);
    }

private:
    const NDCDxf::Options &m_options;
    const DxfTexts &m_texts;
    QByteArray m_height;
    QByteArray m_idLayer = m_texts.layer(m_options.idLayer, NDCDxf::Options().idLayer);
    QByteArray m_codeLayer = m_texts.layer(m_options.descriptionLayer, NDCDxf::Options().descriptionLayer);
    QByteArray m_elevationLayer = m_texts.layer(m_options.elevationLayer, NDCDxf::Options().elevationLayer);
    QByteArray m_noteLayer = m_texts.layer(m_options.noteLayer, NDCDxf::Options().noteLayer);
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

/// Returns the letters beyond ASCII that the drawing may have.
QSet<QChar> NDCDxf::lettersOf(const Options &options) const
{
    QSet<QChar> letters;
    const auto add = [&letters](const QString &text) {
        for (const QChar letter : text)
            if (letter.unicode() >= 0x80)
                letters.insert(letter);
    };
    for (const QString &layer : {options.idLayer, options.descriptionLayer, options.elevationLayer, options.noteLayer})
        add(layer);
    for (const auto &code : m_coding.codes().automap())
        add(code->feature().lineLayer);
    for (const auto &figure : m_coding.figures().figures())
        add(figure->code);
    for (const CgPoint *point : m_project.points().collection()->points())
        for (const QString &text : {point->getName(), exportedCode(*point), point->getNote()})
            add(text);
    return letters;
}

ExchangeOutcome NDCDxf::ExportDxf(const QString &path, const Options &chosen, const PercentCallback &progress)
{
    Options options = chosen;
    if (!(options.textHeight > 0))
        options.textHeight = Options().textHeight;
    m_points = m_lines = m_contours = 0;
    const DxfTexts texts(lettersOf(options));
    ExportFile file(path, m_project.points().GetCount() + m_coding.figures().GetFigureCount(), progress);
    file << " 0\nSECTION\n 2\nHEADER\n 9\n$DWGCODEPAGE\n 3\nANSI_" << texts.codePage()
         << "\n 9\n$PDMODE\n 70\n    3\n 9\n$PDSIZE\n 40\n"
         << heightText(options) << "\n 0\nENDSEC\n";
    writeTables(file, options, texts);
    file << " 0\nSECTION\n 2\nENTITIES\n";
    if (options.points)
        writePoints(file, options, texts);
    const int flatFigures = options.lines ? writeFigures(file, texts) : 0;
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

void NDCDxf::writeTables(ExportFile &file, const Options &options, const DxfTexts &texts) const
{
    std::vector<QByteArray> layers = Labels(options, texts).layers();
    layers.insert(layers.begin(), texts.layer(defaultLayer));
    // In the oldest version of the format, names in the table of layers have no blanks or dots. Entities may name
    // layers that are not in the table.
    for (const auto &code : m_coding.codes().automap())
        if (const QString &name = code->feature().lineLayer; !name.contains(u' ') && !name.contains(u'.'))
            layers.push_back(texts.layer(name));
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

void NDCDxf::writePoints(ExportFile &file, const Options &options, const DxfTexts &texts)
{
    const Labels labels(options, texts);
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
            look = lookOf(texts.layer(layerFor(code)), PointColourOfCode(code));
        file << " 0\nPOINT\n" << look.layer;
        writePlace(file, place);
        file << look.colour;
        labels.write(file, *point, code, place);
        ++m_points;
        if (!file.step())
            break;
    }
}

int NDCDxf::writeFigures(ExportFile &file, const DxfTexts &texts)
{
    const auto &figures = m_coding.figures().figures();
    int withoutElevation = 0;
    for (std::size_t i = 0; file.step() && i < figures.size(); ++i) {
        const figure_rec &figure = *figures[i];
        const auto line = flattened(figure, widestArcStep, m_project.programSettings().display.viewResolution);
        if (line.size() < 2)
            continue;
        const Look look = lookOf(texts.layer(layerFor(figure.code)), LineColourOfCode(figure.code));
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
