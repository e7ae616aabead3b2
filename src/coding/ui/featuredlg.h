#pragma once

#include "coding/attributes/featuredb.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;

/// Lets the surveyor enter the attributes of a point. They are saved when the point is stored, see
/// CFeatureDB::PrepareAttributes().
void EditAttributes(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent);

/// The feature of a point, with a field for each of its attributes. Cancel keeps what was entered before.
class CFeatureDlg : public CXGDialog {
public:
    /// Borrows `library`.
    CFeatureDlg(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent);

    bool hasOpenEdit() const override;

protected:
    void OnOK() override;

private:
    struct Cell {
        QWidget *editor;
        std::function<QString()> value;
        QString shown = value(); // the first value
    };

    void FillCodeCombo(int selected);
    void fill(const FeatureValues &shown);
    Cell addCell(const structATTR &attribute, const QString &value);

    CFeatureDB &m_library;
    CComboEx *m_feature = nullptr;
    CForm *m_form = nullptr;
    std::vector<Cell> m_cells;
};
