#pragma once

#include "datamodel/xml/element.h"

#include <optional>

/// A row of lengths, as many as the file has.
class NumberList : public Object {
public:
    using Object::Object;

    const std::vector<double> &values() const { return m_values; }
    void setValues(std::vector<double> values) { m_values = std::move(values); }

    void Copy(const Object &other) override;
    ReadCheck OnEndElement(QByteArrayView text) override;
    void convertUnits(const UnitChange &change) override;

protected:
    void writeContent(FStream &out) const override;

    std::vector<double> m_values;
};

/// Pairs of numbers: offset or station and elevation, or northing and easting.
class PntList2D : public NumberList {
public:
    explicit PntList2D(Object *parent = nullptr) : NumberList(parent, kindPntList2D, graphic | parsed) { }
    OBJECT_ELEMENT(PntList2D, "PntList2D")

    int getCount() const { return int(m_values.size() / 2); }
    double offset(int pair) const { return m_values[std::size_t(pair) * 2]; }
    double elevation(int pair) const { return m_values[std::size_t(pair) * 2 + 1]; }
    void append(double offset, double elevation);
    /// By offset; pairs with the same offset keep their order.
    void Sort();
};
using PntList2DCollection = ChildList<PntList2D>;

#define CROSSSECTSURF_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Desc, "desc") A(State, State, "state")

/// One surface across the line of a section, as offset and elevation; with a new list after each gap.
class CrossSectSurf : public Element {
    OBJECT_ATTRIBUTES(Element, CROSSSECTSURF_ATTRIBUTES)
    explicit CrossSectSurf(Object *parent = nullptr) : Element(parent, kindCrossSectSurf, parsed) { }
    OBJECT_ELEMENT(CrossSectSurf, "CrossSectSurf")

    PntList2DCollection getPntList2D() const { return childList<PntList2D>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }

    struct Pair {
        double offset;
        double elevation;
    };
    /// The pairs of all lists are numbered through from 0.
    int getCount() const;
    std::optional<Pair> getOffsetElevAt(int index) const;
    /// The first pair at an offset, to 0.0001; -1 when there is none.
    int getOffsetIndex(double offset) const;
    /// Between two pairs of a list; undefined beside them and in gaps. At a step the elevation that comes first.
    double getOffsetElev(double offset) const;

    struct Extents {
        double left = undefined, right = undefined, lowest = undefined, highest = undefined;
    };
    /// All undefined without a pair.
    Extents CalcMinMax() const;
};

// clang-format off
#define CROSSSECT_ATTRIBUTES(A) \
    A(Length, Sta, "sta") \
    A(Angle, AngleSkew, "angleSkew") \
    A(Area, AreaCut, "areaCut") \
    A(Area, AreaFill, "areaFill") \
    A(Length, CentroidCut, "centroidCut") \
    A(Length, CentroidFill, "centroidFill") \
    A(Text, Desc, "desc") \
    A(Text, Name, "name") \
    A(Text, SectType, "sectType") \
    A(Volume, VolumeCut, "volumeCut") \
    A(Volume, VolumeFill, "volumeFill")
// clang-format on

/// The section at one station.
class CrossSect : public Element {
    OBJECT_ATTRIBUTES(Element, CROSSSECT_ATTRIBUTES)
    explicit CrossSect(Object *parent = nullptr) : Element(parent, kindCrossSect, parsed) { }
    OBJECT_ELEMENT(CrossSect, "CrossSect")

    ChildList<CrossSectSurf> surfaces() const { return childList<CrossSectSurf>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

// clang-format off
#define CROSSSECTS_ATTRIBUTES(A) \
    A(Text, Desc, "desc") \
    A(Text, Name, "name") \
    A(State, State, "state") \
    A(Choice<EnumXsVolCalcMethodType>, CalcMethod, "calcMethod") \
    A(Flag, CurveCorrection, "curveCorrection") \
    A(Number, SwellFactor, "swellFactor") \
    A(Number, ShrinkFactor, "shrinkFactor")
// clang-format on

/// The sections along an alignment. Written only when there are any, as LandXML wants it.
class CrossSects : public Element {
    OBJECT_ATTRIBUTES(Element, CROSSSECTS_ATTRIBUTES)
    explicit CrossSects(Object *parent = nullptr) : Element(parent, kindCrossSects) { }
    OBJECT_ELEMENT(CrossSects, "CrossSects")

    ChildList<CrossSect> sections() const { return childList<CrossSect>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    void toXml(FStream &out) const override;
};
