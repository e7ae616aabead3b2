#include "kit/table/table.h"

#include "kit/table/codepage.h"
#include "kit/table/openfile.h"
#include "kit/table/parallelfor.h"

#include <QDate>
#include <QFile>
#include <QFileInfo>
#include <QtEndian>

#include <algorithm>
#include <atomic>
#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

// How a batch becomes a single step, although a medium that loses power may have written any part of it: the first
// sector of the header is marked as "open" (byte 14, the dBASE flag for this). It also has the previous number of
// records, the number of changed records after the end mark, and the checksum of all new data. It is written together
// with the records. When the table is opened, either all of this is found and the batch is completed, or the table goes
// back to the previous number of records. The mark is removed without waiting for the medium. The header then repeats
// the count and says whether the texts are UTF-8, so that damage to either is noticed.

namespace {

constexpr int sectorSize = 512;
constexpr int fieldSize = 32;
constexpr std::size_t blockSize = 64 * 1024;
constexpr std::size_t spillSize = 1024 * 1024;
constexpr char endMark = 0x1A;

constexpr int countAt = 4;
constexpr int headerLengthAt = 8;
constexpr int recordLengthAt = 10;
constexpr int openAt = 14;
constexpr int previousAt = 16;
constexpr int changesAt = 20;
constexpr int checksumAt = 24;
constexpr int indexFlagAt = 28;
constexpr int languageAt = 29;
// The checksum while no batch is open. It means that this program has counted the records, so anything after them is
// the rest of a write that was interrupted.
constexpr std::uint32_t counted = 0x4B544D51;
// The number of changes while no batch is open, if the texts are UTF-8.
constexpr std::uint32_t utf8Texts = 1;
constexpr char utf8Name[] = "UTF-8\n";

template <typename Number> Number fromBytes(const QByteArray &bytes, int at)
{
    return qFromLittleEndian<Number>(bytes.constData() + at);
}

template <typename Number> void toBytes(QByteArray &bytes, int at, Number value)
{
    qToLittleEndian(value, bytes.data() + at);
}

std::uint32_t checksumOf(std::uint32_t start, const char *bytes, std::size_t size)
{
    return static_cast<std::uint32_t>(crc32_z(start, reinterpret_cast<const Bytef *>(bytes), size));
}

TableError errorFromSystem()
{
    if (isProtected())
        return TableError::NoAccess;
    switch (errno) {
    case ENOENT:
    case ENOTDIR:
        return TableError::Missing;
    case EEXIST:
        return TableError::Exists;
    case EWOULDBLOCK:
        return TableError::InUse;
    default:
        return TableError::ReadFailed;
    }
}

QString besides(const QString &path, const QString &extension)
{
    const QFileInfo file(path);
    return file.path() + '/' + file.completeBaseName() + extension;
}

/// Returns whether the code page file of a table names UTF-8; nullopt if there is no such file.
std::optional<bool> isUtf8Table(const QString &path)
{
    for (const char *extension : {".cpg", ".CPG"}) {
        QFile file(besides(path, extension));
        if (QFileInfo(file).isFile() && file.size() > 0 && file.open(QIODevice::ReadOnly)) {
            const QByteArray name = file.read(20).trimmed().toUpper();
            return name == "UTF-8" || name == "UTF8" || name == "65001";
        }
    }
    return std::nullopt;
}

void setToday(QByteArray &header)
{
    const QDate today = QDate::currentDate();
    header[1] = static_cast<char>(today.year() - 1900);
    header[2] = static_cast<char>(today.month());
    header[3] = static_cast<char>(today.day());
}

QByteArray headerOf(const std::vector<TableField> &fields, int recordLength, bool isUtf8)
{
    QByteArray header(32 + fieldSize * static_cast<int>(fields.size()) + 1, '\0');
    header[0] = 3;
    toBytes(header, checksumAt, counted);
    toBytes<std::uint32_t>(header, changesAt, isUtf8 ? utf8Texts : 0);
    toBytes<quint16>(header, headerLengthAt, static_cast<quint16>(header.size()));
    toBytes<quint16>(header, recordLengthAt, static_cast<quint16>(recordLength));
    int at = 32;
    for (const TableField &field : fields) {
        const QByteArray name = field.name.toLatin1().left(10);
        std::copy(name.begin(), name.end(), header.begin() + at);
        header[at + 11] = field.type;
        header[at + 16] = static_cast<char>(field.width);
        header[at + 17] = static_cast<char>(field.decimals);
        at += fieldSize;
    }
    header[at] = 0x0D;
    return header;
}

// Returns whether the format allows a table with these fields.
bool isValid(const std::vector<TableField> &fields, int recordLength)
{
    return !fields.empty() && recordLength <= 65535
        && std::all_of(fields.begin(), fields.end(), [](const TableField &field) {
               return !field.name.isEmpty() && field.name.size() <= 10 && field.width >= 1 && field.width <= 254;
           });
}

// Gives a complete new file its name. Never replaces another file.
bool publish(const QString &temporary, const QString &path)
{
    const QByteArray from = QFile::encodeName(temporary);
    const QByteArray to = QFile::encodeName(path);
    if (renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0)
        return true;
    if (errno != EINVAL)
        return false;
    // The file systems of some memory cards do not support this call.
    if (QFileInfo::exists(path)) {
        errno = EEXIST;
        return false;
    }
    return std::rename(from.constData(), to.constData()) == 0;
}

/// Reads or writes all bytes. A full medium takes only a part of them without an error; the next call then reports the
/// error.
template <typename Call, typename Byte>
bool transferAll(Call call, int file, Byte *bytes, std::size_t size, std::int64_t offset)
{
    while (size > 0) {
        const ssize_t count = call(file, bytes, size, offset);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            return false;
        bytes += count;
        size -= count;
        offset += count;
    }
    return true;
}

bool writeNewFile(const QString &path, const QByteArray &bytes)
{
    QFile file(path);
    return file.open(QIODevice::WriteOnly | QIODevice::Truncate) && file.write(bytes) == bytes.size() && file.flush()
        && ::fsync(file.handle()) == 0;
}

/// Moves the lock from one file to the other. If the system treats both as the same file, the first lock must be
/// released before.
bool passLock(int from, int to)
{
    if (::flock(to, LOCK_EX | LOCK_NB) == 0)
        return true;
    ::flock(from, LOCK_UN);
    if (::flock(to, LOCK_EX | LOCK_NB) == 0)
        return true;
    ::flock(from, LOCK_EX | LOCK_NB);
    return false;
}

bool isRecord(const char *record) { return *record == ' ' || *record == '*'; }

void put(QByteArray &record, int from, QByteArrayView bytes)
{
    std::copy(bytes.begin(), bytes.end(), record.begin() + from);
}

/// Returns the index of the first byte that differs, and the number of bytes up to the last one that differs.
std::pair<qsizetype, qsizetype> difference(QByteArrayView one, QByteArrayView other)
{
    const auto first = std::mismatch(one.begin(), one.end(), other.begin()).first;
    const auto end = std::mismatch(one.rbegin(), std::make_reverse_iterator(first), other.rbegin()).first.base();
    return {first - one.begin(), end - first};
}

/// Writes the changes of neighbouring records together with the few records between them, because writing a million
/// records one by one takes seconds.
template <typename Changes, typename Place, typename Read, typename Write>
bool writeChanges(const Changes &changes, std::size_t length, const Place &place, const Read &read, const Write &write)
{
    constexpr std::uint32_t widestGap = 4;
    std::vector<char> block;
    for (auto change = changes.begin(), next = change; change != changes.end(); change = next) {
        const std::uint32_t first = change->first;
        std::uint32_t last = first;
        for (++next; next != changes.end() && next->first <= last + widestGap
             && (next->first - first + 1) * length <= blockSize;
             ++next)
            last = next->first;
        // For a single change, only the bytes that differ are written.
        const int from = last == first ? change->second.from : 0;
        block.resize(last == first ? change->second.after().size() : (last - first + 1) * length);
        if (last > first && !read(block.data(), block.size(), place(first)))
            return false;
        for (auto each = change; each != next; ++each) {
            const QByteArrayView after = each->second.after();
            std::copy(
                after.begin(), after.end(), block.data() + (each->first - first) * length + each->second.from - from);
        }
        if (!write(block.data(), block.size(), place(first) + from))
            return false;
    }
    return true;
}

// Returns whether the bytes are text only, as in a record. The remains of an interrupted write are not.
bool isPlausible(const char *record, int length)
{
    return isRecord(record)
        && std::all_of(record, record + length, [](char c) { return static_cast<unsigned char>(c) >= ' '; });
}

} // namespace

