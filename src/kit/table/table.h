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
    FileUnavailable, // nor here: the file was moved away, or its medium taken out
    ReplacedByOthers, // nor here: somebody else has written the file, or another stands in its place
    DuplicateKey,
    NoSuchRecord,
};

/// A key by which the records are kept in order: the fields one after the other, numbers by size, blank ones first.
struct TableOrder {
    QStringList fields;
    bool isUnique = false;
    /// Leaves out the records that it refuses; deleted records are never in an order.
    std::function<bool(const TableRecord &)> filter;
};

/// A dBASE table. Records have fixed numbers from 1 on; deleted ones stay in the file until pack().
/// A change is on the medium when its call returns None; if it fails, nothing has changed, in the file or here.
class Table {
public:
    enum class Access { ReadWrite, ReadOnly };

    Table() = default;
    ~Table();
    Table(const Table &) = delete;
    Table &operator=(const Table &) = delete;

    /// Makes a new, empty table and opens it.
    TableError create(const QString &path, std::vector<TableField> fields, std::vector<TableOrder> orders = {});
    /// Others may read the table while it is open for writing, but not write it.
    TableError open(const QString &path, std::vector<TableOrder> orders = {}, Access access = Access::ReadWrite);
    void close();
    bool isOpen() const { return m_file >= 0; }
    /// False after it was moved, replaced or written by somebody else, or its medium was taken out.
    bool isInPlace() const { return !m_isMediumGone && isUnchangedByOthers(m_file, m_path, m_left); }
    /// The file beside a table that names its code page.
    static QString codePagePath(const QString &path);
    /// Gives a closed table and its code page another name, never that of another table.
    static bool move(const QString &from, const QString &to);
    const QString &path() const { return m_path; }

    const std::vector<TableField> &fields() const { return m_layout->fields; }
    /// The place of a field, -1 when there is none.
    int field(const QString &name) const { return m_layout->field(name); }

    /// All records, the deleted ones too.
    int recordCount() const { return static_cast<int>(m_count + m_added); }
    /// Records that the table had and no longer counts: it was cut off, or its count was changed.
    int missingCount() const { return m_missing; }
    /// Records with a stretch of zeros, or with letters in a number. They are in no order.
    int damagedCount() const { return m_damaged; }
    bool isDamaged() const { return m_missing > 0 || m_damaged > 0; }
    /// The file that names the code page was gone; opening for writing has made it anew.
    bool wasCodePageMissing() const { return m_wasCodePageMissing; }

    std::optional<TableRecord> read(int number) const;
    /// Hands out the records from first to last that are not deleted, on several threads at once. Not within a batch.
    using Use = std::function<void(int number, const TableRecord &record)>;
    bool readInParallel(int first, int last, const Use &use) const;
    TableRecord newRecord() const { return TableRecord(m_layout); }

    /// Gives the number of the new record when it is asked for.
    TableError append(const TableRecord &record, int *number = nullptr);
    TableError update(int number, const TableRecord &record);
    TableError setDeleted(int number, bool isDeleted);

    /// Changes up to commitBatch() become one: all of them or none, and written to the medium once.
    void beginBatch();
    /// `progress` hears of a large one the share that is written.
    using Progress = std::function<void(double done)>;
    TableError commitBatch(const Progress &progress = {});
    void dropBatch();

    /// Removes the deleted records for good. The others get new numbers.
    TableError pack();
    /// Puts new, blank fields behind the others.
    TableError addFields(const std::vector<TableField> &fields);
    /// The first of these are the table's own in their order, perhaps wider or under another name; the others are new.
    /// All three rewrite the whole file, not within a batch.
    TableError changeFields(const std::vector<TableField> &fields) { return rewrite(fields, false); }

    // Walking in an order (numbered as given to open). 0: no more records.
    int orderCount(int order) const { return m_orders[order].keys.size(); }
    int at(int order, int position) const { return static_cast<int>(m_orders[order].keys.at(position)); }
    int first(int order) const;
    int last(int order) const;
    int next(int order, int number) const;
    int previous(int order, int number) const;

    /// The key of a record, or its beginning: that of the first fields only.
    QByteArray key(int order, const TableRecord &record, int fieldCount = 100) const;
    /// The first record whose key begins like this, 0 when there is none.
    int find(int order, const QByteArray &keyOrBeginning) const;
    /// A record of an order that should be unique, whose key another record has as well; 0 when there is none.
    int duplicate(int order) const;

    /// The numbers of the records that are not deleted, sorted by any field.
    std::vector<int> sorted(int field, bool isDescending = false) const;

private:
    struct Order {
        TableOrder definition;
        std::vector<int> fields;
        KeyOrder keys;
        mutable int position = 0; // of the record asked for last
    };
    /// What a batch changes in a record, from the first byte that differs to the last: it may change a million of them.
    /// Where the record's place in an order changes, it is all of it.
    struct Change {
        int from = 0;
        QByteArray bytes; // before the batch, then after it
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
    /// Calls visit for the records from first to last; false when the file cannot be read. Only who is alone looks for
    /// the file again then.
    bool scan(std::uint32_t first, std::uint32_t last, const Visit &visit, bool isAlone = true) const;
    struct Scanned;
    void scanForOrders(std::uint32_t first, std::uint32_t last, bool isAlone, Scanned &found) const;

    void addKey(const std::vector<int> &fields, const char *record, std::vector<char> &key) const;
    bool hasKey(const Order &order, const QByteArray &record) const; // and puts it into m_key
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
    std::map<std::uint32_t, Change> m_unrestored; // changes of old records that are still to be undone then
    std::shared_ptr<TableLayout> m_layout = std::make_shared<TableLayout>();
    int m_headerLength = 0;
    bool m_isForeign = false; // written last by another program
    std::uint32_t m_count = 0; // as the file has it
    std::uint64_t m_recordsHash = 0; // the sum of its records' prints, by which the file is known again
    int m_missing = 0;
    int m_damaged = 0;
    bool m_wasCodePageMissing = false;
    std::vector<Order> m_orders;

    bool m_isBatch = false;
    bool m_hasFailed = false; // this batch cannot be written any more
    std::uint32_t m_added = 0; // records appended in this batch,
    std::uint32_t m_spilled = 0; // those of them that are in the file already,
    std::vector<char> m_tail; // and the others
    std::uint32_t m_checksum = 0; // of the spilled ones
    std::uint64_t m_hashChange = 0; // by this batch
    std::map<std::uint32_t, Change> m_changes;
    // The mark of the last batch may still stand on the medium.
    bool m_isMarked = false;
    bool m_isMarkedWithChanges = false;

    mutable std::vector<char> m_key;
    mutable std::vector<char> m_block; // records read last
    mutable std::uint32_t m_blockFirst = 0;
};
