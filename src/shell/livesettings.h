#pragma once

#include "foundation/files/inistore.h"
#include "project/settings/programsettings.h"

#include <QObject>

/// The program's settings in force. Read a value where it is used; to change one, change it here and save.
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

    /// A subject's own groups in the file: read now, and written with each save for as long as the owner lives.
    void addGroups(QObject *owner, const std::function<void(IniStore &)> &read, WriteGroups write);

    /// Writes the file and puts the values in force. False: they will not outlast the run. The surveyor is told why,
    /// once until it works again.
    bool save();
    /// For a surveyor who asked to save: he is told of a failure even if he was told before.
    bool saveOnRequest();
    /// Only writes the file, for a change that nobody has to follow.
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
    /// The file is being written.
    void writing(IniStore &file);

private:
    QString m_file;
    ProgramSettings m_values;
    bool m_isFailureReported = false;
};