Table::~Table() { close(); }

QString Table::codePagePath(const QString &path) { return besides(path, ".cpg"); }

bool Table::move(const QString &from, const QString &to)
{
    // The code page file is created first under the new name and removed last under the old one, so that the table
    // always has it.
    const bool isUtf8 = isUtf8Table(from).value_or(false);
    if (QFileInfo::exists(to) || (isUtf8 && !writeNewFile(codePagePath(to), utf8Name)) || !publish(from, to))
        return false;
    syncFolderOf(to);
    QFile::remove(codePagePath(from));
    return true;
}

TableError Table::create(const QString &path, std::vector<TableField> fields, std::vector<TableOrder> orders)
{
    close();
    if (QFileInfo::exists(path))
        return TableError::Exists;
    int recordLength = 1;
    for (const TableField &field : fields)
        recordLength += field.width;
    if (!isValid(fields, recordLength))
        return TableError::NotATable;
    QByteArray file = headerOf(fields, recordLength, true);
    setToday(file);
    file += endMark;
    const QString temporary = path + ".new";
    // The code page file is written first, because without it accented letters in the table would be read as others.
    if (!writeNewFile(codePagePath(path), utf8Name) || !writeNewFile(temporary, file)) {
        const TableError error = errorFromSystem();
        QFile::remove(temporary);
        return error == TableError::NoAccess || error == TableError::Missing ? error : TableError::WriteFailed;
    }
    if (!publish(temporary, path)) {
        const TableError error = errorFromSystem();
        QFile::remove(temporary);
        return error;
    }
    syncFolderOf(path);
    return open(path, std::move(orders));
}

