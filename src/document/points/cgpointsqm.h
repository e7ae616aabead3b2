#pragma once

#include "datamodel/points/pointrecords.h"
#include "document/points/cgpointqm.h"
#include "foundation/failure.h"

#include <QHash>
#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// Why a point table cannot be used, and what could be done about it.
struct TableProblem {
    enum Remedy {
        None, // the table is locked or out of reach
        RenamePoints, // several points have the same name
        Rebuild, // the file is damaged
    };
    QString text;
    Remedy remedy = None;
};

/// A set of survey points on the map. One set, the project's own, is bound to the project's point table: its points
/// change in steps, which the table saves as a whole or not at all. Only the point store may make these steps.
class CgPointsQM : public CgPoints {
public:
    /// `engine` is where the table of a project's own set is registered by name, for lists and exports that ask for it.
    explicit CgPointsQM(Object *parent = nullptr, TableEngine *engine = nullptr) : CgPoints(parent), m_table(engine) { }
    ~CgPointsQM() override;

    std::unique_ptr<CgPoint> newPoint() override { return std::make_unique<CgPointQM>(this); }
    const PointRules &rules() const;
    /// Borrows the rules, which must outlive the points.
    void setRules(const PointRules *rules) { m_rules = rules; }

    // The table

    /// Opens the project's point table, or creates it if there is none. A damaged table is left as it is.
    std::optional<TableProblem> OpenPointTable(const QString &path);
    /// Reads all points from the table. `progress` receives the share that is done, from time to time.
    [[nodiscard]] std::optional<Failure> LoadPoints(const std::function<void(double done)> &progress = {});
    bool isProjectSet() const { return m_table.isOpen(); }
    /// The table, for sorted lists and the texts of fields. Changes must go through the point store.
    CCgPointDBQM &table() { return m_table; }
    /// Returns the point with this record number, or nullptr.
    CgPointQM *pointOfRecord(long record) const;
    /// Returns the first point in the order of names, in which numbers are sorted by value; nullptr if there is none.
    /// The next three functions use the same order.
    CgPointQM *firstPoint() { return m_table.RecFirst() ? pointOfRecord(m_table.RecNumber()) : nullptr; }
    CgPointQM *lastPoint() { return m_table.RecLast() ? pointOfRecord(m_table.RecNumber()) : nullptr; }
    CgPointQM *nextPoint(const CgPointQM &point)
    {
        return goTo(point) && m_table.RecNext() ? pointOfRecord(m_table.RecNumber()) : nullptr;
    }
    CgPointQM *previousPoint(const CgPointQM &point)
    {
        return goTo(point) && m_table.RecPrev() ? pointOfRecord(m_table.RecNumber()) : nullptr;
    }

    // Steps. Points change at once, but the table takes the changes only with commitStep(); rollBackStep() undoes them.
    void beginStep();
    /// For very many points: until the end of the step, new points are written to the table in groups.
    void beginBulkAdd(std::size_t count = 0)
    {
        m_isBulkAdd = true;
        m_step.reserve(count);
        m_byRecord.reserve(m_byRecord.size() + count);
    }
    /// Writes the changes of the step to the table, and draws the points. `progress` receives the share that is done of
    /// a large step.
    [[nodiscard]] std::optional<Failure> commitStep(const Table::Progress &progress = {});
    void rollBackStep();
    [[nodiscard]] std::optional<Failure> AddPoint(std::unique_ptr<CgPointQM> point);
    /// Gives the point all values of `by`, including the name. Its record in the table stays the same.
    [[nodiscard]] std::optional<Failure> ReplacePoint(CgPointQM &point, const CgPointQM &by);
    [[nodiscard]] std::optional<Failure> RemovePoint(CgPointQM &point);

    // Looking up
    CgPointQM *point(const QString &name) const { return static_cast<CgPointQM *>(points().find(name)); }
    CgPointQM *FindPointByMarker(scene::Key marker) const;
    /// Returns the nearest point within the tolerance, or nullptr. With a scale factor, distances are those on the
    /// ground.
    CgPointQM *FindNearestPoint(double tolerance, double northing, double easting, double scale = 1) const;
    /// Returns the nearest point within the tolerance whose name is not that of the probe, or nullptr.
    CgPointQM *FindNearestPointTo(double tolerance, const CgPoint &probe, double scale = 1) const;
    /// Returns a point whose coordinates agree to 0.0001, or nullptr. If `place` has no elevation, only the plan
    /// position counts.
    CgPointQM *FindPointByCoords(const PntXYZ &place) const;

    // The map
    void CreatePointsSegment(const QString &name);
    void drawMarker(CgPointQM &point);
    /// Redraws all points after the style of codes has changed.
    void ApplyFeatureStyles();

    ReadCheck OnStartElement(const char **attributes) override;
    ReadCheck OnEndElement(QByteArrayView text) override;
    void CacheUnload() override;

    /// Returns the local time as points have it: 2024-05-31T14:03:09.
    static QString NowTimeStamp();

private:
    struct Undo {
        CgPointQM *point = nullptr; // changed, added or removed
        std::unique_ptr<CgPointQM> before; // its former state, or the removed point itself; nullptr if it was added
        bool isRemoved() const { return before.get() == point; }
    };

    scene::Key codeSegment(const CgPointQM &point);
    bool goTo(const CgPointQM &point)
    {
        return m_table.RecNumber() == point.tableRecord() || m_table.RecGoto(point.tableRecord());
    }
    void takeLoaded();
    void remember(CgPointQM *point, long record);
    void put(CgPointQM &point, const CgPointQM &state);

    const PointRules *m_rules = nullptr;
    CCgPointDBQM m_table;
    std::vector<CgPointQM *> m_byRecord; // by record number - 1; record numbers are never used again
    [[nodiscard]] std::optional<Failure> writeWaiting();

    std::vector<Undo> m_step;
    bool m_isBulkAdd = false;
    std::vector<CgPointQM *> m_waiting; // in the set, but not in the table yet
    QString m_stepTime; // time stamp for the new points of a step
    QHash<QString, scene::Key> m_codeSegments;
};
