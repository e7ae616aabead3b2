#pragma once

#include "datamodel/points/points.h"
#include "kit/scene/scene.h"

#include <QString>

class CSurveyUtility;

/// The open project's rules for its points: how they look on the map, and what their codes mean. The feature-code list
/// implements them; without it, all points look the same.
class PointRules {
public:
    virtual ~PointRules() = default;

    /// Returns whether the feature-code list has an entry for exactly this code.
    virtual bool hasFeature(const QString &) const { return false; }
    /// Returns the segment whose style is used for points with this code, or 0. An empty code stands for points without
    /// a feature.
    virtual scene::Key styleOf(const QString &) const { return 0; }
    virtual bool staysOutOfSurfaces(const QString &) const { return false; }
    virtual bool showsLabel(const QString &) const { return true; }

    const CSurveyUtility *units = nullptr; // for texts on the map
    bool fadeStakedOut = false;
    bool showStakedStoredPoints = true;
    bool codeBeforeName = false; // in names of points in LandXML files
    bool isWhiteMap = true;
};

/// The program's survey point. Points of the project's own set are stored in its point table; change them only through
/// the point store.
class CgPointQM : public CgPoint {
public:
    explicit CgPointQM(Object *parent = nullptr) : CgPoint(parent) { }

    void toXml(FStream &out) const override;
    /// Returns the name of the point in LandXML files and in the lines there. It has no blanks and no other point has
    /// it; the exact name is written beside it.
    QString nameInFile() const;
    QString fullNameInFile() const;
    /// Returns whether surfaces include the point: by its own setting or, without one, by its code.
    bool isInSurfaces() const { return dtmAttributeInFile() != EnumDTMAttributeType::donotinclude; }
    /// Returns one of EnumDTMAttributeType: the point's own setting or, without one, ground or donotinclude by its
    /// code.
    int dtmAttributeInFile() const;
    void getHUDInfo(QString &info) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;

    /// Redraws the point in the style of its code.
    void UpdateMarker() override { CreateMarker(); }
    void CreateMarker();
    void InsertMarker(scene::Key segment);

    void ToPnt(Pnt &record) const override;
    Pnt NewPnt() const;
    /// Copies the other point's name, place, codes, note, role, surface attribute and GNSS position.
    void CopyAttributes(const CgPoint &other);

    /// Takes all values of the other point, but keeps its own record in the table, set and marker.
    void Assign(const CgPointQM &other);

    /// Moves the point by a distance (multiplied by `scale`) and an azimuth; the elevation stays. If there is a
    /// `target`, that one gets the new place and this point's attributes, and this point does not move.
    void SetFromDirectionDistance(double distance, double azimuth, double scale = 1, CgPointQM *target = nullptr);
    void SetFromSlopeDistance(double slopeDistance, double azimuth, double zenith, CgPointQM *target = nullptr);

    bool LabelsShown() const;
    /// Returns the number of the point's icon in lists, by its role and its part in the set-up; -1 for none.
    int GetListIcon(bool isOccupied = false, bool isBacksight = false) const;

    /// Returns the number of the point's record in the project's point table, which identifies the point permanently; 0
    /// for points outside the table.
    long tableRecord() const { return m_tableRecord; }
    void setTableRecord(long record) { m_tableRecord = static_cast<int>(record); }

private:
    bool isNameOfAnother(const QString &nameInFile) const;
    void moveTo(double east, double north, double up, CgPointQM *target);

    int m_tableRecord = 0;
};
