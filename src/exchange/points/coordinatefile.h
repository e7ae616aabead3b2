#pragma once

#include "foundation/failure.h"
#include "job/raw/rawfilestate.h"

#include <QByteArray>

/// The columns of a point's line. Except in Quality, they begin with name, two coordinates and elevation; then follow:
enum class PointLine {
    Long, // code, note, latitude, longitude, height and their standard deviations
    Short, // the code, and the note after a colon
    // Only for exports:
    Angles, // latitude and longitude in packed degrees, minutes and seconds, and the code
    // Only for points measured by GNSS: name, code, each coordinate with its standard deviation, and details of the
    // solution.
    Quality
};

/// The layout of a text file with one point a line.
struct CoordinateLayout {
    PointLine line = PointLine::Short;
    bool hasHeadings = false; // in the first line that is not empty
    // A comma or a blank. A blank also stands for tabs; in a file with tabbed columns, each tab separates two fields.
    char separator = ',';
    bool isNorthingFirst = true;
    double lengthFactor = 1; // from the file's lengths to those of the project
};

/// The contents of one line.
struct CoordinateLine {
    qint64 number = 0; // in the file, from 1
    Pnt point = {};
    GnssPosition position = {}; // missing values are undefined, missing deviations 0
    QString problem = {}; // why the line gives no point; empty for a good line

    bool hasPosition() const
    {
        return isDefined(position.latitude) && isDefined(position.longitude) && isDefined(position.height);
    }
};

/// A text file of points. Reads all kinds of line ends, even mixed ones, and text in UTF-8, UTF-16 with a byte order
/// mark, or Windows-1252. Numbers may have decimal commas if semicolons or tabs separate the fields.
class CoordinateFile {
public:
    /// Reads the file into memory. Fails if it cannot be read, is empty or is larger than 2 GB. Also fails if it is
    /// binary, has letters of another alphabet in an unknown code page, or has decimal commas between blanks; then the
    /// Failure names the line.
    [[nodiscard]] std::optional<Failure> open(const QString &path);
    bool isOpen() const { return !m_bytes.isEmpty(); }
    void close() { m_bytes.clear(); }
    const QString &path() const { return m_path; }

    /// Returns the layout that the first lines suggest.
    CoordinateLayout likelyLayout() const;
    /// Returns the name of the last point if no line end follows it, since the file may then be cut short; otherwise an
    /// empty text.
    QString pointWithoutLineEnd() const;
    /// Returns the first text with letters that were read as Windows-1252, since the file is not UTF-8. In a file from
    /// another code page, they are other letters than were written. Returns an empty text if there are none.
    QString firstWesternText() const;
    /// Returns the order of the coordinates according to the headings; nullopt if there are no headings or they do not
    /// tell.
    std::optional<bool> isNorthingFirst() const;

    /// Starts reading from the beginning, after the headings.
    void begin(const CoordinateLayout &layout);
    /// Reads the next line that is not empty. Returns false at the end of the file.
    bool next(CoordinateLine &line);
    /// Returns an estimate of the number of points, for reserving memory.
    qsizetype likelyPoints() const { return std::min(m_bytes.count('\n') + 1, m_bytes.size() / 16); }
    /// Returns the part of the file that has been read, in per cent.
    int progress() const { return m_bytes.isEmpty() ? 100 : int(100.0 * double(m_at) / double(m_bytes.size())); }

private:
    static constexpr int maxFields = 12;

    [[nodiscard]] std::optional<Failure> checkText();
    [[nodiscard]] std::optional<Failure> checkForm() const;
    bool hasSemicolons() const;
    bool hasTabbedFields() const;
    [[nodiscard]] std::optional<Failure> refuse(int text, qint64 at) const;
    QByteArrayView readLine();
    QByteArrayView readHeadings();
    void split(QByteArrayView line, char separator);
    QByteArrayView unquote(QByteArrayView line, qsizetype &at);
    QByteArrayView field(int index) const { return index < m_count ? m_fields[index] : QByteArrayView(); }
    QByteArrayView rest(QByteArrayView line, int index);
    void interpret(QByteArrayView line, CoordinateLine &result);
    void convertLengths(CoordinateLine &line) const;
    void readCodeAndNote(QByteArrayView text, Pnt &point);
    void readPosition(int first, GnssPosition &position) const;
    QString text(QByteArrayView bytes) const;
    QString repeatedText(QByteArrayView bytes);

    QString m_path;
    QByteArray m_bytes;
    bool m_isUtf8 = true;
    bool m_isTabbed = false;
    CoordinateLayout m_layout;
    qsizetype m_at = 0;
    qint64 m_line = 0;
    QByteArrayView m_fields[maxFields];
    int m_count = 0;
    QList<QByteArray> m_unquoted; // contents of the present line's fields that were in quotes
    QByteArrayView m_repeatedBytes;
    QString m_repeatedText;
};
