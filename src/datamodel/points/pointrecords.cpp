#include "datamodel/points/pointrecords.h"

#include "datamodel/points/points.h"
#include "datamodel/tables/longtext.h"
#include "foundation/files/freename.h"
#include "foundation/files/tablefailure.h"
#include "foundation/portabletext.h"
#include "text_datamodel.h"

#include <QFile>
#include <QFileInfo>

#include <cmath>

NoDescriptionMarks::NoDescriptionMarks()
    : m_code(CLoadStr(text::NoDescriptionCode).toUtf8()),
      m_description(CLoadStr(text::NoDescription).toUtf8())
{
}

bool CCgPointDBQM::isNoDescription(const QString &text)
{
    return !text.isEmpty() && (text == CLoadStr(text::NoDescriptionCode) || text == CLoadStr(text::NoDescription));
}

static QString description(const QString &text) { return CCgPointDBQM::isNoDescription(text) ? QString() : text; }

// Older programs read the place in the staking list, up to 99, from the field for the vertical order. It is written
// there as well, unless the point has a vertical order.
void CCgPointDBQM::writeStakeOrder(TableRecord &record, const CgPoint &point) const
{
    const int order = static_cast<int>(point.GetStakeOrder());
    if (order <= 0)
        return;
    if (!point.hasValue_SurveyVerticalOrder())
        record.setInteger(place(SurvVOrd), order);
    if (place(StakeOrder) >= 0)
        record.setInteger(place(StakeOrder), order);
}

std::optional<Failure> CCgPointDBQM::WriteRecord(TableRecord &record, const CgPoint &point) const
{
    record.clear();
    const QString code = description(point.getCode());
    const struct {
        QString text;
        bool isStored;
    } keys[] = {
        {point.getName(), !point.getName().isEmpty() && record.setRightText(place(Name), point.getName())},
        {code, setLongText(record, place(Code), place(CodeMore), code)},
        {point.getNote(), setLongText(record, place(Note), place(NoteMore), point.getNote())},
        {point.getPntRef(), record.setText(place(PntRef), point.getPntRef())},
    };
    for (const auto &key : keys)
        if (!key.isStored)
            return Failure{CLoadStr(text::PointTextDoesNotFit).arg(point.getName(), key.text)};
    for (const auto &[field, value] :
        {std::pair{North, point.getNorthing()}, {East, point.getEasting()}, {Elevation, point.getElevation()}})
        if (!record.setNumber(place(field), isDefined(value) ? value : undefined))
            return Failure{CLoadStr(text::PointTooFarAway).arg(point.getName())};

    setFittingText(record, place(Desc), description(point.getDesc()));
    setFittingText(record, place(TimeStamp), point.getTimeStamp());
    // These texts stay blank if they do not fit: part of an identifier or of an accuracy class would mean another one.
    record.setText(place(Id), point.getOID());
    record.setText(place(SurvOrder), point.getSurveyOrder());
    record.setText(place(SurvHOrd), point.getSurveyHorizontalOrder());
    record.setText(place(SurvVOrd), point.getSurveyVerticalOrder());
    writeStakeOrder(record, point);
    for (const auto &[field, value] :
        {std::pair{State, point.getState()}, {PntGeo, point.getPointGeometry()}, {DtmAttrib, point.getDTMAttribute()},
            {Role, point.getRole()}, {PntSurv, point.getPntSurv()}, {ZoneNumber, point.getZoneNumber()}})
        if (value != 0)
            record.setInteger(place(field), value);

    if (fieldMode() == 2 && point.hasGeodetic()) {
        record.setNumber(place(Lat), point.getLatitude());
        record.setNumber(place(Lon), point.getLongitude());
        record.setNumber(place(Hgt), point.getHeight());
        record.setNumber(place(LatStdDev), point.getLatitudeDeviation());
        record.setNumber(place(LonStdDev), point.getLongitudeDeviation());
        record.setNumber(place(HgtStdDev), point.getHeightDeviation());
    }
    return std::nullopt;
}

QString CCgPointDBQM::ReadName() const { return record()->text(place(Name)).trimmed(); }
QString CCgPointDBQM::ReadDesc() const { return description(record()->text(place(Desc))); }
QString CCgPointDBQM::ReadCode() const { return description(longText(*record(), place(Code), place(CodeMore))); }
QString CCgPointDBQM::ReadPntRef() const { return record()->text(place(PntRef)); }
QString CCgPointDBQM::ReadTimeStamp() const { return record()->text(place(TimeStamp)); }

void CCgPointDBQM::ReadRecord(CgPoint &point) const
{
    if (!record())
        return;
    PointValues values;
    ReadRecord(*record(), NoDescriptionMarks(), values);
    values.applyTo(point);
}

