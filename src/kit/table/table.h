#pragma once

#include "kit/table/keyorder.h"
#include "kit/table/openfile.h"
#include "kit/table/tablerecord.h"

#include <functional>
#include <map>

enum class TableError {
    None,
    NotOpen,
    Missing, // no such file
    Exists, // create() never replaces a file
    InUse, // open for writing elsewhere
    NoAccess, // no right to read or to write
    NotATable,
    ReadFailed,
    WriteFailed, // nothing has changed
    FileUnavailable, // nothing has changed; the file was moved, or its medium was removed
    ReplacedByOthers, // nothing has changed; somebody else has written or replaced the file
    DuplicateKey,
    NoSuchRecord,
};

/// A key by which records are sorted: the values of the fields one after the other. Numbers are sorted by value, and
/// blank fields come first.
struct TableOrder {
    QStringList fields;
    bool isUnique = false;
    /// Returns false for records that are to be left out. Deleted records are never in an order.
    std::function<bool(const TableRecord &)> filter;
};

/// A dBASE table. Records have fixed numbers from 1; deleted ones stay in the file until pack(). If a change returns
/// TableError::None, it is on the disk. Otherwise, nothing has changed in the file or in memory.
class Table {
public:
    enum class Access { ReadWrite, ReadOnly };

    Table() = default;
    ~Table();
    Table(const Table &) = delete;
    Table &operator=(const Table &) = delete;

    /// Creates an empty table and opens it. Never replaces a file.
    TableError create(const QString &path, std::vector<TableField> fields, std::vector<TableOrder> orders = {});
    /// While the table is open for writing, others can read it but not write it.
    TableError open(const QString &path, std::vector<TableOrder> orders = {}, Access access = Access::ReadWrite);
    void close();
    bool isOpen() const { return m_file >= 0; }
    /// Returns false if the file was moved, replaced or written by somebody else, or if its medium was removed.
    bool isInPlace() const { return !m_isMediumGone && isUnchangedByOthers(m_file, m_path, m_left); }
    /// Returns the path of the file beside a table that names its code page.
    static QString codePagePath(const QString &path);
    /// Renames a closed table and its code page file. Returns false if it fails; never replaces another table.
    static bool move(const QString &from, const QString &to);
    const QString &path() const { return m_path; }

    const std::vector<TableField> &fields() const { return m_layout->fields; }
    /// Returns the index of a field; -1 if there is none with this name.
    int field(const QString &name) const { return m_layout->field(name); }

    /// Returns the number of all records, including deleted ones.
    int recordCount() const { return static_cast<int>(m_count + m_added); }
    /// Returns the number of records that are missing, because the file was cut off or its count was changed.
    int missingCount() const { return m_missing; }
    /// Returns the number of records that contain zeros or that have letters in a number. They are in no order.
    int damagedCount() const { return m_damaged; }
    bool isDamaged() const { return m_missing > 0 || m_damaged > 0; }
    /// Returns whether the code page file was missing. Opening for writing has created it again.
    bool wasCodePageMissing() const { return m_wasCodePageMissing; }

    std::optional<TableRecord> read(int number) const;
    /// Receives a record. readInParallel() passes on the records from `first` to `last` that are not deleted, on
    /// several threads at once. Do not call it inside a batch.
    using Use = std::function<void(int number, const TableRecord &record)>;
    bool readInParallel(int first, int last, const Use &use) const;
    TableRecord newRecord() const { return TableRecord(m_layout); }

    /// `number` receives the number of the new record.
    TableError append(const TableRecord &record, int *number = nullptr);
    TableError update(int number, const TableRecord &record);
    TableError setDeleted(int number, bool isDeleted);

    /// Combines all changes up to commitBatch() into one: either all are made or none, and they are written to the disk
    /// together.
    void beginBatch();
    /// Receives the share of a large batch that has been written.
    using Progress = std::function<void(double done)>;
    TableError commitBatch(const Progress &progress = {});
    void dropBatch();

    /// Removes the deleted records from the file. The others get new numbers.
    TableError pack();
    /// Adds blank fields after the present ones.
    TableError addFields(const std::vector<TableField> &fields);
    /// Changes the fields. The first ones must be the present fields in their order, possibly wider or renamed; the
    /// others are new. Like pack() and addFields(), this rewrites the whole file and must not be called inside a batch.
    TableError changeFields(const std::vector<TableField> &fields) { return rewrite(fields, false); }

    // Walking through an order; `order` is its index in the list that was passed to open(). 0 means that there is no
    // further record.
    int orderCount(int order) const { return m_orders[order].keys.size(); }
    int at(int order, int position) const { return static_cast<int>(m_orders[order].keys.at(position)); }
    int first(int order) const;
    int last(int order) const;
    int next(int order, int number) const;
    int previous(int order, int number) const;

    /// Returns the key of a record, or only the part for its first `fieldCount` fields.
    QByteArray key(int order, const TableRecord &record, int fieldCount = 100) const;
    /// Returns the first record whose key begins with these bytes; 0 if there is none.
    int find(int order, const QByteArray &keyOrBeginning) const;
    /// Returns a record that has the same key as another one in an order that should be unique; 0 if there is none.
    int duplicate(int order) const;

