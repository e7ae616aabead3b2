#include "gnss/ui/base/basetools.h"

#include "foundation/text.h"
#include "gnss/ui/base/gpsrefautodlg.h"
#include "gnss/ui/base/gpsrefknowndlg.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "job/points/pointstore.h"
#include "project/perproject.h"
#include "shell/ui/workbench.h"
#include "text_gnss_base.h"

namespace {

/// A measuring mode whose large button opens a window instead of measuring.
class BaseTool : public MeasureTool {
public:
    BaseTool(Instruments &instruments, MeasureMode mode, int title, int caption, const QString &icon,
        std::function<void()> open)
        : m_instruments(instruments),
          m_caption(caption),
          m_open(std::move(open))
    {
        const auto isBase = [](Instrument &instrument) { return instrument.kind() == InstrumentKind::GnssReference; };
        instruments.addTool(mode, *this, {.title = CLoadStr(title), .icon = icon, .isOffered = isBase});
    }
    ~BaseTool() override { m_instruments.removeTool(*this); }

    QString caption() const override { return CLoadStr(m_caption); }
    bool take(const Reading &) override { return false; }
    bool press() override
    {
        m_open();
        return false;
    }

private:
    Instruments &m_instruments;
    int m_caption;
    std::function<void()> m_open;
};

/// The dialog for a known position. It is kept while the surveyor picks a point on the map, and created again for each
/// set-up, because its fields have the units of that moment.
using KnownDialog = std::unique_ptr<CGPSDlgRefKnown>;

} // namespace

void installBaseTools(Workbench &bench, InstrumentTools &instruments, TieToPoint tie)
{
    auto &setup = bench.subjects.make<BaseSetup>(BaseSetup{bench, bench.subjects.get<GnssTools>().context()});
    setup.context.tieBase = std::move(tie);
    auto &known
        = bench.subjects.make<PerProject<KnownDialog>>(bench.project, [] { return std::make_unique<KnownDialog>(); });
    const auto onKnownPosition = [&setup, &known] {
        if (!setup.knowsAntenna())
            return;
        KnownDialog &dialog = *known;
        dialog = std::make_unique<CGPSDlgRefKnown>(setup);
        dialog->LoadConfiguredPosition();
        dialog->ShowModeless();
    };
    const auto onAverage = [&setup](bool withKnownPoint) {
        if (!setup.knowsAntenna())
            return;
        CGPSDlgRefAuto dialog(setup);
        if (dialog.EnableInputs(withKnownPoint))
            dialog.DoModal();
    };
    Instruments &modes = instruments.instruments();
    bench.subjects.make<BaseTool>(modes, MeasureMode::BaseKnown, text::BaseModeKnown, text::BaseModeKnownShort,
        QStringLiteral("geo-alt"), onKnownPosition);
    bench.subjects.make<BaseTool>(modes, MeasureMode::BaseAverage, text::BaseModeAverage, text::BaseModeAverageShort,
        QStringLiteral("bullseye"), std::bind_front(onAverage, false));
    bench.subjects.make<BaseTool>(modes, MeasureMode::BaseAverageWithPoint, text::BaseModeAverageOnPoint,
        text::BaseModeOnPointShort, QStringLiteral("pin-map"), std::bind_front(onAverage, true));
}
