#pragma once

#include <QPoint>
#include <QString>

class Program;
class QWidget;

/// Steps for the hand that go through the window, as real taps do: they reach what lies on top at their place, move the
/// focus, and bring the key pad.
class Finger {
public:
    explicit Finger(Program &program) : m_program(program) { }

    /// The button or field of that caption or label.
    Finger &touch(const QString &name);
    /// On the key pad, one key for each character.
    Finger &keys(const QString &text);
    /// Taps the field, types on the key pad and puts it away.
    Finger &fill(const QString &label, const QString &text) { return touch(label).keys(text).touch("Done"); }
    /// From the middle of the map.
    Finger &drag(QPoint way);

    /// The topmost one that is in sight; null when there is none.
    QWidget *find(const QString &name) const;
    void touchNow(const QWidget *widget, QPoint at) const;

private:
    Program &m_program;
};
