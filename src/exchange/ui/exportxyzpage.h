#pragma once

#include "exchange/points/exportxyz.h"
#include "points/ui/pointcontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;

/// Writes points of the project into a text file.
class CDlgExportXYZ : public CXGDialog {
    Q_OBJECT
public:
    /// Borrowed.
    explicit CDlgExportXYZ(PointContext &context, QWidget *parent = nullptr);
    /// The file that is written unless the surveyor names another one.
    void proposeFile(const QString &path) { m_path = path; }

    /// Without asking for the file. False: nothing was written, and the surveyor was told.
    bool exportTo(const QString &path);

protected:
    void OnOK() override;

private:
    ExportOptions options() const;

    PointContext &m_context;
    QString m_path;
    CEditEx *m_points;
    CComboEx *m_layout;
    CComboEx *m_separator;
    CComboEx *m_decimals;
};
