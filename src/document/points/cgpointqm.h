#pragma once

#include "datamodel/points/points.h"
#include "kit/scene/scene.h"

#include <QString>

class CSurveyUtility;

/// What the open project says about its points: how they look on the map and what their codes mean. The feature-code
/// list answers the questions; without one every point looks the same.
class PointRules {
public:
    virtual ~PointRules() = default;

    /// The feature-code list has an entry for this code itself.
    virtual bool hasFeature(const QString &) const { return false; }
    /// The segment whose look points of this code take; an empty code asks for points without a feature. 0: none.
    virtual scene::Key styleOf(const QString &) const { return 0; }
    virtual bool staysOutOfSurfaces(const QString &) const { return false; }
    virtual bool showsLabel(const QString &) const { return true; }

    const CSurveyUtility *units = nullptr; // for texts on the map
    bool fadeStakedOut = false;
    bool showStakedStoredPoints = true;
    bool codeBeforeName = false; // in LandXML files
    bool isWhiteMap = true;
};

/// The program's survey point. Points of the project's own set are kept in its point table; changing one goes through
/// the point store.
class CgPointQM : public CgPoint {
public:
    explicit CgPointQM(Object *parent = nullptr) : CgPoint(parent) { }

    void toXml(FStream &out) const override;
    /// By which LandXML files, and the lines in them, know the point. It has no blanks; the exact one stands beside it.
    QString nameInFile() const;
    QString fullNameInFile() const;
    /// What the surveyor has said of the point counts, or else of its code.
    bool isInSurfaces() const { return dtmAttributeInFile() != EnumDTMAttributeType::donotinclude; }
    /// Whether it is ground, one of EnumDTMAttributeType: by its code, where nobody has said so of the point.
    int dtmAttributeInFile() const;
    void getHUDInfo(QString &info) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;

    /// Draws the point anew, with the look of its code.
    void UpdateMarker() override { CreateMarker(); }
    void CreateMarker();
    void InsertMarker(scene::Key segment);

    void ToPnt(Pnt &record) const override;
    Pnt NewPnt() const;
    /// Everything that belongs to the point itself: name, place, codes, role and geodetic position.
    void CopyAttributes(const CgPoint &other);

    /// Becomes the other point, in its own place of table, set and map.
    void Assign(const CgPointQM &other);

    /// The point at a distance (multiplied by the scale) and azimuth from this one; the elevation stays. With a target
    /// that one takes this point's attributes and the new place, else this point moves.
    void SetFromDirectionDistance(double distance, double azimuth, double scale = 1, CgPointQM *target = nullptr);
    void SetFromSlopeDistance(double slopeDistance, double azimuth, double zenith, CgPointQM *target = nullptr);

    bool LabelsShown() const;
    /// The picture in lists, by role and by the part that the point plays in the set-up; -1 for none.
    int GetListIcon(bool isOccupied = false, bool isBacksight = false) const;

    /// The point's record in the project's point table. It names the point for good; 0 for points that are not there.
    long tableRecord() const { return m_tableRecord; }
    void setTableRecord(long record) { m_tableRecord = static_cast<int>(record); }

private:
    void moveTo(double east, double north, double up, CgPointQM *target);

    int m_tableRecord = 0;
};
