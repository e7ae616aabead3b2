#pragma once

#include <QString>

/// Decides whether profiles and tolerances may be changed. The mode is not saved; it is on whenever the program starts.
class AdminMode {
public:
    /// Borrows `password`, which is one of the settings.
    explicit AdminMode(const QString &password, bool isOn = true) : m_password(password), m_isOn(isOn) { }

    bool IsAdminMode() const { return m_isOn; }
    /// Switches the mode on when the entry is the password, in any letter case. Returns the mode.
    bool EnterAdminMode(const QString &entry)
    {
        m_isOn = m_isOn || entry.compare(m_password, Qt::CaseInsensitive) == 0;
        return m_isOn;
    }

private:
    const QString &m_password;
    bool m_isOn;
};
