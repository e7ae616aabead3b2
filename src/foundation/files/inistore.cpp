#include "foundation/files/inistore.h"

#include "foundation/files/filetext.h"
#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"
#include "foundation/portabletext.h"
#include "foundation/undefined.h"

#include <QFile>

#include <algorithm>

namespace {

bool hasLineBreak(const QString &text)
{
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c == '\n' || c == '\r' || c.isNull(); });
}

bool isSection(const QString &line) { return line.startsWith('['); }

QString sectionName(const QString &line) { return line.mid(1, std::max<qsizetype>(0, line.size() - 2)); }

// Returns the end of a quoted value, or -1 if the value is not quoted. It is the last quotation mark that is followed
// by nothing but blanks or a comment, so that the value itself may contain quotation marks and semicolons.
qsizetype endOfQuoted(const QString &text, qsizetype start)
{
    if (start >= text.size() || text[start] != '"')
        return -1;
    for (qsizetype end = text.size() - 1; end > start; --end) {
        if (text[end] != '"')
            continue;
        const QString rest = text.mid(end + 1).trimmed();
        if (rest.isEmpty() || rest.startsWith(';'))
            return end;
    }
    return -1;
}

QString withoutRemark(const QString &text)
{
    const qsizetype remark = text.indexOf(';');
    return str_whitespaceChop(remark < 0 ? text : text.left(remark));
}

bool needsQuotes(const QString &value)
{
    return value.contains(';') || value.startsWith('"') || value != str_whitespaceChop(value);
}

} // namespace

void IniStore::config_setIniFileName(const QString &name) { m_fileName = name; }

QString IniStore::path() const { return m_fileName.isEmpty() ? defaultFileName : m_fileName; }

bool IniStore::config_openIniFile()
{
    if (config_closeFile())
        return false;
    const std::optional<QByteArray> bytes = readSmallFile(path());
    if (!bytes)
        return false;
    // A power cut can leave zeros in a file.
    m_input = textFromFile(QByteArray(*bytes).replace('\0', QByteArrayView())).split('\n');
    m_mode = Mode::Reading;
    return true;
}

bool IniStore::config_openIniFileForWrite()
{
    if (config_closeFile())
        return false;
    m_mode = Mode::Writing;
    return true;
}

std::optional<Failure> IniStore::config_closeFile()
{
    const Mode mode = std::exchange(m_mode, Mode::Closed);
    m_input.clear();
    const QString output = std::exchange(m_output, {});
    return mode == Mode::Writing ? writeWholeFile(path(), textForFile(output)) : std::nullopt;
}

std::optional<Failure> IniStore::config_freeAll()
{
    auto failure = config_closeFile();
    m_groups.clear();
    m_fileName.clear();
    return failure;
}

