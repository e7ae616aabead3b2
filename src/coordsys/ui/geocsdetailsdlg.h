#pragma once

#include "coordsys/systemeditor.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <unordered_map>

class COptionTree;
class COptionTreeItem;

/// The definition of one coordinate system: its name, ellipsoid, datum and projection with all their values.
class CGeocsDetailsDlg : public CXGDialog {
    Q_OBJECT
public:
    CGeocsDetailsDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &utility, SystemEditor::Mode mode,
        const QString &key = {}, QWidget *parent = nullptr);

    /// The system that was saved; empty when none was.
    const QString &GetBuiltSystem() const { return m_savedKey; }
    bool WasSaved() const { return !m_savedKey.isEmpty(); }

protected:
    void OnOK() override;

private:
    void fill();
    void addFields(COptionTreeItem *group, const SystemEditor::Fields &fields);
    void addChoice(COptionTreeItem *group, int field, int label, const std::vector<NamedCode> &choices, int chosen);
    void take(COptionTreeItem *changed);
    void select(int field);

    SystemEditor m_editor;
    COptionTree *m_tree;
    std::unordered_map<const COptionTreeItem *, int> m_fields; // by the row that shows them
    QString m_savedKey;
};
