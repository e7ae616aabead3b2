#pragma once

#include "datamodel/xml/element.h"

#include <optional>

/// The numbers of an element, all of them lengths or coordinates.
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
    /// Sorts the pairs by offset. Pairs with the same offset keep their order.
    void Sort();
};
using PntList2DCollection = ChildList<PntList2D>;

#define CROSSSECTSURF_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Desc, "desc") A(State, State, "state")

/// One surface in a cross section, as pairs of offset and elevation. After each gap, a new list starts.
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
    /// Returns the number of pairs in all lists. getOffsetElevAt() counts them through all lists from 0.
    int getCount() const;
    std::optional<Pair> getOffsetElevAt(int index) const;
    /// Returns the index of the first pair within 0.0001 of `offset`, or -1.
    int getOffsetIndex(double offset) const;
    /// Interpolates the elevation between two pairs of a list; undefined in gaps and beyond the ends. At a vertical
    /// step, returns the elevation that comes first.
    double getOffsetElev(double offset) const;

    struct Extents {
        double left = undefined, right = undefined, lowest = undefined, highest = undefined;
    };
    /// Returns the extents over all lists; all undefined if there is no pair.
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

/// The cross section at one station.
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

/// The cross sections of an alignment. They are written only if there are any, as LandXML requires.
class CrossSects : public Element {
    OBJECT_ATTRIBUTES(Element, CROSSSECTS_ATTRIBUTES)
    explicit CrossSects(Object *parent = nullptr) : Element(parent, kindCrossSects) { }
    OBJECT_ELEMENT(CrossSects, "CrossSects")

    ChildList<CrossSect> sections() const { return childList<CrossSect>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    void toXml(FStream &out) const override;
};
