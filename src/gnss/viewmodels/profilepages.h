#pragma once

#include "gnss/g2.h"

struct ShownLength;

/// The pages on which a GNSS profile is edited. They work on the manager's working profile; every change counts at
/// once.

/// The metres of a length that was typed; nothing when it cannot be read. One that still reads as `before` is shown
/// keeps its exact value, which the text only rounds.
std::optional<double> typedLength(
    const CSurveyUtility &units, const QString &text, double before, QString *error = nullptr);

/// Receiver, port, and connecting.
class ReceiverPage {
public:
    explicit ReceiverPage(G2 &gnss) : m_gnss(gnss) { }

    struct Lists {
        ChoiceList manufacturers;
        ChoiceList models;
        ChoiceList receiverPorts; // hidden when empty
        ChoiceList ports; // -1 Bluetooth
        ChoiceList bauds; // 0 search, 1 search and set the model's own
        ChoiceList parities;
        ChoiceList dataBits;
        ChoiceList stopBits;
        bool isBluetooth = false; // then the lines of the serial port are hidden
        QString bluetoothDevice;
    };
    Lists GetLists() const;

    // What was connected before is disconnected when one of these but the data bits changes.
    void SetManufacturer(int code); // and its first model
    void SetModel(int code);
    void SetReceiverPort(int port) { change(m_gnss.Config.Profile.GNSSPort, port); }
    void SetPort(int port) { change(m_gnss.Config.Profile.ReceiverPort.Port, port); }
    void SetBaud(int baud) { change(m_gnss.Config.Profile.ReceiverPort.Baud, baud); }
    void SetParity(int parity) { change(m_gnss.Config.Profile.ReceiverPort.Parity, parity); }
    void SetStopBits(int bits) { change(m_gnss.Config.Profile.ReceiverPort.StopBits, bits); }
    void SetDataBits(int bits) { m_gnss.Config.Profile.ReceiverPort.DataBits = bits; }

private:
    void change(int &setting, int value)
    {
        if (setting == value)
            return;
        m_gnss.Disconnect();
        setting = value;
    }

    G2 &m_gnss;
};

/// Antenna, measuring point and height.
class AntennaPage {
public:
    AntennaPage(G2 &gnss, const GnssHost &host) : m_gnss(gnss), m_host(host) { }

    struct View {
        ChoiceList antennas;
        ChoiceList points; // of the antenna; hidden when the surveyor enters his own
        bool takesOwnValues = false;
        QString description; // of his own measuring point
        QString height; // in the project's unit
        QString phaseCentre; // millimetres, or "TBD" while only the receiver could tell
        QString vertical;
        QString horizontal;
        bool hidesDimensions = false; // these receivers keep them to themselves
    };
    View GetView() const;

    // Texts as typed; one that cannot be read changes nothing.
    void SetAntenna(int id);
    void SetPoint(int index) { m_gnss.Config.Profile.Antenna.AntModelOffset = index; }
    [[nodiscard]] std::optional<Failure> SetHeight(const QString &text);
    [[nodiscard]] std::optional<Failure> SetPhaseCentre(const QString &text)
    {
        return setMillimetres(text, m_gnss.Config.Profile.Antenna.AntUser0APCL1);
    }
    [[nodiscard]] std::optional<Failure> SetVertical(const QString &text)
    {
        return setMillimetres(text, m_gnss.Config.Profile.Antenna.AntUser0OffsetVert);
    }
    [[nodiscard]] std::optional<Failure> SetHorizontal(const QString &text)
    {
        return setMillimetres(text, m_gnss.Config.Profile.Antenna.AntUser0OffsetHorz);
    }
    void SetDescription(const QString &text) { m_gnss.Config.Profile.Antenna.AntUser0OffsetDesc = text.left(99); }

    /// Sends the antenna to a connected receiver; twice when it refuses. taskFinished() of the manager tells.
    void ApplyToReceiver() { m_gnss.SendAntenna(); }

private:
    [[nodiscard]] std::optional<Failure> setMillimetres(const QString &text, double &value);

    G2 &m_gnss;
    const GnssHost &m_host;
};

/// Recording points by distance or time.
class AutoRecordPage {
public:
    AutoRecordPage(CGPSConfig &config, const CSurveyUtility &units)
        : m_record(config.Profile.AutoRecord),
          m_units(units)
    {
    }

    ChoiceList GetMethods() const;
    bool ByDistance() const { return m_record.AutoRecordMode; }
    ShownLength GetDistance() const;
    QString GetTime() const { return QStringLiteral("%1s").arg(m_record.AutoRecordTime); }
    void SetMethod(int byDistance) { m_record.AutoRecordMode = byDistance; }
    bool SetDistance(const QString &text); // false: not understood, or not above 0
    bool SetTime(const QString &text);

private:
    structAutoRecordG2 &m_record;
    const CSurveyUtility &m_units;
};

/// One of the three sets of tolerances.
class TolerancePage {
public:
    TolerancePage(CGPSConfig &config, int set) : m_config(config), m_set(config.Profile.Tolerances[size_t(set)]) { }

    structToleranceG2 &Set() { return m_set; }
    ChoiceList GetSolutions() const; // that the receiver can have
    ChoiceList GetUsages() const;
    bool OffersElevationMask() const { return m_config.Model.ElevationMaskOption; }
    bool OffersPostProcessing() const { return m_config.Model.RawFormats || m_config.ViewDebug(); }

    enum Item { None, ElevationMask, Pdop, Satellites, Horizontal, Vertical, Observations, Usage, LoggingTime };
    struct Problem {
        Item item = None; // to show and edit
        QString message;
    };
    /// Nothing when the page may close.
    std::optional<Problem> Validate() const;

private:
    CGPSConfig &m_config;
    structToleranceG2 &m_set;
};
