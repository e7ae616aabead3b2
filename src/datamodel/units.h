#pragma once

#include "datamodel/xml/element.h"

/// The units in which a LandXML file states its numbers, one attribute for each kind of value.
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

/// The units of a file: either metric or imperial.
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

    /// Returns the length unit in metres. If the file does not state it, returns 1, and the two texts are empty.
    double getLinearScale() const;
    QString getLinearText() const;
    QString getLinearLongDesc() const;
    /// Returns the area unit in square metres, getVolumeScale() the volume unit in cubic metres. If the file does not
    /// state them, they follow from the length unit.
    double getAreaScale() const;
    double getVolumeScale() const;
    /// Returns whether the file states its length unit. Without one, no length in the file can be trusted.
    bool hasLinearUnit() const { return linearUnit() != nullptr; }
    /// Returns the unit of angles, directionUnit() that of directions, as one of EnumAngularType. If a file states
    /// none, LandXML means radians.
    int angularUnit() const;
    int directionUnit() const;
    void setAngularUnits(int unit);

    /// Returns the conversion of numbers in these units to the units `others`. Angles always become decimal degrees.
    UnitChange changeTo(const Units &others) const;
    /// Returns the units of a project with the length unit unit::Metre, unit::Foot or unit::UsFoot; nullptr for any
    /// other.
    static std::unique_ptr<Units> forLengthUnit(int unit);

private:
    struct LinearUnit;
    const LinearUnit *linearUnit() const;
};
