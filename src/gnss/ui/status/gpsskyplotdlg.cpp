#include "gnss/ui/status/gpsskyplotdlg.h"

#include "foundation/text.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/status/skyplotview.h"
#include "gnss/viewmodels/satelliteview.h"
#include "text_gnss.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"

#include <QStackedWidget>

CGPSDlgSkyPlot::CGPSDlgSkyPlot(G2 &gnss, QWidget *parent)
    : CXGDialog(parent),
      m_gnss(gnss),
      m_pages(new QStackedWidget),
      m_plot(new SkyPlotView),
      m_list(new GridView(&m_rows)),
      m_systems(new CForm)
{
    for (QWidget *page : std::initializer_list<QWidget *>{m_plot, m_list, m_systems})
        m_pages->addWidget(page);
    setContent(m_pages);
    SetMode(Plot);
    RefreshData();
    connect(&m_timer, &QTimer::timeout, this, &CGPSDlgSkyPlot::RefreshData);
    connect(&gnss, &G2::newData, this, [this] {
        if (m_rows.rowCount() == 0) // a receiver that reports its satellites only when asked has just answered
            showSatellites();
    });
    m_timer.start(5000);
}

void CGPSDlgSkyPlot::SetMode(int mode)
{
    m_previousMode = std::exchange(m_mode, mode);
    const bool offersSystems = !m_gnss.DriverState().HasConstellations(0);
    const struct {
        int title, ok;
        const char *help;
    } looks[] = {{text::SkyPlotTitle, text::SkyPlotToList, "GPS_Satellite_Plot.htm"},
        {text::SatelliteListTitle, text::SatelliteListToPlot, "GPS_Satellite_List.htm"},
        {text::ConstellationsTitle, text::Continue, "GPS_Satellite_Systems.htm"}};
    const auto &look = looks[mode];
    SetTitle(CLoadStr(look.title));
    SetHelpPage(QLatin1String(look.help));
    SetHeaderStyle(mode == Constellations ? OkOnly : offersSystems ? OkExtraCancel : OkCancel);
    SetOkButton(CLoadStr(look.ok),
        QString::fromLatin1(mode == Constellations ? "check-lg"
                : mode == Plot                     ? "list-ul"
                                                   : "broadcast"));
    SetDoneButton();
    SetExtraButton(CLoadStr(text::ConstellationsTitle), {});
    if (mode == Constellations)
        buildSystems();
    m_pages->setCurrentIndex(mode);
}

void CGPSDlgSkyPlot::RefreshData()
{
    m_gnss.Request([](G2Base &driver) { return driver.RequestSatellites(); });
    showSatellites();
}

void CGPSDlgSkyPlot::showSatellites()
{
    const auto data = m_gnss.GetDataCopy();
    if (!data)
        return;
    const G2DriverState state = m_gnss.DriverState();
    m_plot->show(data->Satellites, state.ElevationMask, state.TrackedSystems);
    fillList();
}

void CGPSDlgSkyPlot::fillList()
{
    const G2DataSatelliteList satellites = m_gnss.GetDataCopy().value_or(G2Data()).Satellites;
    const SatelliteTable table = satelliteTable(satellites);
    if (std::exchange(m_signalMask, satellites.SignalMask) != satellites.SignalMask)
        m_rows.setColumns(table.headers);
    const auto iconOf = [](const SatelliteTable::Row &row) {
        return QString::fromLatin1(row.isUsed ? "check-circle-fill" : "circle");
    };
    if (m_rows.rowCount() == int(table.rows.size())) { // keeps the rows, because the surveyor may have scrolled down
        for (int row = 0; row < m_rows.rowCount(); ++row) {
            const SatelliteTable::Row &satellite = table.rows[size_t(row)];
            for (int column = 0; column < satellite.cells.size(); ++column)
                m_rows.setText(row, column, satellite.cells[column]);
            m_rows.setIcon(row, iconOf(satellite));
        }
        return;
    }
    QList<RowModel::Row> rows;
    for (const SatelliteTable::Row &row : table.rows)
        rows.append({.texts = row.cells, .icon = iconOf(row)});
    m_rows.setRows(rows);
}

void CGPSDlgSkyPlot::buildSystems()
{
    for (const auto &[system, button] : std::exchange(m_switches, {}))
        delete button;
    const G2DriverState state = m_gnss.DriverState();
    for (const int system : systemsOf(state.SupportedConstellations))
        m_switches.append({system,
            m_systems->addSwitch(G2DataSatellite::GetSystemName(system), state.SelectedConstellations & system)});
}

void CGPSDlgSkyPlot::applyConstellations()
{
    int systems = 0;
    for (const auto &[system, button] : m_switches)
        systems |= button->isChecked() ? system : 0;
    if (systems != m_gnss.DriverState().SelectedConstellations)
        RunReceiverTask(m_gnss, [&] { m_gnss.StartTask(g2tasks::setConstellations(systems)); });
}

void CGPSDlgSkyPlot::OnOK()
{
    if (m_mode == Constellations)
        applyConstellations();
    SetMode(m_mode == Plot ? List : m_mode == List ? Plot : m_previousMode);
}

void CGPSDlgSkyPlot::OnCommand(int command)
{
    if (command != Extra)
        return CXGDialog::OnCommand(command);
    if (RunReceiverTask(m_gnss, [this] { m_gnss.StartTask(g2tasks::queryConstellations()); }))
        SetMode(Constellations);
}
