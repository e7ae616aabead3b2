#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The Basic protocol, with commands of one letter. The W-800 models also have numbered commands.
class Basic : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseBasic(answer, state); }
    std::pair<QByteArray, bool> completeObservation(Driver &driver) override;
    Outcome afterEDMModeSet(Driver &driver) override;
    Outcome GetEDMConfig(Driver &driver) override;
    Outcome SetEDMConfig(Driver &driver, const T2EDMConfig &config) override;
    Outcome setCircle(Driver &driver, double angle) override;
    void afterLevelStopped(DriverState &state) override;
    void finishInfo(Driver &driver) override;

    void SetInstrumentModelCode(const QString &code) { m_modelCode = code; }
    void SetInstrumentVersion(const QString &answer) { m_version = answer; }
    /// Returns a line for the instrument's information; empty if it is not known.
    QString GetModelNameFromCode() const;
    QString GetVersionText() const;

    /// Returns the angle in degrees, or the distance in metres. The third letter of `keyword` is the unit of `value`.
    static double ParseBasicAngle(const QByteArray &keyword, const QByteArray &value);
    static double ParseBasicDistance(const QByteArray &keyword, const QByteArray &value);

private:
    Verdict ParseBasic(const Answer &answer, DriverState &state);
    bool takeInformation(const QByteArray &text, const QByteArray &command, DriverState &state);

    QString m_modelCode;
    QString m_version;
};

} // namespace t2
