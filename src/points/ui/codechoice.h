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
    /// The list covers what lies below the field in `page`.
    CodeChoice(CEditEx *edit, QWidget *page);

    /// An entry may tell the meaning after a comma, as in "TREE,Oak tree"; only the code goes into the field.
    void setCodes(const QStringList &codes);
    bool isListShown() const;
    void hideList();
    /// True when the key was for the list.
    bool take(QKeyEvent *key);

signals:
    /// Typed or chosen.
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
    bool m_completes = true; // not after a letter was taken away
};

/// For CodeChoice: those of the project, without the one that stands for no code.
QStringList proposedCodes(const CEdFcfDoc &codes);
