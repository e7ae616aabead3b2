#include "coordsys/geocoordsys.h"

#include "coordsys/parametersets.h"
#include "foundation/text.h"
#include "kit/geodesy/predefinedrecords.h"
#include "kit/geodesy/projectiontable.h"
#include "text_coordsys.h"

#include <algorithm>
#include <cmath>

using namespace geodesy;
namespace sf = geodesy::systemfield;
namespace df = geodesy::datumfield;
namespace ef = geodesy::ellipsoidfield;

namespace {

constexpr int maxKeyLength = 23;
constexpr int maxDescriptionLength = 63;

/// Returns the text for a problem that the check of the records has found.
QString problemText(DefinitionProblem problem)
{
    switch (problem) {
    case AzimuthInvalid:
        return CLoadStr(text::AzimuthNotUsable);
    case OriginLatitudeInvalid:
        return CLoadStr(text::LatitudeNotUsable);
    case OriginLongitudeInvalid:
        return CLoadStr(text::LongitudeNotUsable);
    case StandardParallelInvalid:
        return CLoadStr(text::ParallelNotUsable);
    case StandardParallelsOpposite:
        return CLoadStr(text::ParallelsOpposite);
    case ScaleReductionInvalid:
        return CLoadStr(text::ScaleReductionNotUsable);
    case OriginNotPolar:
        return CLoadStr(text::OriginMustBePole);
    case ZoneInvalid:
        return CLoadStr(text::ZoneNotUsable);
    case PoleIsFixed:
        return CLoadStr(text::KrovakIsFixed);
    default:
        return CLoadStr(text::ProjectionNotComputable);
    }
}

void apply(
    DefinitionRecord &record, const std::vector<ParameterField> &fields, const std::vector<ParameterValue> &values)
{
    for (const ParameterValue &value : values)
        for (const ParameterField &field : fields)
            if (field.id == value.id)
                record.set(field.place, value.value);
}

std::vector<ParameterRow> rowsOf(const std::vector<ParameterField> &fields, const DefinitionRecord *record,
    const std::vector<ParameterField> &ownFields)
{
    std::vector<ParameterRow> rows;
    for (const ParameterField &field : fields) {
        ParameterRow row{field.id, CLoadStr(field.label), field.kind.value_or(kindOfField(field.id))};
        // The system may have another projection. Take over its values for the parameters that both projections have.
        for (const ParameterField &own : ownFields)
            if (record && own.id == field.id)
                row.value = record->get(own.place);
        rows.push_back(row);
    }
    return rows;
}

QString ellipsoidText(const DefinitionRecord &ellipsoid)
{
    const double a = ellipsoid.get(ef::semiMajorAxis);
    const double b = ellipsoid.get(ef::semiMinorAxis);
    return a == b ? CLoadStr(text::SphereSize).arg(a, 0, 'f', 3)
                  : CLoadStr(text::EllipsoidSize).arg(a, 0, 'f', 3).arg(a / (a - b), 0, 'f', 6);
}

} // namespace

CGeoCoordSys::CGeoCoordSys(Dictionary &dictionary, const QString &key) : m_dictionary(dictionary), m_key(key) { }

bool CGeoCoordSys::Exists() const { return m_dictionary.open(GetKeyName()) != nullptr; }

bool CGeoCoordSys::IsUserDefined() const
{
    const auto system = m_dictionary.find(GetKeyName());
    return !system || system->group == QLatin1String(userGroup);
}

bool CGeoCoordSys::IsSouthOriented() const
{
    const auto system = m_dictionary.open(GetKeyName());
    return system && system->isSouthOriented();
}

QString CGeoCoordSys::GetDescription() const
{
    const auto system = m_dictionary.find(GetKeyName());
    return system ? system->description : QString();
}

bool CGeoCoordSys::GetDescriptions(QString &system, QString &datum, QString &ellipsoid) const
{
    const auto entry = m_dictionary.find(GetKeyName());
    if (!entry)
        return false;
    system = entry->description;
    if (const auto records = m_dictionary.userDefinition(entry->key); records && entry->epsg == 0) {
        datum = GetDatumMethodName(records->datum.get(df::method));
        ellipsoid = ellipsoidText(records->ellipsoid);
    } else {
        const EpsgNames names = epsgNames(entry->epsg);
        datum = names.datum;
        ellipsoid = names.ellipsoid;
    }
    return true;
}

QString CGeoCoordSys::GetDescriptionLines() const
{
    QString system, datum, ellipsoid;
    return GetDescriptions(system, datum, ellipsoid) ? system + u'\n' + datum + u'\n' + ellipsoid : QString();
}

