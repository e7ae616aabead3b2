#include "gnss/viewmodels/inforows.h"

#include "coordsys/localtransformation.h"
#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "gnss/data/solutiontext.h"
#include "gnss/measure/gnssreading.h"
#include "text_gnss.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"
#include <cmath>

namespace {

/// Formats values in the project's units, and coordinates in the project's order.
struct Formatter {
    explicit Formatter(const GnssHost &program) : host(program), units(program.Units()) { }

    QString length(double metres) const { return units.FormatDistance(metres, false, unit::Metre); }
    QString latitude(double degrees) const { return units.FormatAngle(degrees, false, 0, unit::Latitude); }
    QString longitude(double degrees) const { return units.FormatAngle(degrees, false, 0, unit::Longitude); }

    std::optional<std::array<QString, 3>> coordinates(const G2DataPosGeod &position) const
    {
        const auto place = positionsOf(host).toProject(position.Latitude, position.Longitude, position.Height);
        if (place.result == PositionFailed)
            return std::nullopt;
        const auto text = [&](int which) { return units.FormatCoordinate(place.point, which); };
        return std::array{text(0), text(1), text(2)};
    }

    const GnssHost &host;
    const CSurveyUtility &units;
};

/// Returns an empty text if the dilution is unknown, because 0 would look perfect.
QString dilutionText(const G2DataSatelliteList &satellites)
{
    const double dilution = satellites.PositionDilution();
    return dilution > 0 ? QString::number(dilution, 'f', 2) : QString();
}

/// Returns whether the receiver's baseline vector is valid for this type of solution.
bool hasBaseline(int solution, const ReceiverModelRecord &model)
{
    return solution == SOLUTION_FLOAT || solution == SOLUTION_FIXED
        || (model.has(Trait::StarFire) && (solution == SOLUTION_PRECISE1 || solution == SOLUTION_PRECISE3))
        || (model.has(Trait::DifferentialBaseline) && solution == SOLUTION_DGPS);
}

} // namespace

std::vector<InfoRow> positionInfo(const G2Data &data, const CGPSConfig &config, const GnssHost &host)
{
    const Formatter format(host);
    const G2DataPosGeod &geodetic = data.Position.Geodetic;
    const int solution = data.Position.SolutionType;
    const bool hasPosition = solution > SOLUTION_NONE;
    std::vector<InfoRow> rows;
    const auto add = [&rows](const QString &label, const QString &value, bool endsGroup = false) {
        rows.push_back({label, value, false, endsGroup});
    };
    const auto addMeasured = [&](const QString &label, const QString &value, bool endsGroup = false) {
        rows.push_back({label, hasPosition ? value : CLoadStr(text::NoPositionValue), !hasPosition, endsGroup});
    };
    addMeasured(CLoadStr(text::Latitude), format.latitude(geodetic.Latitude));
    addMeasured(CLoadStr(text::Longitude), format.longitude(geodetic.Longitude));
    addMeasured(CLoadStr(text::EllipsoidalHeight), format.length(geodetic.Height));
    addMeasured(CLoadStr(text::MeasuredAntennaHeight), format.length(config.GetAntennaHeight(HeightAsMeasured)));
    const auto &vector = data.Position.Vector;
    const double baseline = std::hypot(vector[0], vector[1], vector[2]);
    const bool isShown = baseline != 0 && hasBaseline(solution, config.Model);
    addMeasured(CLoadStr(text::BaselineLength), isShown ? format.length(baseline) : CLoadStr(text::NoBaseline), true);

    const auto coordinates = hasPosition ? format.coordinates(geodetic) : std::nullopt;
    for (size_t i = 0; i < 3; ++i) {
        const QString label = format.units.GetCoordinateLabel(int(i), CSurveyUtility::ShortLabel);
        if (hasPosition && !coordinates)
            rows.push_back({label, CLoadStr(text::NoCoordinatesValue), true, false});
        else
            addMeasured(label, coordinates ? (*coordinates)[i] : QString());
    }
    const auto converter = host.Converter();
    const bool isLocal = !IsIdentity(host.Localization());
    add(CLoadStr(text::CoordinateSystem),
        isLocal         ? CLoadStr(text::LocalSystem)
            : converter ? converter->names().systemKey
                        : QString());
    add(CLoadStr(text::GeoidModel), converter ? shownGeoidName(converter->names().geoidName) : QString(), true);

    addMeasured(CLoadStr(text::Solution), GetSolutionText(solution, config.Model, true));
    addMeasured(
        CLoadStr(text::HorizontalPrecision), format.length(std::max(geodetic.SigmaLatitude, geodetic.SigmaLongitude)));
    addMeasured(CLoadStr(text::VerticalPrecision), format.length(geodetic.SigmaHeight));
    addMeasured(CLoadStr(text::Pdop), dilutionText(data.Satellites));
    addMeasured(CLoadStr(text::SatellitesUsed), QString::number(data.Satellites.SatellitesUsed), true);

    const bool hasTime = data.Position.Time != gpsTimeOrigin;
    add(CLoadStr(text::DateOfPosition), hasTime ? data.Position.Time.toString(u"yyyy-MM-dd") : QStringLiteral(" "));
    add(CLoadStr(text::TimeOfPosition), hasTime ? data.Position.Time.toString(u"HH:mm:ss") : QStringLiteral(" "));
    return rows;
}

