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
        None, // it is locked or out of reach
        RenamePoints, // several points have one name
        Rebuild, // the file is damaged
    };
    QString text;
    Remedy remedy = None;
};

/// A set of survey points on the map. One set, the project's own, is bound to the project's point table: its changes
/// are steps, of which the table takes all or nothing. Only the point store makes them.
class CgPointsQM : public CgPoints {
public:
    /// The table of a project's own set takes its name in the engine, for lists and exports that ask for it.
    explicit CgPointsQM(Object *parent = nullptr, TableEngine *engine = nullptr) : CgPoints(parent), m_table(engine) { }
    ~CgPointsQM() override;

    std::unique_ptr<CgPoint> newPoint() override { return std::make_unique<CgPointQM>(this); }
    const PointRules &rules() const;
    /// Borrowed: the project outlives its points.
    void setRules(const PointRules *rules) { m_rules = rules; }

    // The table
    /// Opens the project's point table. It is created only where there is none; a damaged one is left as it is.
    std::optional<TableProblem> OpenPointTable(const QString &path);
    /// Reads all points. `progress` hears the share that is done now and then.
    [[nodiscard]] std::optional<Failure> LoadPoints(const std::function<void(double done)> &progress = {});
    bool isProjectSet() const { return m_table.isOpen(); }
    /// For lists: sorted views and texts of fields. Changes go through the point store.
    CCgPointDBQM &table() { return m_table; }
    /// The point that has this record, for as long as it exists.
    CgPointQM *pointOfRecord(long record) const;
    /// The points in the order of the table: numbers by size. For lists and for walking to the next one.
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

    // A step of changes: points change at once, the table takes them with commitStep(). Without it nothing has changed.
    void beginStep();
    /// From here to the end of the step new points go into the table in groups: for very many of them.
    void beginBulkAdd(std::size_t count = 0)
    {
        m_isBulkAdd = true;
        m_step.reserve(count);
        m_byRecord.reserve(m_byRecord.size() + count);
    }
    /// `progress` hears of a large one the share that is done.
    [[nodiscard]] std::optional<Failure> commitStep(const Table::Progress &progress = {});
    void rollBackStep();
    [[nodiscard]] std::optional<Failure> AddPoint(std::unique_ptr<CgPointQM> point);
    /// The point takes over everything from the other one except its place in the table. Also renames.
    [[nodiscard]] std::optional<Failure> ReplacePoint(CgPointQM &point, const CgPointQM &by);
    [[nodiscard]] std::optional<Failure> RemovePoint(CgPointQM &point);

    // Looking up
    CgPointQM *point(const QString &name) const { return static_cast<CgPointQM *>(points().find(name)); }
    CgPointQM *FindPointByMarker(scene::Key marker) const;
    /// The nearest within the tolerance, measured on the ground when there is a scale factor.
    CgPointQM *FindNearestPoint(double tolerance, double northing, double easting, double scale = 1) const;
    /// The nearest within the tolerance that has another name than the probe.
    CgPointQM *FindNearestPointTo(double tolerance, const CgPoint &probe, double scale = 1) const;
    /// A point whose coordinates agree to 0.0001. Without an elevation the place in plan decides.
    CgPointQM *FindPointByCoords(const PntXYZ &place) const;

    // The map
    void CreatePointsSegment(const QString &name);
    void drawMarker(CgPointQM &point);
    /// Draws all points anew after the look of codes changed.
    void ApplyFeatureStyles();

    ReadCheck OnStartElement(const char **attributes) override;
    ReadCheck OnEndElement(QByteArrayView text) override;
    void CacheUnload() override;

    /// The local time as points carry it: 2024-05-31T14:03:09.
    static QString NowTimeStamp();

private:
    struct Undo {
        CgPointQM *point = nullptr; // changed or added
        std::unique_ptr<CgPointQM> before; // its state, or the removed point itself; none for an added one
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
    std::vector<CgPointQM *> m_byRecord; // record numbers start at 1 and are never used twice
    [[nodiscard]] std::optional<Failure> writeWaiting();

    std::vector<Undo> m_step;
    bool m_isBulkAdd = false;
    std::vector<CgPointQM *> m_waiting; // in the set, but not in the table yet
    QString m_stepTime; // all points of a step have one
    QHash<QString, scene::Key> m_codeSegments;
};
