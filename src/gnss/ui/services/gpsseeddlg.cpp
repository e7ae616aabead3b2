#include "gnss/ui/services/gpsseeddlg.h"

#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/coordinateorder.h"
#include "units/unitcodes.h"

CGPSDlgSeed::CGPSDlgSeed(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_fields(*form(), context.host, CLoadStr(text::PositionCartesian)),
      m_north(size_t(northingIndex(context.host.Units())))
{
    SetTitle(CLoadStr(text::SeedTitle));
    SetHelpPage(QStringLiteral("GPS_NavComStarFireQuickStart.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::SeedButton), QStringLiteral("send"));
    SetExtraButton(CLoadStr(text::SeedFromPoint), QStringLiteral("geo-alt"));
    m_fields.hideComputed();
    for (TypedField *&field : m_deviations) {
        field = addField<DistanceField>(*form(), {}, context.host.Units(), int(CEditEx::FromCalculator));
        field->setValue(0);
    }
    connect(&m_fields, &PositionFields::formChanged, this, &CGPSDlgSeed::labelDeviations);
    labelDeviations();
}

int CGPSDlgSeed::RunWithSigmas(bool showSigmas)
{
    for (TypedField *field : m_deviations)
        form()->setShown(field, showSigmas);
    return DoModal();
}

void CGPSDlgSeed::labelDeviations()
{
    const auto converter = m_context.host.Converter();
    SetSubtitle(m_fields.isGrid() && converter ? converter->names().systemKey : QString());
    for (size_t i = 0; i < m_deviations.size(); ++i) {
        const int onEarth = i == m_north ? text::SeedDeviationNorth
            : i == 2                     ? text::SeedDeviationHeight
                                         : text::SeedDeviationEast;
        FormField::of(m_deviations[i])
            ->setLabel(m_fields.isGrid()
                    ? CLoadStr(text::SeedDeviationOf)
                          .arg(m_context.host.Units().GetCoordinateLabel(int(i), CSurveyUtility::OneLetter))
                    : CLoadStr(onEarth));
    }
}

void CGPSDlgSeed::takePoint()
{
    const std::optional<GnssContext::ChosenPoint> point = m_context.choosePoint();
    if (!point)
        return;
    const KnownPosition position = KnownPosition::ofPoint(m_context.host, point->place, point->measured);
    if (!position.hasGeodetic())
        return CPrompt(title()).ShowMessage(CLoadStr(text::SeedNotConverted));
    m_fields.setPosition(position);
    const GnssPosition measured = point->measured.value_or(GnssPosition());
    m_deviations[m_north]->setValue(measured.northDeviation);
    m_deviations[1 - m_north]->setValue(measured.eastDeviation);
    m_deviations[2]->setValue(measured.verticalDeviation);
}

void CGPSDlgSeed::OnOK()
{
    if (!m_fields.position().hasGeodetic())
        return CPrompt(title()).ShowMessage(CLoadStr(text::SeedNotConverted));
    std::array<double, 3> metres{};
    for (size_t i = 0; i < metres.size(); ++i) {
        if (!m_deviations[i]->readInto(metres[i]))
            return;
        metres[i] = m_context.host.Units().toMetres(std::abs(metres[i]));
    }
    const GeodeticPosition &position = m_fields.position().geodetic;
    m_seed = {position.latitude, position.longitude, position.height, metres[m_north], metres[1 - m_north], metres[2]};
    CXGDialog::OnOK();
}
