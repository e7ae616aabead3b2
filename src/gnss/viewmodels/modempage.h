#pragma once

#include "gnss/profile/g2config.h"
#include <variant>

/// The settings of a link through the receiver's modem or the handheld's internet connection, as groups of rows that
/// point into the working profile.
class ModemPage {
public:
    explicit ModemPage(CGPSConfig &config)
        : m_model(config.Model),
          m_profile(config.Profile),
          m_services(config.Services)
    {
    }

    /// A text, a TCP port, a choice, a switch, and the device behind the data port.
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
        bool isEditable = true; // false for the sources that are not chosen
    };
    /// A source that the receiver does not offer becomes the first that it does.
    void TakeOfferedSource();
    /// Takes an offered source first.
    std::vector<Group> BuildTree();
    /// True for the choices that decide which rows there are and which can be edited.
    bool ChangesTree(const Value &value) const;

    // A new address or port of the caster makes its mountpoint unknown.
    void SetText(QString &value, const QString &text);
    /// Returns false, and changes nothing, when the text is neither empty nor a port number.
    bool SetPort(quint16 &value, const QString &text);
    /// Likewise for what is no device.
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
