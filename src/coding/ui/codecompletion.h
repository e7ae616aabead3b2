#pragma once

#include <QHash>
#include <QObject>

class QLineEdit;

/// By code the fewest letters that the surveyor took for it.
using CodeLetters = QHash<QString, QString>;

/// Watches a field that completes codes and selects what it adds. Enter and Tab take that. A tap elsewhere does not,
/// and then the typed letters may be a new code.
class CodeCompletion : public QObject {
public:
    /// Borrowed.
    explicit CodeCompletion(QLineEdit &field);

    /// The surveyor says which of both he means, once for the same letters or more of them.
    void settle(const QString &title, CodeLetters &known);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QString openLetters() const;

    QLineEdit &m_field;
    QString m_letters; // with which the field was left
};
