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

/// Converts between a receiver's WGS 84 positions and the project's coordinate system.
///
/// Any thread may convert while another replaces the system. The results are PositionResult values. Outputs may be
/// nullptr, and are not written if the conversion fails. Grid coordinates are in metres: the caller converts them to
/// the project's unit and applies the local transformation, or uses ProjectPositions for all of this.
class CGPSPosition {
public:
    explicit CGPSPosition(geodesy::Dictionary &dictionary);
    geodesy::Dictionary &dictionary() const { return m_dictionary; }

    /// Reads the surveyor's own systems from `folder`, which also holds the geoid files.
    [[nodiscard]] std::optional<Failure> SetMappingFolder(const QString &folder);

    /// Sets the system and the geoid to convert with. If one of them cannot be opened, both stay as they were.
    [[nodiscard]] std::optional<Failure> SetCoordinateSystem(
        const ProjectSystem &names, std::optional<geodesy::LatLon> place = {});
    /// Sets a converter that was opened already.
    void UseConverter(std::shared_ptr<const ProjectConverter> converter);
    /// Makes every conversion fail, with this reason, until a system is set.
    void ClearCoordinateSystem(const QString &reason);

    enum Report { Silently, WithNotice, WithSelection };
    /// Sets the system of the open project. If that fails, no system is set; then the surveyor sees a notice or is
    /// asked to choose, depending on `report`. Returns whether a system is set in the end.
    bool ApplyProjectSystem(CoordSysHost &host, Report report);

    /// Returns the current system, for use on any thread; nullptr if none is set. Its names() are those that the
    /// project stores.
    std::shared_ptr<const ProjectConverter> Converter() const;

    int ProcessPosition(
        double latitude, double longitude, double height, double *north, double *east, double *elevation) const;
    int ProjectToLatLon(
        double north, double east, double elevation, double *latitude, double *longitude, double *height) const;
    static int XyzToLatLonHeight(double x, double y, double z, double *latitude, double *longitude, double *height);
    static int LatLonHeightToXyz(double latitude, double longitude, double height, double *x, double *y, double *z);

    /// Returns why the last conversion on any thread failed, or why no system is set.
    QString LastError() const;
    /// Returns whether the x axis points west and the y axis south.
    bool SouthOriented() const;

    // Lists. A group is identified by its index in the list of groups.
    ChoiceList FillCoordSysCombo(const QString &selectedDescription, bool leaveOutGeographic) const;
    ChoiceList FillSystemsOfGroup(int group, const QString &selectedKey, const QStringList &leaveOut = {}) const;
    QString GetGroupDescription(int group) const;
    /// Returns the name or the description of the group of a system; nullopt if the system is unknown.
    std::optional<QString> FindGroupOfSystem(const QString &key, bool wantsName) const;
    QString GetSystemKeyOfGroup(int group, int system, bool *isSouthOriented = nullptr) const;
    bool IsGeographicSystem(const QString &key) const;
    /// Lists the geoid files after the entries for "no geoid": two of them, or one if `isShort`.
    ChoiceList FillGeoidCombo(const QString &selectedName, bool isShort) const;

    /// Computes the meridian convergence in degrees at a point of the system. ComputeScaleFactor() computes the grid
    /// length divided by the length on the ellipsoid. Both return PositionFailed if there is none.
    int ComputeConvergence(const QString &key, double north, double east, double *convergence) const;
    int ComputeScaleFactor(const QString &key, double north, double east, double *scale) const;

    /// Returns the factor from grid lengths to lengths on the ellipsoid; undefined where the project's system has no
    /// scale factor. Together with EllipsoidToGroundFactor() it leads to lengths on the ground.
    double GridToEllipsoidFactor(double latitude, double longitude) const;
    static double EllipsoidToGroundFactor(double latitude, double longitude, double elevation);

    /// Opens the geoids for ConvertBetweenSystems(). A name that opens no file means no geoid.
    void OpenGeoidFiles(const QString &first, const QString &second);
    void CloseGeoidFiles();
    /// Converts the first point into the second if `direction` is 1, otherwise the second into the first. Only the
    /// geoids change the elevation. If the conversion fails, both points stay as they were.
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