IniStore::Group *IniStore::find(const QString &name)
{
    const auto found = std::find_if(m_groups.begin(), m_groups.end(),
        [&](const Group &group) { return group.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == m_groups.end() ? nullptr : &*found;
}

const IniStore::Group *IniStore::find(const QString &name) const { return const_cast<IniStore *>(this)->find(name); }

IniStore::Group &IniStore::findOrCreate(const QString &name)
{
    if (Group *group = find(name))
        return *group;
    return m_groups.emplace_back(Group{name, {}});
}

// Reads the lines of every section of this name into the group; a key that occurs again replaces the earlier line.
void IniStore::readSection(const QString &name, Group &group) const
{
    bool isInside = false;
    for (const QString &raw : m_input) {
        const QString line = str_whitespaceChop(raw.endsWith('\r') ? raw.chopped(1) : raw);
        if (isSection(line)) {
            isInside = sectionName(withoutRemark(line)).compare(name, Qt::CaseInsensitive) == 0;
            continue;
        }
        if (!isInside)
            continue;
        const qsizetype equals = line.indexOf('=');
        const qsizetype remark = line.indexOf(';');
        if (equals < 0 || (remark >= 0 && remark < equals)) {
            if (const QString text = withoutRemark(line); !text.isEmpty())
                group.lines.push_back({{}, text});
            continue;
        }
        const qsizetype end = endOfQuoted(line, equals + 1);
        const QString key = str_whitespaceChop(line.left(equals));
        const QString value = end < 0 ? withoutRemark(line.mid(equals + 1)) : line.mid(equals + 2, end - equals - 2);
        const auto old = std::find_if(
            group.lines.begin(), group.lines.end(), [&](const Line &present) { return present.key == key; });
        if (key.isEmpty() || old == group.lines.end())
            group.lines.push_back({key, key.isEmpty() ? '=' + value : value});
        else
            old->value = value;
    }
}

bool IniStore::config_loadAllGroups()
{
    if (m_mode != Mode::Reading)
        return false;
    QStringList names;
    for (const QString &raw : std::as_const(m_input))
        if (const QString line = withoutRemark(raw); isSection(line))
            if (const QString name = sectionName(line); !names.contains(name, Qt::CaseInsensitive))
                names << name;
    for (const QString &name : std::as_const(names))
        readSection(name, findOrCreate(name));
    return true;
}

bool IniStore::config_loadGroup(const QString &group)
{
    if (m_mode != Mode::Reading)
        return false;
    readSection(group, findOrCreate(group));
    return true;
}

bool IniStore::config_loadGroupTest(const QString &group)
{
    Group *present = find(group);
    if (m_mode != Mode::Reading || !present)
        return false;
    readSection(group, *present);
    return true;
}

const IniStore::Line *IniStore::findLine(const QString &group, const QString &key) const
{
    const Group *present = find(group);
    if (!present || key.isEmpty())
        return nullptr;
    const auto found
        = std::find_if(present->lines.begin(), present->lines.end(), [&](const Line &line) { return line.key == key; });
    return found == present->lines.end() ? nullptr : &*found;
}

QString IniStore::config_getItemValue(const QString &group, const QString &key) const
{
    const Line *line = findLine(group, key);
    return line ? line->value : QString();
}

QByteArray IniStore::config_getItemCharValue(const QString &group, const QString &key) const
{
    return config_getItemValue(group, key).toLatin1();
}

int IniStore::config_getItemIntValue(const QString &group, const QString &key) const
{
    return tatoi(config_getItemValue(group, key));
}

double IniStore::config_getItemDblValue(const QString &group, const QString &key) const
{
    const QString value = config_getItemValue(group, key);
    if (value.isEmpty())
        return undefined;
    const double number = tatof(value);
    // Only this one number means a missing value here, because settings contain frequencies and other large numbers.
    return number == storedUndefined ? undefined : number;
}

int IniStore::config_getItemBoolValue(const QString &group, const QString &key) const
{
    const QString value = config_getItemValue(group, key);
    if (value.isEmpty())
        return -1;
    static const QStringList yes = {"YES", "ON", "OK", "TRUE"};
    return yes.contains(value, Qt::CaseInsensitive) || value.contains(QLatin1String("OKAY")) ? 1 : 0;
}

bool IniStore::config_setItemValue(const QString &group, const QString &key, const QString &value)
{
    if (hasLineBreak(group) || group.contains(']') || group.contains(';'))
        return false;
    if (key.isEmpty() || key != str_whitespaceChop(key) || hasLineBreak(key) || key.contains('=') || key.contains(';')
        || isSection(key) || hasLineBreak(value))
        return false;
    Group &present = findOrCreate(group);
    for (Line &line : present.lines) {
        if (line.key == key) {
            line.value = value;
            return true;
        }
    }
    present.lines.push_back({key, value});
    return true;
}

bool IniStore::config_setItemCharValue(const QString &group, const QString &key, const QByteArray &value)
{
    return config_setItemValue(group, key, QString::fromLatin1(value));
}

bool IniStore::config_setItemIntValue(const QString &group, const QString &key, int value)
{
    return config_setItemValue(group, key, QString::number(value));
}

bool IniStore::config_setItemBoolValue(const QString &group, const QString &key, bool value)
{
    return config_setItemValue(group, key, value ? QStringLiteral("YES") : QStringLiteral("NO"));
}

bool IniStore::config_setItemDblValue(const QString &group, const QString &key, double value)
{
    return config_setItemValue(group, key, QString::number(toStored(value), 'f', 10));
}

bool IniStore::removeGroup(const QString &group)
{
    return std::erase_if(m_groups, [&](const Group &each) {
        return each.name.compare(group, Qt::CaseInsensitive) == 0;
    }) > 0;
}

QString IniStore::textOf(const Group &group)
{
    QString text = '[' + group.name + "]\n";
    for (const Line &line : group.lines) {
        if (!line.key.isEmpty())
            text += line.key + '=';
        text += !line.key.isEmpty() && needsQuotes(line.value) ? '"' + line.value + '"' : line.value;
        text += '\n';
    }
    return text + '\n';
}

QString IniStore::text() const
{
    QString text;
    for (const Group &group : m_groups)
        text += textOf(group);
    return text;
}

bool IniStore::config_wrtAllGroupsToIniFile()
{
    if (m_mode != Mode::Writing || m_groups.empty())
        return false;
    m_output += text();
    return true;
}

void IniStore::writeEndMark()
{
    if (m_mode == Mode::Writing)
        m_output += endMark + '\n';
}

bool IniStore::hasEndMark() const
{
    const auto last
        = std::find_if(m_input.rbegin(), m_input.rend(), [](const QString &line) { return !line.trimmed().isEmpty(); });
    return last != m_input.rend() && last->trimmed() == endMark;
}

bool IniStore::config_wrtGroupToIniFile(const QString &group)
{
    const Group *present = find(group);
    if (m_mode != Mode::Writing || !present)
        return false;
    m_output += textOf(*present);
    return true;
}