TableError Table::open(const QString &path, std::vector<TableOrder> orders, Access access)
{
    close();
    m_isReadOnly = access == Access::ReadOnly;
    m_file = ::open(QFile::encodeName(path).constData(), (m_isReadOnly ? O_RDONLY : O_RDWR) | O_CLOEXEC | O_NONBLOCK);
    if (m_file < 0)
        return errorFromSystem();
    m_path = path;
    TableError error = TableError::None;
    if (!m_isReadOnly && ::flock(m_file, LOCK_EX | LOCK_NB) != 0)
        error = errorFromSystem();
    if (error == TableError::None)
        error = readHeader();
    if (error == TableError::None)
        error = setOrders(std::move(orders));
    m_left = FileState::of(m_file);
    if (error != TableError::None)
        close();
    return error;
}

void Table::close()
{
    if (m_file < 0)
        return;
    dropBatch();
    // If somebody else has written the file, it is not changed.
    if (!m_isReadOnly && reopenIfReplaced() == TableError::None) {
        restore();
        finishMarkRemoval();
    }
    ::close(m_file);
    m_file = -1;
    m_path.clear();
    m_orders.clear();
    m_layout = std::make_shared<TableLayout>();
    m_headerLength = 0;
    m_count = 0;
    m_recordsHash = 0;
    m_missing = 0;
    m_damaged = 0;
    m_wasCodePageMissing = false;
    m_isForeign = false;
    m_isBroken = false;
    m_isMediumGone = false;
    m_unrestored.clear();
    m_isMarked = false;
    m_isMarkedWithChanges = false;
    m_block.clear();
}

TableError Table::readHeader()
{
    QByteArray header(32, '\0');
    if (!readAt(header.data(), header.size(), 0))
        return TableError::NotATable;
    m_headerLength = fromBytes<quint16>(header, headerLengthAt);
    const int recordLength = fromBytes<quint16>(header, recordLengthAt);
    // The low bits of the first byte identify tables of this family. Visual FoxPro uses 0x30 to 0x32.
    const auto version = static_cast<unsigned char>(header[0]);
    if (((version & 7) != 3 && (version & 0xFC) != 0x30) || m_headerLength < 33 || recordLength < 2)
        return TableError::NotATable;
    header.resize(m_headerLength);
    if (!readAt(header.data(), header.size(), 0))
        return TableError::NotATable;

    auto layout = std::make_shared<TableLayout>();
    for (int at = 32; at + fieldSize <= m_headerLength && header[at] != 0x0D; at += fieldSize) {
        const char *name = header.constData() + at;
        const TableField field{QString::fromLatin1(name, qstrnlen(name, 11)), header[at + 11],
            static_cast<unsigned char>(header[at + 16]), static_cast<unsigned char>(header[at + 17]),
            layout->recordLength};
        if (field.width == 0)
            return TableError::NotATable;
        layout->recordLength += field.width;
        layout->fields.push_back(field);
    }
    if (layout->recordLength != recordLength)
        return TableError::NotATable;
    const std::optional<bool> isUtf8 = isUtf8Table(m_path);
    m_wasCodePageMissing = !isUtf8 && fromBytes<std::uint32_t>(header, checksumAt) == counted
        && fromBytes<std::uint32_t>(header, changesAt) == utf8Texts;
    layout->isUtf8 = isUtf8.value_or(m_wasCodePageMissing);
    if (m_wasCodePageMissing && !m_isReadOnly)
        writeNewFile(codePagePath(m_path), utf8Name);
    m_layout = std::move(layout);
    return recover(header);
}

TableError Table::recover(const QByteArray &header)
{
    struct stat status = {};
    if (::fstat(m_file, &status) != 0)
        return TableError::ReadFailed;
    const auto whole = static_cast<std::uint64_t>(
        std::max<std::int64_t>(0, status.st_size - m_headerLength) / m_layout->recordLength);
    const auto promised = fromBytes<std::uint32_t>(header, countAt);
    const auto previous = fromBytes<std::uint32_t>(header, previousAt);
    const auto changes = fromBytes<std::uint32_t>(header, changesAt);
    const auto checksum = fromBytes<std::uint32_t>(header, checksumAt);
    const bool isMarked = header[openAt] == 1 && previous <= promised;

    m_count = static_cast<std::uint32_t>(std::min<std::uint64_t>({promised, whole, 0x7FFFFFFF}));
    if (isMarked) {
        const bool isComplete = m_count == promised && isCommitted(previous, changes, checksum);
        if (!isComplete)
            m_count = static_cast<std::uint32_t>(std::min<std::uint64_t>(previous, whole));
        else if (!m_isReadOnly && !redo(changes))
            return TableError::WriteFailed;
        m_missing = static_cast<int>((isComplete ? promised : previous) - m_count);
    } else {
        m_missing = static_cast<int>(std::min<std::uint32_t>(promised - m_count, 0x7FFFFFFF));
        m_isForeign = checksum != counted || (header[indexFlagAt] & 1);
        if (m_isForeign)
            adoptTrailingRecords();
        else
            checkClosedHeader(header, whole);
    }
    // A table that was cut off is not changed until something new is written.
    if (m_isReadOnly || m_missing > 0 || (!isMarked && m_count <= promised))
        return TableError::None;
    return restoreEnd() ? TableError::None : TableError::WriteFailed;
}

