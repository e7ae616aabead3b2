#pragma once

#include "coding/attributes/featuredb.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;

/// Lets the surveyor fill in the attributes of a point. They are stored with the point (PrepareAttributes).
void EditAttributes(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent);

/// The feature of a point, and a field for each of its attributes. Cancel leaves what was entered before.
class CFeatureDlg : public CXGDialog {
public:
    /// The library is borrowed.
    CFeatureDlg(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent);

    bool hasOpenEdit() const override;

protected:
    void OnOK() override;

private:
    struct Cell {
        QWidget *editor;
        std::function<QString()> value;
        QString shown = value(); // at first
    };

    void FillCodeCombo(int selected);
    void fill(const FeatureValues &shown);
    Cell addCell(const structATTR &attribute, const QString &value);

    CFeatureDB &m_library;
    CComboEx *m_feature = nullptr;
    CForm *m_form = nullptr;
    std::vector<Cell> m_cells;
};