std::optional<UserDefinition> CGeoCoordSys::describingRecords() const
{
    const auto entry = m_dictionary.find(GetKeyName());
    if (!entry)
        return std::nullopt;
    if (entry->epsg == 0) {
        auto records = m_dictionary.userDefinition(entry->key);
        if (records && projectionCode(records->system.get(sf::projection)) == Utm) {
            // Show the offsets that are in force, which are those of the UTM zone, whatever was typed.
            const GridPoint offset = utmOffset(records->system.get(sf::parameter(2)));
            records->system.set(sf::falseEasting, offset.x);
            records->system.set(sf::falseNorthing, offset.y);
        }
        return records;
    }
    const auto system = m_dictionary.open(entry->key);
    return system ? std::optional(recordsOf(entry->epsg, system->definition())) : std::nullopt;
}

int CGeoCoordSys::GetProjectionCode() const
{
    const auto records = describingRecords();
    return records ? projectionCode(records->system.get(sf::projection)) : -1;
}

int CGeoCoordSys::GetDatumMethod() const
{
    const auto records = describingRecords();
    return records ? records->datum.get(df::method) : -1;
}

std::optional<FieldProblem> CGeoCoordSys::CreateUserDefinition(const QString &key, const QString &description)
{
    m_records.emplace();
    DefinitionRecord &system = m_records->system;
    const QString source = QStringLiteral("User-Defined");
    system.set(sf::group, QString::fromLatin1(userGroup));
    system.set(sf::description, description);
    system.set(sf::source, source);
    system.set(sf::unit, QStringLiteral("METER"));
    system.set(sf::quadrant, 1);
    for (const NumberField one : {sf::scaleReduction, sf::unitScale, sf::mapScale, sf::scale})
        system.set(one, 1);
    system.set(sf::minLongitude, -359);
    system.set(sf::maxLongitude, 359);
    system.set(sf::minLatitude, -90);
    system.set(sf::maxLatitude, 90);
    m_records->datum.set(df::source, source);
    m_records->ellipsoid.set(ef::source, source);

    if (key.toUtf8().size() > maxKeyLength)
        return FieldProblem{FieldKeyName, CLoadStr(text::KeyNameTooLong)};
    if (key.isEmpty())
        return FieldProblem{FieldKeyName, CLoadStr(text::KeyNameMissing)};
    if (description.toUtf8().size() > maxDescriptionLength)
        return FieldProblem{FieldDescription, CLoadStr(text::DescriptionTooLong)};
    if (!key.contains(u':'))
        return FieldProblem{FieldKeyName, CLoadStr(text::KeyNameNeedsColon)};
    for (const TextField field : {sf::key, sf::datum, sf::ellipsoid})
        system.set(field, key);
    m_records->datum.set(df::key, key);
    m_records->datum.set(df::ellipsoid, key);
    m_records->ellipsoid.set(ef::key, key);
    return std::nullopt;
}

bool CGeoCoordSys::ApplyProjectionParameters(int projection, const std::vector<ParameterValue> &values)
{
    if (!m_records || !isEditableProjection(projection))
        return false;
    apply(m_records->system, projectionFields(projection), values);
    m_records->system.set(sf::projection, projectionKey(projection));
    return true;
}

bool CGeoCoordSys::ApplyDatumParameters(int method, const std::vector<ParameterValue> &values)
{
    if (!m_records || !IsSupportedDatumMethod(method))
        return false;
    if (method == NoDatumShift) {
        for (const ParameterField &field : datumFields(MolodenskyBadekas))
            m_records->datum.set(field.place, 0);
        // Without a datum, the system refers directly to its ellipsoid.
        m_records->system.set(sf::datum, QString());
    }
    apply(m_records->datum, datumFields(method), values);
    m_records->datum.set(df::method, method);
    return true;
}

bool CGeoCoordSys::ApplyEllipsoidParameters(const std::vector<ParameterValue> &values)
{
    if (!m_records)
        return false;
    DefinitionRecord &ellipsoid = m_records->ellipsoid;
    apply(ellipsoid, ellipsoidFields(), values);
    const double ratio = ellipsoid.get(ef::semiMinorAxis) / ellipsoid.get(ef::semiMajorAxis);
    ellipsoid.set(ef::eccentricity, ratio <= 1 ? std::sqrt(1 - ratio * ratio) : 0);
    return true;
}

std::vector<int> CGeoCoordSys::CheckDatumParameters() const
{
    std::vector<int> wrong;
    if (!m_records)
        return wrong;
    for (const ParameterField &field : datumFields(m_records->datum.get(df::method))) {
        const bool isOrigin = field.id >= FieldOriginX;
        const double limit = isOrigin ? 1e10 : field.id == FieldDatumScale ? 2000 : 50000;
        if (!(std::abs(m_records->datum.get(field.place)) <= limit))
            wrong.push_back(field.id);
    }
    // Put the scale after the rotations, in the order in which the editor shows the fields.
    const auto scale = std::find(wrong.begin(), wrong.end(), int(FieldDatumScale));
    if (scale != wrong.end())
        std::rotate(scale, scale + 1, std::find_if(scale, wrong.end(), [](int id) { return id >= FieldOriginX; }));
    return wrong;
}

