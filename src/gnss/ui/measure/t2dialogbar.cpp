#include "gnss/ui/measure/t2dialogbar.h"

#include "foundation/text.h"
#include "gnss/data/solutiontext.h"
#include "gnss/ui/gnssmenupages.h"
#include "gnss/ui/measure/gpsmeasuredlg.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/status/gpsskyplotdlg.h"
#include "instrument/ui/barcell.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/kitservices.h"

#include <QPainter>
#include <QVBoxLayout>

namespace {

constexpr int modeChosenSound = 2;

/// A word that fits the bar; the read-out and the windows say it in full.
QString shortSolution(int solution, const ReceiverModelRecord &model)
{
    switch (solution) {
    case SOLUTION_UNAVAILABLE:
        return CLoadStr(text::BarNoData);
    case SOLUTION_NONE:
        return CLoadStr(text::BarNoFix);
    case SOLUTION_AUTONOMOUS:
        return CLoadStr(text::BarAutonomous);
    case SOLUTION_AGED:
        return CLoadStr(text::BarAged);
    case SOLUTION_FLOAT:
        return CLoadStr(text::BarFloat);
    case SOLUTION_FIXED:
        return CLoadStr(text::BarFixed);
    default:
        return GetSolutionText(solution, model);
    }
}

} // namespace

CT2DialogBar::CT2DialogBar(GnssDesk &desk, QWidget *parent) : QWidget(parent), m_desk(desk)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(8, 8, 8, 8);
    column->setSpacing(8);
    m_solution = new BarCell({}, [this] { m_desk.gnss.OnStatusButton(); });
    m_dop = new BarCell(CLoadStr(text::BarDop), [this] {
        m_desk.gnss.NextDopKind();
        Refresh();
    });
    m_satellites = new BarCell(CLoadStr(text::BarSatellites), [this] { showSatellites(); });
    m_solution->setAccessibleName(CLoadStr(text::BarStatus));
    for (BarCell *cell : {m_solution, m_dop, m_satellites})
        column->addWidget(cell);
    const auto addButton = [&](const QString &caption, const QString &icon) {
        auto *button = new CBtn(caption, icon);
        button->setFocusPolicy(Qt::TabFocus);
        column->addWidget(button);
        return button;
    };
    m_modeButton = addButton({}, {});
    m_tasks = addButton(CLoadStr(text::BarTasks), {});
    column->addStretch();
    m_measure = addButton(CLoadStr(text::BarMeasure), QStringLiteral("rover"));
    m_measure->SetIcon(QStringLiteral("rover"), 44);
    m_measure->setIconAbove(true);
    m_measure->setRole(CBtn::Primary);
    connect(m_modeButton, &CBtn::clicked, this, &CT2DialogBar::ChooseMeasureMode);
    connect(m_tasks, &CBtn::clicked, this, [this] { ShowTaskMenu(m_desk); });
    connect(m_measure, &CBtn::clicked, this, &CT2DialogBar::Measure);
    connect(&m_desk.gnss, &G2::refreshed, this, &CT2DialogBar::Refresh);
    connect(&Theme::current(), &Theme::changed, this, &CT2DialogBar::arrangeForScreen);
    arrangeForScreen();
    SetMeasureMode(G2::Topo);
}

// On a tablet the button need not fill the height to be found.
void CT2DialogBar::arrangeForScreen()
{
    const bool isTablet = Theme::current().screen() == Theme::Tablet;
    for (CBtn *button : {m_modeButton, m_tasks})
        button->setFixedHeight(isTablet ? 56 : 48);
    m_measure->setMaximumHeight(isTablet ? 200 : QWIDGETSIZE_MAX);
    m_measure->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    static_cast<QVBoxLayout *>(layout())->setStretchFactor(m_measure, 1);
}

void CT2DialogBar::ResetMeasureMode()
{
    const bool isReference = m_desk.gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference;
    SetMeasureMode(isReference ? G2::BaseKnown : G2::Topo);
}

void CT2DialogBar::SetMeasureMode(int mode)
{
    m_mode = mode;
    Refresh();
}

bool CT2DialogBar::ChooseMeasureMode()
{
    const int mode = ::ChooseMeasureMode(m_desk);
    if (mode < 0)
        return false;
    OnModeCommand(mode);
    return true;
}

void CT2DialogBar::OnModeCommand(int mode)
{
    m_desk.gnss.SetRecording(false);
    SetMeasureMode(mode);
}

void CT2DialogBar::Refresh()
{
    G2 &gnss = m_desk.gnss;
    const bool isResponding = gnss.IsReceiverResponding();
    const int solution = gnss.GetSolutionStatus();
    const bool isGoodEnough = solution >= gnss.Config.Profile.activeTolerance().Solution;
    if (gnss.IsConnected())
        m_solution->setValue(shortSolution(solution, gnss.Config.Model),
            solution < SOLUTION_AUTONOMOUS ? StatusCell::Bad
                : isGoodEnough             ? StatusCell::Good
                                           : StatusCell::Caution);
    else
        m_solution->setValue(CLoadStr(text::BarOff), StatusCell::Bad);
    m_solution->setOn(gnss.FollowsPosition());

    const QStringList dop = gnss.GetDopText().split(u'\n');
    m_dop->setLabel(dop.value(0));
    m_dop->setValue(dop.value(1));
    m_satellites->setValue(gnss.FormatSatelliteCount());
    for (BarCell *cell : {m_solution, m_dop, m_satellites})
        cell->setEnabled(isResponding);

    const std::pair<int, int> captions[] = {{G2::StakeOut, text::ModeStakeOut}, {G2::CheckShot, text::ModeCheck},
        {G2::Topo, text::ModeTopo}, {G2::AutoRecord, text::ModeAutoRecord}, {G2::OffsetPoint, text::ModeOffset},
        {G2::LocalizationPair, text::ModeLocalization}};
    const auto mode = std::find_if(
        std::begin(captions), std::end(captions), [this](const auto &entry) { return entry.first == m_mode; });
    m_modeButton->setText(mode == std::end(captions) ? QString() : CLoadStr(mode->second));
    m_modeButton->setEnabled(isResponding && m_mode != G2::StakeOut);
    m_tasks->setText(CLoadStr(isResponding ? text::BarTasks : text::ConnectButton));
    const bool isRecording = gnss.IsRecording();
    m_measure->setText(CLoadStr(isRecording ? text::BarStop : text::BarMeasure));
    m_measure->SetIcon(QString::fromLatin1(isRecording ? "stop-circle" : "rover"), 44);
    m_measure->setEnabled(isResponding && (isRecording || gnss.IsMeasureAllowed()));
}

void CT2DialogBar::showSatellites()
{
    if (m_desk.gnss.IsReceiverResponding())
        CGPSDlgSkyPlot(m_desk.gnss).DoModal();
}

void CT2DialogBar::Measure()
{
    if (m_isOpen || !m_measure->isEnabled())
        return;
    m_isOpen = true;
    switch (m_desk.gnss.ShowMeasureDialog(m_mode)) {
    case G2::Opens::MeasureDialog:
        CGPSMeasureDlg(m_desk).RunForKind(m_mode);
        break;
    case G2::Opens::AntennaPage:
        m_isOpen = false;
        return CPageGPSCfgAnt(m_desk).DoModal() == CXGDialog::Ok ? Measure() : void();
    default:
        KitServices::current().PlaySoundEvent(modeChosenSound);
        break;
    }
    m_isOpen = false;
    Refresh();
}

void CT2DialogBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::current().colour(Tone::Surface));
    painter.fillRect(0, 0, 1, height(), Theme::current().colour(Tone::Hair));
}
