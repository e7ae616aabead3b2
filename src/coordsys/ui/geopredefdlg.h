#pragma once

#include "coordsys/systemlistmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class CStaticEx;
class CSurveyUtility;
class GridView;

/// Lets the surveyor choose one of the thousands of known systems, by its group or by a search.
class CGeoPredefDlg : public CXGDialog {
    Q_OBJECT
public:
    enum Offer { GridsOnly, AllSystems };

    /// Borrows `dictionary` and `units`, which must outlive this object.
    CGeoPredefDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &units, const QString &selectedKey,
        Offer offer = GridsOnly, const QStringList &excludedKeys = {}, QWidget *parent = nullptr);

    const QString &GetSelectedKey() const { return m_key; }

protected:
    void OnOK() override;
    void arrange() override;

private:
    void search(const QString &words);
    void takeGroup();
    void showGroup(const QString &name);
    void takeRow(int row);
    void showSelection();

    geodesy::Dictionary &m_dictionary;
    const CSurveyUtility &m_units;
    SystemListModel m_model;
    std::vector<geodesy::Group> m_groups;
    QString m_key;
    CEditEx *m_search;
    CComboEx *m_group;
    GridView *m_list;
    CStaticEx *m_description;
};
