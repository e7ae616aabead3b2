#include "coding/attributes/featuredb.h"

#include "datamodel/samecode.h"
#include "foundation/files/filetext.h"
#include "foundation/files/smallfile.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_coding_files.h"

#include <QFile>

#include <algorithm>
#include <ranges>

CFeatureDB::CFeatureDB(CSvPnts &points, JobQuestions &questions) : m_points(points), m_questions(questions)
{
    connect(&m_points, &CSvPnts::pointsChanged, this, &CFeatureDB::finishStep);
}

bool CFeatureDB::Load(const QString &library, const QString &projectFolder, const QString &projectName)
{
    close();
    const std::optional<QByteArray> bytes = library.isEmpty() ? std::nullopt : readSmallFile(library);
    m_journalPath = projectFolder + projectName + QStringLiteral("_attributes.redo");
    QStringList remarks;
    if (!bytes && QFile::exists(library))
        remarks << CLoadStr(text::FeatureLibraryNotRead).arg(library);
    for (structFEAT &feature : readFeatures(textFromFile(bytes.value_or(QByteArray())), &remarks)) {
        if (feature.tableName.endsWith(QLatin1String(".dbf"), Qt::CaseInsensitive))
            feature.tableName.chop(4);
        if (FeatureTable::isAllowedName(feature.tableName, projectName))
            addFeature(std::move(feature), projectFolder);
        else
            remarks << CLoadStr(text::FeatureTableRefused).arg(feature.code, feature.tableName);
    }
    for (const QString &name : FeatureTable::namesIn(projectFolder, projectName)) {
        const bool isListed
            = std::ranges::any_of(m_tables, [&](const auto &table) { return table->isStoredInFile(name + ".dbf"); });
        if (!tableNamed(name) && !isListed)
            m_unlistedTables.push_back(std::make_unique<FeatureTable>(projectFolder, name));
    }
    for (FeatureTable *table : tables()) {
        if (const auto failure = table->OpenTable())
            remarks << CLoadStr(text::AttributeTableUnusable).arg(table->name(), failure->text);
    }
    if (!remarks.isEmpty())
        m_questions.tell(CLoadStr(text::AttributesTitle), remarks.join(u'\n'));
    return m_isLoaded = bytes.has_value();
}

std::vector<FeatureTable *> CFeatureDB::tables() const
{
    std::vector<FeatureTable *> tables;
    for (const auto &table : m_tables)
        tables.push_back(table.get());
    for (const auto &table : m_unlistedTables)
        tables.push_back(table.get());
    return tables;
}

// Memory cards ignore the letter case of file names, and a Mac writes accented letters in another form.
FeatureTable *CFeatureDB::tableNamed(const QString &name) const
{
    const QString wanted = name.normalized(QString::NormalizationForm_C);
    for (const auto *tables : {&m_tables, &m_unlistedTables}) {
        for (const auto &table : *tables) {
            if (table->name().compare(wanted, Qt::CaseInsensitive) == 0)
                return table.get();
        }
    }
    return nullptr;
}

void CFeatureDB::addFeature(structFEAT feature, const QString &projectFolder)
{
    if (!tableNamed(feature.tableName))
        m_tables.push_back(std::make_unique<FeatureTable>(projectFolder, feature.tableName));
    FeatureTable *table = tableNamed(feature.tableName);
    makeFieldNamesDistinct(feature, fieldsOf(*table));
    m_tableOfFeature.push_back(table);
    m_features.push_back(std::move(feature));
}

/// Returns the fields that the library needs in a table, which several features may share.
std::vector<TableField> CFeatureDB::fieldsOf(const FeatureTable &table) const
{
    std::vector<TableField> fields;
    for (std::size_t i = 0; i < m_features.size(); ++i) {
        if (m_tableOfFeature[i] != &table)
            continue;
        for (const structATTR &attribute : m_features[i].attributes)
            fields.push_back(attribute.field());
    }
    return fields;
}