/// Returns `value` as the table's text with this number of decimals would be read back. That text is rounded from the
/// exact value, so the rounding error of the multiplication is taken into account.
static double roundedTo(int decimals, double value)
{
    const double power = std::pow(10, decimals), scaled = value * power, lost = std::fma(value, power, -scaled);
    const double whole = std::nearbyint(scaled), rest = (scaled - whole) + lost;
    return (whole + (rest > 0.5) - (rest < -0.5)) / power;
}

void CCgPointDBQM::RoundAsStored(CgPoint &point)
{
    if (!isOpen())
        return;
    const auto rounded = [this](Field field, double value) {
        return roundedTo(table().fields().at(std::size_t(place(field))).decimals, value);
    };
    point.setNorthing(rounded(North, point.getNorthing()));
    point.setEasting(rounded(East, point.getEasting()));
    point.setElevation(rounded(Elevation, point.getElevation()));
}

namespace {

bool isAscii(QByteArrayView text)
{
    return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<uchar>(c) < 128; });
}

/// The numbers of a survey point's attributes, looked up once by their names.
struct AttributeNumbers {
    static int of(const char *name) { return CgPoint::attributeTable().find(name); }
    const int name = of("name"), desc = of("desc"), code = of("code"), pntRef = of("pntRef"),
              timeStamp = of("timeStamp"), id = of("oID"), order = of("surveyOrder"),
              horizontalOrder = of("surveyHorizontalOrder"), verticalOrder = of("surveyVerticalOrder"),
              note = of("quillmark:note"), state = of("state"), geometry = of("pointGeometry"),
              dtmAttribute = of("DTMAttribute"), role = of("role"), kind = of("pntSurv"), zone = of("zoneNumber"),
              stakeOrder = of("quillmark:stakeOrder");
    const int position[6] = {of("quillmark:latitude"), of("quillmark:longitude"), of("quillmark:height"),
        of("quillmark:latitudeDeviation"), of("quillmark:longitudeDeviation"), of("quillmark:heightDeviation")};
};

} // namespace

void PointValues::applyTo(CgPoint &point) const
{
    point.setAttributes(attributes);
    point.setNorthing(place.y);
    point.setEasting(place.x);
    point.setElevation(place.z);
}

// Texts stay in UTF-8, because an opening project may have a million points to read.
void CCgPointDBQM::ReadRecord(const TableRecord &from, const NoDescriptionMarks &none, PointValues &values) const
{
    static const AttributeNumbers numbers;
    AttributeStore::Builder &attributes = values.attributes;
    attributes.clear();
    const auto addText = [&](int attribute, QByteArrayView text) {
        if (!text.isEmpty())
            attributes.add(attribute, text);
    };
    const auto text = [&](Field field, int more = -1) {
        const QByteArray first = from.utf8(place(field));
        return first.isEmpty() || more < 0 || from.isBlank(more) ? first : longText(from, place(field), more).toUtf8();
    };
    const auto described = [&](const QByteArray &text) { return none.contain(text) ? QByteArray() : text; };
    const auto integer = [&](Field field) { return from.isBlank(place(field)) ? 0 : from.integer(place(field)); };
    const auto addChoice = [&](int attribute, int value) {
        if (value != 0)
            attributes.addValue(attribute, StoredChoice(value));
    };
    const auto addPositive = [&](int attribute, int value) {
        if (value > 0)
            attributes.addValue(attribute, value);
    };
    const auto number = [&](Field field) { return fromStored(from.number(place(field)).value_or(undefined)); };

    const QByteArray name = text(Name);
    addText(numbers.name, isAscii(name) ? QByteArrayView(name).trimmed() : QString::fromUtf8(name).trimmed().toUtf8());
    addText(numbers.desc, described(text(Desc)));
    addText(numbers.code, described(text(Code, place(CodeMore))));
    addText(numbers.pntRef, text(PntRef));
    addText(numbers.timeStamp, text(TimeStamp));
    addText(numbers.id, text(Id));
    addText(numbers.order, text(SurvOrder));
    addText(numbers.horizontalOrder, text(SurvHOrd));
    addText(numbers.note, text(Note, place(NoteMore)));
    addChoice(numbers.state, integer(State));
    addChoice(numbers.geometry, std::max<int>(EnumPointGeometryType::point, integer(PntGeo)));
    addChoice(numbers.dtmAttribute, integer(DtmAttrib));
    const int role = integer(Role);
    addChoice(numbers.role, role);
    addChoice(numbers.kind, integer(PntSurv));
    addPositive(numbers.zone, integer(ZoneNumber));
    const auto [stakeOrder, verticalOrder] = readStakeOrder(from, role);
    addPositive(numbers.stakeOrder, stakeOrder);
    addText(numbers.verticalOrder, verticalOrder.toUtf8());
    values.place = {number(East), number(North), number(Elevation)};
    if (fieldMode() != 2 || from.isBlank(place(Lat)))
        return;
    for (int i = 0; i < 6; ++i) {
        if (const double value = number(Field(Lat + i)); isDefined(value))
            attributes.addValue(numbers.position[i], value);
    }
}

