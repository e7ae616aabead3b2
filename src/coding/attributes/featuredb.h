#pragma once

#include "coding/attributes/attributejournal.h"
#include "coding/attributes/featuretable.h"
#include "job/points/pointevent.h"

class CSvPnts;
class JobQuestions;

/// A feature and the values of its attributes, as a point has them.
struct FeatureValues {
    static constexpr int noFeature = -1;
    int feature = noFeature; // index in CFeatureDB::features()
    QStringList values = {};
    bool operator==(const FeatureValues &) const = default;
};

/// The project's feature library, and the attribute values of its points. A point has at most one record, in the table
/// of its feature. The record follows the point when that is renamed or deleted, and otherwise stays as it was last
/// entered. Undoing a step restores the records, too. Tables in the project's folder that the library does not
/// name are exported, but not shown. Their records also follow renamed and deleted points, so that they are right when
/// their library is back.
///
/// The changes of a step are written to a journal before the points change, and to the tables afterwards. Wherever the
/// program ends, a point has either its former values or its new ones.
class CFeatureDB : public QObject, public PointListener {
public:
    /// Borrows both arguments, which must outlive this object.
    CFeatureDB(CSvPnts &points, JobQuestions &questions);

    /// Reads the library and opens the tables in the project's folder. Tells the surveyor which features cannot be
    /// used. Returns false if the library cannot be opened; the tables still follow their points then.
    bool Load(const QString &library, const QString &projectFolder, const QString &projectName);
    /// To be called when the project's points are complete. Finishes a step that was cut off in the last session.
    void finishOpening();
    void close();
    bool isLoaded() const { return m_isLoaded; }

    const std::vector<structFEAT> &features() const { return m_features; }
    /// Returns a feature without attributes for noFeature.
    structFEAT GetFeature(int index) const { return index < 0 ? structFEAT() : m_features[std::size_t(index)]; }
    /// Returns the tables of the library, and then the others in the project's folder.
    std::vector<FeatureTable *> tables() const;
    /// Returns the values that are stored for a point, or nullopt if the tables of the library have none.
    std::optional<FeatureValues> FindRecord(const QString &point) const;
    /// Returns the points that lack a required value of their feature.
    QStringList incompletePoints() const;
    /// Returns the values of a point from all tables as text for the surveyor, or nullopt if it has no record.
    std::optional<QString> valuesText(const QString &point) const;
    /// Returns a warning of the values that are deleted with these points, or an empty text if there are none.
    QString warningOfDeletion(const QStringList &points) const;

    // Values for the point being entered
    void ResetSelection();
    /// Returns the values already entered for the point, or else those stored for it, or else the defaults of its code.
    FeatureValues proposal(const QString &point, const QString &code) const;
    FeatureValues defaultsOf(int feature) const;
    /// Returns the index of the feature with this code, the last if there are several, or noFeature.
    int featureOfCode(const QString &code) const;
    /// Returns the required attributes that would have no value if the point were stored now.
    QStringList missingValues(const QString &point, const QString &code) const;
    /// Sets the values of the point being entered. They must have been checked. With noFeature, the point loses its
    /// record.
    void SetSelectedFeature(const FeatureValues &entered) { m_selection = entered; }
    /// Returns whether the entered values differ from those stored for `point`.
    bool hasOtherValues(const QString &point) const
    {
        return m_selection && *m_selection != FindRecord(point).value_or(FeatureValues());
    }
    /// The entered values are stored with the next point that is stored under this name, in the same step.
    void PrepareAttributes(const QString &point) { m_preparedPoint = point; }

    // PointListener
    [[nodiscard]] std::optional<Failure> follow(const std::vector<PointEvent> &events) override;
    void undo() override;

private:
    /// The table and record that hold a point's values.
    struct StoredRecord {
        FeatureTable *table = nullptr;
        std::optional<TableRecord> record = std::nullopt;
    };

    void addFeature(structFEAT feature, const QString &projectFolder);
    bool hasTables() const { return !m_tables.empty() || !m_unlistedTables.empty(); }
    StoredRecord storedRecordOf(const QString &point) const;
    std::vector<TableField> fieldsOf(const FeatureTable &table) const;
    [[nodiscard]] std::optional<Failure> makeReadyForSelection(const std::vector<PointEvent> &events);
    [[nodiscard]] std::optional<Failure> followPoint(const PointEvent &point);
    [[nodiscard]] std::optional<Failure> followInUnlistedTables(const PointEvent &point);
    [[nodiscard]] std::optional<Failure> storeSelection(const PointEvent &point);
    [[nodiscard]] std::optional<Failure> planRecord(const QString &point, const StoredRecord &holding);
    void finishStep(const std::vector<PointEvent> &events);
    FeatureTable *tableNamed(const QString &name) const;
    [[nodiscard]] std::optional<Failure> writeJournal(const std::vector<PointEvent> &events);
    std::vector<AttributeChange> currentRecords(std::vector<AttributeChange> changes) const;
    void applyChanges(const std::vector<AttributeChange> &changes);
    /// Writes the changes into the tables. When all are written, deletes the journal.
    [[nodiscard]] std::optional<Failure> commitTables();

    CSvPnts &m_points;
    JobQuestions &m_questions;
    bool m_isLoaded = false;
    QString m_journalPath;
    bool m_hasJournal = false;
    std::vector<structFEAT> m_features;
    std::vector<std::unique_ptr<FeatureTable>> m_tables;
    std::vector<FeatureTable *> m_tableOfFeature; // by the index of the feature; several may share a table
    std::vector<std::unique_ptr<FeatureTable>> m_unlistedTables; // tables in the folder that the library does not name

    std::optional<FeatureValues> m_selection;
    QString m_preparedPoint;
    std::vector<AttributeChange> m_stepChanges; // changes of the present step
    struct FormerRecords {
        std::uint16_t step;
        std::vector<AttributeChange> records;
    };
    std::vector<FormerRecords> m_formerRecords; // for each step that can be undone
};
