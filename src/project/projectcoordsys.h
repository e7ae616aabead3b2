#pragma once

#include "coordsys/coordsyshost.h"
#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "kit/scene/geometry3d.h"
#include "project/projectsession.h"

#include <functional>

/// The coordinate system of the open project. It is kept with the project and in its raw data file, and is in force
/// until the project closes.
class ProjectCoordSys : public CoordSysHost, private ProjectPart {
public:
    /// Borrows all references, which must outlive this object.
    ProjectCoordSys(CQuillmarkDoc &project, CGPSPosition &positions, ProjectQuestions &questions,
        std::function<void()> saveSettings);
    ~ProjectCoordSys() override { m_project.removePart(this); }

    /// Opens the page on which the surveyor chooses a system, after telling him the reason.
    std::function<void(const QString &reason)> choose = [](const QString &) {};
    /// Lets the surveyor choose between the datum shifts of several countries. Returns the index, or nullopt if he
    /// chose none.
    std::function<std::optional<std::size_t>(const std::vector<geodesy::DatumShift> &)> chooseShift
        = [](const auto &) { return 0; };
    /// Recomputes what GNSS has measured, after another system or geoid was put in force.
    std::function<void()> convertHeights;

    /// Puts the system of a project in force after the project was opened. Returns false if that fails; depending on
    /// `report`, the surveyor is told why.
    bool apply(CGPSPosition::Report report) { return m_positions.ApplyProjectSystem(*this, report); }
    bool hasSystem() const { return !GetProjectSystem().systemKey.isEmpty(); }
    /// Returns the converter for the system in force, without the local transformation; nullptr if there is none.
    std::shared_ptr<const ProjectConverter> converter() const { return m_positions.Converter(); }
    /// Returns whether the coordinates grow towards south and west. Without a system, the project's map tells, which
    /// the surveyor has turned.
    bool isSouthOriented() const;
    /// Returns a converter for many positions, which can be used on any thread.
    ProjectPositions positions() const;
    /// Returns a converter to the coordinate system's own grid, without the local transformation, as needed for point
    /// pairs.
    ProjectPositions positionsOnGrid() const { return positionsWith(converter(), {}); }
    /// Call this before relying on a GNSS position. For a system on an old datum, the project is given the datum shift
    /// that holds at this place, once. Returns false if the surveyor chose none, or if it could not be recorded, which
    /// he was told.
    bool ensureDatumShift(geodesy::LatLon place);
    /// Returns the length in coordinates of one unit on the ground, by coordinate system, height and local
    /// transformation. Undefined outside the system's area.
    double scaleAt(const PntXYZ &place) const;
    /// Returns an example for the surveyor of how long a length on the ground is in coordinates, where the project
    /// lies; empty if that is unknown.
    QString scaleExample() const;
    /// Returns whether GNSS heights remain heights above the ellipsoid, since neither a geoid nor the local
    /// transformation changes them.
    bool hasEllipsoidalHeights() const;

    // CoordSysHost
    ProjectSystem GetProjectSystem() const override { return m_project.system(); }
    [[nodiscard]] std::optional<Failure> ChangeProjectSystem(const ProjectSystem &names) override;
    std::optional<geodesy::LatLon> GetProjectPlace() const override;
    QString GetScaleRemark(const ProjectSystem &names) const override;
    std::optional<std::size_t> ChooseDatumShift(const std::vector<geodesy::DatumShift> &shifts) override
    {
        return chooseShift(shifts);
    }
    void ShowNotice(const QString &title, const QString &message) override { m_questions.tell(title, message); }
    void RunSelection(const QString &reason) override { choose(reason); }
    ProjectSystem GetDefaultSystem() const override;
    void SetDefaultSystem(const ProjectSystem &names) override;
    QStringList GetCoordSysList() const override;
    void SetCoordSysList(const QStringList &keys) override;
    CalculatorSystems GetCalculatorSystems() const override;
    void SetCalculatorSystems(const CalculatorSystems &systems) override;
    double GetMapRotation() const override;
    void SetMapRotation(double degrees) override;
    /// Saves the rotation of the map with the project, so that it is used again whenever the project is opened.
    void saveMapRotation();
    bool hasMapRotation() const { return isDefined(m_project.settings().mapRotation); }
    void SaveSettings() override { m_saveSettings(); }

    std::function<void()> mapRotationChanged = [] {};

private:
    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &) override;
    [[nodiscard]] std::optional<Failure> prepareBasis(BasisChange &change) override;
    void basisChanged() override;
    void close() override;
    void endFit(BasisChange &change) const;
    /// Asks a question with no as the default, since the effects of yes may go unnoticed.
    bool AskYesNo(const QString &title, const QString &text, int yes, int no)
    {
        return m_questions.confirmAction(title, text, {yes, no, true});
    }
    /// Returns a remark on the effect of the project's scale factor in a place where it should be `here`.
    QString scaleRemark(double here) const;
    const LocalTransformation &localTransformation() const;
    bool hasMeasuredPoints() const;
    /// Returns whether points are converted to another system. With a local transformation they are not: it was fitted
    /// to the points as they are, and its pairs may have been typed.
    bool convertsPoints() const;
    void noteWhatStays(const ProjectSystem &before, const LocalTransformation &fit);
    /// For a change to axes that point the other way: changes the direction type so that azimuths are counted from the
    /// same direction as before.
    void keepDirectionName(BasisChange &change) const;
    /// Returns the position of some place in the project, in degrees and metres, or nullopt.
    std::optional<GeodeticPosition> ground() const;
    /// Returns the elevation of the nearest point that has one, or 0.
    double elevationNear(const PntXYZ &place) const;
    /// Returns some point that was measured by GNSS, or nullptr.
    const CgPointQM *measuredPoint() const;
    ProjectPositions positionsWith(
        std::shared_ptr<const ProjectConverter> converter, const LocalTransformation &localization) const;
    std::vector<structPntPairs> pairsIn(std::shared_ptr<const ProjectConverter> coming) const;

    CQuillmarkDoc &m_project;
    CGPSPosition &m_positions;
    ProjectQuestions &m_questions;
    std::function<void()> m_saveSettings;
    std::shared_ptr<const ProjectConverter> m_coming; // the coming system, until it is recorded
};