// Counts missing records if the header has a lower count than before. A program that packs the table also shortens the
// file, so a lower count alone means damage.
void Table::checkClosedHeader(const QByteArray &header, std::uint64_t whole)
{
    const auto repeated = fromBytes<std::uint32_t>(header, previousAt);
    if (m_missing == 0 && repeated > m_count && repeated <= whole)
        m_missing = static_cast<int>(repeated - m_count);
}

bool Table::clearMark(std::uint32_t count) const
{
    return writeMark(false, count, count, m_layout->isUtf8 ? utf8Texts : 0, counted);
}

// Ends the file after the last valid record. The mark is removed first: if it were found without its data, a completed
// batch would seem to be interrupted.
bool Table::restoreEnd()
{
    const char end = endMark;
    return clearMark(m_count) && sync() && ::ftruncate(m_file, offset(m_count + 1)) == 0
        && writeAt(&end, 1, offset(m_count + 1)) && sync();
}

bool Table::isIntact(std::uint32_t number, const char *record) const
{
    if (*record != ' ')
        return isRecord(record);
    // Zeros that begin inside the last record do not change the first byte of another record, but the end mark.
    char end = endMark;
    if (number == m_count && !m_isForeign && record[m_layout->recordLength - 1] == 0
        && transferAll(::pread, m_file, &end, 1, offset(number + 1)) && end == 0)
        return false;
    return std::all_of(fields().begin(), fields().end(), [record](const TableField &field) {
        const QByteArrayView bytes(record + field.offset, field.width);
        const auto isFiller = [](char c) { return c == ' ' || c == '\0' || c == '*'; };
        return !isNumeric(field) || std::all_of(bytes.rbegin(), bytes.rend(), isFiller) || numberInField(bytes);
    });
}

// Returns whether all data that the mark describes has reached the file.
bool Table::isCommitted(std::uint32_t previous, std::uint32_t changes, std::uint32_t checksum) const
{
    std::uint32_t sum = 0;
    const int length = m_layout->recordLength;
    if (!scan(previous + 1, m_count, [&](std::uint32_t, const char *bytes) { sum = checksumOf(sum, bytes, length); }))
        return false;
    std::vector<char> change(4 + length);
    std::int64_t at = offset(m_count + 1) + 1;
    for (std::uint32_t i = 0; i < changes; ++i, at += change.size()) {
        if (!readAt(change.data(), change.size(), at))
            return false;
        sum = checksumOf(sum, change.data(), change.size());
    }
    return sum == checksum;
}

bool Table::redo(std::uint32_t changes)
{
    std::vector<char> change(4 + m_layout->recordLength);
    std::int64_t at = offset(m_count + 1) + 1;
    for (std::uint32_t i = 0; i < changes; ++i, at += change.size()) {
        if (!readAt(change.data(), change.size(), at))
            return false;
        const auto number = qFromLittleEndian<std::uint32_t>(change.data());
        if (number < 1 || number > m_count || !writeAt(change.data() + 4, change.size() - 4, offset(number)))
            return false;
    }
    return changes == 0 || sync();
}

// Accepts complete records after the last counted one. Another program may have ended before it updated the header.
void Table::adoptTrailingRecords()
{
    std::vector<char> record(m_layout->recordLength);
    while (m_missing == 0 && m_count < 0x7FFFFFFF && readAt(record.data(), record.size(), offset(m_count + 1))
        && isPlausible(record.data(), m_layout->recordLength))
        ++m_count;
}

bool Table::scan(std::uint32_t first, std::uint32_t last, const Visit &visit, bool isAlone) const
{
    const std::size_t length = m_layout->recordLength;
    const std::size_t step = std::max<std::size_t>(1, blockSize / length);
    std::vector<char> block(std::min<std::size_t>(step, last >= first ? last - first + 1 : 0) * length);
    for (std::uint64_t number = first; number <= last; number += step) {
        const std::size_t count = std::min<std::uint64_t>(step, last - number + 1);
        const std::int64_t at = offset(static_cast<std::uint32_t>(number));
        if (!(isAlone ? readAt(block.data(), count * length, at)
                      : transferAll(::pread, m_file, block.data(), count * length, at)))
            return false;
        for (std::size_t i = 0; i < count; ++i)
            visit(static_cast<std::uint32_t>(number + i), block.data() + i * length);
    }
    return true;
}

