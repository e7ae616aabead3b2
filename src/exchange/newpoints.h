#pragma once

#include "foundation/failure.h"
#include "job/points/pointtostore.h"

#include <QSet>

class CFigures;
class CQuillmarkDoc;
class ProjectCoding;
struct figure_rec;

/// Points under the next free names, and figures through them, gathered to be stored as one step.
class NewPoints {
public:
    /// The project is borrowed.
    explicit NewPoints(CQuillmarkDoc &project);
    ~NewPoints();

    /// Under its own name, before others get names. False where that is not free, and nothing is added.
    bool keep(const Pnt &point, const PointOrigin &origin);
    /// Returns the point with its name.
    Pnt add(Pnt point, const PointOrigin &origin);
    void add(std::unique_ptr<figure_rec> figure);
    int count() const { return int(m_points.size()); }
    QStringList names() const;
    std::vector<Pnt> points() const;

    /// All or nothing; afterwards the project's next name lies behind them. Figures need their keeper.
    [[nodiscard]] std::optional<Failure> store(CFigures *figures = nullptr);

private:
    CQuillmarkDoc &m_project;
    QSet<QString> m_kept;
    QString m_name; // given last; empty once the names have run out
    std::vector<PointToStore> m_points;
    std::vector<std::unique_ptr<figure_rec>> m_figures;
};

/// The project's code of that name; where it has none, the one that the next measured point would get.
QString lineCodeFor(ProjectCoding &coding, const QString &name);
