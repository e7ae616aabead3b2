#pragma once

#include "coordsys/coordsyshost.h"
#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "kit/scene/geometry3d.h"
#include "project/projectsession.h"

#include <functional>

/// The coordinate system of the open project: keeps it with the project and in its raw data file, and puts it in force
/// until the project closes.
class ProjectCoordSys : public CoordSysHost, private ProjectPart {
public:
    /// All borrowed; they outlive this object.
    ProjectCoordSys(CQuillmarkDoc &project, CGPSPosition &positions, ProjectQuestions &questions,
        std::function<void()> saveSettings);
    ~ProjectCoordSys() override { m_project.removePart(this); }

    /// Opens the window in which the surveyor chooses, after telling the reason.
    std::function<void(const QString &reason)> choose = [](const QString &) {};
    /// Lets the surveyor choose between the datum shifts of several countries.
    std::function<std::optional<std::size_t>(const std::vector<geodesy::DatumShift> &)> chooseShift
        = [](const auto &) { return 0; };
    /// Converts what GNSS has measured, after another system or geoid was put in force.
    std::function<void()> convertHeights;

    /// After a project was opened. False: no system is in force, and the surveyor was told why.
    bool apply(CGPSPosition::Report report) { return m_positions.ApplyProjectSystem(*this, report); }
    bool hasSystem() const { return !GetProjectSystem().systemKey.isEmpty(); }
    /// The system in force, without the local transformation; null when there is none.
    std::shared_ptr<const ProjectConverter> converter() const { return m_positions.Converter(); }
    /// The coordinates grow towards south and west. Without a system only the surveyor knows, and turned the map.
    bool isSouthOriented() const;
    /// For converting many positions, on any thread.
    ProjectPositions positions() const;
    /// Into the coordinate system's own grid, as point pairs need it.
    ProjectPositions positionsOnGrid() const { return positionsWith(converter(), {}); }
    /// Before a GNSS position is relied on: on an old datum the project keeps the shift for the first one. False when
    /// the surveyor chose none, or it could not be recorded, which he was told.
    bool ensureDatumShift(geodesy::LatLon place);
    /// The length in coordinates of one unit on the ground: by coordinate system, height and local transformation.
    /// Undefined outside the system's area.
    double scaleAt(const PntXYZ &place) const;
    /// What a length on the ground counts where the project lies, as an example for the surveyor; empty when
    /// nothing tells.
    QString scaleExample() const;
    /// Neither a geoid nor the local transformation turns GNSS heights into elevations.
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
    /// The map is turned for this project's coordinates, and so again whenever it is opened.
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
    /// Yes may go wrong unseen, so no is the usual answer.
    bool AskYesNo(const QString &title, const QString &text, int yes, int no)
    {
        return m_questions.confirmAction(title, text, {yes, no, true});
    }
    /// What the project's scale factor does where it should be this one.
    QString scaleRemark(double here) const;
    const LocalTransformation &localTransformation() const;
    bool hasMeasuredPoints() const;
    /// A local transformation was fitted to the points as they are, and its pairs may have been typed.
    bool convertsPoints() const;
    void noteWhatStays(const ProjectSystem &before, const LocalTransformation &fit);
    /// For axes that point the other way: azimuths are counted from where they were, and called as before.
    void keepDirectionName(BasisChange &change) const;
    /// Somewhere in the project, in degrees and metres.
    std::optional<GeodeticPosition> ground() const;
    /// Of the nearest point that has one; 0 when none has.
    double elevationNear(const PntXYZ &place) const;
    /// Some point that was measured by GNSS.
    const CgPointQM *measuredPoint() const;
    ProjectPositions positionsWith(
        std::shared_ptr<const ProjectConverter> converter, const LocalTransformation &localization) const;
    std::vector<structPntPairs> pairsIn(std::shared_ptr<const ProjectConverter> coming) const;

    CQuillmarkDoc &m_project;
    CGPSPosition &m_positions;
    ProjectQuestions &m_questions;
    std::function<void()> m_saveSettings;
    std::shared_ptr<const ProjectConverter> m_coming; // until its names are recorded
};
