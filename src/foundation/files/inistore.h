#pragma once

#include "foundation/failure.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// A settings file in memory: named groups of key=value lines. The usual order of calls:
///   read:  config_setIniFileName, config_openIniFile, config_loadAllGroups, the getters
///   write: config_setIniFileName, load the groups that are to survive, the setters, config_openIniFileForWrite,
///          config_wrtAllGroupsToIniFile, config_closeFile, whose answer tells whether the file is safe
/// The file on the disk is replaced as a whole when it is closed after writing; until then, and if anything goes
/// wrong, the old one stays. Group names match without regard to case, keys exactly.
class IniStore {
public:
    static inline const QString defaultFileName = QStringLiteral("Tarvesta.ini");

    /// An empty name stands for the default one.
    void config_setIniFileName(const QString &name);
    bool config_openIniFile();
    bool config_openIniFileForWrite();
    [[nodiscard]] std::optional<Failure> config_closeFile();
    /// Closes the file like config_closeFile, then forgets the groups and the file name.
    [[nodiscard]] std::optional<Failure> config_freeAll();

    bool config_loadAllGroups();
    /// Makes sure that the group exists and reads its lines, if the file has any.
    bool config_loadGroup(const QString &group);
    /// Reads the lines of a group that is in memory; false when it is not.
    bool config_loadGroupTest(const QString &group);

    /// Empty when missing.
    QString config_getItemValue(const QString &group, const QString &key) const;
    /// One byte a character; what Latin-1 does not have becomes a question mark.
    QByteArray config_getItemCharValue(const QString &group, const QString &key) const;
    /// 0 when missing or no number.
    int config_getItemIntValue(const QString &group, const QString &key) const;
    /// Undefined when missing or empty, 0 when no number.
    double config_getItemDblValue(const QString &group, const QString &key) const;
    /// -1 when missing or empty, else 1 or 0.
    int config_getItemBoolValue(const QString &group, const QString &key) const;

    // The setters refuse (false, nothing changes) what could not be read back: a line break in a value,
    // a '=', ';' or line break in a key, a key that looks like a group, a ']' or line break in a group's name.
    bool config_setItemValue(const QString &group, const QString &key, const QString &value);
    bool config_setItemCharValue(const QString &group, const QString &key, const QByteArray &value);
    bool config_setItemIntValue(const QString &group, const QString &key, int value);
    bool config_setItemBoolValue(const QString &group, const QString &key, bool value);
    bool config_setItemDblValue(const QString &group, const QString &key, double value);

    bool config_wrtAllGroupsToIniFile();
    bool config_wrtGroupToIniFile(const QString &group);
    /// All groups as a file has them.
    QString text() const;

    /// Closes what was written with a remark, by which a file that was cut short can be told.
    void writeEndMark();
    /// The file that is open for reading ends with that remark.
    bool hasEndMark() const;

private:
    struct Line {
        QString key; // empty for a line without '='
        QString value;
    };
    struct Group {
        QString name;
        std::vector<Line> lines;
    };
    enum class Mode { Closed, Reading, Writing };
    static inline const QString endMark = QStringLiteral("; End");

    QString path() const;
    Group *find(const QString &name);
    const Group *find(const QString &name) const;
    Group &findOrCreate(const QString &name);
    const Line *findLine(const QString &group, const QString &key) const;
    void readSection(const QString &name, Group &group) const;
    static QString textOf(const Group &group);

    QString m_fileName;
    std::vector<Group> m_groups;
    Mode m_mode = Mode::Closed;
    QStringList m_input;
    QString m_output;
};