std::int64_t Table::offset(std::uint32_t number) const
{
    return m_headerLength + (std::int64_t(number) - 1) * m_layout->recordLength;
}

bool Table::readAt(char *bytes, std::size_t size, std::int64_t offset) const
{
    return transferAll(::pread, m_file, bytes, size, offset)
        || (reopenIfReplaced() == TableError::None && transferAll(::pread, m_file, bytes, size, offset));
}

bool Table::writeAt(const char *bytes, std::size_t size, std::int64_t offset) const
{
    m_block.clear();
    const bool isWritten = transferAll(::pwrite, m_file, bytes, size, offset);
    m_isMediumGone |= !isWritten && isMediumGone();
    return isWritten;
}

bool Table::sync() const
{
    const bool isSafe = ::fdatasync(m_file) == 0;
    m_isMediumGone |= !isSafe && isMediumGone();
    return isSafe;
}

bool Table::writeMark(
    bool isOpen, std::uint32_t count, std::uint32_t previous, std::uint32_t changes, std::uint32_t checksum) const
{
    QByteArray header(32, '\0');
    if (!readAt(header.data(), header.size(), 0))
        return false;
    setToday(header);
    header[openAt] = isOpen ? 1 : 0;
    header[indexFlagAt] = header[indexFlagAt] & ~1;
    toBytes(header, countAt, count);
    toBytes(header, previousAt, previous);
    toBytes(header, changesAt, changes);
    toBytes(header, checksumAt, checksum);
    return writeAt(header.constData(), header.size(), 0);
}

std::optional<TableRecord> Table::read(int number) const
{
    if (!isOpen() || number < 1 || number > recordCount())
        return std::nullopt;
    const auto record = static_cast<std::uint32_t>(number);
    const auto change = m_changes.find(record);
    if (change != m_changes.end() && change->second.isWhole())
        return TableRecord(m_layout, change->second.after().toByteArray());
    auto bytes = readUnchanged(record);
    if (!bytes)
        return std::nullopt;
    if (change != m_changes.end())
        put(*bytes, change->second.from, change->second.after());
    return TableRecord(m_layout, *bytes);
}

bool Table::readInParallel(int first, int last, const Use &use) const
{
    const auto read = [&](std::uint32_t from, std::uint32_t to, bool isAlone) {
        TableRecord record(m_layout);
        const auto visit = [&](std::uint32_t number, const char *bytes) {
            if (*bytes != ' ')
                return;
            record.setBytes(bytes);
            use(static_cast<int>(number), record);
        };
        return scan(from, to, visit, isAlone);
    };
    std::atomic<bool> isRead = isOpen();
    parallelForRanges(
        static_cast<std::size_t>(std::max(0, last - first + 1)), [&](std::size_t, std::size_t begin, std::size_t end) {
            if (begin < end && !read(first + begin, first + end - 1, false))
                isRead = false;
        });
    return isRead || (isOpen() && read(first, last, true));
}

// Returns the record as it was before the batch, or as the batch has added it.
std::optional<QByteArray> Table::readUnchanged(std::uint32_t record) const
{
    const int length = m_layout->recordLength;
    if (record > m_count + m_spilled)
        return QByteArray(m_tail.data() + (record - m_count - m_spilled - 1) * length, length);
    if (m_block.empty() || record < m_blockFirst || record >= m_blockFirst + m_block.size() / length) {
        // Also reads some records before this one, for walking in either direction.
        const std::uint32_t room = std::max<std::uint32_t>(1, blockSize / length);
        m_blockFirst = record > room / 4 ? record - room / 4 : 1;
        m_block.resize(std::min(room, m_count + m_spilled - m_blockFirst + 1) * std::size_t(length));
        if (!readAt(m_block.data(), m_block.size(), offset(m_blockFirst))) {
            m_block.clear();
            return std::nullopt;
        }
    }
    QByteArray bytes(m_block.data() + (record - m_blockFirst) * length, length);
    if (const auto undone = m_unrestored.find(record); undone != m_unrestored.end())
        put(bytes, undone->second.from, undone->second.before());
    return bytes;
}

TableError Table::append(const TableRecord &record, int *number)
{
    if (const TableError error = makeReady(); error != TableError::None)
        return error;
    if (m_hasFailed || record.bytes().size() != m_layout->recordLength || recordCount() == 0x7FFFFFFF)
        return TableError::WriteFailed;
    if (isTaken(record.bytes(), 0))
        return TableError::DuplicateKey;
    m_tail.insert(m_tail.end(), record.bytes().begin(), record.bytes().end());
    ++m_added;
    m_hashChange += recordHash(m_count + m_added, record.bytes().constData());
    enter(record.bytes(), m_count + m_added);
    if (number)
        *number = recordCount();
    if (!m_isBatch)
        return commit();
    if (m_tail.size() >= spillSize && !spill())
        m_hasFailed = true;
    return m_hasFailed ? TableError::WriteFailed : TableError::None;
}