std::optional<int> CGeoCoordSys::CheckEllipsoid() const
{
    if (!m_records)
        return std::nullopt;
    const double a = std::abs(m_records->ellipsoid.get(ef::semiMajorAxis));
    const double b = std::abs(m_records->ellipsoid.get(ef::semiMinorAxis));
    if (!(a >= 1 && a <= 1e8))
        return FieldSemiMajorAxis;
    if (!(b >= 0.75 && b <= 1e8))
        return FieldSemiMinorAxis;
    if (b > a)
        return FieldEllipsoid;
    return std::nullopt;
}

std::vector<FieldProblem> CGeoCoordSys::Validate() const
{
    if (!m_records)
        return {{FieldKeyName, CLoadStr(text::KeyNameMissing)}};
    std::vector<FieldProblem> problems;
    const DefinitionRecord &system = m_records->system;
    if (!isUserKey(m_records->key()))
        problems.push_back({FieldKeyName, CLoadStr(text::KeyNameNotUsable)});
    const double hemisphere = system.get(sf::parameter(2));
    if (projectionCode(system.get(sf::projection)) == Utm && hemisphere != 1 && hemisphere != -1)
        problems.push_back({FieldHemisphere, CLoadStr(text::HemisphereNotUsable)});
    const auto ellipsoid = CheckEllipsoid();
    // Without a valid ellipsoid, the check would reject every projection.
    if (!ellipsoid)
        for (const DefinitionProblem problem : m_records->problems())
            problems.push_back({MapCheckCodeToField(problem).value_or(FieldProjection), problemText(problem)});
    for (const int id : CheckDatumParameters())
        problems.push_back({id, CLoadStr(text::DatumValueNotUsable)});
    if (ellipsoid)
        problems.push_back({*ellipsoid, CLoadStr(text::EllipsoidNotUsable)});
    return problems;
}

std::optional<Failure> CGeoCoordSys::SaveToDictionaries()
{
    if (!m_records || !Validate().empty())
        return Failure{CLoadStr(text::DefinitionIncomplete)};
    if (!m_dictionary.store(*m_records))
        return Failure{CLoadStr(text::SystemNotSaved)};
    return std::nullopt;
}

std::optional<Failure> CGeoCoordSys::DeleteFromDictionaries()
{
    if (m_dictionary.remove(GetKeyName()))
        return std::nullopt;
    return Failure{CLoadStr(text::SystemNotDeleted).arg(GetKeyName())};
}

std::optional<UserDefinition> CGeoCoordSys::WriteDefinition() const
{
    auto records = m_dictionary.userDefinition(m_key);
    if (records) {
        const int protect = records->system.get(sf::protect);
        records->datum.set(df::protect, protect);
        records->ellipsoid.set(ef::protect, protect);
    }
    return records;
}

std::vector<NamedCode> CGeoCoordSys::ListProjections()
{
    std::vector<NamedCode> list;
    for (const int code :
        {LambertOneParallel, LambertTwoParallels, TransverseMercator, Utm, AlbersEqualArea, ObliqueMercator, Mercator,
            MercatorScaled, AzimuthalEqualArea, AzimuthalEquidistant, Miller, ObliqueStereographic, PolarStereographic,
            Sinusoidal, EquidistantCylindrical, Cassini, Robinson, Bonne, Krovak})
        list.push_back({code, GetProjectionDescription(code)});
    return list;
}

std::vector<NamedCode> CGeoCoordSys::ListDatumMethods()
{
    std::vector<NamedCode> list;
    for (const int method : {NoDatumShift, Molodensky, MolodenskyBadekas, BursaWolf, SevenParameters, SixParameters,
             FourParameters, ThreeParameters})
        list.push_back({method, GetDatumMethodName(method)});
    return list;
}

std::vector<ParameterRow> CGeoCoordSys::GetProjectionParameters(const CGeoCoordSys *system, int projection)
{
    const auto records = system ? system->describingRecords() : std::nullopt;
    return rowsOf(projectionFields(projection), records ? &records->system : nullptr,
        records ? projectionFields(projectionCode(records->system.get(sf::projection)))
                : std::vector<ParameterField>());
}

std::vector<ParameterRow> CGeoCoordSys::GetDatumParameters(const CGeoCoordSys *system, int method)
{
    const auto records = system ? system->describingRecords() : std::nullopt;
    return rowsOf(datumFields(method), records ? &records->datum : nullptr, datumFields(method));
}

