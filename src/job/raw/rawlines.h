#pragma once

#include <QByteArray>
#include <QString>

#include <memory>

class CBlowFish;

/// Encodes and decodes the records of a raw data file, which are either lines of text or enciphered lines (a 16-bit
/// length, then that many bytes). A plain file is UTF-8; files that other programs wrote in Windows-1252 are read as
/// well.
class RawLines {
public:
    RawLines(); ///< plain text
    explicit RawLines(const QByteArray &key); ///< enciphered lines
    ~RawLines();
    RawLines(RawLines &&) noexcept;
    RawLines &operator=(RawLines &&) noexcept;

    bool isEnciphered() const { return m_cipher != nullptr; }

    /// Returns the bytes of one record, to be appended to the file. Line breaks and other control characters become
    /// blanks, so that no text can begin a record of its own. Text beyond `longestLine` is cut off.
    QByteArray encode(const QString &line) const;
    /// Returns one record as a line of a plain file, whatever the format of this object.
    static QByteArray plain(const QString &line);

    /// The maximum length of a record in bytes; other readers of the format have room for no more.
    static constexpr int longestLine = 1000;

    enum class Found { Record, Damaged, Incomplete, End };
    /// Reads the record at `position` and moves `position` behind it. Returns Incomplete if the file ends inside the
    /// record, as after a power cut; `text` is then what there is of it. `text` is valid until the next call.
    Found next(QByteArrayView file, qsizetype &position, QByteArrayView &text) const;

private:
    Found nextEnciphered(QByteArrayView file, qsizetype &position, QByteArrayView &text) const;
    bool beginsWithCode(QByteArrayView file, qsizetype position) const;
    bool beginsRecord(QByteArrayView file, qsizetype position) const;
    qsizetype nextBeginning(QByteArrayView file, qsizetype position) const;
    void decipher(QByteArrayView bytes, QByteArrayView &text) const;
    QByteArray encipher(const QByteArray &text) const;

    std::unique_ptr<CBlowFish> m_cipher;
    mutable QByteArray m_plain;
};

/// Decodes the bytes of a record: as UTF-8 if they are valid, else as Windows-1252.
QString recordText(QByteArrayView bytes);