TableError Table::update(int number, const TableRecord &record)
{
    if (const TableError error = makeReady(); error != TableError::None)
        return error;
    if (m_hasFailed || record.bytes().size() != m_layout->recordLength)
        return TableError::WriteFailed;
    const auto old = read(number);
    if (!old)
        return TableError::NoSuchRecord;
    if (old->bytes() == record.bytes())
        return TableError::None;
    const auto place = static_cast<std::uint32_t>(number);
    const bool staysInPlace = haveSameKeys(old->bytes(), record.bytes());
    if (!staysInPlace) {
        if (isTaken(record.bytes(), place))
            return TableError::DuplicateKey;
        leave(old->bytes(), place);
        enter(record.bytes(), place);
    }
    m_hashChange += recordHash(place, record.bytes().constData()) - recordHash(place, old->bytes().constData());
    noteChange(place, old->bytes(), record.bytes(), !staysInPlace);
    return m_isBatch ? TableError::None : commit();
}

void Table::noteChange(std::uint32_t number, const QByteArray &from, const QByteArray &to, bool isWhole)
{
    QByteArray before = from;
    if (const auto earlier = m_changes.find(number); earlier != m_changes.end()) {
        put(before, earlier->second.from, earlier->second.before());
        isWhole |= earlier->second.isWhole();
    }
    auto [first, length] = difference(before, to);
    if (isWhole || first == 0)
        first = 0, length = to.size();
    m_changes[number] = {int(first), before.sliced(first, length) + to.sliced(first, length)};
}

TableError Table::setDeleted(int number, bool isDeleted)
{
    auto record = read(number);
    if (!record)
        return isOpen() ? TableError::NoSuchRecord : TableError::NotOpen;
    record->setDeleted(isDeleted);
    return update(number, *record);
}

// Opens a replaced file again first, because changes begin by reading the old records.
void Table::beginBatch()
{
    std::ignore = reopenIfReplaced();
    m_isBatch = true;
}

TableError Table::commitBatch(const Progress &progress)
{
    m_isBatch = false;
    if (!isOpen())
        return TableError::NotOpen;
    // Somebody else may have written the file since the batch began.
    const bool isPending = m_added > 0 || !m_changes.empty();
    const bool isOurs = m_spilled > 0 || FileState::of(m_file) == m_left;
    const TableError error = isPending && !isOurs ? reopenFile() : TableError::None;
    if (error == TableError::None)
        return commit(progress);
    rollBack(false);
    return error;
}

void Table::dropBatch()
{
    m_isBatch = false;
    if (m_added > 0 || !m_changes.empty())
        rollBack(m_spilled > 0);
}

// Writes the records that a large batch has added so far. The header does not count them before the batch is committed.
bool Table::spill()
{
    // What the last batch has left after the records is cut off now. Later, the new records would be cut off, too.
    if (m_spilled == 0 && !finishMarkRemoval())
        return false;
    // The mark must be written first. Otherwise, the records could be taken for those of another program that has not
    // updated its count.
    if (m_spilled == 0 && (!writeMark(true, m_count, m_count, 0, 1) || !sync()))
        return false;
    const std::int64_t at = offset(m_count + m_spilled + 1);
    if (!writeAt(m_tail.data(), m_tail.size(), at))
        return false;
    // The medium starts writing at once, so that there is less to wait for at the end.
    ::sync_file_range(m_file, at, static_cast<std::int64_t>(m_tail.size()), SYNC_FILE_RANGE_WRITE);
    m_checksum = checksumOf(m_checksum, m_tail.data(), m_tail.size());
    m_spilled += static_cast<std::uint32_t>(m_tail.size() / m_layout->recordLength);
    m_tail.clear();
    return true;
}

TableError Table::commit(const Progress &progress)
{
    if (m_added == 0 && m_changes.empty())
        return TableError::None;
    const bool isWritten = !m_hasFailed && writeBatch(progress);
    m_left = FileState::of(m_file);
    if (!isWritten) {
        rollBack(true);
        return TableError::WriteFailed;
    }
    m_count += m_added;
    m_recordsHash += m_hashChange;
    forgetBatch();
    return TableError::None;
}

void Table::forgetBatch()
{
    m_added = 0;
    m_spilled = 0;
    m_checksum = 0;
    m_hashChange = 0;
    m_hasFailed = false;
    m_tail.clear();
    m_changes.clear();
}

// Waits until the mark of the last batch is removed from the medium, then cuts off the changes that it described.
bool Table::finishMarkRemoval()
{
    if (m_isMarked && !sync())
        return false;
    if (m_isMarkedWithChanges && ::ftruncate(m_file, offset(m_count + 1) + 1) != 0)
        return false;
    m_isMarked = false;
    m_isMarkedWithChanges = false;
    return true;
}

