#pragma once

#include "foundation/failure.h"
#include "job/points/pointtostore.h"

#include <QSet>

class CFigures;
class CQuillmarkDoc;
class ProjectCoding;
struct figure_rec;

/// Collects new points, which get the next free names, and figures through them, and stores everything in one step.
class NewPoints {
public:
    /// Borrows `project`, which must outlive this object.
    explicit NewPoints(CQuillmarkDoc &project);
    ~NewPoints();

    /// Adds the point under its own name. Returns false and adds nothing if the name is taken or not allowed. Call this
    /// for all such points before add().
    bool keep(const Pnt &point, const PointOrigin &origin);
    /// Adds the point under the next free name and returns it with that name, which is empty if the names have run out.
    Pnt add(Pnt point, const PointOrigin &origin);
    void add(std::unique_ptr<figure_rec> figure);
    int count() const { return int(m_points.size()); }
    QStringList names() const;
    std::vector<Pnt> points() const;

    /// Stores everything or nothing, and moves the project's next point name past the new names. `figures` is required
    /// if figures were added.
    [[nodiscard]] std::optional<Failure> store(CFigures *figures = nullptr);

private:
    CQuillmarkDoc &m_project;
    QSet<QString> m_kept;
    QString m_name; // the name given last, at first the next free one; empty once the names have run out
    std::vector<PointToStore> m_points;
    std::vector<std::unique_ptr<figure_rec>> m_figures;
};

/// Returns the code `name` in the spelling of the code list. If the list does not have it, returns the code that the
/// next measured point would get.
QString lineCodeFor(ProjectCoding &coding, const QString &name);
