#include "coding/attributes/features.h"

#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "text_coding_files.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int maxFieldNameLength = 10;
constexpr int maxFieldWidth = 254;
constexpr int maxDecimals = 15;
constexpr int maxLineLength = 519;
constexpr qsizetype maxMenuEntries = 100'000; // in the whole library; real ones have a few thousand

enum LineKind {
    TextLine = 1,
    NumberLine = 2,
    MenuLine = 3,
    TextDetails = 100,
    NumberDetails = 200,
    MenuDetails = 300,
    YesNoLine = 500
};

/// Returns the fields of a line. Each field ends with a comma, so the text behind the last comma is not a field.
QStringList fieldsOf(const QString &line)
{
    QStringList fields = line.split(u',');
    fields.removeLast();
    return fields;
}

structATTR named(const QStringList &fields, structATTR::Kind kind)
{
    return {.name = fields.value(1), .fieldName = MakeFieldName(fields.value(1)), .kind = kind};
}

structATTR textAttribute(const QStringList &fields)
{
    structATTR attribute = named(fields, structATTR::Text);
    attribute.width = std::clamp(tatoi(fields.value(2)), 1, maxFieldWidth);
    return attribute;
}

structATTR numberAttribute(const QStringList &fields)
{
    structATTR attribute = named(fields, structATTR::Numeric);
    attribute.decimals = std::clamp(tatoi(fields.value(2)), 0, maxDecimals);
    attribute.maximum = tatof(fields.value(3));
    attribute.minimum = tatof(fields.value(4));
    attribute.defaultValue = attribute.numberText(tatof(fields.value(5)));
    return attribute;
}

// Each item of a menu has three fields. All items share one list of sub-entries, which stands behind them. A short line
// can therefore mean a huge number of entries. Once the library has reached the limit, its further menus stay empty.
structATTR menuAttribute(const QStringList &fields, qsizetype &entriesLeft)
{
    constexpr int firstItem = 4, fieldsOfItem = 3;
    structATTR attribute = named(fields, structATTR::Menu);
    const auto count = [&](int field) { return std::clamp(tatoi(fields.value(field)), 0, int(fields.size())); };
    const int items = count(2), firstSubEntry = firstItem + fieldsOfItem * items;
    for (int item = 0; item < items; ++item) {
        const int at = firstItem + fieldsOfItem * item;
        const qsizetype firstEntry = attribute.entries.size();
        entriesLeft -= std::max(1, count(at + 1));
        if (entriesLeft < 0)
            return named(fields, structATTR::Menu);
        if (count(at + 1) == 0)
            attribute.entries << fields.value(at);
        for (int sub = 0; sub < count(at + 1); ++sub)
            attribute.entries << fields.value(at) + QStringLiteral(" - ") + fields.value(firstSubEntry + sub);
        if (item + 1 == tatoi(fields.value(3)))
            attribute.defaultValue = attribute.entries[firstEntry];
    }
    return attribute;
}

structATTR yesNoAttribute(const QStringList &fields)
{
    return {.name = fields.value(1),
        .fieldName = fields.value(2),
        .kind = structATTR::YesNo,
        .entryMode = tatoi(fields.value(3)),
        .defaultValue = fields.value(4) == QLatin1String("TRUE") ? structATTR::yes() : structATTR::no()};
}

/// Adds the details to the last attribute. They are ignored if that is of another kind.
void addDetails(std::vector<structATTR> &attributes, structATTR::Kind kind, const QStringList &fields)
{
    if (attributes.empty() || attributes.back().kind != kind)
        return;
    structATTR &attribute = attributes.back();
    attribute.fieldName = fields.value(1);
    attribute.entryMode = tatoi(fields.value(2));
    if (kind == structATTR::Text)
        attribute.defaultValue = fields.value(3);
}

void readAttributeLine(std::vector<structATTR> &attributes, const QStringList &fields, qsizetype &entriesLeft)
{
    switch (tatoi(fields.value(0))) {
    case TextLine:
        return attributes.push_back(textAttribute(fields));
    case NumberLine:
        return attributes.push_back(numberAttribute(fields));
    case MenuLine:
        return attributes.push_back(menuAttribute(fields, entriesLeft));
    case YesNoLine:
        return attributes.push_back(yesNoAttribute(fields));
    case TextDetails:
        return addDetails(attributes, structATTR::Text, fields);
    case NumberDetails:
        return addDetails(attributes, structATTR::Numeric, fields);
    case MenuDetails:
        return addDetails(attributes, structATTR::Menu, fields);
    default:
        return;
    }
}

structFEAT featureOf(const QStringList &fields)
{
    constexpr int lineGeometry = 2, polygonGeometry = 3;
    const int geometry = tatoi(fields.value(2));
    return {.code = fields.value(0),
        .tableName = fields.value(6).isEmpty() ? fields.value(0) : fields.value(6),
        .shapeType = geometry == lineGeometry ? structFEAT::Line
            : geometry == polygonGeometry     ? structFEAT::Polygon
                                              : structFEAT::Point};
}

QStringList linesOf(const QString &library)
{
    QStringList lines;
    for (const QString &line : library.split(u'\n')) {
        for (qsizetype at = 0; at == 0 || at < line.size(); at += maxLineLength)
            lines << line.mid(at, maxLineLength);
    }
    return lines;
}

} // namespace

