#pragma once

#include "gnss/ui/base/positionfields.h"
#include "gnss/ui/gnsscontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

/// Asks for the known position from which a correction service starts.
class CGPSDlgSeed : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgSeed(GnssContext &context, QWidget *parent = nullptr);

    int RunWithSigmas(bool showSigmas);
    /// After the run has ended with Ok.
    const G2DataPosGeod &GetSeedPosition() const { return m_seed; }

protected:
    void OnOK() override;
    void OnCommand(int) override { takePoint(); }

private:
    void takePoint();
    void labelDeviations();

    GnssContext &m_context;
    PositionFields m_fields;
    std::array<TypedField *, 3> m_deviations; // in the project's order of coordinates
    size_t m_north; // which of them
    G2DataPosGeod m_seed;
};
