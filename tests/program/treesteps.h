#pragma once

// Steps for the settings tree of the page on top.

#include "program.h"
#include "uikit/ui/lists/optiontree.h"

#include <QApplication>
#include <QComboBox>
#include <QTest>

/// Returns the row with this label below an open heading. The index is invalid if there is none.
inline QModelIndex rowInTree(Program &program, const QString &label)
{
    const COptionTree *tree = program.app.frame().pages().top()->findChild<COptionTree *>();
    if (!tree)
        return {};
    const QAbstractItemModel &rows = *tree->list()->model();
    for (const QModelIndex &row :
        rows.match(rows.index(0, 0), Qt::DisplayRole, label, -1, Qt::MatchExactly | Qt::MatchRecursive)) {
        if (tree->list()->isExpanded(row.parent()) && !tree->list()->visualRect(row).isEmpty())
            return row;
    }
    return {};
}

inline SurveyorHand &tapInTree(Program &program, const QString &label)
{
    return program.hand.until("the row " + label, [&program, label] {
        const QModelIndex row = rowInTree(program, label);
        if (!row.isValid())
            return false;
        OptionTreeList &list = *program.app.frame().pages().top()->findChild<COptionTree *>()->list();
        list.scrollTo(row);
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.valuePlace(list.visualRect(row)).center());
        return true;
    });
}

inline SurveyorHand &typeInTree(Program &program, const QString &label, const QString &text)
{
    return tapInTree(program, label).type(text).press(Qt::Key_Return);
}

inline SurveyorHand &selectInTree(Program &program, const QString &label, const QString &item)
{
    return tapInTree(program, label).until("the entry " + item, [item] {
        const QWidget *popup = QApplication::activePopupWidget();
        auto *choice = popup ? qobject_cast<QComboBox *>(popup->parentWidget()) : nullptr;
        const int index = choice ? choice->findText(item) : -1;
        if (index < 0)
            return false;
        choice->hidePopup();
        choice->setCurrentIndex(index);
        emit choice->activated(index);
        return true;
    });
}
