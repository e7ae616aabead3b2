#pragma once

#include "document/roads/grademodelqm.h"
#include "survey/roads/ui/listpage.h"

class ProjectRoads;
class QSlider;
class StationField;

/// Edits the cross-section template of a road. Lists the zones of one side, and draws the section with both sides.
class CTemplateTool : public ListPage {
public:
    /// Borrows all three.
    CTemplateTool(Workbench &bench, ProjectRoads &roads, AlignmentQM &road);

    /// Runs the tool on a template of the road, or on a new one with this name if `roadTemplate` is nullptr. Returns
    /// true if it was stored.
    bool Open(GradeSurfaceQM *roadTemplate, const QString &name);

private:
    void addSideButtons();
    void addStationControls();
    void followTypedStation();
    void takeTypedStation();
    void setDistance(double distance);
    void showDistance(double distance);
    /// Returns the station at which the zones are shown; nullopt while they are shown as they are defined.
    std::optional<double> shownAt() const;

    void fill(const Zone *selected = nullptr);
    void showZones(int selected, bool hasStation = true);
    QStringList textsOf(const Zone &zone) const;
    Zone *currentZone() const;
    QString sideName() const;
    void showSelection() override;
    void lookAtMap() override;
    scene::Box drawOnMap(scene::Key sketch, bool isInSpace, bool isFilled);

    void addZone();
    bool edit(Zone &zone);
    void openSelected() override;
    void chooseCommand();
    void editAlongRoad();
    void moveZone(int rows);
    void copySide(int from);
    void deleteZone();
    void deleteAll();
    void changed(const Zone *selected = nullptr);
    bool isToStore() const { return m_isEdited || !m_stored; }
    void OnOK() override;

    ProjectRoads &m_roads;
    AlignmentQM &m_road;
    AlignmentGeometry m_line;
    GradeSurfaceQM *m_stored = nullptr;
    GradeModelQM m_holder; // parent of the working copy, through which it finds the design
    GradeSurfaceQM m_template{&m_holder};
    int m_side = -1;
    double m_distance = 0;
    std::vector<Zone *> m_listed;

    QWidget *m_stationControls;
    StationField *m_station;
    QSlider *m_slider;
    CBtn *m_add, *m_edit, *m_atStation;
};