void CFeatureDB::finishOpening()
{
    const auto journal = m_isLoaded || hasTables() ? AttributeJournal::read(m_journalPath) : std::nullopt;
    if (!journal)
        return;
    m_hasJournal = true;
    applyChanges(journal->pending);
    const StepInDoubt &step = journal->step;
    if (step.witness.isEmpty() || !step.isUnchanged(m_points.pointRecord(step.witness)))
        applyChanges(journal->coming);
    if (const auto failure = commitTables())
        m_questions.tell(CLoadStr(text::AttributesTitle), CLoadStr(text::AttributesWaiting).arg(failure->text));
}

void CFeatureDB::close()
{
    ResetSelection();
    m_stepChanges.clear();
    m_formerRecords.clear();
    m_features.clear();
    m_tableOfFeature.clear();
    m_tables.clear();
    m_unlistedTables.clear();
    m_isLoaded = m_hasJournal = false;
}

CFeatureDB::StoredRecord CFeatureDB::storedRecordOf(const QString &point) const
{
    for (const auto &table : m_tables) {
        if (auto record = table->FindRecord(point))
            return {table.get(), std::move(record)};
    }
    return {};
}

std::optional<FeatureValues> CFeatureDB::FindRecord(const QString &point) const
{
    const StoredRecord holding = storedRecordOf(point);
    if (!holding.record)
        return std::nullopt;
    // If several features share the table, the code of the point decides.
    const QString code = m_points.pointRecord(point).value_or(Pnt()).code;
    int feature = FeatureValues::noFeature;
    for (std::size_t i = 0; i < m_features.size(); ++i) {
        const bool hasCode = isSameCode(m_features[i].code, code);
        if (m_tableOfFeature[i] == holding.table && (feature < 0 || hasCode))
            feature = int(i);
    }
    return FeatureValues{feature, holding.table->ReadRecord(*holding.record, GetFeature(feature))};
}

QStringList CFeatureDB::incompletePoints() const
{
    const auto needsValues = [](const structFEAT &feature) { return !feature.missing({}).isEmpty(); };
    QStringList names;
    if (std::ranges::none_of(m_features, needsValues) || !m_points.collection())
        return names;
    QHash<QString, int> features;
    for (const CgPoint *point : m_points.collection()->points()) {
        const QString name = point->getName(), code = point->getCode();
        if (!features.contains(code))
            features.insert(code, featureOfCode(code));
        const FeatureValues held = FindRecord(name).value_or(FeatureValues{features[code]});
        if (held.feature >= 0 && !m_features[std::size_t(held.feature)].missing(held.values).isEmpty())
            names << name;
    }
    return names;
}

std::optional<QString> CFeatureDB::valuesText(const QString &point) const
{
    const structFEAT feature = GetFeature(FindRecord(point).value_or(FeatureValues()).feature);
    QStringList words;
    bool hasRecord = false;
    for (const FeatureTable *table : tables()) {
        if (const auto record = table->FindRecord(point)) {
            hasRecord = true;
            words << table->valuesText(*record, feature);
        }
    }
    words.removeAll(QString());
    return hasRecord ? std::optional(words.join(u", ")) : std::nullopt;
}

QString CFeatureDB::warningOfDeletion(const QStringList &points) const
{
    if (points.size() == 1)
        if (const QString words = valuesText(points.first()).value_or(QString()); !words.isEmpty())
            return CLoadStr(text::AttributesGoWithPoint).arg(words);
    QStringList names = points;
    names.removeIf([this](const QString &point) { return !valuesText(point); });
    names.removeDuplicates();
    return names.isEmpty() ? QString() : CLoadStr(text::AttributesGoWithPoints).arg(namedPoints(names));
}

// Values for the point being entered

void CFeatureDB::ResetSelection()
{
    m_selection.reset();
    m_preparedPoint.clear();
}

FeatureValues CFeatureDB::defaultsOf(int feature) const
{
    FeatureValues defaults{feature};
    for (const structATTR &attribute : GetFeature(feature).attributes)
        defaults.values << attribute.proposedValue();
    return defaults;
}

