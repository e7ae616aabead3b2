#include "exchange/fileunit.h"

#include "coordsys/localtransformation.h"
#include "coordsys/systemlistmodel.h"
#include "datamodel/units.h"
#include "exchange/companionfile.h"
#include "foundation/files/smallfile.h"
#include "job/jobstate.h"
#include "kit/geodesy/projectionfile.h"
#include "text_document.h"
#include "text_exchange.h"
#include "units/surveyutility.h"

#include <QFileInfo>

namespace {

/// Returns the length unit for a length in metres that a file states, or unit::Display if no project has such a unit.
/// Files round the length of a foot, but the two kinds of feet differ by only 2e-6 of their length.
int unitOfLength(double metres)
{
    constexpr double rounding = 1e-7;
    for (const int known : {unit::Metre, unit::Foot, unit::UsFoot})
        if (std::abs(unit::convertDistance(metres, unit::Metre, known) - 1) < rounding)
            return known;
    return unit::Display;
}

double factorFrom(const CSurveyUtility &units, double metres)
{
    const int known = unitOfLength(metres);
    return known == unit::Display ? units.fromMetres(metres) : units.ConvertDistance(1, known, unit::Display);
}

QString nameOfLength(double metres)
{
    const auto length = Units::forLengthUnit(unitOfLength(metres));
    return length ? length->getLinearLongDesc() : QStringLiteral("%1 m").arg(metres);
}

} // namespace

std::variant<NumberFactors, Failure> factorsOfFile(const CSurveyUtility &units, const QString &path, int unstated)
{
    const QString file = QFileInfo(path).fileName(), projection = companionFile(path, QStringLiteral("prj"));
    const auto text = projection.isEmpty() ? std::nullopt : readSmallFile(projection);
    const double metres = units.ConvertDistance(1, unstated, unit::Metre);
    const auto stated = text ? geodesy::readProjectionFile(*text) : std::nullopt;
    const geodesy::NumberUnits numbers = stated.value_or(geodesy::NumberUnits{metres, metres});
    if (numbers.areDegrees)
        return Failure{CLoadStr(text::NumbersInDegrees).arg(file)};
    NumberFactors factors{factorFrom(units, numbers.metres), factorFrom(units, numbers.metresOfHeight)};
    if (factors.plan != 1 || factors.height != 1)
        factors.unit = nameOfLength(numbers.metres);
    return factors;
}

std::vector<std::pair<int, QString>> unitsOfFiles()
{
    std::vector<std::pair<int, QString>> named;
    for (const int length : {unit::Metre, unit::Foot, unit::UsFoot})
        named.emplace_back(length, Units::forLengthUnit(length)->getLinearLongDesc());
    return named;
}

std::vector<std::pair<int, QString>> unitsOfDrawings()
{
    auto named = unitsOfFiles();
    named.emplace_back(unit::Millimetre, CLoadStr(text::LandXmlMillimetre));
    named.emplace_back(unit::Centimetre, CLoadStr(text::LandXmlCentimetre));
    named.emplace_back(unit::Inch, CLoadStr(text::LandXmlInch));
    return named;
}

QString unitAndSystem(const JobState &job, int lengthUnit)
{
    const auto length = Units::forLengthUnit(lengthUnit);
    const QString unit = length ? length->getLinearLongDesc() : QString(), &key = job.coordinateSystem;
    if (key.isEmpty())
        return unit;
    const geodesy::SystemEntry *system = geodesy::SystemTable::predefined().find(key);
    const QString named = unit + QStringLiteral(", ") + (system ? systemCodes(*system) : key);
    return IsIdentity(job.station.localization) ? named : CLoadStr(text::ExchangeFittedSystem).arg(named);
}
