#include "exchange/points/coordinatefile.h"

#include "foundation/text.h"
#include "kit/table/codepage.h"
#include "text_job_ui.h"

#include <QFile>
#include <QFileInfo>
#include <QStringDecoder>

#include <algorithm>
#include <charconv>
#include <cstring>

namespace {

constexpr qsizetype maxLineLength = 999;
constexpr qint64 maxFileSize = 2000000000;
constexpr int linesExamined = 50;
constexpr double maxCoordinate = 99999999; // larger numbers mean a missing value in files and records

bool isBlank(char letter) { return letter == ' ' || letter == '\t'; }

QByteArrayView trimmed(QByteArrayView text)
{
    while (!text.isEmpty() && isBlank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && isBlank(text.back()))
        text.chop(1);
    return text;
}

/// Returns the value of a plain decimal number; nullopt for any other text, such as a number with an exponent.
std::optional<double> numberFrom(QByteArrayView text)
{
    text = trimmed(text);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text = text.sliced(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value, std::chars_format::fixed);
    const bool isPlain = !text.isEmpty() && (text.back() == '.' || (text.back() >= '0' && text.back() <= '9'));
    return error == std::errc() && end == text.end() && isPlain ? std::optional(value) : std::nullopt;
}

double valueOf(QByteArrayView text) { return fromStored(numberFrom(text).value_or(undefined)); }

bool isInteger(QByteArrayView text)
{
    if (!text.isEmpty() && text.front() == '-')
        text = text.sliced(1);
    return !text.isEmpty()
        && std::all_of(text.begin(), text.end(), [](char digit) { return digit >= '0' && digit <= '9'; });
}

bool hasDecimalComma(QByteArrayView text)
{
    const qsizetype comma = text.indexOf(',');
    return comma > 0 && isInteger(text.first(comma)) && isInteger(text.sliced(comma + 1));
}

/// Returns whether the field can be a coordinate. A missing one may be empty, a point or a dash.
bool isCoordinate(QByteArrayView text) { return text.isEmpty() || text == "." || text == "-" || numberFrom(text); }

bool startsLikeNumber(QByteArrayView text)
{
    text = trimmed(text);
    while (!text.isEmpty() && (text.front() == '+' || text.front() == '-' || text.front() == '.'))
        text = text.sliced(1);
    return !text.isEmpty() && text.front() >= '0' && text.front() <= '9';
}

/// Returns whether the text is a number, including forms such as 5.656.146,103. These cannot be imported, but must be
/// recognised so that the message to the surveyor shows them whole.
bool isNumberOfAnyKind(QByteArrayView text)
{
    return numberFrom(text) || hasDecimalComma(trimmed(text).toByteArray().replace('.', QByteArrayView()));
}

/// Converts the decimal commas of a spreadsheet, which then separates the fields by semicolons or tabs
/// (1;5,25;6,5;7,1;OAK), to decimal points. Semicolons become commas. Names, codes and notes stay as they are.
QByteArray withDecimalPoints(const QByteArray &bytes, char separator)
{
    QByteArray result;
    result.reserve(bytes.size() + bytes.size() / 16);
    qsizetype start = 0;
    int column = 0;
    const auto isText = [&column] { return column == 0 || column == 4 || column == 5; };
    for (qsizetype at = 0; at <= bytes.size(); ++at) {
        const char letter = at < bytes.size() ? bytes[at] : '\n';
        if (letter != separator && letter != '\n' && letter != '\r')
            continue;
        QByteArray field = bytes.sliced(start, at - start);
        const bool isQuoted = field.startsWith('"');
        if (letter == separator && isQuoted && field.count('"') % 2 == 1)
            continue; // the separator is inside quotes
        if (!isText() && hasDecimalComma(trimmed(field)))
            field.replace(',', '.');
        else if (separator == ';' && field.contains(',') && !isQuoted)
            field = '"' + field.replace("\"", "\"\"") + '"';
        result += field;
        if (at < bytes.size())
            result += letter == ';' ? ',' : letter;
        column = letter == separator ? column + 1 : 0;
        start = at + 1;
    }
    return result;
}

} // namespace

std::optional<Failure> CoordinateFile::refuse(int text, qint64 at) const
{
    const qint64 line = 1 + std::count(m_bytes.begin(), m_bytes.begin() + at, '\n');
    return Failure{CLoadStr(text).arg(QFileInfo(m_path).fileName()).arg(line)};
}

