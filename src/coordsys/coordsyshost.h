#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"
#include "foundation/geometry/transformrecords.h"
#include "kit/geodesy/coordinatesystem.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// The systems and geoids of the geodetic calculator.
struct CalculatorSystems {
    QString system1;
    QString geoid1;
    QString system2;
    QString geoid2;
};

/// What coordinate systems need from the rest of the program: the open project, the program settings and the surveyor.
/// Tests implement it with plain values.
class CoordSysHost {
public:
    virtual ~CoordSysHost() = default;

    /// Returns the names that the project stores, even if they are unknown here; empty if none was chosen.
    virtual ProjectSystem GetProjectSystem() const = 0;
    /// Changes the project's system, geoid or datum shift. Every change goes through here, because it has to be
    /// recorded before it takes effect. If this fails, nothing has changed; a failure without a text means that the
    /// surveyor decided against the change.
    [[nodiscard]] virtual std::optional<Failure> ChangeProjectSystem(const ProjectSystem &names) = 0;
    /// Returns a position somewhere in the project; nullopt if neither a point nor a receiver has given one.
    virtual std::optional<geodesy::LatLon> GetProjectPlace() const { return std::nullopt; }
    /// Returns a remark if total station and GNSS would measure different lengths in that system, with the project's
    /// scale factor. Empty if they agree, or if no position in the project is known.
    virtual QString GetScaleRemark(const ProjectSystem &) const { return {}; }

    /// Lets the surveyor choose between the datum shifts of several countries, near a border. Returns the index, or
    /// nullopt if none was chosen.
    virtual std::optional<std::size_t> ChooseDatumShift(const std::vector<geodesy::DatumShift> &shifts) = 0;
    virtual void ShowNotice(const QString &title, const QString &message) = 0;
    /// Shows the reason, and then lets the surveyor choose the project's system.
    virtual void RunSelection(const QString &reason) = 0;

    // Program settings.
    virtual ProjectSystem GetDefaultSystem() const = 0;
    virtual void SetDefaultSystem(const ProjectSystem &names) = 0;
    /// Returns the key names of the systems in the surveyor's list.
    virtual QStringList GetCoordSysList() const = 0;
    virtual void SetCoordSysList(const QStringList &keys) = 0;
    virtual CalculatorSystems GetCalculatorSystems() const = 0;
    virtual void SetCalculatorSystems(const CalculatorSystems &systems) = 0;
    /// Returns the rotation of the map in degrees. 180 shows a south-oriented system upright.
    virtual double GetMapRotation() const = 0;
    virtual void SetMapRotation(double degrees) = 0;
    virtual void SaveSettings() = 0;
};
