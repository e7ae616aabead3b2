#include "coding/edfcfdoc.h"

#include "drawing/ndcmodel.h"
#include "foundation/files/filetext.h"
#include "foundation/files/freename.h"
#include "foundation/files/overwriteguard.h"
#include "foundation/files/smallfile.h"
#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "text_coding.h"
#include "text_datamodel.h"

#include <QFile>

#include <algorithm>

namespace {

constexpr float defaultMarkerSize = 0.5F;
constexpr int maxTextLength = 50;

QString entry(const QString &code, const QString &description)
{
    return description.isEmpty() ? code : code + u',' + description;
}

/// Returns whether the list is separated by commas. Where the comma is the decimal point, spreadsheets write
/// semicolons, or tabs. As codes and descriptions may contain these, too, a line is only separated by them if one comes
/// first and they are in the majority.
bool isCommaSeparated(QStringView codes)
{
    int linesByComma = 0, linesByOther = 0;
    for (const QStringView line : codes.tokenize(u'\n')) {
        int commas = 0, others = 0;
        bool isQuoted = false, beginsWithOther = false;
        for (const QChar letter : line) {
            isQuoted ^= letter == u'"';
            const bool isOther = letter == u';' || letter == u'\t';
            if (isQuoted || (!isOther && letter != u','))
                continue;
            beginsWithOther |= isOther && commas == 0;
            ++(isOther ? others : commas);
        }
        if (commas + others > 0)
            ++(beginsWithOther && others > commas ? linesByOther : linesByComma);
    }
    return linesByOther <= linesByComma;
}

std::optional<Failure> checkIsCodeList(const QString &path, const QByteArray &bytes)
{
    const QString text = textFromFile(bytes);
    const qsizetype header = text.indexOf(u'\n');
    const int reason = bytes.contains('\0')                   ? text::CodeListDamaged
        : header < 0                                          ? text::CodeListCutOff
        : !isCommaSeparated(QStringView(text).sliced(header)) ? text::CodeListWithoutCommas
                                                              : 0;
    return reason ? std::optional(Failure{CLoadStr(reason).arg(path)}) : std::nullopt;
}

QString firstWord(const QString &text) { return text.section(u' ', 0, 0); }

FEATURE_CONTROL featureOfLine(const AutomapObjectQM &line, int number)
{
    using Line = AutomapObjectQM;
    const auto numberIn = [&](int field, int missing) {
        const QString text = line.field(field);
        return static_cast<short>(text.isEmpty() ? missing : tatoi(text));
    };
    FEATURE_CONTROL feature;
    feature.number = QString::number(number);
    feature.code = CEdFcfDoc::FilterCode(line.field(Line::Code).left(maxTextLength));
    feature.description = line.field(Line::Description).left(maxTextLength);
    const bool isConnected = numberIn(Line::Connect, 0) == 1;
    feature.connect = isConnected ? u'y' : u'n';
    feature.lineFlag = isConnected && line.hasSmoothLines();
    feature.lineLayer = line.field(Line::LineLayer).left(maxTextLength);
    if (feature.lineLayer.isEmpty())
        feature.lineLayer = QStringLiteral("0");
    feature.lineColour = numberIn(Line::LineColour, 0);
    feature.symbolNumber = numberIn(Line::MarkerSymbol, 2);
    const float size = line.field(Line::MarkerSize).toFloat();
    feature.symbolSize = size > 0 ? size : defaultMarkerSize;
    feature.symbolColour = numberIn(Line::MarkerColour, 0);
    feature.staysOutOfSurfaces = numberIn(Line::OutOfSurface, 0) != 0;
    feature.zoneNumber = numberIn(Line::Zone, 0);
    return feature;
}

} // namespace

CEdFcfDoc::CEdFcfDoc(NDCModel &model) : m_model(model) { insertFeatureWithoutCode(); }

CEdFcfDoc::~CEdFcfDoc() = default;

void CEdFcfDoc::close()
{
    m_automap.RemoveAll();
    m_found.clear();
    m_library.fcf_done();
    m_isModified = m_isFeatureFile = false;
    insertFeatureWithoutCode();
}

void CEdFcfDoc::insertFeatureWithoutCode()
{
    FEATURE_CONTROL none;
    none.description = CLoadStr(text::NoDescriptionCode);
    none.firstScale = none.fourthScale = 1;
    none.symbolSize = defaultMarkerSize;
    none.symbolNumber = 2;
    none.symbolColour = none.lineColour = isWhiteMap ? 0 : 255;
    none.connect = u'N';
    none.styleSegment = m_model.StyleKey({QStringLiteral("fcode"), QStringLiteral("nocode")});
    scene::Attributes &look = m_model.scene().attributes(none.styleSegment);
    look.markerSymbol = scene::markerSymbol(u"+");
    look.markerSize = defaultMarkerSize;
    look.alignment = scene::alignment(u"**");
    look.colour(scene::Edges | scene::Lines | scene::Markers, scene::Colour::Foreground);
    look.colour(scene::Faces, 127);
    m_library.fcf_insertFeat(nullptr, none);
}

std::optional<Failure> CEdFcfDoc::OnOpenDocument(const QString &path)
{
    close();
    guardFile(path);
    m_isFeatureFile = path.endsWith(QLatin1String(".fcf"), Qt::CaseInsensitive);
    auto failure = m_isFeatureFile ? m_library.fcf_load(path) : readCodeList(path);
    if (m_isFeatureFile && !failure) {
        for (FEATURE_CONTROL &feature : m_library)
            m_automap.append(feature, feature.code).LoadFromCode();
        insertFeatureWithoutCode();
    }
    m_isModified = false;
    emit codesChanged();
    return failure;
}

