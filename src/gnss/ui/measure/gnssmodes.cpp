#include "gnss/ui/measure/gnssmodes.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"

CGPSOffsetDlg::CGPSOffsetDlg(const CSurveyUtility &units, QWidget *parent) : CXGDialog(parent)
{
    SetTitle(CLoadStr(text::OffsetTitle));
    SetHelpPage(QStringLiteral("gps_measurement.htm"));
    SetOkButton(CLoadStr(text::Accept)); // the point is stored on the next page
    m_azimuth = addField<DirectionField>(*form(), CLoadStr(text::OffsetAzimuth), units);
    m_distance = addField<DistanceField>(*form(), CLoadStr(text::OffsetDistance), units);
    m_rise = addField<DistanceField>(*form(), CLoadStr(text::OffsetRise), units);
    for (TypedField *field : {m_azimuth, m_distance, m_rise})
        field->setValue(0);
    form()->addNote(CLoadStr(text::OffsetNote));
    setFirstField(m_azimuth);
}

// An offset that cannot be read must not count as zero, or the point would lie where the antenna stood.
void CGPSOffsetDlg::OnOK()
{
    if (m_azimuth->readInto(m_offset.azimuth) && m_distance->readInto(m_offset.horizontalDistance)
        && m_rise->readInto(m_offset.verticalDifference))
        CXGDialog::OnOK();
}

namespace {

class StoringTool : public MeasureTool {
public:
    StoringTool(GnssContext &context, GnssModes::Store store) : m_context(context), m_store(std::move(store)) { }

protected:
    GnssContext &m_context;
    GnssModes::Store m_store;
};

class TopoTool : public StoringTool {
public:
    using StoringTool::StoringTool;
    QString caption() const override { return CLoadStr(text::ModeTopo); }
    bool take(const Reading &reading) override
    {
        return m_store(reading,
            {.origin = PointOrigin::measured(PointOrigin::OnGround), .isQuick = m_context.gnss.Settings.GPSAutoStore});
    }
};

class OffsetTool : public StoringTool {
public:
    using StoringTool::StoringTool;
    QString caption() const override { return CLoadStr(text::ModeOffset); }
    Want want() const override { return {.acceptCaption = CLoadStr(text::OffsetButton)}; }
    bool take(const Reading &reading) override
    {
        CGPSOffsetDlg dialog(m_context.host.Units());
        if (dialog.DoModal() != CXGDialog::Ok)
            return false;
        const std::optional<Reading> beside = withOffset(reading, dialog.offset(), m_context.host);
        if (!beside)
            CPrompt(dialog.title()).ShowMessage(CLoadStr(text::PositionNotConverted));
        return beside && m_store(*beside, {.origin = PointOrigin::measured(PointOrigin::OnGround)});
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
            reading, {.origin = PointOrigin::measured(PointOrigin::OnGround), .isQuick = true, .isInSeries = true});
    }
};

bool isRover(Instrument &instrument)
{
    return instrument.kind() == InstrumentKind::GnssRover || instrument.kind() == InstrumentKind::GnssDemo;
}

} // namespace

GnssModes::GnssModes(Instruments &instruments, GnssContext &context, const Store &store) : m_instruments(instruments)
{
    add(MeasureMode::GnssTopo, std::make_unique<TopoTool>(context, store), text::MeasureTopo,
        QStringLiteral("geo-alt"));
    add(MeasureMode::GnssOffset, std::make_unique<OffsetTool>(context, store), text::MeasureOffset,
        QStringLiteral("arrow-up-right"));
    add(MeasureMode::GnssAutoRecord, std::make_unique<AutoRecordTool>(context, store), text::MeasureAutoRecord,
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
