#include "coding/automap.h"

#include "coding/edfcfdoc.h"
#include "datamodel/tables/featurecodes.h"
#include "drawing/ndcmodel.h"
#include "foundation/files/filetext.h"
#include "foundation/files/wholefile.h"
#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "text_coding.h"

#include <algorithm>

namespace {

constexpr int fieldsOfALine = 32;
constexpr int maxTextLength = 50;

const char *const symbols[AutomapObjectQM::markerSymbols]
    = {"*", "X", "+", ".", "()", "(*)", "(.)", "(+)", "(x)", "(())", "[]", "[*]", "[.]", "[x]", "<>", "<*>", "<.>",
        "<+>", "/\\", "/*\\", "/.\\", "|>", "|*>", "<|", "<*|", "\\/", "\\*/"};

/// Returns the position of the comma or line end behind the field that begins at `start`. A field in quotes may have
/// commas in it.
qsizetype endOfField(const QString &line, qsizetype start)
{
    qsizetype at = start;
    while (at < line.size() && line[at] == u' ')
        ++at;
    if (at < line.size() && line[at] == u'"') {
        do {
            at = line.indexOf(u'"', at + 1);
        } while (at > 0 && at + 1 < line.size() && line[at + 1] == u'"' && ++at);
        for (++at; at > 0 && at < line.size() && line[at] == u' ';)
            ++at;
        if (at > 0 && (at == line.size() || line[at] == u','))
            return at;
    }
    const qsizetype comma = line.indexOf(u',', start);
    return comma < 0 ? line.size() : comma;
}

QStringList fieldsOfLine(QString text)
{
    while (text.endsWith(u'\n') || text.endsWith(u'\r'))
        text.chop(1);
    QStringList fields;
    for (qsizetype start = 0; start <= text.size();) {
        const qsizetype end = endOfField(text, start);
        fields << text.mid(start, end - start);
        start = end + 1;
    }
    return fields;
}

/// Returns the text of a field without quotes and surrounding blanks.
QString valueOf(QString text)
{
    const auto control = std::find_if(text.cbegin(), text.cend(), [](QChar c) { return c < QChar(11); });
    text = text.left(control - text.cbegin()).trimmed();
    if (text.startsWith(u'"'))
        text = text.mid(1, text.size() - 2).replace(QStringLiteral("\"\""), QStringLiteral("\"")).trimmed();
    return text == QLatin1String("(null)") ? QString() : text;
}

QString asField(QString text)
{
    for (QChar &c : text) {
        if (c < u' ')
            c = u' ';
    }
    if (!text.contains(u',') && !text.contains(u'"'))
        return text;
    return u'"' + text.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

} // namespace

const char *AutomapObjectQM::symbolText(int number)
{
    return symbols[number >= 0 && number < markerSymbols ? number : 10];
}

void AutomapObjectQM::SetLine(const QString &line)
{
    m_fields = fieldsOfLine(line);
    while (m_fields.size() < fieldsOfALine)
        m_fields << QString();
}

QString AutomapObjectQM::field(int number) const { return valueOf(m_fields.value(number - 1)); }

void AutomapObjectQM::SetField(int number, const QString &text)
{
    while (m_fields.size() < number)
        m_fields << QString();
    m_fields[number - 1] = asField(text);
}

bool AutomapObjectQM::hasSmoothLines() const
{
    const QString lines = field(Lines);
    return !lines.isEmpty() && tatoi(lines) != 1;
}

void AutomapObjectQM::LoadFromCode()
{
    SetFieldFloat(MarkerSize, m_feature->symbolSize);
    SetFieldInt(MarkerSymbol, m_feature->symbolNumber);
    SetFieldInt(MarkerColour, m_feature->symbolColour);
    SetFieldInt(LineColour, m_feature->lineColour);
    SetFieldInt(Connect, m_feature->isConnected());
    SetField(LineLayer, m_feature->lineLayer);
    SetFieldInt(OutOfSurface, m_feature->staysOutOfSurfaces);
}

scene::Key AutomapObjectQM::styleSegment() const { return m_feature->styleSegment; }

void AutomapObjectQM::CreateStyleSegment(const QString &code)
{
    NDCModel &model = m_list.model();
    m_feature->styleSegment = model.StyleKey({QStringLiteral("featurecodes"), code});
    model.scene().attributes(m_feature->styleSegment).alignment = scene::alignment(u"**");
    ApplyMarkerSymbol(m_feature->symbolNumber);
    ApplyMarkerSize(m_feature->symbolSize);
    ApplyColours();
}

void AutomapObjectQM::ApplyColours()
{
    ApplyMarkerColour(m_feature->symbolColour);
    ApplyLineColour(m_feature->lineColour);
}

void AutomapObjectQM::ApplyMarkerSymbol(int number)
{
    m_feature->symbolNumber = static_cast<short>(number >= 0 && number < markerSymbols ? number : 10);
    m_list.model().scene().attributes(styleSegment()).markerSymbol
        = scene::markerSymbol(QString::fromLatin1(symbolText(number)));
}

bool AutomapObjectQM::ApplyMarkerSize(double size)
{
    if (!(size > 0 && size <= 9.99))
        return false;
    m_feature->symbolSize = static_cast<float>(size);
    m_list.model().scene().attributes(styleSegment()).markerSize = size;
    return true;
}

bool AutomapObjectQM::ApplyMarkerColour(int index)
{
    if (index < 0 || index > 255)
        return false;
    m_feature->symbolColour = static_cast<short>(index);
    m_list.model().scene().attributes(styleSegment()).colour(scene::Markers, m_list.visible(index));
    return true;
}

bool AutomapObjectQM::ApplyLineColour(int index)
{
    if (index < 0 || index > 255)
        return false;
    m_feature->lineColour = static_cast<short>(index);
    m_list.model()
        .scene()
        .attributes(styleSegment())
        .colour(scene::Edges | scene::Lines | scene::Faces, m_list.visible(index));
    return true;
}

std::optional<Failure> AutomapObjectQM::save(int field, const QString &text)
{
    SetField(field, text);
    return m_list.SaveCodeList();
}

std::optional<Failure> AutomapObjectQM::SetMarkerSize(double size)
{
    return ApplyMarkerSize(size) ? save(MarkerSize, QString::number(size, 'f', 6)) : std::nullopt;
}

std::optional<Failure> AutomapObjectQM::SetMarkerSymbol(int number)
{
    ApplyMarkerSymbol(number);
    return save(MarkerSymbol, QString::number(number));
}

std::optional<Failure> AutomapObjectQM::SetMarkerColour(int index)
{
    return ApplyMarkerColour(index) ? save(MarkerColour, QString::number(index)) : std::nullopt;
}

std::optional<Failure> AutomapObjectQM::SetLineColour(int index)
{
    return ApplyLineColour(index) ? save(LineColour, QString::number(index)) : std::nullopt;
}

std::optional<Failure> AutomapObjectQM::SetConnect(bool isConnected)
{
    m_feature->connect = isConnected ? u'y' : u'n';
    m_feature->lineFlag = isConnected && hasSmoothLines();
    return save(Connect, QString::number(isConnected));
}

std::optional<Failure> AutomapObjectQM::SetExcludeFromSurface(bool isExcluded)
{
    m_feature->staysOutOfSurfaces = isExcluded;
    m_list.emitCodesChanged();
    return save(OutOfSurface, QString::number(isExcluded));
}

std::optional<Failure> AutomapObjectQM::SetLineLayer(const QString &layer)
{
    m_feature->lineLayer = layer.left(maxTextLength);
    return save(LineLayer, layer);
}

std::optional<Failure> AutomapObjectQM::SetDescText(const QString &description)
{
    m_feature->description = description.left(maxTextLength);
    return save(Description, description);
}

// The collection

bool AutomapCollectionQM::isWhiteMap() const { return m_codes.isWhiteMap; }

scene::Colour AutomapCollectionQM::visible(int index) const
{
    const bool isHidden = isWhiteMap() ? index == 255 || index == 7 : index == 0;
    return isHidden ? scene::Colour::Foreground : scene::Colour(index);
}

QByteArray AutomapCollectionQM::standardHeader()
{
    return "KEY,DESC TEXT,DESC LAYER,SYMBOL,SYM SCALE,SYM LAYER,SYM TRIM,MOVE DESC,MOVE NUM,MOVE ELEV,MOVE NODE,"
           "CONNECT,LINE LAYER,LINE TYPE,COLOR,2D,LINES,PLINE WIDTH,LEGAL DESC\n";
}

// A further line with the same code is kept in the file, but the first one counts.
AutomapObjectQM &AutomapCollectionQM::append(FEATURE_CONTROL &feature, const QString &line)
{
    AutomapObjectQM &object = *m_objects.emplace_back(std::make_unique<AutomapObjectQM>(*this, feature));
    object.SetLine(line);
    object.setName(feature.code);
    if (find(feature.code))
        return object;
    m_byCode.insert(codeKey(feature.code), &object);
    object.CreateStyleSegment(feature.code);
    return object;
}

AutomapObjectQM *AutomapCollectionQM::AddCode(const QString &code)
{
    const bool isForbidden
        = std::any_of(code.begin(), code.end(), [](QChar c) { return c == u',' || c == u'"' || c < u' '; });
    if (code.trimmed().isEmpty() || isForbidden || code != CEdFcfDoc::TruncateCode(code) || find(code))
        return nullptr;
    FEATURE_CONTROL *feature = m_codes.library().fcf_findFeatNotDefault(code);
    if (!feature)
        feature = m_codes.AddFeatureCode(code);
    feature->code = code;
    AutomapObjectQM &object = append(*feature, code);
    emit m_codes.codesChanged();
    return &object;
}

void AutomapCollectionQM::RemoveCode(const QString &code)
{
    const AutomapObjectQM *object = find(code);
    if (!object)
        return;
    m_model.scene().remove(object->styleSegment());
    m_byCode.remove(codeKey(code));
    std::erase_if(m_objects, [&](const auto &each) {
        const bool isGone = isSameCode(each->getName(), code);
        if (isGone)
            m_codes.DeleteFeatureCode(&each->feature());
        return isGone;
    });
    emit m_codes.codesChanged();
}

std::optional<Failure> AutomapCollectionQM::SaveCodeList(const QString &path)
{
    QString text = m_header;
    for (const auto &object : m_objects)
        text += object->line() + u'\n';
    const QString file = path.isEmpty() ? m_path : path;
    if (file.isEmpty() && m_codes.isFeatureFile())
        return std::nullopt; // OnSaveDocument() saves the feature-code file
    return writeWholeFile(file, textForFile(text), {CLoadStr(text::CodeListNotSaved).arg(file)});
}

std::optional<Failure> AutomapCollectionQM::removeUnused(const QStringList &codes, const QSet<QString> &used)
{
    bool isChanged = false;
    for (const QString &code : codes) {
        if (used.contains(codeKey(code)) || !find(code))
            continue;
        RemoveCode(code);
        isChanged = true;
    }
    return isChanged ? SaveCodeList() : std::nullopt;
}

QStringList AutomapCollectionQM::addMissingCodes(QString &list, const QString &former)
{
    const auto codesOf = [](const QStringList &lines) {
        QStringList codes;
        for (const QString &line : lines)
            codes << valueOf(fieldsOfLine(line).value(AutomapObjectQM::Code - 1));
        return codes;
    };
    const QStringList known = codesOf(list.split(u'\n')), lines = former.split(u'\n').mid(1), codes = codesOf(lines);
    QStringList missing;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        if (codes[i].isEmpty() || known.contains(codes[i], Qt::CaseInsensitive))
            continue;
        if (!list.endsWith(u'\n'))
            list += u'\n';
        list += lines[i] + u'\n';
        missing << codes[i];
    }
    return missing;
}

void AutomapCollectionQM::RemoveAll()
{
    for (const auto &object : m_objects)
        m_model.scene().remove(object->styleSegment());
    m_byCode.clear();
    m_objects.clear();
    m_header.clear();
    m_path.clear();
}

void AutomapCollectionQM::emitCodesChanged() { emit m_codes.codesChanged(); }
