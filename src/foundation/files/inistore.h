#pragma once

#include "foundation/failure.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// A settings file in memory: named groups of key=value lines. The usual order of calls:
///   read:  config_setIniFileName, config_openIniFile, config_loadAllGroups, the getters
///   write: config_setIniFileName, load the groups that are to be kept, the setters, config_openIniFileForWrite,
///          config_wrtAllGroupsToIniFile, config_closeFile
/// config_closeFile replaces the whole file on the disk and returns a Failure if that was not possible. Until then, the
/// old file stays. Names of groups are compared without regard to case, keys exactly.
class IniStore {
public:
    static inline const QString defaultFileName = QStringLiteral("Tarvesta.ini");

    /// An empty name means the default one.
    void config_setIniFileName(const QString &name);
    bool config_openIniFile();
    bool config_openIniFileForWrite();
    [[nodiscard]] std::optional<Failure> config_closeFile();
    /// Closes the file like config_closeFile, then forgets the groups and the file name.
    [[nodiscard]] std::optional<Failure> config_freeAll();

    bool config_loadAllGroups();
    /// Adds the group if it does not exist, and reads its lines if the file has any.
    bool config_loadGroup(const QString &group);
    /// Reads the lines of a group that exists in memory. Returns false if it does not.
    bool config_loadGroupTest(const QString &group);

    /// Returns an empty text if the value is missing.
    QString config_getItemValue(const QString &group, const QString &key) const;
    /// Returns one byte for each character; characters that Latin-1 lacks become question marks.
    QByteArray config_getItemCharValue(const QString &group, const QString &key) const;
    /// Returns 0 if the value is missing or no number.
    int config_getItemIntValue(const QString &group, const QString &key) const;
    /// Returns undefined if the value is missing or empty, and 0 if it is no number.
    double config_getItemDblValue(const QString &group, const QString &key) const;
    /// Returns -1 if the value is missing or empty, else 1 or 0.
    int config_getItemBoolValue(const QString &group, const QString &key) const;

    // The setters return false and change nothing if the line could not be read back. Examples are a line break in a
    // value, a '=' or ';' in a key, a key that looks like a group, and a ']' or ';' in the name of a group.
    bool config_setItemValue(const QString &group, const QString &key, const QString &value);
    bool config_setItemCharValue(const QString &group, const QString &key, const QByteArray &value);
    bool config_setItemIntValue(const QString &group, const QString &key, int value);
    bool config_setItemBoolValue(const QString &group, const QString &key, bool value);
    bool config_setItemDblValue(const QString &group, const QString &key, double value);

    /// Removes a group with all its lines. Returns false if there is none.
    bool removeGroup(const QString &group);

    bool config_wrtAllGroupsToIniFile();
    bool config_wrtGroupToIniFile(const QString &group);
    /// Returns all groups in the form of a file.
    QString text() const;

    /// Ends the file with a comment by which a complete file can be recognised.
    void writeEndMark();
    /// Returns whether the file that is open for reading ends with this comment.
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