std::optional<Failure> CoordinateFile::open(const QString &path)
{
    m_path = path;
    m_bytes.clear();
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Failure{CLoadStr(text::CoordinateFileNotRead).arg(path, file.errorString())};
    if (file.size() > maxFileSize)
        return Failure{CLoadStr(text::CoordinateFileTooLarge).arg(path)};
    m_bytes = file.readAll();
    if (file.error() != QFileDevice::NoError)
        return Failure{CLoadStr(text::CoordinateFileNotRead).arg(path, file.errorString())};
    auto failure = checkText();
    if (!failure && hasSemicolons())
        m_bytes = withDecimalPoints(m_bytes, ';');
    m_isTabbed = !failure && hasTabbedFields();
    if (m_isTabbed)
        m_bytes = withDecimalPoints(m_bytes, '\t');
    if (!failure)
        failure = checkForm();
    if (failure)
        m_bytes.clear();
    begin(likelyLayout());
    return failure;
}

std::optional<Failure> CoordinateFile::checkText()
{
    const bool isWide = m_bytes.startsWith("\xFF\xFE") || m_bytes.startsWith("\xFE\xFF");
    if (isWide) {
        QStringDecoder decoder(QStringDecoder::Utf16);
        const QString wide = decoder.decode(m_bytes);
        m_bytes = wide.toUtf8();
    } else if (m_bytes.startsWith("\xEF\xBB\xBF")) {
        m_bytes.remove(0, 3);
    }
    if (m_bytes.endsWith('\x1A')) // Ctrl+Z, the end of a text on old systems
        m_bytes.chop(1);
    if (QByteArrayView(m_bytes).trimmed().isEmpty())
        return Failure{CLoadStr(text::CoordinateFileEmpty).arg(QFileInfo(m_path).fileName())};
    if (const void *zero = std::memchr(m_bytes.constData(), 0, std::size_t(m_bytes.size())))
        return refuse(text::CoordinateFileNoText, static_cast<const char *>(zero) - m_bytes.constData());
    m_isUtf8 = isUtf8(m_bytes);
    if (m_isUtf8)
        return std::nullopt;
    // In Western words, accented letters are rarely neighbours. Four of them in a row mean another alphabet.
    int run = 0;
    for (qsizetype at = 0; at < m_bytes.size(); ++at) {
        const uchar letter = uchar(m_bytes[at]);
        run = letter >= 0x80 ? run + 1 : 0;
        const bool isUnknown = letter == 0x81 || letter == 0x8D || letter == 0x8F || letter == 0x90 || letter == 0x9D;
        if (run == 4 || isUnknown)
            return refuse(text::CoordinateFileForeignLetters, at);
    }
    return std::nullopt;
}

bool CoordinateFile::hasSemicolons() const
{
    CoordinateFile lines;
    lines.m_bytes = m_bytes;
    for (int i = 0; i < linesExamined && lines.m_at < m_bytes.size(); ++i) {
        const QByteArrayView line = lines.readLine();
        const QList<QByteArray> fields = line.first(std::min(line.size(), maxLineLength)).toByteArray().split(';');
        if (fields.size() > 2 && !fields[0].contains(',') && isNumberOfAnyKind(fields[1])
            && isNumberOfAnyKind(fields[2]))
            return true;
    }
    return false;
}

/// Returns whether most points are in tabbed columns, as spreadsheets write them: exactly one tab separates two fields,
/// which may be empty or contain blanks.
bool CoordinateFile::hasTabbedFields() const
{
    CoordinateFile lines;
    lines.m_bytes = m_bytes;
    int tabbed = 0, others = 0;
    for (int i = 0; i < linesExamined && lines.m_at < m_bytes.size(); ++i) {
        const QByteArrayView line = lines.readLine();
        if (line.size() > maxLineLength)
            continue;
        const auto isPoint = [&](bool isTabbed) {
            lines.m_isTabbed = isTabbed;
            lines.split(line, ' ');
            return isNumberOfAnyKind(lines.field(1)) && isNumberOfAnyKind(lines.field(2));
        };
        if (isPoint(true))
            ++tabbed;
        else if (isPoint(false))
            ++others;
    }
    return tabbed > others;
}

