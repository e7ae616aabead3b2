#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"
#include "foundation/geometry/transformrecords.h"
#include "kit/geodesy/coordinatesystem.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// The two systems of the geodetic calculator.
struct CalculatorSystems {
    QString system1;
    QString geoid1;
    QString system2;
    QString geoid2;
};

/// What coordinate systems need of the program around them: the open project, the program settings and the surveyor.
/// The program answers with its session and its dialogs, a test with values of its own.
class CoordSysHost {
public:
    virtual ~CoordSysHost() = default;

    /// As the project stores them, known or not; empty without a choice.
    virtual ProjectSystem GetProjectSystem() const = 0;
    /// The one way to another system, geoid or datum shift: records it, and only then is it in force. On a failure
    /// nothing has changed; one without a text was the surveyor's own decision.
    [[nodiscard]] virtual std::optional<Failure> ChangeProjectSystem(const ProjectSystem &names) = 0;
    /// Somewhere in the project, when it has a point or a receiver already.
    virtual std::optional<geodesy::LatLon> GetProjectPlace() const { return std::nullopt; }
    /// What total station and GNSS would differ by in that system with the project's scale factor; empty when they
    /// agree, or without a place.
    virtual QString GetScaleRemark(const ProjectSystem &) const { return {}; }

    /// Near a border, where the shifts of several countries fit the place. Nothing when the surveyor does not choose.
    virtual std::optional<std::size_t> ChooseDatumShift(const std::vector<geodesy::DatumShift> &shifts) = 0;
    virtual void ShowNotice(const QString &title, const QString &message) = 0;
    /// Lets the surveyor choose the project's system after telling why.
    virtual void RunSelection(const QString &reason) = 0;

    // Program settings.
    virtual ProjectSystem GetDefaultSystem() const = 0;
    virtual void SetDefaultSystem(const ProjectSystem &names) = 0;
    /// The key names that the surveyor keeps at hand.
    virtual QStringList GetCoordSysList() const = 0;
    virtual void SetCoordSysList(const QStringList &keys) = 0;
    virtual CalculatorSystems GetCalculatorSystems() const = 0;
    virtual void SetCalculatorSystems(const CalculatorSystems &systems) = 0;
    /// Degrees; 180 shows a south-oriented system upright.
    virtual double GetMapRotation() const = 0;
    virtual void SetMapRotation(double degrees) = 0;
    virtual void SaveSettings() = 0;
};
