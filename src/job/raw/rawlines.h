#pragma once

#include <QByteArray>
#include <QString>

#include <memory>

class CBlowFish;

/// How the records of a raw data file lie on the disk: as lines of text, or as enciphered lines (a length, then
/// that many bytes). A plain file is UTF-8; files of other programs in an 8-bit code page are read as well.
class RawLines {
public:
    RawLines(); ///< plain text
    explicit RawLines(const QByteArray &key); ///< enciphered lines
    ~RawLines();
    RawLines(RawLines &&) noexcept;
    RawLines &operator=(RawLines &&) noexcept;

    bool isEnciphered() const { return m_cipher != nullptr; }

    /// One record as it goes to the end of the file. Line breaks and other control characters become blanks, so
    /// that a text can never begin a record of its own.
    QByteArray encode(const QString &line) const;
    /// One record as it goes to the end of a plain file.
    static QByteArray plain(const QString &line);

    /// The longest record in bytes; readers of the format have room for no more.
    static constexpr int longestLine = 1000;

    enum class Found { Record, Damaged, Incomplete, End };
    /// Reads the record at `position` and moves it past it. Incomplete: the file ends inside this record, as after
    /// a power cut; its text is what there is of it. `text` is valid until the next call.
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

/// The text of a record read from a file: UTF-8, else 8-bit letters.
QString recordText(QByteArrayView bytes);
