#pragma once

#include "coding/ui/codecompletion.h"
#include "uikit/rowmodel.h"

#include <QPointer>
#include <QTimer>

class CEdFcfDoc;
class CEditEx;
class GridView;
class QKeyEvent;
struct LineChoice;
struct PointDesk;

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
    CodeCompletion &completion() { return m_completion; }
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
    CodeCompletion m_completion;
    QWidget *m_page;
    RowModel m_codes;
    QPointer<GridView> m_list;
    QTimer m_hideTimer;
    bool m_completes = true; // not after a letter was taken away
};

/// For CodeChoice: those of the project, without the one that stands for no code.
QStringList proposedCodes(const CEdFcfDoc &codes);

/// A code that nobody knows is a typing mistake or a new one: the surveyor may add it to the list. False when that
/// failed, or he wants to correct it.
bool isCodeSettled(PointDesk &desk, const QString &title, const QString &code);

/// These points are about to get this code. Where a line of their old one runs through them, the surveyor says whether
/// they leave it when they are stored next.
void settleLinesOf(const PointDesk &desk, const QString &title, const QStringList &points, const QString &code);

/// The line being measured has another code than this point: a creek may begin here, a gate stands in the fence, a tree
/// beside it. A command is how the point joins either line; 0 leaves that to its code.
LineChoice askWayOfLine(const PointDesk &desk, const QString &title, const QString &code, int command = 0);
