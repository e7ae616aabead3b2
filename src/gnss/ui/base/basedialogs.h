#pragma once

#include "gnss/ui/gnsscontext.h"

struct Workbench;

/// Shows the questions and messages of BaseController.
class BaseDialogs : public BaseQuestions {
public:
    /// Borrows both objects. `context` is not used before there is something to ask, so it may still be under
    /// construction.
    BaseDialogs(Workbench &bench, GnssContext &context) : m_bench(bench), m_context(context) { }

    std::optional<Pnt> storePoint(
        const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records) override;
    void tell(const QString &text) override;

private:
    Workbench &m_bench;
    GnssContext &m_context;
};

/// What the two dialogs for setting up a base have in common.
struct BaseSetup {
    Workbench &bench;
    GnssContext &context;

    /// Returns whether the antenna is known, after asking for it if necessary. Call this before a position is entered
    /// or averaged, because the position depends on the antenna.
    bool knowsAntenna();
    /// Returns whether the base can be set up at this position: the antenna's dimensions must be known, and the
    /// coordinate system must suit the place. Asks the surveyor if necessary. Returns false if he had to enter the
    /// antenna, because that changes the position.
    bool isReady(const GeodeticPosition &position);
    /// Sets up the base. Returns false if the surveyor cancels, or was told why it failed. `title` is that of the
    /// calling window.
    bool setUp(const BasePlace &place, const QString &title);
    QString antennaHeightText() const;
};