std::optional<Failure> CEdFcfDoc::readCodeList(const QString &path)
{
    m_automap.SetListText(QString::fromLatin1(AutomapCollectionQM::standardHeader()));
    const std::optional<QByteArray> bytes = readSmallFile(path);
    if (!bytes) {
        // A list that exists but cannot be read must not be overwritten when the next code is saved.
        if (!QFile::exists(path))
            m_automap.setPath(path);
        return Failure{CLoadStr(text::CodeListNotOpened).arg(path)};
    }
    if (const auto reason = checkIsCodeList(path, *bytes))
        return setAside(path, *reason);
    m_automap.setPath(path);
    const QStringList lines = textFromFile(*bytes).split(u'\n');
    if (!lines.front().isEmpty())
        m_automap.SetListText(lines.front() + u'\n');
    const FEATURE_CONTROL *last = m_library.fcf_getFirstFeat();
    FEATURE_CONTROL scratch;
    AutomapObjectQM line(m_automap, scratch);
    for (int number = 1; number < lines.size(); ++number) {
        if (lines[number].trimmed().isEmpty())
            continue;
        line.SetLine(lines[number]);
        FEATURE_CONTROL *feature = m_library.fcf_insertFeat(last, featureOfLine(line, number));
        m_automap.append(*feature, lines[number]);
        last = feature;
    }
    return std::nullopt;
}

std::optional<Failure> CEdFcfDoc::checkCodeList(const QString &path)
{
    const std::optional<QByteArray> bytes = readSmallFile(path);
    return bytes ? checkIsCodeList(path, *bytes) : Failure{CLoadStr(text::CodeListNotOpened).arg(path)};
}

std::optional<Failure> CEdFcfDoc::setAside(const QString &path, const Failure &reason)
{
    const QString kept = freeNameForDamaged(path);
    if (!QFile::rename(path, kept))
        return reason;
    m_automap.setPath(path);
    return Failure{reason.text + u' ' + CLoadStr(text::CodeListKept).arg(kept)};
}

std::optional<Failure> CEdFcfDoc::OnSaveDocument(const QString &path)
{
    if (!path.endsWith(QLatin1String(".fcf"), Qt::CaseInsensitive))
        return Failure{CLoadStr(text::NotAFeatureFile).arg(path)};
    auto failure = m_library.fcf_writefcf(path);
    m_isModified = m_isModified && failure;
    return failure;
}

const FEATURE_CONTROL &CEdFcfDoc::featureOf(const QString &code) const
{
    const FEATURE_CONTROL *&found = m_found[code];
    if (!found)
        found = m_library.fcf_findFeat(code);
    return *found;
}

std::optional<Failure> CEdFcfDoc::addToList(const QString &code)
{
    AutomapObjectQM *added = m_automap.AddCode(code);
    if (!added)
        return Failure{CLoadStr(m_automap.find(code) ? text::CodeExists : text::CodeNotAllowed).arg(code)};
    added->LoadFromCode();
    const auto failure = m_automap.SaveCodeList();
    if (failure)
        m_automap.RemoveCode(code);
    return failure;
}

FEATURE_CONTROL *CEdFcfDoc::AddFeatureCode(const QString &code)
{
    m_found.clear();
    FEATURE_CONTROL *feature = m_library.fcf_insertFeat(m_library.fcf_getFirstFeat());
    m_isModified = true;
    feature->connect = u'n';
    feature->staysOutOfSurfaces = false;
    feature->lineFlag = 0;
    feature->lineLayer = code.left(maxTextLength);
    const bool isNumber = m_isFeatureFile && str_isIntStr(code);
    feature->code = isNumber ? QString() : code.left(maxTextLength);
    if (isNumber)
        feature->number = code;
    return feature;
}

bool CEdFcfDoc::DeleteFeatureCode(const FEATURE_CONTROL *feature)
{
    m_found.clear();
    if (m_library.fcf_numFeats() < 2 || !m_library.fcf_delFeat(feature))
        return false;
    m_isModified = true;
    return true;
}

QString CEdFcfDoc::shownCode(const QString &code) const
{
    if (!code.isEmpty())
        return code;
    const QString &description = featureOf({}).description;
    return description == CLoadStr(text::NoDescriptionCode) ? CLoadStr(text::NoDescription) : description;
}

QStringList CEdFcfDoc::codes() const
{
    QStringList texts;
    for (const FEATURE_CONTROL &feature : std::as_const(m_library))
        texts << entry(feature.code, feature.description);
    texts.front() = CLoadStr(text::NoDescriptionCode);
    std::stable_sort(texts.begin() + 1, texts.end(),
        [](const QString &a, const QString &b) { return firstWord(a).compare(firstWord(b), Qt::CaseInsensitive) < 0; });
    return texts;
}

QStringList CEdFcfDoc::numericCodes() const
{
    QStringList texts;
    if (!m_isFeatureFile)
        return texts;
    for (const FEATURE_CONTROL &feature : std::as_const(m_library))
        texts << entry(feature.number, feature.description);
    texts.front() = CLoadStr(text::NoDescriptionCode);
    std::stable_sort(texts.begin() + 1, texts.end(),
        [](const QString &a, const QString &b) { return tatoi(firstWord(a)) < tatoi(firstWord(b)); });
    return texts;
}

void CEdFcfDoc::ApplyMapColours()
{
    for (const auto &object : m_automap)
        object->ApplyColours();
}

bool CEdFcfDoc::hasFeature(const QString &code) const { return !featureOf(code).code.isEmpty(); }

scene::Key CEdFcfDoc::styleOf(const QString &code) const { return featureOf(code).styleSegment; }
