#pragma once

#include "coding/figures.h"

/// The line button that goes on with a line which is drawn already.
int modeOfLine(const figure_rec &line);

/// What goes on from one typed point to the next: its code, and for each code the line that was begun with it. The line
/// that is being measured knows nothing of these.
class TypedLines {
public:
    /// Borrowed.
    explicit TypedLines(const CFigures &figures) : m_figures(figures) { }

    const QString &code() const { return m_code; }
    /// As the last point of this code did; none where it stayed beside all lines, or there was none.
    LineJoin joinWith(const QString &code) const;
    /// The point is stored with this code, and has joined a line like this.
    void goOnFrom(const QString &point, const QString &code, const LineJoin &join);
    /// The project remembers them until it opens again: that of the next point, or 0, then the others.
    QList<int> toRemember() const;
    void takeUp(const QList<int> &figures);
    void clear();

private:
    struct Line {
        int command;
        int figure;
        VertexId end; // by which it is known after it was cut or turned round
    };
    const figure_rec *figureOf(const Line &line) const;

    const CFigures &m_figures;
    QString m_code;
    QHash<QString, Line> m_lines; // by the keys of their codes
};