    /// Returns the numbers of all records that are not deleted, sorted by any field.
    std::vector<int> sorted(int field, bool isDescending = false) const;

private:
    struct Order {
        TableOrder definition;
        std::vector<int> fields;
        KeyOrder keys;
        mutable int position = 0; // of the record that was used last
    };
    /// The change that a batch makes in a record: the bytes from the first to the last one that differ, because a batch
    /// may change a million records. If the record moves in an order, this is the whole record.
    struct Change {
        int from = 0;
        QByteArray bytes; // those before the batch, then those after it
        bool isWhole() const { return from == 0; }
        QByteArrayView before() const { return QByteArrayView(bytes).first(bytes.size() / 2); }
        QByteArrayView after() const { return QByteArrayView(bytes).last(bytes.size() / 2); }
    };

    TableError readHeader();
    TableError recover(const QByteArray &header);
    bool isCommitted(std::uint32_t previous, std::uint32_t changes, std::uint32_t checksum) const;
    bool redo(std::uint32_t changes);
    void checkClosedHeader(const QByteArray &header, std::uint64_t whole);
    bool isIntact(std::uint32_t number, const char *record) const;
    void adoptTrailingRecords();
    bool restoreEnd();
    TableError setOrders(std::vector<TableOrder> orders);
    using Visit = std::function<void(std::uint32_t number, const char *bytes)>;
    /// Calls `visit` for the records from `first` to `last`. Returns false if the file cannot be read. `isAlone` must
    /// be false while other threads read, too; then a replaced file is not opened again.
    bool scan(std::uint32_t first, std::uint32_t last, const Visit &visit, bool isAlone = true) const;
    struct Scanned;
    void scanForOrders(std::uint32_t first, std::uint32_t last, bool isAlone, Scanned &found) const;

    void addKey(const std::vector<int> &fields, const char *record, std::vector<char> &key) const;
    bool hasKey(const Order &order, const QByteArray &record) const; // writes the key to m_key
    bool isTaken(const QByteArray &record, std::uint32_t except) const;
    bool haveSameKeys(const QByteArray &record, const QByteArray &other) const;
    void enter(const QByteArray &record, std::uint32_t number);
    void leave(const QByteArray &record, std::uint32_t number);
    int position(int order, int number) const;

    std::int64_t offset(std::uint32_t number) const;
    bool writeAt(const char *bytes, std::size_t size, std::int64_t offset) const;
    bool readAt(char *bytes, std::size_t size, std::int64_t offset) const;
    bool sync() const;
    bool writeMark(
        bool isOpen, std::uint32_t count, std::uint32_t previous, std::uint32_t changes, std::uint32_t checksum) const;
    bool clearMark(std::uint32_t count) const;
    std::optional<QByteArray> readUnchanged(std::uint32_t number) const;
    void noteChange(std::uint32_t number, const QByteArray &from, const QByteArray &to, bool isWhole);
    bool spill();
    TableError rewrite(const std::vector<TableField> &fields, bool dropsDeleted);
    TableError commit(const Progress &progress = {});
    bool writeBatch(const Progress &progress);
    bool writeNewContents(std::uint32_t &checksum, const Progress &progress);
    bool finishMarkRemoval();
    void rollBack(bool isWritten);
    bool restore();
    TableError makeReady();
    TableError reopenIfReplaced() const;
    TableError reopenFile() const;
    bool hasSameRecords() const;
    std::uint64_t recordHash(std::uint32_t number, const char *record) const;
    void forgetBatch();

    QString m_path;
    mutable int m_file = -1;
    bool m_isReadOnly = false;
    mutable bool m_isMediumGone = false;
    mutable FileState m_left;
    mutable bool m_isBroken = false; // neither the new nor the old state could be written
    std::map<std::uint32_t, Change> m_unrestored; // if m_isBroken: the changes of old records that must still be undone
    std::shared_ptr<TableLayout> m_layout = std::make_shared<TableLayout>();
    int m_headerLength = 0;
    bool m_isForeign = false; // last written by another program
    std::uint32_t m_count = 0; // number of records in the file
    std::uint64_t m_recordsHash = 0; // sum of the hashes of all records, by which the file is recognised
    int m_missing = 0;
    int m_damaged = 0;
    bool m_wasCodePageMissing = false;
    std::vector<Order> m_orders;

    bool m_isBatch = false;
    bool m_hasFailed = false; // this batch cannot be written any more
    std::uint32_t m_added = 0; // number of records appended in this batch
    std::uint32_t m_spilled = 0; // number of appended records that are already in the file
    std::vector<char> m_tail; // the appended records that are not in the file yet
    std::uint32_t m_checksum = 0; // checksum of the m_spilled records
    std::uint64_t m_hashChange = 0; // change of m_recordsHash by this batch
    std::map<std::uint32_t, Change> m_changes;
    // The mark of the last batch may still be on the medium.
    bool m_isMarked = false;
    bool m_isMarkedWithChanges = false;

    mutable std::vector<char> m_key;
    mutable std::vector<char> m_block; // the records that were read last, beginning with number m_blockFirst
    mutable std::uint32_t m_blockFirst = 0;
};
