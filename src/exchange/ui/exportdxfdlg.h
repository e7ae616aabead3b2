#pragma once

#include "exchange/dxf/ndcdxf.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class SwitchBtn;

/// Lets the surveyor choose the contents of a DXF file and its name, and writes it. Ok stores the choices in the
/// program's settings, which the caller must save.
class CDlgExportDXF : public CXGDialog {
    Q_OBJECT

public:
    /// Borrows both; they must outlive this object.
    CDlgExportDXF(CQuillmarkDoc &project, ProjectCoding &coding, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    struct Label {
        bool NDCDxf::Options::*isOn = nullptr;
        SwitchBtn *button = nullptr;
        QString NDCDxf::Options::*layer = nullptr;
        CEditEx *edit = nullptr;
    };
    // The switches come first, so that all are visible; their layers are seldom changed.
    void addLabel(int caption, bool NDCDxf::Options::*isOn);
    void addLayer(std::size_t label, int caption, QString NDCDxf::Options::*layer);
    void UpdateEnabling();
    NDCDxf::Options chosen() const;

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    SwitchBtn *m_points;
    SwitchBtn *m_lines;
    SwitchBtn *m_contours;
    std::vector<Label> m_labels;
    CEditEx *m_height;
};