bool Table::writeBatch(const Progress &progress)
{
    if (m_isForeign) {
        // An index file of another program would no longer fit the table.
        for (const char *extension : {".cdx", ".CDX"})
            QFile::remove(besides(m_path, extension));
        if (!clearMark(m_count) || !sync())
            return false;
        m_isForeign = false;
    }
    // If the old mark were found with newer contents, these would seem to be interrupted.
    if ((m_isMarkedWithChanges || !m_changes.empty()) && !finishMarkRemoval())
        return false;
    if (m_added == 0 && m_changes.size() == 1) {
        const auto &[number, change] = *m_changes.begin();
        const auto [begin, length] = difference(change.before(), change.after());
        const std::int64_t first = offset(number) + change.from + begin;
        // A sector is written either completely or not at all.
        if (first / sectorSize == (first + length - 1) / sectorSize)
            return writeAt(change.after().data() + begin, length, first) && sync();
    }

    const std::uint32_t count = m_count + m_added;
    const auto changes = static_cast<std::uint32_t>(m_changes.size());
    std::uint32_t checksum = 0;
    if (!writeNewContents(checksum, progress) || !writeMark(true, count, m_count, changes, checksum) || !sync())
        return false;
    const auto read = std::bind_front(&Table::readAt, this);
    int written = 0;
    const auto write = [&](const char *bytes, std::size_t size, std::int64_t at) {
        constexpr int writtenBetweenReports = 64;
        if (progress && ++written % writtenBetweenReports == 0)
            progress(0.5 + double(at) / double(offset(m_count + 1)) / 2);
        return writeAt(bytes, size, at);
    };
    const auto place = [this](std::uint32_t number) { return offset(number); };
    if (!writeChanges(m_changes, m_layout->recordLength, place, read, write) || (!m_changes.empty() && !sync()))
        return false;
    m_isMarked = true;
    m_isMarkedWithChanges = !m_changes.empty();
    return clearMark(count);
}

// Writes the new records, the end mark and, after it, the changed records, in portions.
bool Table::writeNewContents(std::uint32_t &checksum, const Progress &progress)
{
    std::int64_t at = offset(m_count + m_spilled + 1);
    std::vector<char> portion = m_tail;
    checksum = checksumOf(m_checksum, portion.data(), portion.size());
    portion.push_back(endMark);
    for (const auto &[number, change] : m_changes) {
        const auto record = read(static_cast<int>(number));
        if (!record)
            return false;
        const std::size_t begin = portion.size();
        portion.resize(begin + 4);
        qToLittleEndian(number, portion.data() + begin);
        portion.insert(portion.end(), record->bytes().begin(), record->bytes().end());
        checksum = checksumOf(checksum, portion.data() + begin, portion.size() - begin);
        if (portion.size() < spillSize)
            continue;
        if (!writeAt(portion.data(), portion.size(), at))
            return false;
        if (progress)
            progress(double(number) / m_count / 2);
        at += static_cast<std::int64_t>(portion.size());
        portion.clear();
    }
    return writeAt(portion.data(), portion.size(), at);
}

// Restores the orders and, if the batch has reached the file, the file.
void Table::rollBack(bool isWritten)
{
    for (const auto &[number, change] : m_changes)
        if (change.isWhole())
            leave(change.after().toByteArray(), number);
    if (m_added > 0)
        for (Order &order : m_orders)
            order.keys.removeAbove(m_count);
    for (auto &[number, change] : m_changes) {
        if (number > m_count)
            continue;
        if (change.isWhole())
            enter(change.before().toByteArray(), number);
        if (isWritten)
            m_unrestored[number] = std::move(change);
    }
    m_isBroken |= isWritten;
    if (isWritten)
        restore();
    forgetBatch();
}

// Undoes a failed batch in the file. If the medium refuses this, too, it is tried again before the next change.
bool Table::restore()
{
    if (!m_isBroken)
        return true;
    bool isRestored = true;
    for (const auto &[number, change] : m_unrestored)
        isRestored
            = writeAt(change.before().data(), change.before().size(), offset(number) + change.from) && isRestored;
    // If some records could not be restored, the mark stays, so that the next opening completes the batch.
    m_isBroken = !(isRestored && (m_unrestored.empty() || sync()) && restoreEnd());
    m_left = FileState::of(m_file);
    if (!m_isBroken)
        m_unrestored.clear();
    return !m_isBroken;
}

// Call before a change. Makes sure that the file can be reached and has no remains of a failed batch.
TableError Table::makeReady()
{
    if (!isOpen())
        return TableError::NotOpen;
    if (m_isReadOnly)
        return TableError::NoAccess;
    if (const TableError error = reopenIfReplaced(); error != TableError::None)
        return error;
    return restore() ? TableError::None : TableError::WriteFailed;
}

TableError Table::reopenIfReplaced() const
{
    const bool isChanging = m_added > 0 || !m_changes.empty();
    return isChanging || isInPlace() ? TableError::None : reopenFile();
}