FeatureValues CFeatureDB::proposal(const QString &point, const QString &code) const
{
    if (m_selection)
        return *m_selection;
    const auto stored = m_points.PointExists(point) ? FindRecord(point) : std::nullopt;
    return stored ? *stored : defaultsOf(featureOfCode(code));
}

QStringList CFeatureDB::missingValues(const QString &point, const QString &code) const
{
    const FeatureValues held = proposal(point, code);
    return GetFeature(held.feature).missing(held.values);
}

int CFeatureDB::featureOfCode(const QString &code) const
{
    const auto found = std::find_if(m_features.rbegin(), m_features.rend(),
        [&](const structFEAT &feature) { return !code.isEmpty() && isSameCode(feature.code, code); });
    return found == m_features.rend() ? FeatureValues::noFeature : int(m_features.rend() - found) - 1;
}

// Following the points

std::optional<Failure> CFeatureDB::follow(const std::vector<PointEvent> &events)
{
    m_stepChanges.clear();
    if (!hasTables())
        return std::nullopt;
    auto failure = makeReadyForSelection(events);
    const bool isUndo = !events.empty() && events.front().isUndo;
    const auto former = isUndo ? std::ranges::find(m_formerRecords, events.front().step, &FormerRecords::step)
                               : m_formerRecords.end();
    const bool hasFormer = former != m_formerRecords.end();
    if (hasFormer)
        m_stepChanges = former->records;
    for (auto point = events.begin(); point != events.end() && !hasFormer && !failure; ++point)
        failure = followPoint(*point);
    if (!failure && !m_stepChanges.empty())
        failure = writeJournal(events);
    if (failure)
        undo();
    return failure;
}

/// Creates the table for the entered values, or adds the fields that it lacks, because the library may have changed.
/// This comes first, since the records of the step are made with the fields of the table.
std::optional<Failure> CFeatureDB::makeReadyForSelection(const std::vector<PointEvent> &events)
{
    if (!m_selection || m_selection->feature == FeatureValues::noFeature
        || std::ranges::count(events, m_preparedPoint, &PointEvent::name) == 0)
        return std::nullopt;
    FeatureTable &table = *m_tableOfFeature[std::size_t(m_selection->feature)];
    return table.CreateTable(fieldsOf(table));
}

std::optional<Failure> CFeatureDB::writeJournal(const std::vector<PointEvent> &events)
{
    AttributeJournal journal{.coming = m_stepChanges};
    for (const FeatureTable *table : tables()) {
        for (const auto &[point, record] : table->waiting().asKeyValueRange())
            journal.pending.push_back({table->name(), point, record});
    }
    journal.step = m_points.witnessOf(events);
    auto failure = journal.write(m_journalPath);
    // also if the file was written and only its safe storage was not confirmed
    m_hasJournal = QFile::exists(m_journalPath);
    return failure;
}

// The surveyor cannot see these values, so they do not change when a point is edited or gets another feature.
std::optional<Failure> CFeatureDB::followInUnlistedTables(const PointEvent &point)
{
    if (point.kind == PointEvent::Changed)
        return std::nullopt;
    for (const auto &table : m_unlistedTables) {
        if (table->has(point.name))
            m_stepChanges.push_back({table->name(), point.name});
        if (auto record = point.kind == PointEvent::Renamed ? table->FindRecord(point.oldName()) : std::nullopt) {
            if (auto failure = table->setPoint(*record, point.name))
                return failure;
            if (!m_points.PointExists(point.oldName())) // otherwise another point has taken its name
                m_stepChanges.push_back({table->name(), point.oldName()});
            m_stepChanges.push_back({table->name(), point.name, record->bytes()});
        }
    }
    return std::nullopt;
}

