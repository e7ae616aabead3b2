#pragma once

#include <QString>

#include <functional>

class Program;

/// Steps for the hand by keys alone, as in a thick glove. Each key is held for a second. Keys that open, close or
/// measure something are struck twice, the second time as soon as the first strike has done its work.
class Glove {
public:
    explicit Glove(Program &program) : m_program(program) { }

    Glove &at(const QString &title);
    Glove &strike(Qt::Key key, const QString &text = {}, int times = 2);
    Glove &enter(int times = 2) { return strike(Qt::Key_Return, QStringLiteral("\r"), times); }
    /// Types into the field that has the focus.
    Glove &write(const QString &text);
    /// Presses Tab until the button or field with this caption or label has the focus.
    Glove &reach(const QString &name);
    Glove &press(const QString &caption) { return reach(caption).enter(); }
    Glove &fill(const QString &label, const QString &text) { return reach(label).write(text); }

private:
    using Events = QList<std::function<void()>>;
    void hold(Events &events, Qt::Key key, const QString &text) const;
    void play(Events events);
    Glove &act(const Events &events);

    Program &m_program;
    QString m_title;
    bool m_isPlaying = false;
};
