#include "gnss/ui/base/basetools.h"

#include "foundation/text.h"
#include "gnss/ui/base/basequestions.h"
#include "gnss/ui/base/gpsrefautodlg.h"
#include "gnss/ui/base/gpsrefknowndlg.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "job/points/pointstore.h"
#include "project/perproject.h"
#include "shell/ui/workbench.h"
#include "text_gnss_base.h"

namespace {

/// The large button opens a window in place of measuring.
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

/// Watches all on which a base's position rests.
class BaseWatch : public QObject, private ProjectPart {
public:
    explicit BaseWatch(BaseSetup &setup) : m_setup(setup)
    {
        const CSvPnts &points = setup.bench.points;
        connect(&points, &CSvPnts::pointsChanged, this, &BaseWatch::lookSoon);
        connect(&points, &CSvPnts::pointsReplaced, this, &BaseWatch::lookSoon);
        connect(&setup.bench.project, &CQuillmarkDoc::opened, this, &BaseWatch::lookSoon);
        connect(&setup.desk.gnss, &G2::baseReturned, this, &BaseWatch::lookSoon);
        setup.bench.project.addPart(this);
    }
    ~BaseWatch() override { m_setup.bench.project.removePart(this); }

private:
    std::optional<Failure> open(CQuillmarkDoc &) override { return std::nullopt; }
    void close() override { }
    void followBasis() override { lookSoon(); }
    /// Not at once: a question would hold up those who are still to hear of the change.
    void lookSoon()
    {
        if (!std::exchange(m_isDue, true))
            QMetaObject::invokeMethod(this, &BaseWatch::look, Qt::QueuedConnection);
    }
    void look()
    {
        m_isDue = false;
        FollowEntries(m_setup.desk);
    }

    BaseSetup &m_setup;
    bool m_isDue = false;
};

/// It steps aside while a point is picked. It is made for each set-up, as its fields have the units of that moment.
using KnownDialog = std::unique_ptr<CGPSDlgRefKnown>;

} // namespace

void installBaseTools(Workbench &bench, InstrumentTools &instruments, TieToPoint tie)
{
    auto &setup
        = bench.subjects.make<BaseSetup>(BaseSetup{bench, bench.subjects.get<GnssTools>().desk(), std::move(tie)});
    setup.desk.recordBaseAgain = [&setup](const BaseSite &site) { return setup.recordAgain(site); };
    bench.subjects.make<BaseWatch>(setup);
    auto &known
        = bench.subjects.make<PerProject<KnownDialog>>(bench.project, [] { return std::make_unique<KnownDialog>(); });
    const auto onKnownPosition = [&setup, &known] {
        KnownDialog &dialog = *known;
        dialog = std::make_unique<CGPSDlgRefKnown>(setup);
        dialog->LoadConfiguredPosition();
        dialog->ShowModeless();
    };
    const auto onAverage = [&setup](bool withKnownPoint) {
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
