#pragma once

#include "exchange/points/exportxyz.h"
#include "points/ui/pointcontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class QLabel;

/// Exports points of the project to a text file.
class CDlgExportXYZ : public CXGDialog {
    Q_OBJECT
public:
    /// Borrows `context`.
    explicit CDlgExportXYZ(PointContext &context, QWidget *parent = nullptr);
    /// Sets the path that is proposed to the surveyor.
    void proposeFile(const QString &path) { m_path = path; }

    /// Exports to this path without asking for it. Returns false if nothing was written, which the surveyor is told.
    bool exportTo(const QString &path);

protected:
    void OnOK() override;

private:
    ExportOptions options() const;
    void showColumns();

    PointContext &m_context;
    QString m_path;
    CEditEx *m_points;
    CComboEx *m_layout;
    CComboEx *m_separator;
    CComboEx *m_decimals;
    QLabel *m_columns;
};
