#include "datamodel/tables/featurecodes.h"

#include "datamodel/samecode.h"
#include "foundation/baseapp.h"
#include "foundation/files/filetext.h"
#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"
#include "foundation/portabletext.h"
#include "text_datamodel.h"

#include <QStringList>

#include <algorithm>

namespace {

// Stands for an empty text, because the words behind a missing one would move up.
const QString emptyWord = QStringLiteral("\"\"");

QString word(QString text)
{
    for (QChar &c : text)
        if (c.isSpace())
            c = '_';
    return text.isEmpty() ? emptyWord : text;
}

QString line(QString text) { return text.replace('\n', ' ').replace('\r', ' '); }

QString number(float value) { return QString::number(value, 'f', 1); }

/// Reads the words of a line into the given fields, as text or number, and counts them up to the first that is missing
/// or wrong.
class Words {
public:
    explicit Words(const QString &line) : m_words(line.split(' ', Qt::SkipEmptyParts)) { }

    void take(QString &text)
    {
        if (next())
            text = m_words[m_count++] == emptyWord ? QString() : m_words[m_count - 1];
    }
    void take(QChar &letter)
    {
        if (next())
            letter = m_words[m_count++].front();
    }
    void take(float &value)
    {
        if (isNumber())
            value = static_cast<float>(tatof(m_words[m_count++]));
    }
    template <typename Integer> void take(Integer &value)
    {
        if (isNumber())
            value = static_cast<Integer>(tatoi(m_words[m_count++]));
    }
    template <typename... Fields> int takeAll(Fields &...fields)
    {
        (take(fields), ...);
        return m_count;
    }

private:
    bool next()
    {
        m_isGood = m_isGood && m_count < m_words.size();
        return m_isGood;
    }
    bool isNumber()
    {
        static const QString start = QStringLiteral("0123456789+-.");
        m_isGood = next() && start.contains(m_words[m_count].front());
        return m_isGood;
    }

    QStringList m_words;
    int m_count = 0;
    bool m_isGood = true;
};

/// Reads the six lines of a feature. Returns the number of the first faulty line, or 0.
int readFeature(const QStringList &lines, FEATURE_CONTROL &f)
{
    Words(lines[0]).takeAll(f.number, f.code);
    f.description = lines[1];
    if (Words(lines[2]).takeAll(
            f.firstText, f.firstScale, f.firstPair[0], f.firstPair[1], f.firstOffsets[0], f.firstOffsets[1])
        < 6)
        return 3;
    if (Words(lines[3]).takeAll(f.symbolText, f.symbolSize, f.symbolColour, f.symbolNumber, f.secondText, f.thirdText)
        < 5)
        return 4;
    if (Words(lines[4]).takeAll(f.connect, f.lineLayer, f.lineColour, f.lineValue, f.lineText) < 4)
        return 5;
    int showLabels = f.showLabels;
    int staysOutOfSurfaces = f.staysOutOfSurfaces;
    const int count = Words(lines[5]).takeAll(f.fourthText, f.fourthScale, f.fourthPair[0], f.fourthPair[1],
        f.fifthText, f.sixthText, f.values[0], f.values[1], f.values[2], f.zoneNumber, showLabels, staysOutOfSurfaces);
    f.showLabels = showLabels != 0;
    f.staysOutOfSurfaces = staysOutOfSurfaces != 0;
    return count < 9 ? 6 : 0;
}

QString written(const FEATURE_CONTROL &f)
{
    const QStringList lines = {
        word(f.number) + ' ' + word(f.code),
        line(f.description),
        QStringList{word(f.firstText), number(f.firstScale), QString::number(f.firstPair[0]),
            QString::number(f.firstPair[1]), number(f.firstOffsets[0]), number(f.firstOffsets[1])}
            .join(' '),
        QStringList{word(f.symbolText), number(f.symbolSize), QString::number(f.symbolColour),
            QString::number(f.symbolNumber), word(f.secondText), word(f.thirdText)}
            .join(' '),
        QStringList{f.connect.isPrint() && f.connect != ' ' ? QString(f.connect) : QString('n'), word(f.lineLayer),
            QString::number(f.lineColour), QString::number(f.lineValue), word(f.lineText)}
            .join(' '),
        // Other programs read nine words of this line and ignore the last three.
        QStringList{word(f.fourthText), number(f.fourthScale), QString::number(f.fourthPair[0]),
            QString::number(f.fourthPair[1]), word(f.fifthText), word(f.sixthText), number(f.values[0]),
            number(f.values[1]), number(f.values[2]), QString::number(f.zoneNumber), QString::number(f.showLabels),
            QString::number(f.staysOutOfSurfaces)}
            .join(' '),
        line(f.closingText),
    };
    return lines.join('\n') + '\n';
}

Failure formatError(const QString &feature, const QString &line)
{
    return {CLoadStr(text::FeatureFileError).arg(feature, line)};
}

std::optional<Failure> readFeatures(QStringList lines, bool isFirstVersion, std::list<FEATURE_CONTROL> &features)
{
    const qsizetype linesPerFeature = isFirstVersion ? 6 : 7;
    while (
        !lines.isEmpty() && lines.back().trimmed().isEmpty() && (lines.size() % linesPerFeature != 0 || isFirstVersion))
        lines.removeLast();
    if (isFirstVersion) {
        if (lines.isEmpty() || lines.back().trimmed().compare("eof", Qt::CaseInsensitive) != 0)
            return formatError({}, lines.isEmpty() ? QString() : lines.back());
        lines.removeLast();
    }
    for (qsizetype at = 0; at < lines.size(); at += linesPerFeature) {
        QStringList feature = lines.mid(at, linesPerFeature);
        if (feature.size() < 6)
            return formatError(feature.front(), feature.back());
        FEATURE_CONTROL &read = features.emplace_back();
        if (const int wrong = readFeature(feature, read))
            return formatError(feature.front(), feature[wrong - 1]);
        read.closingText = feature.value(6);
    }
    return std::nullopt;
}

} // namespace

