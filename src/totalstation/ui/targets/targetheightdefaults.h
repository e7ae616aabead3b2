#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class SwitchBtn;
class TotalStationTools;
class TypedField;

/// The usual heights of a prism, a reflectorless target and the temporary one.
class CTargetHeightDefaults : public CXGDialog {
public:
    explicit CTargetHeightDefaults(TotalStationTools &tools);

private:
    void OnOK() override;
    std::array<double *, 3> heightsInMetres() const;

    TotalStationTools &m_tools;
    std::array<TypedField *, 3> m_fields{};
    SwitchBtn *m_zeroesConstant = nullptr; // not for instruments that apply the constant themselves
};
