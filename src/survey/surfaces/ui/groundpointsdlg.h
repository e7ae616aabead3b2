#pragma once

#include "survey/surfaces/groundchoice.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class SurfaceQM;
struct Workbench;

/// Which of the project's points are the ground, by code and by how they came to be.
class CGroundPointsDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Borrowed.
    explicit CGroundPointsDlg(Workbench &bench);

protected:
    void OnOK() override;

private:
    Workbench &m_bench;
    std::vector<GroundGroup> m_groups;
    RowModel m_rows{{QString(), QString(), QString()}};
};

/// Before the surface of the points is built it must be clear which of them are ground; false when the surveyor leaves
/// that open. Other surfaces are settled.
bool settleGround(Workbench &bench, const SurfaceQM &surface);
