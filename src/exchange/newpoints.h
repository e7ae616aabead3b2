#pragma once

#include "job/points/pointstore.h"

class CFigures;
class CQuillmarkDoc;
class ProjectCoding;
struct figure_rec;

/// Points under the next free names, and figures through them, gathered to be stored as one step.
class NewPoints {
public:
    /// The project is borrowed. The role is one of EnumSurveyRoleType, the other one of EnumDTMAttributeType.
    explicit NewPoints(CQuillmarkDoc &project, int role = 0, int surfaceUse = 0);
    ~NewPoints();

    /// Returns the point with its name. The records tell of the points that it was computed from.
    Pnt add(Pnt point, const QStringList &computedFrom = {});
    void add(std::unique_ptr<figure_rec> figure);
    /// Points of a whole file leave "undo last point" to what was stored before them. To be called first.
    void setFromFile() { m_isFromFile = true; }
    int count() const { return int(m_points.size()); }

    /// All or nothing; afterwards the project's next name lies behind them. Figures need their keeper.
    [[nodiscard]] std::optional<Failure> store(CFigures *figures = nullptr);

private:
    CQuillmarkDoc &m_project;
    int m_role;
    int m_surfaceUse;
    bool m_isFromFile = false;
    QString m_name; // given last; empty once the names have run out
    std::vector<PointToStore> m_points;
    std::vector<std::pair<QString, QStringList>> m_computedFrom; // for new points
    std::vector<std::unique_ptr<figure_rec>> m_figures;
};

/// The project's code of that name; where it has none, the one that the next measured point would get.
QString lineCodeFor(ProjectCoding &coding, const QString &name);
