#pragma once

#include "coordsys/coordsyshost.h"

#include <QMutex>
#include <memory>
#include <vector>

class ProjectConverter;

namespace geodesy {
class Dictionary;
class GeoidModel;
} // namespace geodesy

/// The entries of a list to choose from; `selected` is -1 for none.
struct ChoiceList {
    struct Choice {
        QString text;
        int data = 0;
    };
    std::vector<Choice> choices;
    int selected = -1;
};

/// The position processor: converts between a receiver's WGS 84 positions and the project's coordinate system.
///
/// Any thread may convert while another replaces the system. Results are PositionResult values; outputs, each of which
/// may be null, are written only with numbers to write. Grid values are metres: the caller turns them into the
/// project's unit and passes them through the local transformation, or lets ProjectPositions do all of it.
class CGPSPosition {
public:
    explicit CGPSPosition(geodesy::Dictionary &dictionary);
    geodesy::Dictionary &dictionary() const { return m_dictionary; }

    /// Reads the surveyor's own systems; the folder also holds the geoid files.
    [[nodiscard]] std::optional<Failure> SetMappingFolder(const QString &folder);

    /// Puts system and geoid in force, both or, on a failure, neither: then what was in force stays.
    [[nodiscard]] std::optional<Failure> SetCoordinateSystem(
        const ProjectSystem &names, std::optional<geodesy::LatLon> place = {});
    /// Puts a converter in force that is open already.
    void UseConverter(std::shared_ptr<const ProjectConverter> converter);
    /// From now on every conversion fails until a system is set.
    void ClearCoordinateSystem(const QString &reason);

    enum Report { Silently, WithNotice, WithSelection };
    /// Puts the open project's own system in force, or none. When that fails, the surveyor gets a notice or is asked to
    /// choose. True when the project's system is in force.
    bool ApplyProjectSystem(CoordSysHost &host, Report report);

    /// The system in force for a thread's own use, or null. Its names() are what the project stores.
    std::shared_ptr<const ProjectConverter> Converter() const;

    int ProcessPosition(
        double latitude, double longitude, double height, double *north, double *east, double *elevation) const;
    int ProjectToLatLon(
        double north, double east, double elevation, double *latitude, double *longitude, double *height) const;
    static int XyzToLatLonHeight(double x, double y, double z, double *latitude, double *longitude, double *height);
    static int LatLonHeightToXyz(double latitude, double longitude, double height, double *x, double *y, double *z);

    /// Why the last conversion by any thread failed, or why there is no system in force.
    QString LastError() const;
    /// The x axis runs west and the y axis south.
    bool SouthOriented() const;

    // Lists. A group is named by its position in the list of groups.
    ChoiceList FillCoordSysCombo(const QString &selectedDescription, bool leaveOutGeographic) const;
    ChoiceList FillSystemsOfGroup(int group, const QString &selectedKey, const QStringList &leaveOut = {}) const;
    QString GetGroupDescription(int group) const;
    /// The name or the description of a system's group.
    std::optional<QString> FindGroupOfSystem(const QString &key, bool wantsName) const;
    QString GetSystemKeyOfGroup(int group, int system, bool *isSouthOriented = nullptr) const;
    bool IsGeographicSystem(const QString &key) const;
    /// The short list leaves out the first of the two entries without a geoid.
    ChoiceList FillGeoidCombo(const QString &selectedName, bool isShort) const;

    /// Degrees, and grid length over ellipsoid length, at a point of the system.
    int ComputeConvergence(const QString &key, double north, double east, double *convergence) const;
    int ComputeScaleFactor(const QString &key, double north, double east, double *scale) const;

    /// Grid lengths times both factors are lengths on the ground. The first is undefined where the project's system has
    /// no scale factor.
    double GridToEllipsoidFactor(double latitude, double longitude) const;
    static double EllipsoidToGroundFactor(double latitude, double longitude, double elevation);

    /// The geoids of ConvertBetweenSystems. A name that opens no file means no geoid.
    void OpenGeoidFiles(const QString &first, const QString &second);
    void CloseGeoidFiles();
    /// Direction 1 converts the first point into the second, any other the second into the first. Only the geoids
    /// change the elevation. On failure both points stay.
    int ConvertBetweenSystems(const QString &firstKey, double *firstNorth, double *firstEast, double *firstElevation,
        const QString &secondKey, double *secondNorth, double *secondEast, double *secondElevation,
        int direction) const;

    static double SelectLarger(double first, double second) { return first > second ? first : second; }

private:
    int fail(const QString &error) const;

    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    mutable QMutex m_mutex;
    std::shared_ptr<const ProjectConverter> m_converter;
    mutable QString m_lastError;
    std::shared_ptr<const geodesy::GeoidModel> m_firstGeoid;
    std::shared_ptr<const geodesy::GeoidModel> m_secondGeoid;
};