/// Returns the place in the staking list and the vertical order. Older programs store the first in the field of the
/// second.
std::pair<int, QString> CCgPointDBQM::readStakeOrder(const TableRecord &from, int role) const
{
    const int order = place(StakeOrder) < 0 ? 0 : from.integer(place(StakeOrder));
    if (from.isBlank(place(SurvVOrd)))
        return {order, {}};
    const QString vertical = from.text(place(SurvVOrd)).trimmed();
    const bool isListed = role == EnumSurveyRoleType::toStakeOut || role == EnumSurveyRoleType::stakedOut
        || role == EnumSurveyRoleType::storedDuringStakeOut;
    if (order == 0 && isListed && str_isIntStr(vertical) && tatoi(vertical) > 0)
        return {tatoi(vertical), {}};
    return {order, vertical == QString::number(order) ? QString() : vertical};
}

std::optional<Failure> CCgPointDBQM::CheckIndex()
{
    // Other programs write names left-aligned. These come after all right-aligned names, which begin with a blank.
    std::vector<int> misplaced;
    for (int number = table().last(0); number; number = table().previous(0, number)) {
        const auto record = table().read(number);
        if (!record || record->bytes(place(Name)).front() == ' ')
            break;
        if (record->bytes(place(Name)).back() == ' ')
            misplaced.push_back(number);
    }
    constexpr std::size_t batch = 10000;
    TableError error = TableError::None;
    for (std::size_t i = 0; i < misplaced.size() && error == TableError::None; ++i) {
        if (i % batch == 0)
            table().beginBatch();
        auto record = table().read(misplaced[i]);
        if (!record)
            continue;
        record->setRightText(place(Name), record->text(place(Name)));
        error = table().update(misplaced[i], *record);
        if (i % batch == batch - 1 || i + 1 == misplaced.size() || error != TableError::None)
            table().commitBatch();
    }
    int duplicate = table().duplicate(0);
    if (error == TableError::DuplicateKey)
        duplicate = misplaced.back();
    if (duplicate == 0)
        return std::nullopt;
    const auto record = table().read(duplicate);
    return Failure{CLoadStr(text::PointNamesNotUnique).arg(record ? record->text(place(Name)).trimmed() : QString())};
}

std::optional<Failure> CCgPointDBQM::RepairNames(const QString &path, QStringList &newNames)
{
    const QFileInfo file(path);
    const QString copy = freeNameForDamaged(path);
    if (!QFile::copy(path, copy))
        return tableFailure(TableError::WriteFailed, copy);
    QFile::copy(file.path() + '/' + file.completeBaseName() + ".cpg", copy.chopped(4) + ".cpg");

    Table table;
    if (const TableError error = table.open(path, {{{"NAME"}, false, {}}}); error != TableError::None)
        return tableFailure(error, path);
    const int field = table.field("NAME");
    const auto renamed = [&](int number, const QString &name) {
        auto record = table.read(number);
        return record && record->setRightText(field, name) ? table.update(number, *record) : TableError::WriteFailed;
    };
    const auto freeName = [&](const QString &name) {
        TableRecord wanted = table.newRecord();
        QString next;
        int count = 1;
        do
            next = QStringLiteral("%1_%2").arg(name).arg(++count);
        while (wanted.setRightText(field, next) && table.find(0, table.key(0, wanted)) != 0);
        return next;
    };
    table.beginBatch();
    for (int number = 1; number <= table.recordCount(); ++number) {
        const auto record = table.read(number);
        if (record && !record->isDeleted())
            renamed(number, record->text(field).trimmed());
    }
    while (const int number = table.duplicate(0)) {
        const QString name = freeName(table.read(number)->text(field).trimmed().left(24));
        if (const TableError error = renamed(number, name); error != TableError::None)
            return tableFailure(error, path);
        newNames << name;
    }
    return tableFailure(table.commitBatch(), path);
}

QString CCgPointDBQM::FormatFieldText(const QString &fieldName, const QString &text, const PointFieldFormatter &words)
{
    static const QStringList lengths = {"NORTH", "EAST", "ELEVATION", "HGT", "LATSTDDEV", "LONSTDDEV", "HGTSTDDEV"};
    const double number = text.isEmpty() ? undefined : fromStored(tatof(text));
    if (lengths.contains(fieldName))
        return words.distance(number);
    if (fieldName == "LAT")
        return words.latitude(number);
    if (fieldName == "LON")
        return words.longitude(number);
    if (fieldName == "STATE")
        return EnumStateType::String(tatoi(text));
    if (fieldName == "PNTGEO")
        return EnumPointGeometryType::String(tatoi(text));
    if (fieldName == "DTMATTRIB")
        return words.dtmAttribute(tatoi(text));
    if (fieldName == "ROLE")
        return words.role(tatoi(text));
    return fieldName == "TIMESTAMP" ? QString(text).replace('T', ' ') : text;
}
