#pragma once

#include "foundation/files/inistore.h"
#include "project/settings/programsettings.h"

#include <QObject>

/// The program's current settings. Read a value where it is used. To change one, change it here and call save().
///     settings->staking.tolerance = 0.02;
///     settings.save();
class LiveSettings : public QObject {
    Q_OBJECT

public:
    explicit LiveSettings(const QString &file) : m_file(file) { }

    [[nodiscard]] std::optional<Failure> load() { return loadProgramSettings(m_file, m_values); }
    const QString &file() const { return m_file; }
    ProgramSettings &values() { return m_values; }
    ProgramSettings *operator->() { return &m_values; }
    const ProgramSettings *operator->() const { return &m_values; }

    /// Adds groups of a subject to the settings file. `read` is called at once if the file can be read, and `write`
    /// with each save as long as `owner` exists.
    void addGroups(QObject *owner, const std::function<void(IniStore &)> &read, WriteGroups write);

    /// Writes the file and emits changed(), so that the new values take effect. Returns false if the file could not be
    /// written: the changes then last only until the program ends. Of several failures in a row, only the first is
    /// reported to the surveyor.
    bool save();
    /// Like save(), but always reports a failure. For a surveyor who has asked to save.
    bool saveOnRequest();
    /// Writes the file without emitting changed().
    bool write();

    /// Calls `apply` now, and after each save that changed what `watched` returns, such as a tuple of some values.
    template <class Watched, class Apply> void follow(QObject *owner, Watched watched, Apply apply)
    {
        apply();
        connect(this, &LiveSettings::changed, owner, [this, watched, apply, last = watched(m_values)]() mutable {
            if (std::exchange(last, watched(m_values)) != watched(m_values))
                apply();
        });
    }

signals:
    void changed();
    void notSaved(const QString &reason);
    /// Emitted while the file is being written, so that subjects can add their groups.
    void writing(IniStore &file);

private:
    QString m_file;
    ProgramSettings m_values;
    bool m_isFailureReported = false;
};
