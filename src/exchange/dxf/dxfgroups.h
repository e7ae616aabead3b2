#pragma once

#include "exchange/outcome.h"

#include <QIODevice>

#include <optional>
#include <string_view>

/// The groups of an ASCII DXF file one after the other: a line with a code, then a line with its value. The file is
/// read once, in pieces. After the first problem nothing more is read.
class DxfGroups {
public:
    enum Problem { None, Cancelled, Binary, CutShort, NoCode, NoNumber, Misplaced, TooManyLayers };

    DxfGroups(QIODevice &file, ExchangeProgress progress);

    /// The next group that is no comment. False after a problem; the end of the file is one.
    bool ReadGroup();
    int code() const { return m_code; }
    /// Without white space at its end; valid until the next group is read.
    std::string_view GetString() const { return m_value; }
    bool is(std::string_view keyword) const { return m_code == 0 && m_value == keyword; }
    /// A value that is no number is a problem.
    double number();
    int integer();

    /// Always false, to be returned.
    bool fail(Problem problem);
    Problem problem() const { return m_problem; }
    qint64 line() const { return m_line; }

private:
    std::optional<std::string_view> ReadLine();
    bool readMore();

    QIODevice &m_file;
    ExchangeProgress m_progress;
    QByteArray m_buffer;
    std::size_t m_begin = 0, m_end = 0; // what is not read yet
    qint64 m_line = 0;
    int m_code = 0;
    std::string_view m_value;
    Problem m_problem = None;
};