// Opens the file again. After a card was removed and inserted again, the system treats its files as new ones; but a
// colleague may also have copied his file over this one. The records show whether it is still ours.
TableError Table::reopenFile() const
{
    int other = ::open(QFile::encodeName(m_path).constData(), (m_isReadOnly ? O_RDONLY : O_RDWR) | O_CLOEXEC);
    if (other < 0)
        return isProtected() ? TableError::NoAccess : TableError::FileUnavailable;
    std::swap(m_file, other);
    const bool wasMediumGone = std::exchange(m_isMediumGone, false);
    const FileState left = std::exchange(m_left, FileState::of(m_file));
    // After the records, there may be the rest of our own last batch, but nothing that somebody else has added.
    const bool isOurs = hasSameRecords() && (m_isBroken || m_left.size() == left.size());
    TableError error = isOurs ? TableError::None : TableError::ReplacedByOthers;
    if (error == TableError::None && !m_isReadOnly && !passLock(other, m_file))
        error = TableError::InUse;
    if (error != TableError::None) {
        std::swap(m_file, other);
        m_isMediumGone = wasMediumGone;
        m_left = left;
    }
    ::close(other);
    m_block.clear();
    return error;
}

// Returns whether the file has the records of this table. The remains of a failed batch do not count, because restore()
// removes them.
bool Table::hasSameRecords() const
{
    QByteArray header(32, '\0');
    if (!readAt(header.data(), header.size(), 0) || fromBytes<quint16>(header, headerLengthAt) != m_headerLength
        || fromBytes<quint16>(header, recordLengthAt) != m_layout->recordLength)
        return false;
    const auto count = fromBytes<std::uint32_t>(header, countAt);
    const bool isMarked = header[openAt] == 1;
    if (count != m_count && count != m_count + m_missing
        && !(isMarked && fromBytes<std::uint32_t>(header, previousAt) == m_count))
        return false;
    std::uint64_t print = 0;
    const bool isRead = scan(1, m_count, [&](std::uint32_t number, const char *record) {
        const auto undone = m_unrestored.find(number);
        if (undone == m_unrestored.end()) {
            print += recordHash(number, record);
        } else {
            QByteArray before(record, m_layout->recordLength);
            put(before, undone->second.from, undone->second.before());
            print += recordHash(number, before.constData());
        }
    });
    if (!isRead || print != m_recordsHash)
        return false;
    m_isBroken |= isMarked; // the mark of the last batch had not been removed yet
    return true;
}

std::uint64_t Table::recordHash(std::uint32_t number, const char *record) const
{
    return qHashBits(record, m_layout->recordLength, number);
}

// Writes the table to a new file, with other fields or without deleted records, and opens that file instead.
TableError Table::rewrite(const std::vector<TableField> &fields, bool dropsDeleted)
{
    if (const TableError error = makeReady(); error != TableError::None)
        return error;
    const auto layout = std::make_shared<TableLayout>(TableLayout{fields, 1, m_layout->isUtf8});
    for (TableField &field : layout->fields) {
        field.offset = layout->recordLength;
        layout->recordLength += field.width;
    }
    if (!isValid(fields, layout->recordLength))
        return TableError::NotATable;
    QByteArray header = headerOf(fields, layout->recordLength, m_layout->isUtf8);
    if (!readAt(&header[languageAt], 1, languageAt))
        return TableError::ReadFailed;

    const QString path = m_path;
    const QString temporary = path + ".new";
    QFile file(temporary);
    bool isWritten = file.open(QIODevice::WriteOnly) && file.write(header) == header.size();
    std::uint32_t count = 0;
    const bool isRead = scan(1, m_count, [&](std::uint32_t, const char *record) {
        if (dropsDeleted && *record == '*')
            return;
        ++count;
        const TableRecord before(m_layout, QByteArray(record, m_layout->recordLength));
        isWritten = isWritten && file.write(before.inLayout(layout).bytes()) == layout->recordLength;
    });
    toBytes(header, countAt, count);
    toBytes(header, previousAt, count);
    setToday(header);
    isWritten = isWritten && isRead && file.putChar(endMark) && file.seek(0) && file.write(header) == header.size()
        && file.flush() && ::fsync(file.handle()) == 0;
    file.close();
    if (!isWritten || std::rename(QFile::encodeName(temporary).constData(), QFile::encodeName(path).constData()) != 0) {
        QFile::remove(temporary);
        return isRead ? TableError::WriteFailed : TableError::ReadFailed;
    }
    syncFolderOf(path);
    std::vector<TableOrder> orders;
    for (Order &order : m_orders)
        orders.push_back(std::move(order.definition));
    return open(path, std::move(orders));
}

TableError Table::pack() { return rewrite(fields(), true); }

TableError Table::addFields(const std::vector<TableField> &added)
{
    std::vector<TableField> all = fields();
    all.insert(all.end(), added.begin(), added.end());
    return changeFields(all);
}
