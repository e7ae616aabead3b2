#pragma once

#include <QPoint>
#include <QString>

class Program;
class QWidget;

/// Steps for the hand that go through the window, as real taps do: they reach whatever is on top at their place, move
/// the focus, and open the key pad.
class Finger {
public:
    explicit Finger(Program &program) : m_program(program) { }

    /// Taps the button or field with this caption or label.
    Finger &touch(const QString &name);
    /// Types on the key pad, with one key for each character.
    Finger &keys(const QString &text);
    /// Taps the field, types on the key pad and closes it.
    Finger &fill(const QString &label, const QString &text) { return touch(label).keys(text).touch("Done"); }
    /// Drags the map from its centre.
    Finger &drag(QPoint way);

    /// Returns the visible button or field with this name, or nullptr. Those of the key pad come first.
    QWidget *find(const QString &name) const;
    void touchNow(const QWidget *widget, QPoint at) const;

private:
    Program &m_program;
};
