#pragma once

#include "coordsys/systemeditor.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <unordered_map>

class COptionTree;
class COptionTreeItem;

/// Shows or edits the definition of a coordinate system: its names, ellipsoid, datum and projection.
class CGeocsDetailsDlg : public CXGDialog {
    Q_OBJECT
public:
    CGeocsDetailsDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &utility, SystemEditor::Mode mode,
        const QString &key = {}, QWidget *parent = nullptr);

    /// Returns the key name of the system that was saved; empty if none was.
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
    std::unordered_map<const COptionTreeItem *, int> m_fields; // numbers of the fields, by the row that shows them
    QString m_savedKey;
};
