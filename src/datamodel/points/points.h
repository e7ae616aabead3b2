#pragma once

#include "datamodel/xml/element.h"
#include "foundation/geometry/cogorecords.h"

struct FEATURE_CONTROL;

/// A point with the attributes that LandXML gives to every kind of point. It has coordinates of its own, or refers to a
/// survey point that has them. Only attributes that are set take memory.
// clang-format off
#define POINT_ATTRIBUTES(A) \
    A(Filled, Name, "name") \
    A(Filled, Desc, "desc") \
    A(Filled, Code, "code") \
    A(State, State, "state") \
    A(Text, StoredPntRef, "pntRef") \
    A(Choice<EnumPointGeometryType>, PointGeometry, "pointGeometry") \
    A(Choice<EnumDTMAttributeType>, DTMAttribute, "DTMAttribute") \
    A(Filled, TimeStamp, "timeStamp") \
    A(Choice<EnumSurveyRoleType>, Role, "role") \
    A(Length, NorthingStdError, "northingStdError") \
    A(Length, EastingStdError, "eastingStdError") \
    A(Length, ElevationStdError, "elevationStdError")
// clang-format on

class PointType : public DoubleCollection {
    OBJECT_ATTRIBUTES(DoubleCollection, POINT_ATTRIBUTES)

    using DoubleCollection::DoubleCollection;
    /// The name of the survey point whose coordinates this point uses. Setting it removes the point's own coordinates.
    QString getPntRef() const { return getStoredPntRef(); }
    void setPntRef(const QString &name);
    bool hasValue_PntRef() const { return hasValue_StoredPntRef(); }
    void resetValue_PntRef() { resetValue_StoredPntRef(); }

    /// Returns the code in UTF-8 without converting it, for loops over a million points.
    QByteArrayView rawCode() const { return m_attributes.bytes(attributeCode); }

    /// Returns the point's own coordinate, or else that of the survey point it refers to, or else undefined.
    double getNorthing() const { return resolved(m_northing, &DoubleCollection::getNorthing); }
    double getEasting() const { return resolved(m_easting, &DoubleCollection::getEasting); }
    double getElevation() const { return resolved(m_elevation, &DoubleCollection::getElevation); }
    /// Sets the point's own coordinate. A defined value also removes the reference to a survey point.
    void setNorthing(double value) { setOwn(m_northing, value); }
    void setEasting(double value) { setOwn(m_easting, value); }
    void setElevation(double value) { setOwn(m_elevation, value); }
    void getPnt(PntXYZ &place) const { place = {getEasting(), getNorthing(), getElevation()}; }

    int IsPointStakable(int mode) const;
    int IsPointStaked(int mode) const;
    /// Takes over the attributes that every kind of point has, and the coordinates that `other` itself holds.
    void Copy(const Object &other) override;

    void getHUDInfo(QString &info) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;

private:
    double resolved(double own, double (DoubleCollection::*coordinate)() const) const;
    void setOwn(double &coordinate, double value);
};

/// The start of a geometry element. The classes below are its other defining points.
class Start : public PointType {
public:
    explicit Start(Object *parent = nullptr) : PointType(parent, kindStart, parsed) { }
    OBJECT_ELEMENT(Start, "Start")
};

class End : public PointType {
public:
    explicit End(Object *parent = nullptr) : PointType(parent, kindEnd) { }
    OBJECT_ELEMENT(End, "End")
};

class Center : public PointType {
public:
    explicit Center(Object *parent = nullptr) : PointType(parent, kindCenter) { }
    OBJECT_ELEMENT(Center, "Center")
};

class POI : public PointType {
public:
    explicit POI(Object *parent = nullptr) : PointType(parent) { }
    OBJECT_ELEMENT(POI, "PI")
};

/// A survey point. Attributes that begin with "quillmark:" are this program's own additions to LandXML.
// clang-format off
#define SURVEY_POINT_ATTRIBUTES(A) \
    A(Text, OID, "oID") \
    A(Text, SurveyOrder, "surveyOrder") \
    A(Choice<EnumSurvPntType>, PntSurv, "pntSurv") \
    A(Positive, ZoneNumber, "zoneNumber") \
    A(Text, SurveyHorizontalOrder, "surveyHorizontalOrder") \
    A(Text, SurveyVerticalOrder, "surveyVerticalOrder") \
    A(Text, ExactName, "quillmark:name") \
    A(Filled, Note, "quillmark:note") \
    A(Positive, StakeOrder, "quillmark:stakeOrder") \
    A(Number, Latitude, "quillmark:latitude") \
    A(Number, Longitude, "quillmark:longitude") \
    A(Number, Height, "quillmark:height") \
    A(Number, LatitudeDeviation, "quillmark:latitudeDeviation") \
    A(Number, LongitudeDeviation, "quillmark:longitudeDeviation") \
    A(Number, HeightDeviation, "quillmark:heightDeviation")
// clang-format on

class CgPoint : public PointType {
    OBJECT_ATTRIBUTES(PointType, SURVEY_POINT_ATTRIBUTES)

    explicit CgPoint(Object *parent = nullptr) : PointType(parent, kindCgPoint) { }
    OBJECT_ELEMENT(CgPoint, "CgPoint")

    ReadCheck OnEndElement(QByteArrayView text) override;

    /// Creates or updates the point's marker on the map. Only CgPointQM has one.
    virtual void UpdateMarker() { }
    /// Writes the coordinates into `record`. CgPointQM also writes the code, note and name.
    virtual void ToPnt(Pnt &record) const;
    void GetPnt(Pnt &record) const { ToPnt(record); }