std::vector<InfoRow> receiverInfo(const G2DataHardware &hardware, const ReceiverModelRecord &model)
{
    std::vector<InfoRow> rows{{CLoadStr(text::ReceiverModel), model.Name, false, false}};
    const auto add = [&](const auto &texts, size_t firstLabel) {
        for (size_t i = 0; i < texts.size(); ++i)
            if (const QString &label = model.InfoLabels[firstLabel + i]; !label.isEmpty())
                rows.push_back({label, texts[i], false, false});
    };
    add(hardware.IdentTexts, 3);
    add(hardware.PowerTexts, 0);
    add(hardware.ExtraTexts, 13);
    return rows;
}

ObservationPages observationLabels(const CSurveyUtility &units)
{
    const auto letterOf = [&units](int which) { return units.GetCoordinateLabel(which, CSurveyUtility::OneLetter); };
    return {{{CLoadStr(text::LatitudeShort), CLoadStr(text::LongitudeShort), CLoadStr(text::HeightShort)},
        {letterOf(0), letterOf(1), letterOf(2)},
        {CLoadStr(text::HorizontalPrecisionShort), CLoadStr(text::VerticalPrecisionShort), CLoadStr(text::PdopShort)},
        {CLoadStr(text::SpeedShort), CLoadStr(text::CourseShort), CLoadStr(text::TimeShort)}}};
}

ObservationPages observationValues(const G2Data &data, const GnssHost &host)
{
    ObservationPages pages;
    const G2DataPosition &position = data.Position;
    for (auto &page : pages)
        page = {CLoadStr(text::WaitingFor), CLoadStr(text::WaitedForPosition), QString()};
    if (position.SolutionType <= SOLUTION_NONE)
        return pages;
    const Formatter format(host);
    const G2DataPosGeod &geodetic = position.Geodetic;
    pages[0]
        = {format.latitude(geodetic.Latitude), format.longitude(geodetic.Longitude), format.length(geodetic.Height)};
    if (const auto coordinates = format.coordinates(geodetic))
        pages[1] = *coordinates;
    else
        pages[1]
            = {CLoadStr(text::WaitingFor), CLoadStr(text::WaitedForCoordinates), CLoadStr(text::CheckCoordinateSystem)};
    pages[2] = {format.length(std::max(geodetic.SigmaLatitude, geodetic.SigmaLongitude)),
        format.length(geodetic.SigmaHeight), dilutionText(data.Satellites)};
    const bool isMoving = position.Speed != unknownSpeed && position.Course != unknownSpeed;
    pages[3] = {isMoving ? format.length(position.Speed) + QStringLiteral("/s") : QString(),
        isMoving ? format.units.FormatAngle(position.Course, true, unit::Degrees) : QString(),
        position.Time.toString(u"HH:mm:ss") + QStringLiteral(" (UTC)")};
    return pages;
}
