#include "gnss/ui/base/positionfields.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/coordinateorder.h"
#include "units/unitcodes.h"

namespace {

/// A field for a latitude or a longitude.
class EarthAngleField : public TypedField {
public:
    EarthAngleField(const CSurveyUtility &units, int form) : TypedField(units, NoMode), m_form(form)
    {
        setTyping(Letters); // for the hemisphere
    }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override
    {
        return m_units.RecallDirection(text, m_form, unit::Degrees, false, reason, false, false);
    }
    QString shown(double value) const override { return m_units.FormatAngle(value, false, unit::Degrees, m_form); }

private:
    int m_form;
};

} // namespace

PositionFields::PositionFields(CForm &form, const GnssHost &host, const QString &gridName) : m_form(form), m_host(host)
{
    const CSurveyUtility &units = host.Units();
    const auto length = [&](const QString &label) {
        return addField<DistanceField>(form, label, units, int(CEditEx::FromCalculator));
    };
    m_entry = form.addCombo(CLoadStr(text::PositionEntryForm), {CLoadStr(text::PositionGeodetic), gridName});
    m_geodetic = {addField<EarthAngleField>(form, CLoadStr(text::Latitude), units, int(unit::Latitude)),
        addField<EarthAngleField>(form, CLoadStr(text::Longitude), units, int(unit::Longitude)),
        length(CLoadStr(text::EllipsoidalHeight))};
    for (size_t i = 0; i < m_grid.size(); ++i)
        m_grid[i] = length(units.GetCoordinateLabel(int(i)));
    for (const auto &fields : {m_geodetic, m_grid}) {
        for (TypedField *field : fields)
            connect(field, &QLineEdit::textChanged, this, &PositionFields::takeEntry);
    }
    connect(m_entry, &QComboBox::activated, this, [this] { setGrid(isGrid()); });
    Refresh(true);
}

bool PositionFields::isGrid() const { return m_entry->currentIndex() == 1; }

void PositionFields::setGrid(bool isGrid)
{
    m_entry->setCurrentIndex(isGrid);
    Refresh(true);
    emit formChanged();
}

void PositionFields::hideComputed()
{
    m_hidesComputed = true;
    Refresh(true);
}

void PositionFields::setPosition(const KnownPosition &position)
{
    m_position = position;
    Refresh(true);
}

TypedField *&PositionFields::gridField(bool isNorthing)
{
    const int north = northingIndex(m_host.Units());
    return m_grid[isNorthing ? north : 1 - north];
}

void PositionFields::takeEntry()
{
    const auto valueOf = [](const TypedField *field) { return field->value().value_or(undefined); };
    const double height = m_host.Units().toMetres(valueOf(m_geodetic[2]));
    m_position = isGrid()
        ? KnownPosition::ofPlace(m_host, {valueOf(gridField(false)), valueOf(gridField(true)), valueOf(m_grid[2])})
        : KnownPosition::ofGeodetic(m_host, valueOf(m_geodetic[0]), valueOf(m_geodetic[1]), height);
    Refresh(false);
    emit edited();
}

void PositionFields::Refresh(bool showsTyped)
{
    const auto show = [&](TypedField *field, double value, bool isTyped) {
        const QSignalBlocker quiet(field);
        if (showsTyped || !isTyped)
            field->setValue(value);
        field->setEnabled(isTyped);
        const bool isEntered = isGrid() ? m_position.hasPlace() : m_position.hasGeodetic();
        field->setPlaceholderText(!isTyped && isEntered ? CLoadStr(text::BaseNotConverted) : QString());
        m_form.setShown(field, isTyped || !m_hidesComputed);
    };
    const GeodeticPosition &geodetic = m_position.geodetic;
    show(m_geodetic[0], geodetic.latitude, !isGrid());
    show(m_geodetic[1], geodetic.longitude, !isGrid());
    show(m_geodetic[2], m_host.Units().fromMetres(geodetic.height), !isGrid());
    show(gridField(true), m_position.place.y, isGrid());
    show(gridField(false), m_position.place.x, isGrid());
    show(m_grid[2], m_position.place.z, isGrid());
}