std::vector<structFEAT> readFeatures(const QString &library, QStringList *remarks)
{
    enum { Nothing, FeatureLine, AttributeLines } expected = Nothing;
    std::vector<structFEAT> features;
    qsizetype entriesLeft = maxMenuEntries;
    for (const QString &line : linesOf(library)) {
        if (line.startsWith(QLatin1String("$F"))) {
            if (tatoi(line.mid(2)) == int(features.size()) + 1)
                expected = FeatureLine;
            else if (expected == AttributeLines)
                expected = Nothing;
        } else if (expected == FeatureLine) {
            features.push_back(featureOf(fieldsOf(line)));
            expected = AttributeLines;
        } else if (line.startsWith(u'$')) {
            expected = Nothing;
        } else if (expected == AttributeLines) {
            readAttributeLine(features.back().attributes, fieldsOf(line), entriesLeft);
        }
    }
    if (entriesLeft < 0 && remarks)
        *remarks << CLoadStr(text::FeatureMenusTooLong);
    for (structFEAT &feature : features)
        makeFieldNamesDistinct(feature);
    return features;
}

QString freeFieldName(const QString &stem, const QSet<QString> &taken, int &number)
{
    QString name = stem.left(maxFieldNameLength);
    while (taken.contains(name.toUpper())) {
        const QString ending = u'_' + QString::number(++number);
        name = stem.left(maxFieldNameLength - ending.size()) + ending;
    }
    return name;
}

// Two attributes with the same field would overwrite each other's values.
void makeFieldNamesDistinct(structFEAT &feature, const std::vector<TableField> &shared)
{
    QSet<QString> taken{pointNameField};
    int number = 1;
    for (structATTR &attribute : feature.attributes) {
        QString stem = attribute.fieldName.trimmed();
        std::replace_if(
            stem.begin(), stem.end(), [](QChar c) { return c <= u' ' || c > u'~'; }, u'_');
        if (stem.isEmpty())
            stem = QStringLiteral("FIELD");
        QSet<QString> notThese = taken;
        for (const TableField &field : shared) {
            if (field.type != attribute.field().type)
                notThese.insert(field.name.toUpper());
        }
        attribute.fieldName = freeFieldName(stem, notThese, number);
        taken.insert(attribute.fieldName.toUpper());
    }
}

QString MakeFieldName(const QString &name)
{
    QString field = name.toUpper().replace(u' ', u'_');
    if (!field.isEmpty() && field.front().isDigit())
        field.remove(0, 1);
    field.removeIf([](QChar c) { return QStringView(u"`~.,;:!@#$%^&*()-+={}[]<>\\").contains(c); });
    return field.left(maxFieldNameLength);
}

std::optional<Failure> structATTR::check(const QString &value) const
{
    if (value.isEmpty())
        return entryMode == Required ? std::optional(Failure{CLoadStr(text::AttributeRequired)}) : std::nullopt;
    if (kind == Text && value.toUtf8().size() > width)
        return Failure{CLoadStr(text::AttributeTooLong).arg(width)};
    if (kind != Numeric)
        return std::nullopt;
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    if (!isNumber || !std::isfinite(number))
        return Failure{CLoadStr(text::AttributeNoNumber).arg(value)};
    if (number < minimum)
        return Failure{CLoadStr(text::AttributeTooSmall).arg(numberText(minimum))};
    if (number > maximum)
        return Failure{CLoadStr(text::AttributeTooLarge).arg(numberText(maximum))};
    if (decimals == 0 && number != std::trunc(number)) // probably metres where centimetres are expected
        return Failure{CLoadStr(text::AttributeNotWhole)};
    return std::nullopt;
}

QString structFEAT::valuesText(const QStringList &values) const
{
    QStringList words;
    for (std::size_t i = 0; i < attributes.size(); ++i) {
        const QString value = values.value(qsizetype(i));
        if (value.isEmpty())
            continue;
        const bool isYesNo = attributes[i].kind == structATTR::YesNo;
        words << attributes[i].name + u' '
                + (isYesNo ? CLoadStr(value == structATTR::yes() ? text::AttributeYes : text::AttributeNo) : value);
    }
    return words.join(u", ");
}

QStringList structFEAT::missing(const QStringList &values) const
{
    QStringList names;
    for (std::size_t i = 0; i < attributes.size(); ++i) {
        const structATTR &attribute = attributes[i];
        if (attribute.entryMode == structATTR::Required && attribute.kind != structATTR::YesNo
            && values.value(qsizetype(i)).isEmpty())
            names << attribute.name;
    }
    return names;
}

TableField structATTR::field() const
{
    const auto fitting = [](qsizetype size) { return int(std::clamp<qsizetype>(size, 1, maxFieldWidth)); };
    if (kind == Numeric)
        return {
            fieldName, 'N', fitting(1 + std::max(numberText(minimum).size(), numberText(maximum).size())), decimals};
    if (kind == YesNo)
        return {fieldName, 'L', 1};
    qsizetype longest = width;
    for (const QString &entry : entries)
        longest = std::max(longest, entry.toUtf8().size());
    return {fieldName, 'C', fitting(longest)};
}