std::vector<ParameterRow> CGeoCoordSys::GetEllipsoidParameters(const CGeoCoordSys *system)
{
    const auto records = system ? system->describingRecords() : std::nullopt;
    return rowsOf(ellipsoidFields(), records ? &records->ellipsoid : nullptr, ellipsoidFields());
}

std::optional<int> CGeoCoordSys::MapCheckCodeToField(int code)
{
    static constexpr struct {
        int first, last, field;
    } rows[] = {
        {201, 202, FieldAzimuth},
        {203, 203, FieldLatitude},
        {205, 205, FieldLongitude},
        {213, 213, FieldFirstParallel},
        {215, 215, FieldLatitude},
        {216, 216, FieldLongitude},
        {217, 221, FieldFirstParallel},
        {227, 227, FieldScaleReduction},
        {228, 229, FieldFirstParallel},
        {231, 232, FieldFirstParallel},
        {235, 235, FieldKeyName},
        {236, 236, FieldDatumName},
        {237, 237, FieldEllipsoidName},
        {238, 238, 32}, // useful range: maximum longitude
        {239, 239, 31}, // useful range: maximum latitude
        {241, 242, 35}, // useful range: maximum x
        {243, 243, FieldFirstParallel},
        {244, 244, FieldLatitude},
        {246, 246, FieldUtmZone},
        {247, 247, FieldHemisphere},
        {249, 249, FieldLongitude},
        {252, 252, FieldDatum},
        {254, 254, FieldEllipsoid},
    };
    if (code < 201 || code > 255)
        return std::nullopt;
    for (const auto &row : rows)
        if (code >= row.first && code <= row.last)
            return row.field;
    return FieldProjection;
}

QString CGeoCoordSys::GetProjectionDescription(int projection)
{
    static constexpr struct {
        int code, text;
    } rows[] = {
        {LambertOneParallel, text::ProjectionLambertOne},
        {LambertTwoParallels, text::ProjectionLambertTwo},
        {LambertBelgium, text::ProjectionLambertTwo},
        {TransverseMercator, text::ProjectionTransverseMercator},
        {SouthOrientedTransverseMercator, text::ProjectionSouthOriented},
        {Utm, text::ProjectionUtm},
        {AlbersEqualArea, text::ProjectionAlbers},
        {ObliqueMercator, text::ProjectionObliqueMercator},
        {ObliqueMercatorFromCentre, text::ProjectionObliqueMercator},
        {Mercator, text::ProjectionMercator},
        {MercatorScaled, text::ProjectionMercatorScaled},
        {AzimuthalEqualArea, text::ProjectionAzimuthalEqualArea},
        {AzimuthalEquidistant, text::ProjectionAzimuthalEquidistant},
        {Miller, text::ProjectionMiller},
        {ObliqueStereographic, text::ProjectionObliqueStereographic},
        {PolarStereographic, text::ProjectionPolarStereographic},
        {Sinusoidal, text::ProjectionSinusoidal},
        {EquidistantCylindrical, text::ProjectionEquidistantCylindrical},
        {Cassini, text::ProjectionCassini},
        {Robinson, text::ProjectionRobinson},
        {Bonne, text::ProjectionBonne},
        {Krovak, text::ProjectionKrovak},
        {SouthOrientedKrovak, text::ProjectionKrovak},
        {Polyconic, text::ProjectionPolyconic},
        {NewZealandMapGrid, text::ProjectionNewZealand},
        {SwissOblique, text::ProjectionSwiss},
        {Geographic, text::ProjectionNone},
        {OtherProjection, text::ProjectionOther},
    };
    for (const auto &row : rows)
        if (row.code == projection)
            return CLoadStr(row.text);
    return {};
}

QString CGeoCoordSys::GetProjectionKey(int projection) { return projectionKey(projection); }

QString CGeoCoordSys::GetDatumMethodName(int method)
{
    switch (method) {
    case NoDatumShift:
        return QStringLiteral("None");
    case Molodensky:
        return QStringLiteral("MOLODENSKY");
    case MolodenskyBadekas:
        return QStringLiteral("MOLOBADEKAS");
    case BursaWolf:
        return QStringLiteral("BURSA");
    case SevenParameters:
        return QStringLiteral("7PARAMETER");
    case SixParameters:
        return QStringLiteral("6PARAMETER");
    case FourParameters:
        return QStringLiteral("4PARAMETER");
    case ThreeParameters:
        return QStringLiteral("3PARAMETER");
    case GridShift:
        return QStringLiteral("GRID");
    }
    return QStringLiteral("NONE");
}

bool CGeoCoordSys::IsSupportedProjection(int projection) { return isEditableProjection(projection); }

bool CGeoCoordSys::IsSupportedDatumMethod(int method)
{
    const auto methods = ListDatumMethods();
    return std::any_of(methods.begin(), methods.end(), [method](const NamedCode &row) { return row.code == method; });
}