std::optional<Failure> CoordinateFile::checkForm() const
{
    CoordinateFile lines;
    lines.m_bytes = m_bytes;
    lines.m_isTabbed = m_isTabbed;
    for (int i = 0; i < linesExamined && lines.m_at < m_bytes.size(); ++i) {
        const qsizetype start = lines.m_at;
        const QByteArrayView line = lines.readLine();
        if (line.size() > maxLineLength)
            continue;
        lines.split(line, ' ');
        if (hasDecimalComma(trimmed(lines.field(1))) && hasDecimalComma(trimmed(lines.field(2))))
            return refuse(text::CoordinateFileDecimalCommas, start);
    }
    return std::nullopt;
}

CoordinateLayout CoordinateFile::likelyLayout() const
{
    CoordinateFile lines;
    lines.m_bytes = m_bytes;
    lines.m_isTabbed = m_isTabbed;
    int byComma = 0, byBlank = 0, longLines = 0, count = 0;
    bool hasHeadings = false;
    while (count < linesExamined && lines.m_at < m_bytes.size()) {
        const QByteArrayView line = lines.readLine();
        if (line.size() > maxLineLength || trimmed(line).isEmpty())
            continue;
        // A first line whose numbers cannot be read is a point and not a heading. It is left out, and the surveyor is
        // told.
        bool hasNumbers = false;
        const auto isPoint = [&](char separator) {
            lines.split(line, separator);
            hasNumbers = hasNumbers || (startsLikeNumber(lines.field(1)) && startsLikeNumber(lines.field(2)));
            return numberFrom(lines.field(2)) && (separator == ',' || numberFrom(lines.field(1)));
        };
        const bool isBlankPoint = isPoint(' ');
        const bool isLongTabbed = m_isTabbed && lines.m_count >= maxFields - 1;
        const bool isLongBlank = !m_isTabbed && lines.m_count == maxFields
            && std::all_of(lines.m_fields + 6, std::end(lines.m_fields), isCoordinate);
        const bool isCommaPoint = isPoint(',');
        // The line may have only a GNSS position.
        hasNumbers = hasNumbers || (startsLikeNumber(lines.field(6)) && startsLikeNumber(lines.field(7)));
        byComma += isCommaPoint;
        byBlank += isBlankPoint && !isCommaPoint;
        longLines += lines.m_count >= maxFields - 1 || isLongTabbed || isLongBlank;
        if (count++ == 0)
            hasHeadings = !isCommaPoint && !isBlankPoint && !hasNumbers;
    }
    const bool isLong = longLines > (count - hasHeadings) / 2;
    CoordinateLayout layout;
    layout.separator = byBlank > byComma ? ' ' : ',';
    layout.line = isLong ? PointLine::Long : PointLine::Short;
    layout.hasHeadings = hasHeadings && count > 1;
    return layout;
}

QString CoordinateFile::pointWithoutLineEnd() const
{
    CoordinateFile last;
    last.m_bytes = m_bytes.sliced(1 + std::max(m_bytes.lastIndexOf('\n'), m_bytes.lastIndexOf('\r')));
    last.m_isUtf8 = m_isUtf8;
    last.m_isTabbed = m_isTabbed;
    last.m_layout = m_layout;
    CoordinateLine line;
    return last.next(line) ? line.point.name : QString();
}

QString CoordinateFile::firstWesternText() const
{
    const auto isLetterOfCodePage = [](char letter) { return uchar(letter) >= 0x80; };
    const auto isEnd = [](char letter) { return QByteArrayView(" ,;\t\r\n\"").contains(letter); };
    if (m_isUtf8)
        return {};
    const auto letter = std::ranges::find_if(m_bytes, isLetterOfCodePage);
    const auto begin = std::find_if(std::reverse_iterator(letter), m_bytes.rend(), isEnd).base();
    return fromWindows1252({begin, std::find_if(letter, m_bytes.end(), isEnd)});
}

std::optional<bool> CoordinateFile::isNorthingFirst() const
{
    const CoordinateLayout layout = likelyLayout();
    if (!layout.hasHeadings)
        return std::nullopt;
    CoordinateFile lines;
    lines.m_bytes = m_bytes;
    lines.m_isTabbed = m_isTabbed;
    lines.split(lines.readHeadings(), layout.separator);
    // Returns the letters at the start of a heading, so that N, N(m), Northing and Nord mean north, but Number does
    // not.
    const auto wordAt = [&](int index) {
        const QByteArray text = trimmed(lines.field(index)).toByteArray().toUpper();
        return text.first(std::ranges::find_if(text, [](char c) { return c < 'A' || c > 'Z'; }) - text.begin());
    };
    const auto isNorth = [](const QByteArray &word) { return word == "N" || word.startsWith("NOR"); };
    const auto isEast = [](const QByteArray &word) {
        return word == "E" || word == "O" || word.startsWith("EAS") || word.startsWith("EST") || word.startsWith("OST");
    };
    const QByteArray first = wordAt(1), second = wordAt(2);
    if (isNorth(first) && isEast(second))
        return true;
    return isEast(first) && isNorth(second) ? std::optional(false) : std::nullopt;
}

