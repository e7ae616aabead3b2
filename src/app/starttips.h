#pragma once

#include <QStringList>

/// Returns the tips in a file, where they are separated by "~".
QStringList readStartTips(const QString &path);

/// Chooses the next tip. `number` is a program setting: the tip's number from 1, or -1 if the surveyor wants no more
/// tips.
class StartTips {
public:
    StartTips(const QStringList &tips, int &number) : m_tips(tips), m_number(number) { wrap(); }
    bool isOn() const { return m_number >= 1 && !m_tips.isEmpty(); }
    QString current() const { return m_tips.value(m_number - 1); }
    void next()
    {
        ++m_number;
        wrap();
    }
    void switchOff() { m_number = -1; }

private:
    void wrap()
    {
        if (m_number > m_tips.size())
            m_number = 1;
    }
    QStringList m_tips;
    int &m_number;
};
