#pragma once

#include "coding/attributes/attributejournal.h"
#include "coding/attributes/featuretable.h"
#include "job/points/pointevent.h"

class CSvPnts;
class JobQuestions;

/// The feature that a point has, with one value for each of its attributes.
struct FeatureValues {
    static constexpr int noFeature = -1;
    int feature = noFeature; // its place in the library
    QStringList values = {};
    bool operator==(const FeatureValues &) const = default;
};

/// The project's feature library, and the attribute values of its points. A point has at most one record, in the table
/// of its feature. The record goes with the point when that is renamed or deleted; else it stays as it was entered
/// last. When the last step is taken back, so are the records. Tables that the library does not name, or all when there
/// is none, are exported, but not shown. Their records go with a point that is deleted or renamed, so that they are
/// right when their library is back.
///
/// What a step changes goes into a journal before the points take it, and into the tables afterwards. Wherever the
/// program ends, a point is found with the values that it had or with those that it got, as its own table has it.
class CFeatureDB : public QObject, public PointListener {
public:
    /// Both borrowed.
    CFeatureDB(CSvPnts &points, JobQuestions &questions);

    /// Reads the library and opens the tables that the project's folder has. The surveyor is told of features that
    /// cannot be used. False when the library cannot be opened; the tables follow their points even so.
    bool Load(const QString &library, const QString &projectFolder, const QString &projectName);
    /// To be called when the project's points are complete: finishes the step that the last session left.
    void settle();
    void close();
    bool isLoaded() const { return m_isLoaded; }

    const std::vector<structFEAT> &features() const { return m_features; }
    /// One without attributes for noFeature.
    structFEAT GetFeature(int index) const { return index < 0 ? structFEAT() : m_features[std::size_t(index)]; }
    /// Those of the library, and then the others.
    std::vector<FeatureTable *> tables() const;
    /// What is stored for that point.
    std::optional<FeatureValues> FindRecord(const QString &point) const;
    /// Those whose feature needs values that they do not have.
    QStringList incompletePoints() const;
    /// What is stored for that point in any table, for the surveyor; nothing without a record.
    std::optional<QString> valuesText(const QString &point) const;
    /// What goes with these points; empty when nothing does.
    QString warningOfDeletion(const QStringList &points) const;

    // The point that is being entered
    void ResetSelection();
    /// What was entered for it before; else what is stored for it; else the defaults of its code.
    FeatureValues proposal(const QString &point, const QString &code) const;
    FeatureValues defaultsOf(int feature) const;
    /// The one with that code; the last, if there are several.
    int featureOfCode(const QString &code) const;
    /// The attributes that need a value, and would get none if the point were stored now.
    QStringList missingValues(const QString &point, const QString &code) const;
    /// The values have passed their checks. With noFeature the point loses its record.
    void SetSelectedFeature(const FeatureValues &entered) { m_selection = entered; }
    /// Whether it would have others than are stored for it.
    bool hasOtherValues(const QString &point) const
    {
        return m_selection && *m_selection != FindRecord(point).value_or(FeatureValues());
    }
    /// The selection goes with the next point that is stored under this name, in the same step.
    void PrepareAttributes(const QString &point) { m_preparedPoint = point; }

    // PointListener
    [[nodiscard]] std::optional<Failure> follow(const std::vector<PointEvent> &events) override;
    void undo() override;

private:
    /// What a point has in the tables.
    struct Holding {
        FeatureTable *table = nullptr;
        std::optional<TableRecord> record = std::nullopt;
    };

    void addFeature(structFEAT feature, const QString &projectFolder);
    bool hasTables() const { return !m_tables.empty() || !m_unlistedTables.empty(); }
    Holding holdingOf(const QString &point) const;
    std::vector<TableField> fieldsOf(const FeatureTable &table) const;
    [[nodiscard]] std::optional<Failure> makeReadyForSelection(const std::vector<PointEvent> &events);
    [[nodiscard]] std::optional<Failure> followPoint(const PointEvent &point);
    [[nodiscard]] std::optional<Failure> followInUnlistedTables(const PointEvent &point);
    [[nodiscard]] std::optional<Failure> storeSelection(const PointEvent &point);
    [[nodiscard]] std::optional<Failure> give(const QString &point, const Holding &holding);
    void finishStep(const std::vector<PointEvent> &events);
    FeatureTable *tableNamed(const QString &name) const;
    [[nodiscard]] std::optional<Failure> writeJournal(const std::vector<PointEvent> &events);
    std::vector<AttributeChange> currentRecords(std::vector<AttributeChange> changes) const;
    void applyChanges(const std::vector<AttributeChange> &changes);
    /// The journal goes once the tables have everything.
    [[nodiscard]] std::optional<Failure> commitTables();

    CSvPnts &m_points;
    JobQuestions &m_questions;
    bool m_isLoaded = false;
    QString m_journalPath;
    bool m_hasJournal = false;
    std::vector<structFEAT> m_features;
    std::vector<std::unique_ptr<FeatureTable>> m_tables;
    std::vector<FeatureTable *> m_tableOfFeature; // features may share one
    std::vector<std::unique_ptr<FeatureTable>> m_unlistedTables; // in the folder, but not in the library

    std::optional<FeatureValues> m_selection;
    QString m_preparedPoint;
    std::vector<AttributeChange> m_coming; // with the step under way
    std::vector<AttributeChange> m_former; // what the last one has changed, as it was before
    std::uint16_t m_lastStep = 0;
};
