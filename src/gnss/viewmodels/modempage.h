#pragma once

#include "gnss/profile/g2config.h"
#include <variant>

/// The settings of a link through the receiver's modem or the handheld's internet connection. The rows point to the
/// values in the working profile.
class ModemPage {
public:
    explicit ModemPage(CGPSConfig &config)
        : m_model(config.Model),
          m_profile(config.Profile),
          m_services(config.Services)
    {
    }

    /// The value behind a row: a text, a TCP port, a choice, a switch, or the device behind the data port.
    using Value = std::variant<QString *, quint16 *, int *, bool *, DevicePorts *>;
    struct Row {
        QString label;
        Value value;
        std::vector<ChoiceList::Choice> choices = {};
        bool isSecret = false;
        bool isDigits = false;
    };
    struct Group {
        QString title;
        std::vector<Row> rows;
        bool isEditable = true; // false for sources that are not selected
    };
    /// If the receiver does not offer the selected source, selects the first one that it offers.
    void TakeOfferedSource();
    /// Returns the rows in groups. Before that, replaces selected values that are not offered by the first one that is.
    std::vector<Group> BuildTree();
    /// Returns whether changing this value adds or removes rows, or changes which groups are editable.
    bool ChangesTree(const Value &value) const;

    /// Changes a text. A new address of the caster also clears the mountpoint.
    void SetText(QString &value, const QString &text);
    /// Changes a port; a new port of the caster also clears the mountpoint. Returns false, and changes nothing, if the
    /// text is neither empty nor a port number.
    bool SetPort(quint16 &value, const QString &text);
    /// Changes the device behind the data port. Returns false, and changes nothing, if the text is neither a device nor
    /// a network address.
    bool SetDevice(const QString &text) { return m_profile.Devices.setAddress(m_profile.InternetDataPort, text); }

    struct Problem {
        Value value;
        QString message;
    };
    std::optional<Problem> Validate() const;

private:
    bool usesModem() const { return m_profile.CorrectionMode == LinkModem; }
    bool hasFeature(int bit) const { return m_model.ModemPageOptions & bit; }
    int &source() const { return usesModem() ? m_profile.Modem.MobileMode : m_profile.InternetMode; }
    std::vector<ChoiceList::Choice> sources() const;
    std::vector<Row> modemRows() const;
    std::vector<Row> loginRows() const;
    std::vector<Row> portRows() const;
    Row dataPortRow() const;
    std::vector<Row> dialRows() const;
    std::vector<Row> networkRows() const;
    std::vector<Row> casterRows() const;
    std::vector<Row> builtInRows() const;

    const ReceiverModelRecord &m_model;
    structProfileG2 &m_profile;
    CorrectionServices &m_services;
};
