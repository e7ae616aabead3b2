#pragma once

#include <QList>
#include <QString>

/// The results of a measurement or a calculation, as the result page shows them: the few most important figures, and
/// the rest in groups.
struct ResultSheet {
    enum Verdict { Unjudged, Good, Bad };
    struct Row {
        QString label;
        QString value;
        QString limit = {};
        Verdict verdict = Unjudged;
    };
    struct Group {
        QString heading;
        QList<Row> rows = {};
    };

    QList<Row> figures = {}; // the main results, shown in large type
    QList<Group> groups = {};

    /// Adds a row to the last group, unless `value` is empty.
    void add(const QString &label, const QString &value);
    void addGroup(const QString &heading) { groups.append({heading}); }
    /// Moves the first row with this label to the figures. `wording` may also be the text of a whole line, such as
    /// "Cut: %1", of which the part before the colon is the label.
    void enlarge(const QString &wording);

    /// Parses a report as the history stores it: "Length: 12.500 m" is a row, an indented line contains coordinates, a
    /// sentence with its full stop stands alone, and any other line starts a group. A first line that repeats `title`
    /// is left out.
    static ResultSheet ofReport(const QString &report, const QString &title = {});
    /// Returns the whole sheet as text, with one line for each row and heading.
    QString text() const;
};