std::optional<Failure> CFeatureDB::followPoint(const PointEvent &point)
{
    if (auto failure = followInUnlistedTables(point))
        return failure;
    switch (point.kind) {
    case PointEvent::Deleted:
        return planRecord(point.name, {});
    case PointEvent::Renamed:
        if (auto failure = planRecord(point.name, storedRecordOf(point.oldName())))
            return failure;
        return m_points.PointExists(point.oldName()) ? std::nullopt : planRecord(point.oldName(), {});
    case PointEvent::Added:
    case PointEvent::Changed:
        break;
    }
    if (m_selection && point.name == m_preparedPoint)
        return storeSelection(point);
    return point.kind == PointEvent::Added ? planRecord(point.name, {}) : std::nullopt;
}

std::optional<Failure> CFeatureDB::storeSelection(const PointEvent &point)
{
    if (m_selection->feature == FeatureValues::noFeature)
        return planRecord(point.name, {});
    const structFEAT feature = GetFeature(m_selection->feature);
    FeatureTable &table = *m_tableOfFeature[std::size_t(m_selection->feature)];
    // When a point is changed, fields that the office has added to its record stay as they are.
    const bool isChanged = point.kind == PointEvent::Changed;
    TableRecord record = (isChanged ? table.FindRecord(point.name) : std::nullopt).value_or(table.newRecord());
    if (auto failure = table.FillRecord(record, feature, m_selection->values))
        return failure;
    return planRecord(point.name, {&table, record});
}

/// Notes the changes by which the point has the record in `holding` and no other, or none at all.
std::optional<Failure> CFeatureDB::planRecord(const QString &point, const StoredRecord &holding)
{
    for (const auto &table : m_tables) {
        if (table.get() != holding.table && table->has(point))
            m_stepChanges.push_back({table->name(), point});
    }
    if (!holding.table)
        return std::nullopt;
    TableRecord record = *holding.record;
    if (auto failure = holding.table->setPoint(record, point))
        return failure;
    m_stepChanges.push_back({holding.table->name(), point, record.bytes()});
    return std::nullopt;
}

// The surveyor is told that the step has failed, so a further refusal by the disk is not reported.
void CFeatureDB::undo()
{
    m_stepChanges.clear();
    if (commitTables())
        std::ignore = writeJournal({});
}

std::vector<AttributeChange> CFeatureDB::currentRecords(std::vector<AttributeChange> changes) const
{
    for (AttributeChange &change : changes) {
        const FeatureTable *table = tableNamed(change.table);
        const auto present = table ? table->FindRecord(change.point) : std::nullopt;
        change.record = present ? present->bytes() : QByteArray();
    }
    return changes;
}

void CFeatureDB::applyChanges(const std::vector<AttributeChange> &changes)
{
    for (const AttributeChange &change : changes) {
        if (FeatureTable *table = tableNamed(change.table))
            table->change(change.point, change.record);
    }
}

std::optional<Failure> CFeatureDB::commitTables()
{
    std::optional<Failure> failure;
    for (FeatureTable *table : tables()) {
        if (auto refusal = table->CommitRecords())
            failure = refusal;
    }
    if (!failure && m_hasJournal)
        m_hasJournal = !QFile::remove(m_journalPath);
    return failure;
}

void CFeatureDB::finishStep(const std::vector<PointEvent> &events)
{
    if (!hasTables())
        return;
    if (std::ranges::count(events, m_preparedPoint, &PointEvent::name) > 0)
        ResetSelection();
    const bool isChanged = !m_stepChanges.empty();
    const std::uint16_t step = events.empty() ? 0 : events.front().step;
    if (step == 0)
        m_formerRecords.clear(); // this change cannot be undone, so earlier ones cannot either
    else if (events.front().canBeUndone())
        m_formerRecords.push_back({step, currentRecords(m_stepChanges)});
    std::erase_if(m_formerRecords, [this](const FormerRecords &each) { return !m_points.canBeUndone(each.step); });
    applyChanges(std::exchange(m_stepChanges, {}));
    if (const auto failure = commitTables(); failure && isChanged)
        m_questions.tell(CLoadStr(text::AttributesTitle), CLoadStr(text::AttributesWaiting).arg(failure->text));
}
