#pragma once

#include "coordsys/geocscollection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "units/surveyutility.h"

class ButtonGrid;
class GridView;

/// The surveyor's list of coordinate systems. Adds predefined systems; creates, edits, copies and deletes user-defined
/// ones.
class CGeocsListDlg : public CXGDialog {
    Q_OBJECT
public:
    CGeocsListDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &utility, const QStringList &keys,
        const QString &selectedKey, QWidget *parent = nullptr);

    const CGeocsCollection &collection() const { return m_collection; }
    /// Returns whether a user-defined system was stored.
    bool WasListExtended() const { return m_wasExtended; }
    /// Returns the system that was added or selected last; empty after one was removed.
    const QString &chosenKey() const { return m_chosenKey; }

private:
    void RefreshList(int selected);
    void takeRow();
    void addPredefined();
    void newSystem();
    void editSystem();
    void removeSystem(bool deletesSystem);
    void copyPredefined();
    QString selectedKey() const;

    geodesy::Dictionary &m_dictionary;
    const CSurveyUtility &m_utility;
    CGeocsCollection m_collection;
    RowModel m_rows;
    GridView *m_list;
    ButtonGrid *m_actions;
    QString m_chosenKey;
    bool m_wasExtended = false;
};
