#include "datamodel/units.h"

#include "foundation/text.h"
#include "text_document.h"
#include "units/unitcodes.h"

namespace {

/// Calls the function with the metric or imperial system, whichever it is.
template <class Function> void visit(UnitSystem *system, Function function)
{
    if (const auto metric = dynamic_cast<Metric *>(system))
        function(*metric);
    else if (const auto imperial = dynamic_cast<Imperial *>(system))
        function(*imperial);
}

} // namespace

struct Units::LinearUnit {
    int kind;
    int value;
    double metres;
    const char *text;
    int description;
};

const Units::LinearUnit *Units::linearUnit() const
{
    static constexpr LinearUnit units[] = {
        {kindImperial, EnumImpLinear::foot, 0.3048, "ft", text::LandXmlFoot},
        {kindImperial, EnumImpLinear::USSurveyFoot, 1200.0 / 3937.0, "usft", text::LandXmlSurveyFoot},
        {kindImperial, EnumImpLinear::inch, 0.3048 / 12, "\"", text::LandXmlInch},
        {kindImperial, EnumImpLinear::mile, 1609.344, "mi", text::LandXmlMile},
        {kindMetric, EnumMetLinear::millimeter, 0.001, "mm", text::LandXmlMillimetre},
        {kindMetric, EnumMetLinear::centimeter, 0.01, "cm", text::LandXmlCentimetre},
        {kindMetric, EnumMetLinear::meter, 1.0, "m", text::LandXmlMetre},
        {kindMetric, EnumMetLinear::kilometer, 1000.0, "km", text::LandXmlKilometre},
    };
    const UnitSystem *system = getSelectedUnits();
    const auto metric = dynamic_cast<const Metric *>(system);
    const auto imperial = dynamic_cast<const Imperial *>(system);
    const int value = metric ? metric->getLinearUnit() : imperial ? imperial->getLinearUnit() : 0;
    for (const LinearUnit &unit : units)
        if (system && unit.kind == system->kind() && unit.value == value)
            return &unit;
    return nullptr;
}

UnitSystem *Units::setSelectedUnits(std::unique_ptr<UnitSystem> system) { return setChild(std::move(system)); }

double Units::getLinearScale() const
{
    const LinearUnit *unit = linearUnit();
    return unit ? unit->metres : 1.0;
}

QString Units::getLinearText() const
{
    const LinearUnit *unit = linearUnit();
    return unit ? QString::fromLatin1(unit->text) : QString();
}

QString Units::getLinearLongDesc() const
{
    const LinearUnit *unit = linearUnit();
    return unit ? CLoadStr(unit->description) : QString();
}

double Units::getAreaScale() const
{
    static constexpr double metric[] = {0, 10000, 1, 1e-6, 1e-4};
    static constexpr double imperial[] = {0, 4046.8564224, 0.3048 * 0.3048, 0.0254 * 0.0254, 1609.344 * 1609.344};
    int unit = 0;
    visit(getSelectedUnits(), [&](auto &system) { unit = system.getAreaUnit(); });
    const double length = getLinearScale();
    if (unit == 0)
        return length * length;
    if (getSelectedUnits()->kind() == kindMetric)
        return metric[unit];
    // Imperial areas are based on the US survey foot if lengths are.
    const double foot = linearUnit() && linearUnit()->value == EnumImpLinear::USSurveyFoot ? length / 0.3048 : 1;
    return imperial[unit] * foot * foot;
}

double Units::getVolumeScale() const
{
    constexpr double cubicFoot = 0.3048 * 0.3048 * 0.3048;
    static constexpr double metric[] = {0, 1, 0.001, 10000};
    static constexpr double imperial[]
        = {0, 0.003785411784, 0.00454609, 0.0254 * 0.0254 * 0.0254, cubicFoot, 27 * cubicFoot, 43560 * cubicFoot};
    int unit = 0;
    visit(getSelectedUnits(), [&](auto &system) { unit = system.getVolumeUnit(); });
    const double length = getLinearScale();
    if (unit == 0)
        return length * length * length;
    if (getSelectedUnits()->kind() == kindMetric)
        return metric[unit];
    const bool surveyFoot
        = linearUnit() && linearUnit()->value == EnumImpLinear::USSurveyFoot && unit > EnumImpVolume::IMP_gallon;
    const double foot = surveyFoot ? length / 0.3048 : 1;
    return imperial[unit] * foot * foot * foot;
}

UnitChange Units::changeTo(const Units &others) const
{
    // The same unit on both sides must leave every number exactly as it is.
    const auto factor = [](double from, double to) { return from == to ? 1.0 : from / to; };
    UnitChange change;
    change.length = factor(getLinearScale(), others.getLinearScale());
    change.area = factor(getAreaScale(), others.getAreaScale());
    change.volume = factor(getVolumeScale(), others.getVolumeScale());
    change.angularUnit = angularUnit();
    change.directionUnit = directionUnit();
    if (const auto metric = dynamic_cast<const Metric *>(getSelectedUnits()))
        change.linearUnit = EnumMetLinear::String(metric->getLinearUnit());
    else if (const auto imperial = dynamic_cast<const Imperial *>(getSelectedUnits()))
        change.linearUnit = EnumImpLinear::String(imperial->getLinearUnit());
    return change;
}

int Units::angularUnit() const
{
    int unit = 0;
    visit(getSelectedUnits(), [&](auto &system) { unit = system.getAngularUnit(); });
    return unit ? unit : int(EnumAngularType::radians);
}

int Units::directionUnit() const
{
    int unit = 0;
    visit(getSelectedUnits(), [&](auto &system) { unit = system.getDirectionUnit(); });
    return unit ? unit : int(EnumAngularType::radians);
}

void Units::setAngularUnits(int unit)
{
    visit(getSelectedUnits(), [&](auto &system) {
        system.setAngularUnit(unit);
        system.setDirectionUnit(unit);
    });
}

std::unique_ptr<Units> Units::forLengthUnit(int lengthUnit)
{
    auto units = std::make_unique<Units>();
    if (lengthUnit == unit::Metre) {
        auto metric = std::make_unique<Metric>();
        metric->setAreaUnit(EnumMetArea::hectare);
        metric->setLinearUnit(EnumMetLinear::meter);
        metric->setVolumeUnit(EnumMetVolume::cubicMeter);
        metric->setTemperatureUnit(EnumMetTemperature::celsius);
        metric->setPressureUnit(EnumMetPressure::mmHG);
        units->setSelectedUnits(std::move(metric));
    } else if (lengthUnit == unit::Foot || lengthUnit == unit::UsFoot) {
        auto imperial = std::make_unique<Imperial>();
        imperial->setAreaUnit(EnumImpArea::squareFoot);
        imperial->setLinearUnit(lengthUnit == unit::Foot ? EnumImpLinear::foot : EnumImpLinear::USSurveyFoot);
        imperial->setVolumeUnit(EnumImpVolume::cubicYard);
        imperial->setTemperatureUnit(EnumImpTemperature::fahrenheit);
        imperial->setPressureUnit(EnumImpPressure::inHG);
        units->setSelectedUnits(std::move(imperial));
    } else {
        return nullptr;
    }
    units->setAngularUnits(EnumAngularType::decimalDegrees);
    return units;
}
