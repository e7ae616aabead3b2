#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;

/// Lets the surveyor choose the field of a shapefile's table that becomes the code of its points and lines.
class CImportShapeDlg : public CXGDialog {
    Q_OBJECT

public:
    explicit CImportShapeDlg(QWidget *parent = nullptr);

    void SetFields(const QStringList &fields, const QString &shapeType);
    /// Returns the index of the field, or -1 for none.
    int GetSelectedField() const;

private:
    CComboEx *m_field = nullptr;
};