void CoordinateFile::begin(const CoordinateLayout &layout)
{
    m_layout = layout;
    m_at = 0;
    m_line = 0;
    m_repeatedBytes = {};
    if (layout.hasHeadings)
        readHeadings();
}

/// Reads the first line that is not empty.
QByteArrayView CoordinateFile::readHeadings()
{
    QByteArrayView line;
    while (m_at < m_bytes.size() && trimmed(line).isEmpty())
        line = readLine();
    return line.first(std::min(line.size(), maxLineLength));
}

// Returns the next line. It ends at \n, \r\n or a single \r, whichever comes first, because files put together from
// several sources mix them.
QByteArrayView CoordinateFile::readLine()
{
    const char *start = m_bytes.constData() + m_at, *end = m_bytes.constData() + m_bytes.size();
    const auto *stop = static_cast<const char *>(std::memchr(start, '\n', std::size_t(end - start)));
    if (!stop)
        stop = end;
    const auto *carriage = static_cast<const char *>(std::memchr(start, '\r', std::size_t(stop - start)));
    const QByteArrayView line(start, carriage ? carriage : stop);
    const char *next = !carriage || carriage + 1 == stop ? stop + 1 : carriage + 1;
    m_at = std::min(next, end) - m_bytes.constData();
    ++m_line;
    return line;
}

bool CoordinateFile::next(CoordinateLine &line)
{
    while (m_at < m_bytes.size()) {
        const QByteArrayView bytes = readLine();
        if (trimmed(bytes).isEmpty())
            continue;
        line = {};
        line.number = m_line;
        interpret(bytes, line);
        convertLengths(line);
        return true;
    }
    return false;
}

void CoordinateFile::convertLengths(CoordinateLine &line) const
{
    GnssPosition &position = line.position;
    for (double *length : {&line.point.x, &line.point.y, &line.point.z, &position.height, &position.northDeviation,
             &position.eastDeviation, &position.verticalDeviation})
        *length *= m_layout.lengthFactor;
}

// Reads a field in quotes, as spreadsheets write fields that contain a separator, and moves `at` past it. The result
// is valid until the next call of split().
QByteArrayView CoordinateFile::unquote(QByteArrayView line, qsizetype &at)
{
    QByteArray text;
    for (++at; at < line.size(); ++at) {
        if (line[at] != '"') {
            text += line[at];
        } else if (at + 1 < line.size() && line[at + 1] == '"') {
            text += '"';
            ++at;
        } else {
            ++at;
            break;
        }
    }
    m_unquoted.append(text);
    return m_unquoted.last();
}

void CoordinateFile::split(QByteArrayView line, char separator)
{
    const bool isByTab = separator == ' ' && m_isTabbed, isByBlank = separator == ' ' && !m_isTabbed;
    const auto isSeparator
        = [&](char letter) { return isByBlank ? isBlank(letter) : letter == (isByTab ? '\t' : ','); };
    m_count = 0;
    m_unquoted.clear();
    qsizetype at = 0;
    while (m_count < maxFields) {
        while (at < line.size() && isBlank(line[at]) && (isByBlank || !isSeparator(line[at])))
            ++at;
        if (at >= line.size() && (isByBlank || m_count == 0))
            break;
        qsizetype start = at;
        if (at < line.size() && line[at] == '"') {
            m_fields[m_count++] = unquote(line, at);
            start = at;
        } else {
            while (at < line.size() && !isSeparator(line[at]))
                ++at;
            m_fields[m_count++] = line.sliced(start, at - start);
        }
        while (at < line.size() && !isSeparator(line[at]))
            ++at;
        if (at >= line.size())
            break;
        ++at;
    }
}

