#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CComboEx;
class CEditEx;
class QLabel;
class T2;
class TotalStationTools;
struct SerialPortSettings;

/// The make and model of the instrument, and how it is connected. Each change is stored in the working profile at once.
class CT2CfgMakeDlg : public CXGDialog {
public:
    explicit CT2CfgMakeDlg(TotalStationTools &tools);

private:
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;
    CComboEx *addChoice(int label, const std::function<void(int value)> &take);
    void addLinkChoice(int label, int SerialPortSettings::*member, const QList<std::pair<QString, int>> &items);
    void addDevice(std::size_t port);
    void chooseModel(quint32 id);
    bool takeAddress();
    void UpdatePage();
    void showModels();
    void showPorts();
    bool HasRadioPage() const;
    SerialPortSettings &line(std::size_t port = 0) const;

    TotalStationTools &m_tools;
    T2 &m_station;
    CComboEx *m_make;
    CComboEx *m_model;
    std::array<CComboEx *, 2> m_ports{};
    std::array<CBtn *, 2> m_search{};
    std::array<QLabel *, 2> m_devices{};
    std::array<CEditEx *, 2> m_addresses{};
    QLabel *m_addressNote;
    std::vector<std::pair<CComboEx *, int SerialPortSettings::*>> m_link;
};
