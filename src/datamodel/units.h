#pragma once

#include "datamodel/xml/element.h"

/// What LandXML says a number of a file is measured in.
// clang-format off
#define METRIC_ATTRIBUTES(A) \
    A(Choice<EnumMetArea>, AreaUnit, "areaUnit") \
    A(Choice<EnumMetLinear>, LinearUnit, "linearUnit") \
    A(Choice<EnumMetVolume>, VolumeUnit, "volumeUnit") \
    A(Choice<EnumMetTemperature>, TemperatureUnit, "temperatureUnit") \
    A(Choice<EnumMetPressure>, PressureUnit, "pressureUnit") \
    A(Choice<EnumMetDiameter>, DiameterUnit, "diameterUnit") \
    A(Choice<EnumMetWidth>, WidthUnit, "widthUnit") \
    A(Choice<EnumMetHeight>, HeightUnit, "heightUnit") \
    A(Choice<EnumMetVelocity>, VelocityUnit, "velocityUnit") \
    A(Choice<EnumMetFlow>, FlowUnit, "flowUnit") \
    A(Choice<EnumAngularType>, AngularUnit, "angularUnit") \
    A(Choice<EnumAngularType>, DirectionUnit, "directionUnit")

#define IMPERIAL_ATTRIBUTES(A) \
    A(Choice<EnumImpArea>, AreaUnit, "areaUnit") \
    A(Choice<EnumImpLinear>, LinearUnit, "linearUnit") \
    A(Choice<EnumImpVolume>, VolumeUnit, "volumeUnit") \
    A(Choice<EnumImpTemperature>, TemperatureUnit, "temperatureUnit") \
    A(Choice<EnumImpPressure>, PressureUnit, "pressureUnit") \
    A(Choice<EnumImpDiameter>, DiameterUnit, "diameterUnit") \
    A(Choice<EnumImpWidth>, WidthUnit, "widthUnit") \
    A(Choice<EnumImpHeight>, HeightUnit, "heightUnit") \
    A(Choice<EnumImpVelocity>, VelocityUnit, "velocityUnit") \
    A(Choice<EnumImpFlow>, FlowUnit, "flowUnit") \
    A(Choice<EnumAngularType>, AngularUnit, "angularUnit") \
    A(Choice<EnumAngularType>, DirectionUnit, "directionUnit")
// clang-format on

/// One of the two unit systems.
class UnitSystem : public Element {
public:
    using Element::Element;
};

class Metric : public UnitSystem {
    OBJECT_ATTRIBUTES(UnitSystem, METRIC_ATTRIBUTES)
    explicit Metric(Object *parent = nullptr) : UnitSystem(parent, kindMetric, parsed) { }
    OBJECT_ELEMENT(Metric, "Metric")
};

class Imperial : public UnitSystem {
    OBJECT_ATTRIBUTES(UnitSystem, IMPERIAL_ATTRIBUTES)
    explicit Imperial(Object *parent = nullptr) : UnitSystem(parent, kindImperial, parsed) { }
    OBJECT_ELEMENT(Imperial, "Imperial")
};

class Units : public Element {
public:
    explicit Units(Object *parent = nullptr) : Element(parent, kindUnits) { }
    OBJECT_ELEMENT(Units, "Units")

    UnitSystem *getSelectedUnits() const { return child<UnitSystem>(); }
    UnitSystem *setSelectedUnits(std::unique_ptr<UnitSystem> system);

    /// Metres in one linear unit, 1 when the file doesn't say; then the texts are empty.
    double getLinearScale() const;
    QString getLinearText() const;
    QString getLinearLongDesc() const;
    /// Square and cubic metres in the units of areas and volumes; where the file doesn't say, those of the linear unit.
    double getAreaScale() const;
    double getVolumeScale() const;
    /// False when no length in the file can be trusted.
    bool hasLinearUnit() const { return linearUnit() != nullptr; }
    /// EnumAngularType; LandXML means radians when a file doesn't say.
    int angularUnit() const;
    int directionUnit() const;
    void setAngularUnits(int unit);

    /// What brings numbers in these units to numbers in the others; its angles are always decimal degrees.
    UnitChange changeTo(const Units &others) const;
    /// The units of a project by its length unit: unit::Metre, unit::Foot or unit::UsFoot. Null for anything else.
    static std::unique_ptr<Units> forLengthUnit(int unit);

private:
    struct LinearUnit;
    const LinearUnit *linearUnit() const;
};
