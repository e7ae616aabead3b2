#pragma once

#include "datamodel/roads/crosssections.h"
#include "datamodel/roads/profilegeometry.h"

/// An element of a design profile: a station, stored as the northing, and an elevation. The station is internal,
/// without station equations, like everything along an alignment in a file; see StationNumbers.
class ProfileElement : public DoubleCollection {
public:
    using DoubleCollection::DoubleCollection;

    double getStation() const { return m_northing; }
    void setStation(double station) { m_northing = station; }
    void getHUDInfo(QString &info) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;
};

#define PVI_ATTRIBUTES(A) A(Text, Desc, "desc")
#define PARACURVE_ATTRIBUTES(A) A(Length, Length, "length") A(Text, Desc, "desc")
// clang-format off
#define UNSYMPARACURVE_ATTRIBUTES(A) \
    A(Length, LengthIn, "lengthIn") \
    A(Length, LengthOut, "lengthOut") \
    A(Text, Desc, "desc")
// clang-format on
#define CIRCCURVE_ATTRIBUTES(A) A(Length, Length, "length") A(Length, Radius, "radius") A(Text, Desc, "desc")

/// A break of grade without a curve.
class PVI : public ProfileElement {
    OBJECT_ATTRIBUTES(ProfileElement, PVI_ATTRIBUTES)
    explicit PVI(Object *parent = nullptr) : ProfileElement(parent, kindPVI, graphic | parsed) { }
    OBJECT_ELEMENT(PVI, "PVI")
};

/// A parabola around a break of grade.
class ParaCurve : public ProfileElement {
    OBJECT_ATTRIBUTES(ProfileElement, PARACURVE_ATTRIBUTES)
    explicit ParaCurve(Object *parent = nullptr) : ProfileElement(parent, kindParaCurve, 0x80) { }
    OBJECT_ELEMENT(ParaCurve, "ParaCurve")
};

/// Two parabolas around a break of grade, of different lengths.
class UnsymParaCurve : public ProfileElement {
    OBJECT_ATTRIBUTES(ProfileElement, UNSYMPARACURVE_ATTRIBUTES)
    explicit UnsymParaCurve(Object *parent = nullptr) : ProfileElement(parent, kindUnsymParaCurve, 0x80) { }
    OBJECT_ELEMENT(UnsymParaCurve, "UnsymParaCurve")
};

/// A circular arc around a break of grade.
class CircCurve : public ProfileElement {
    OBJECT_ATTRIBUTES(ProfileElement, CIRCCURVE_ATTRIBUTES)
    explicit CircCurve(Object *parent = nullptr) : ProfileElement(parent, kindCircCurve, 0x80) { }
    OBJECT_ELEMENT(CircCurve, "CircCurve")
};

using PVIElementCollection = ChildList<ProfileElement>;

#define PROFILE_PART_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Desc, "desc") A(State, State, "state")

/// A designed profile.
class ProfAlign : public Element {
    OBJECT_ATTRIBUTES(Element, PROFILE_PART_ATTRIBUTES)
    explicit ProfAlign(Object *parent = nullptr) : Element(parent, kindProfAlign, parsed) { }
    OBJECT_ELEMENT(ProfAlign, "ProfAlign")

    PVIElementCollection PVIElements() const { return childList<ProfileElement>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    /// Returns undefined if `element` is not a profile element.
    static double GetStation(const Object &element);
    static double GetElev(const Object &element);
};

/// A profile of an existing surface: pairs of station and elevation. After each gap, a new list starts.
class ProfSurf : public Element {
    OBJECT_ATTRIBUTES(Element, PROFILE_PART_ATTRIBUTES)
    explicit ProfSurf(Object *parent = nullptr) : Element(parent, kindProfSurf) { }
    OBJECT_ELEMENT(ProfSurf, "ProfSurf")

    PntList2DCollection getPntList2D() const { return childList<PntList2D>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

// clang-format off
#define PROFILE_ATTRIBUTES(A) \
    A(Text, Desc, "desc") \
    A(Text, Name, "name") \
    A(Length, StaStart, "staStart") \
    A(State, State, "state")
// clang-format on

/// The vertical geometry of an alignment.
class Profile : public Element {
    OBJECT_ATTRIBUTES(Element, PROFILE_ATTRIBUTES)
    explicit Profile(Object *parent = nullptr) : Element(parent, kindProfile) { }
    OBJECT_ELEMENT(Profile, "Profile")

    ChildList<ProfSurf> profSurf() const { return childList<ProfSurf>(); }
    ChildList<ProfAlign> profAlign() const { return childList<ProfAlign>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};
using ProfileCollection = ChildList<Profile>;
using ProfSurfCollection = ChildList<ProfSurf>;
