#pragma once

#include "uikit/rowmodel.h"

#include <QPointer>
#include <QTimer>

class CEdFcfDoc;
class CEditEx;
class GridView;
class QKeyEvent;

/// Completes a feature code while it is typed, and shows the list of codes below its field.
class CodeChoice : public QObject {
    Q_OBJECT
public:
    /// `edit` is the field. The list covers whatever lies below it in `page`.
    CodeChoice(CEditEx *edit, QWidget *page);

    /// An entry may explain its code after a comma, as in "TREE,Oak tree". Only the code goes into the field.
    void setCodes(const QStringList &codes);
    bool isListShown() const;
    void hideList();
    /// Handles a key that was pressed in the field. Returns true if the list has used it.
    bool take(QKeyEvent *key);

signals:
    /// The code was typed or chosen.
    void changed(const QString &code);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void complete(const QString &typed);
    void choose(int row);
    void showList();

    CEditEx *m_edit;
    QWidget *m_page;
    RowModel m_codes;
    QPointer<GridView> m_list;
    QTimer m_hideTimer;
    bool m_completes = true; // false after Backspace or Delete
};

/// Returns the codes of the project for CodeChoice, without the entry that stands for no code.
QStringList proposedCodes(const CEdFcfDoc &codes);
