#include "gnss/ui/measure/gnssmodes.h"

#include "foundation/text.h"
#include "gnss/ui/measure/gpsoffsetdlg.h"
#include "instrument/instruments.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

class StoringTool : public MeasureTool {
public:
    StoringTool(GnssDesk &desk, GnssModes::Store store) : m_desk(desk), m_store(std::move(store)) { }

protected:
    GnssDesk &m_desk;
    GnssModes::Store m_store;
};

class TopoTool : public StoringTool {
public:
    using StoringTool::StoringTool;
    QString caption() const override { return CLoadStr(text::ModeTopo); }
    bool take(const Reading &reading) override
    {
        return m_store(reading,
            {.origin = PointOrigin::measured(PointOrigin::OfGround), .isQuick = m_desk.gnss.Settings.GPSAutoStore});
    }
};

class OffsetTool : public StoringTool {
public:
    using StoringTool::StoringTool;
    QString caption() const override { return CLoadStr(text::ModeOffset); }
    Want want() const override { return {.acceptCaption = CLoadStr(text::OffsetButton)}; }
    bool take(const Reading &reading) override
    {
        CGPSOffsetDlg dialog(m_desk.host.Units());
        if (dialog.DoModal() != CXGDialog::Ok)
            return false;
        const std::optional<Reading> beside = withOffset(reading, dialog.offset(), m_desk.host);
        if (!beside)
            CPrompt(dialog.title()).ShowMessage(CLoadStr(text::PositionNotConverted));
        return beside && m_store(*beside, {.origin = PointOrigin::measured(PointOrigin::OfGround)});
    }
};

class AutoRecordTool : public StoringTool {
public:
    using StoringTool::StoringTool;
    QString caption() const override { return CLoadStr(text::ModeAutoRecord); }
    Want want() const override { return {.isSeries = true}; }
    bool take(const Reading &reading) override
    {
        return m_store(
            reading, {.origin = PointOrigin::measured(PointOrigin::OfGround), .isQuick = true, .isInSeries = true});
    }
};

bool isRover(Instrument &instrument)
{
    return instrument.kind() == InstrumentKind::GnssRover || instrument.kind() == InstrumentKind::GnssDemo;
}

} // namespace

GnssModes::GnssModes(Instruments &instruments, GnssDesk &desk, const Store &store) : m_instruments(instruments)
{
    add(MeasureMode::GnssTopo, std::make_unique<TopoTool>(desk, store), text::MeasureTopo, QStringLiteral("geo-alt"));
    add(MeasureMode::GnssOffset, std::make_unique<OffsetTool>(desk, store), text::MeasureOffset,
        QStringLiteral("arrow-up-right"));
    add(MeasureMode::GnssAutoRecord, std::make_unique<AutoRecordTool>(desk, store), text::MeasureAutoRecord,
        QStringLiteral("record-circle"));
}

GnssModes::~GnssModes()
{
    for (const auto &tool : m_tools)
        m_instruments.removeTool(*tool);
}

void GnssModes::add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, int title, const QString &icon)
{
    m_instruments.addTool(mode, *tool, {.title = CLoadStr(title), .icon = icon, .isOffered = isRover});
    m_tools.push_back(std::move(tool));
}
