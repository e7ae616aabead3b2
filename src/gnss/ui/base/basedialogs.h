#pragma once

#include "gnss/ui/gnsscontext.h"

struct Workbench;

/// Words what a base needs the surveyor for.
class BaseDialogs : public BaseQuestions {
public:
    /// Both outlive it; the desk is only used when there is something to ask.
    BaseDialogs(Workbench &bench, GnssContext &context) : m_bench(bench), m_context(context) { }

    std::optional<Pnt> storePoint(
        const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records) override;
    void tell(const QString &text) override;

private:
    Workbench &m_bench;
    GnssContext &m_context;
};

/// What both ways of setting up a base share.
struct BaseSetup {
    Workbench &bench;
    GnssContext &context;

    /// Asks for it if need be, before anything is entered or averaged for a position that goes with it.
    bool knowsAntenna();
    /// The antenna's dimensions are known and the coordinate system suits the place; both may ask the surveyor.
    bool isReady(const GeodeticPosition &position);
    /// False: the surveyor steps back, or was told why. The title is that of the window which asks.
    bool setUp(const BasePlace &place, const QString &title);
    QString antennaHeightText() const;
};
