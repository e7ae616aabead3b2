#include "exchange/dxf/dxfgroups.h"

#include <charconv>
#include <cmath>
#include <cstring>

namespace {

constexpr qsizetype bufferSize = 1 << 18; // bytes; longer lines are refused
constexpr int commentCode = 999;
constexpr double largestNumber = 1e12; // beyond it a double no longer holds tenths of a millimetre

template <class Number> bool parse(std::string_view text, Number &number)
{
    while (!text.empty() && (text.front() == ' ' || text.front() == '\t'))
        text.remove_prefix(1);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

} // namespace

DxfGroups::DxfGroups(QIODevice &file, PercentCallback progress)
    : m_file(file),
      m_progress(std::move(progress)),
      m_buffer(bufferSize, Qt::Uninitialized)
{
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    readMore();
    const std::string_view start(m_buffer.constData(), m_end);
    if (start.starts_with("AutoCAD Binary DXF"))
        fail(Binary);
    if (start.starts_with(byteOrderMark))
        m_begin = byteOrderMark.size();
}

bool DxfGroups::fail(Problem problem)
{
    if (m_problem == None)
        m_problem = problem;
    return false;
}

bool DxfGroups::readMore()
{
    if (m_progress && !m_progress(int(m_file.pos() * 100 / std::max<qint64>(m_file.size(), 1))))
        return fail(Cancelled);
    char *buffer = m_buffer.data();
    m_end -= m_begin;
    std::memmove(buffer, buffer + std::exchange(m_begin, 0), m_end);
    if (m_end == bufferSize)
        return fail(NoCode);
    const qint64 count = m_file.read(buffer + m_end, bufferSize - qint64(m_end));
    m_end += std::size_t(std::max<qint64>(count, 0));
    return count > 0;
}

std::optional<std::string_view> DxfGroups::ReadLine()
{
    ++m_line;
    const auto rest = [this] { return std::string_view(m_buffer.constData() + m_begin, m_end - m_begin); };
    std::size_t length = rest().find('\n');
    while (length == std::string_view::npos && readMore())
        length = rest().find('\n');
    if (m_problem != None || m_begin == m_end)
        return std::nullopt;
    std::string_view line = rest().substr(0, length);
    m_begin = std::min(m_begin + line.size() + 1, m_end);
    // This also removes character 26, with which old files end.
    while (!line.empty() && uchar(line.back()) <= ' ')
        line.remove_suffix(1);
    return line;
}

bool DxfGroups::ReadGroup()
{
    do {
        const auto code = m_problem == None ? ReadLine() : std::nullopt;
        if (code && !parse(*code, m_code))
            return fail(NoCode);
        const auto value = code ? ReadLine() : std::nullopt;
        if (!value)
            return fail(CutShort);
        m_value = *value;
    } while (m_code == commentCode);
    return true;
}

double DxfGroups::number()
{
    double value = 0;
    return (parse(m_value, value) && std::abs(value) <= largestNumber) || fail(NoNumber) ? value : 0;
}

int DxfGroups::integer()
{
    qint16 value = 0; // all integers that are used here have 16 bits
    return parse(m_value, value) || fail(NoNumber) ? value : 0;
}