/// Returns the line from this field to its end, including the separators, but without empty columns at the end. If the
/// field was in quotes, the other columns follow without their quotes.
QByteArrayView CoordinateFile::rest(QByteArrayView line, int index)
{
    const QByteArrayView from = field(index);
    if (from.data() >= line.data() && from.data() <= line.data() + line.size()) {
        QByteArrayView columns = trimmed(line.sliced(from.data() - line.data()));
        while (columns.endsWith(m_layout.separator))
            columns = trimmed(columns.chopped(1));
        return columns;
    }
    QByteArray columns = from.toByteArray();
    for (int i = index + 1; i < m_count; ++i)
        if (!trimmed(field(i)).isEmpty())
            columns.append(m_layout.separator).append(field(i));
    m_unquoted.append(columns);
    return m_unquoted.last();
}

void CoordinateFile::interpret(QByteArrayView line, CoordinateLine &result)
{
    const auto refuseLine = [&](int text, const QString &about) { result.problem = CLoadStr(text).arg(about); };
    if (line.size() > maxLineLength)
        return refuseLine(text::CoordinateLineTooLong, QString::number(line.size()));
    split(line, m_layout.separator);
    if (m_count < 3)
        return refuseLine(text::CoordinateLineTooShort, text(line.first(std::min<qsizetype>(line.size(), 40))));
    Pnt &point = result.point;
    point.name = text(trimmed(field(0)));
    const double first = valueOf(field(1)), second = valueOf(field(2));
    for (int i : {1, 2}) {
        const auto number = numberFrom(field(i));
        const bool isNeeded = m_layout.line == PointLine::Short;
        if (isNeeded && trimmed(field(i)).isEmpty())
            return void(result.problem = CLoadStr(text::CoordinateLineNoCoordinate));
        if (!number && (isNeeded || !isCoordinate(trimmed(field(i)))))
            return refuseLine(text::CoordinateLineNoNumber, text(field(i)));
        if (number && (*number >= maxCoordinate || *number < -maxCoordinate - 1))
            return refuseLine(text::CoordinateLineTooFar, text(field(i)));
    }
    point.y = m_layout.isNorthingFirst ? first : second;
    point.x = m_layout.isNorthingFirst ? second : first;

    // If the elevation is missing, the code may follow the coordinates directly.
    const QByteArrayView third = trimmed(field(3));
    const bool hasElevation = isCoordinate(third);
    if (!hasElevation && m_layout.separator != ' ' && !third.contains(':') && !trimmed(field(4)).isEmpty())
        return refuseLine(text::CoordinateLineNoNumber, text(third));
    point.z = hasElevation ? valueOf(third) : undefined;
    const int code = hasElevation ? 4 : 3;
    if (m_layout.line == PointLine::Short)
        return readCodeAndNote(rest(line, code), point);
    point.code = repeatedText(trimmed(field(code)));
    point.note = text(trimmed(field(code + 1)));
    readPosition(code + 2, result.position);
}

void CoordinateFile::readCodeAndNote(QByteArrayView bytes, Pnt &point)
{
    bytes = trimmed(bytes);
    const qsizetype colon = bytes.indexOf(':');
    if (colon <= 0) {
        point.code = repeatedText(bytes);
        return;
    }
    QByteArrayView code = bytes.first(colon);
    if (const qsizetype number = code.indexOf('~'); number >= 0)
        code = code.first(number);
    point.code = repeatedText(trimmed(code));
    point.note = text(trimmed(bytes.sliced(colon + 1)));
}

void CoordinateFile::readPosition(int first, GnssPosition &position) const
{
    position.latitude = valueOf(field(first));
    position.longitude = valueOf(field(first + 1));
    position.height = valueOf(field(first + 2));
    position.northDeviation = numberFrom(field(first + 3)).value_or(0);
    position.eastDeviation = numberFrom(field(first + 4)).value_or(0);
    position.verticalDeviation = numberFrom(field(first + 5)).value_or(0);
}

QString CoordinateFile::text(QByteArrayView bytes) const
{
    // The same name may be written with accents of their own.
    return m_isUtf8 ? QString::fromUtf8(bytes).normalized(QString::NormalizationForm_C) : fromWindows1252(bytes);
}

/// Returns the text of `bytes`. Neighbouring points often have the same code and then share one string, which saves
/// memory.
QString CoordinateFile::repeatedText(QByteArrayView bytes)
{
    if (bytes != m_repeatedBytes || bytes.isEmpty()) {
        m_repeatedText = text(bytes);
        m_repeatedBytes = m_unquoted.isEmpty() ? bytes : QByteArrayView();
    }
    return m_repeatedText;
}
