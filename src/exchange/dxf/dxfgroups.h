#pragma once

#include "exchange/outcome.h"

#include <QIODevice>

#include <optional>
#include <string_view>

/// Reads the groups of an ASCII DXF file, each a line with a code and a line with a value. Reads the file once, in
/// pieces, and stops at the first problem.
class DxfGroups {
public:
    enum Problem { None, Cancelled, Binary, CutShort, NoCode, NoNumber, Misplaced, TooManyLayers };

    DxfGroups(QIODevice &file, PercentCallback progress);

    /// Reads the next group that is not a comment. Returns false after a problem, such as the end of the file.
    bool ReadGroup();
    int code() const { return m_code; }
    /// Returns the value without white space at its end. It is valid until the next group is read.
    std::string_view GetString() const { return m_value; }
    bool is(std::string_view keyword) const { return m_code == 0 && m_value == keyword; }
    /// Returns the value as a number. Any other value is a problem and returns 0; the same holds for integer().
    double number();
    int integer();

    /// Stores the problem, unless there was one before. Returns false, so that callers can return the result.
    bool fail(Problem problem);
    Problem problem() const { return m_problem; }
    qint64 line() const { return m_line; }

private:
    std::optional<std::string_view> ReadLine();
    bool readMore();

    QIODevice &m_file;
    PercentCallback m_progress;
    QByteArray m_buffer;
    std::size_t m_begin = 0, m_end = 0; // the part of the buffer that has not been read
    qint64 m_line = 0;
    int m_code = 0;
    std::string_view m_value;
    Problem m_problem = None;
};