std::optional<Failure> FeatureLibrary::fcf_load(const QString &path)
{
    const std::optional<QByteArray> bytes = readSmallFile(path);
    if (!bytes)
        return Failure{CLoadStr(text::FeatureFileNotRead).arg(path)};
    QStringList lines = textFromFile(*bytes).split('\n');
    if (lines.back().isEmpty())
        lines.removeLast();
    static const QString mark = QStringLiteral("FCF Version ");
    QString version = QStringLiteral("1.0");
    if (!lines.isEmpty() && lines.front().startsWith(mark))
        version = lines.takeFirst().mid(mark.size()).trimmed();

    std::list<FEATURE_CONTROL> features;
    show_busy(true, "Reading .FCF file");
    auto failure = readFeatures(lines, version.compare("1.0", Qt::CaseInsensitive) <= 0, features);
    show_busy(false, "Reading .FCF file");
    if (failure)
        return failure;
    m_features = std::move(features);
    m_path = path;
    return std::nullopt;
}

std::optional<Failure> FeatureLibrary::fcf_writefcf(const QString &path) const
{
    if (path.isEmpty() || m_features.empty())
        return Failure{CLoadStr(text::FeatureFileEmpty)};
    QString content = QStringLiteral("FCF Version 2.0\n");
    for (const FEATURE_CONTROL &feature : m_features)
        content += written(feature);
    return writeWholeFile(path, textForFile(content));
}

void FeatureLibrary::fcf_done()
{
    m_features.clear();
    m_path.clear();
}

FEATURE_CONTROL *FeatureLibrary::fcf_getFirstFeat() { return m_features.empty() ? nullptr : &m_features.front(); }

FEATURE_CONTROL *FeatureLibrary::fcf_findFeatNotDefault(const QString &code)
{
    if (code.isEmpty())
        return fcf_getFirstFeat();
    const auto found = std::find_if(m_features.begin(), m_features.end(),
        [&](const FEATURE_CONTROL &feature) { return isSameCode(feature.code, code); });
    return found == m_features.end() ? nullptr : &*found;
}

FEATURE_CONTROL *FeatureLibrary::fcf_findFeat(const QString &code)
{
    FEATURE_CONTROL *found = fcf_findFeatNotDefault(code);
    return found ? found : fcf_getFirstFeat();
}

std::list<FEATURE_CONTROL>::iterator FeatureLibrary::find(const FEATURE_CONTROL *feature)
{
    return std::find_if(
        m_features.begin(), m_features.end(), [&](const FEATURE_CONTROL &present) { return &present == feature; });
}

FEATURE_CONTROL *FeatureLibrary::fcf_insertFeat(const FEATURE_CONTROL *after)
{
    FEATURE_CONTROL feature = after ? *after : FEATURE_CONTROL();
    feature.number = "0";
    feature.code = "NEW";
    feature.description.clear();
    feature.firstScale = 1;
    feature.symbolSize = 0.5;
    feature.fourthScale = 1;
    feature.showLabels = true;
    // The style segment still belongs to the feature that was copied.
    feature.styleSegment = 0;
    return fcf_insertFeat(after, std::move(feature));
}

FEATURE_CONTROL *FeatureLibrary::fcf_insertFeat(const FEATURE_CONTROL *after, FEATURE_CONTROL feature)
{
    const auto before = find(after);
    return &*m_features.insert(before == m_features.end() ? m_features.begin() : std::next(before), std::move(feature));
}

FEATURE_CONTROL *FeatureLibrary::fcf_delFeat(const FEATURE_CONTROL *feature)
{
    const auto found = find(feature);
    if (found == m_features.end())
        return nullptr;
    const auto next = m_features.erase(found);
    if (next != m_features.end())
        return &*next;
    return m_features.empty() ? nullptr : &m_features.back();
}
