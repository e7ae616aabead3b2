#pragma once

#include <QList>
#include <QString>

/// What a measurement or a calculation has found, for the page that shows results: the few figures that matter most,
/// and the rest in groups.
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

    QList<Row> figures = {}; // shown large
    QList<Group> groups = {};

    /// Into the last group. What has no value is left out.
    void add(const QString &label, const QString &value);
    void addGroup(const QString &heading) { groups.append({heading}); }
    /// The first row with this label becomes one of the figures. The wording of a whole line, "Cut: %1", also does.
    void enlarge(const QString &wording);

    /// A report as the history keeps it: "Length: 12.500 m" is a row, an indented line has coordinates, a sentence
    /// with its full stop stands alone, and any other line begins a group. A first line that only repeats the page's
    /// title is left out.
    static ResultSheet ofReport(const QString &report, const QString &title = {});
    /// All of it in words, a line for each row.
    QString text() const;
};