    // A survey point returns only its own coordinates and follows no reference.
    double getNorthing() const { return m_northing; }
    double getEasting() const { return m_easting; }
    double getElevation() const { return m_elevation; }
    void setNorthing(double value) { m_northing = value; }
    void setEasting(double value) { m_easting = value; }
    void setElevation(double value) { m_elevation = value; }

    /// Replaces all attributes of the point.
    void setAttributes(const AttributeStore::Builder &attributes) { attributes.putInto(m_attributes); }
    /// Sets the geodetic position: latitude and longitude in degrees, the height above the ellipsoid and all deviations
    /// in metres.
    void SetGeodetic(double latitude, double longitude, double height, double latitudeDeviation,
        double longitudeDeviation, double heightDeviation);
    bool hasGeodetic() const { return hasValue_Latitude(); }
    /// Sets the point's place in the staking list, from 1; 0 removes the point from the list.
    void SetStakeOrder(long order) { setStakeOrder(order > 0 ? int(order) : 0); }
    long GetStakeOrder() const { return getStakeOrder(); }

    /// Takes code, note and coordinates from `record`, and the zone from `feature` if that has one. A new point (`link`
    /// is 1 and the record has no identifier) also gets its name.
    void Init(const Pnt &record, int link, const FEATURE_CONTROL *feature = nullptr);
    /// Returns the horizontal distance, or with `threeD` 1 the distance in space. The horizontal part is divided by the
    /// scale factor.
    double Distance(const CgPoint &other, int threeD, double scaleFactor = 1.0) const;
    /// Returns the azimuth to the other point in degrees, from 0 to below 360.
    double Direction(const CgPoint &other) const;
};

/// The points of a set in their order, with an index by name. A million points take 8 MB besides the points themselves,
/// and from the first search on another 16 MB for the index. A point of a collection must be renamed with rename(),
/// which updates the index.
class CgPointCollection {
public:
    CgPointCollection() = default;
    ~CgPointCollection();
    CgPointCollection(const CgPointCollection &) = delete;
    CgPointCollection &operator=(const CgPointCollection &) = delete;

    int size() const { return m_count; }
    bool isEmpty() const { return m_count == 0; }
    /// Returns a point with exactly this name, or nullptr. Points without a name are not found.
    CgPoint *find(const QString &name) const;
    CgPoint *find(QByteArrayView name) const;
    /// Adds the point at the end. Several points may have the same name, as in some files.
    CgPoint *append(std::unique_ptr<CgPoint> point);
    /// Removes `point` and returns it, or returns nullptr if it is not in this collection.
    std::unique_ptr<CgPoint> take(CgPoint *point);
    void rename(CgPoint *point, const QString &name);
    void clear();

    class Iterator {
    public:
        Iterator(CgPoint *const *at, CgPoint *const *end) : m_at(at), m_end(end) { skip(); }
        CgPoint *operator*() const { return *m_at; }
        Iterator &operator++()
        {
            ++m_at;
            skip();
            return *this;
        }
        bool operator==(const Iterator &other) const { return m_at == other.m_at; }

    private:
        void skip()
        {
            while (m_at != m_end && !*m_at)
                ++m_at;
        }
        CgPoint *const *m_at;
        CgPoint *const *m_end;
    };
    Iterator begin() const { return {m_points.data(), m_points.data() + m_points.size()}; }
    Iterator end() const { return {m_points.data() + m_points.size(), m_points.data() + m_points.size()}; }

private:
    std::size_t placeOf(const CgPoint *point) const;
    void index(quint32 place) const;
    void enter(quint32 place, quint32 hash) const;
    void unindex(quint32 place);
    void rebuild() const;

    std::vector<CgPoint *> m_points; // nullptr where a point was removed
    struct Slot {
        quint32 place = 0; // index in m_points plus 2; 0 is a free slot, 1 that of a removed point
        quint32 hash = 0; // hash of the name, compared before the name itself
    };
    mutable std::vector<Slot> m_slots; // hash table of the names; empty until the first search
    mutable quint32 m_usedSlots = 0;
    int m_count = 0;
};

/// A set of survey points: those of an imported file, or as CgPointsQM the project's own, which are stored in the point
/// table.
// clang-format off
#define POINT_SET_ATTRIBUTES(A) \
    A(Text, Desc, "desc") \
    A(Text, Name, "name") \
    A(State, State, "state") \
    A(Text, Code, "code") \
    A(Integer, ZoneNumber, "zoneNumber") \
    A(Choice<EnumDTMAttributeType>, DTMAttribute, "DTMAttribute")
// clang-format on

class CgPoints : public Element {
    OBJECT_ATTRIBUTES(Element, POINT_SET_ATTRIBUTES)

    explicit CgPoints(Object *parent = nullptr) : Element(parent, kindCgPoints) { }
    OBJECT_ELEMENT(CgPoints, "CgPoints")

    CgPointCollection &points() { return m_points; }
    const CgPointCollection &points() const { return m_points; }
    /// Returns a new point of the class that this set holds, without adding it.
    virtual std::unique_ptr<CgPoint> newPoint() { return std::make_unique<CgPoint>(this); }
    /// Returns a copy of `point` in the class that this set holds, without adding it.
    std::unique_ptr<CgPoint> copyOf(const CgPoint &point);
    /// The number of points that were read from the last file.
    void setCount(int count) { m_countRead = count; }
    int count() const { return m_countRead; }

    void Copy(const Object &other) override;
    void convertUnits(const UnitChange &change) override;

protected:
    void writeContent(FStream &out) const override;

private:
    CgPointCollection m_points;
    int m_countRead = 0;
};
