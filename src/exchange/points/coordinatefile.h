#pragma once

#include "foundation/failure.h"
#include "job/raw/rawfilestate.h"

#include <QByteArray>

/// What a line tells of its point: name, two coordinates and the elevation, and behind them
enum class PointLine {
    Long, // code, note, latitude, longitude, height and their standard deviations
    Short, // the code, with the note behind a colon
    // These are only written:
    Angles, // latitude and longitude in packed degrees, minutes and seconds, and the code
    Quality // no such rest: how well a GNSS point was measured, each value beside its coordinate
};

/// How a text file of points is laid out, one point a line.
struct CoordinateLayout {
    PointLine line = PointLine::Short;
    bool hasHeadings = false; // in its first line
    char separator = ','; // or a blank, which stands for tabs too: single ones where the whole file has them
    bool isNorthingFirst = true;
    double lengthFactor = 1; // from the file's lengths to those of the project
};

/// What one line says.
struct CoordinateLine {
    qint64 number = 0; // in the file, from 1
    Pnt point = {};
    GnssPosition position = {}; // what is missing is undefined; deviations are 0 then
    QString problem = {}; // why it is no point; empty for a good line

    bool hasPosition() const
    {
        return isDefined(position.latitude) && isDefined(position.longitude) && isDefined(position.height);
    }
};

/// A text file of points. Line ends of every kind are understood, also mixed ones; letters are UTF-8, UTF-16 with its
/// mark, or Windows-1252. Between semicolons or tabs numbers may have decimal commas.
class CoordinateFile {
public:
    /// Refuses what is no list of points, and names the line: pictures, letters of another code page, decimal commas.
    [[nodiscard]] std::optional<Failure> open(const QString &path);
    bool isOpen() const { return !m_bytes.isEmpty(); }
    void close() { m_bytes.clear(); }
    const QString &path() const { return m_path; }

    /// The layout that the first lines look like.
    CoordinateLayout likelyLayout() const;
    /// The last point, when nothing ends its line: the file may be whole all the same. Else empty.
    QString pointWithoutLineEnd() const;
    /// As the headings name the coordinates; nothing where they do not.
    std::optional<bool> isNorthingFirst() const;

    /// Reading begins at the first point.
    void begin(const CoordinateLayout &layout);
    /// The next line that is not empty.
    bool next(CoordinateLine &line);
    /// A guess, to make room by.
    qsizetype likelyPoints() const { return std::min(m_bytes.count('\n') + 1, m_bytes.size() / 16); }
    /// How much of the file was read, in thousandths.
    int progress() const { return m_bytes.isEmpty() ? 1000 : int(1000.0 * double(m_at) / double(m_bytes.size())); }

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
    QByteArrayView rest(QByteArrayView line, int index) const;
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
    QList<QByteArray> m_unquoted; // of this line
    QByteArrayView m_repeatedBytes;
    QString m_repeatedText;
};
