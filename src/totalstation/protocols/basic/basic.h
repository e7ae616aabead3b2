#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// Commands of one letter. The W-800 models have numbered commands besides.
class Basic : public Protocol {
public:
    std::pair<QByteArray, bool> completeObservation(Driver &driver) override;
    Outcome afterEDMModeSet(Driver &driver) override;
    Outcome GetEDMConfig(Driver &driver) override;
    void finishInfo(Driver &driver) override;

    void SetInstrumentModelCode(const QString &code) { m_modelCode = code; }
    void SetInstrumentVersion(const QString &answer) { m_version = answer; }
    /// Lines of the instrument's information; empty while they are not known.
    QString GetModelNameFromCode() const;
    QString GetVersionText() const;

private:
    QString m_modelCode;
    QString m_version;
};

} // namespace t2
