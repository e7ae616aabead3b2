#pragma once

#include <QStringList>

/// The tips of a file, which are parted by the sign "~".
QStringList readStartTips(const QString &path);

/// Which tip comes next; its number is a program setting that counts from 1, and -1 stands for no more tips.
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
