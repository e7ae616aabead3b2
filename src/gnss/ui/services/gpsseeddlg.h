#pragma once

#include "gnss/ui/base/positionfields.h"
#include "gnss/ui/gnsscontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

/// Asks for a known position, with which a satellite correction service can start faster.
class CGPSDlgSeed : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgSeed(GnssContext &context, QWidget *parent = nullptr);

    int RunWithSigmas(bool showSigmas);
    /// Returns the entered position. Valid after RunWithSigmas() has returned Ok.
    const G2DataPosGeod &GetSeedPosition() const { return m_seed; }

protected:
    void OnOK() override;
    void OnCommand(int) override { takePoint(); }

private:
    void takePoint();
    void labelDeviations();

    GnssContext &m_context;
    PositionFields m_fields;
    std::array<TypedField *, 3> m_deviations; // in the project's coordinate order
    size_t m_north; // index of the deviation of the northing
    G2DataPosGeod m_seed;
};
