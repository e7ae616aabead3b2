#include "instrument/ui/t2dialogbar.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "text_instrument.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>
#include <QVBoxLayout>

namespace {

constexpr int gap = 8;
constexpr int measureIconSize = 44;
constexpr int firstEntry = 60000; // menu results from here on are entries; smaller ones come from the page itself

/// Shows a menu page of captions and icons, and returns the index of the entry that was chosen.
std::optional<std::size_t> chooseEntry(const QString &title, const QString &helpPage,
    const std::vector<std::pair<QString, QString>> &entries, const QString &subtitle = {})
{
    CMenuPage menu(title, subtitle);
    menu.SetHelpPage(helpPage);
    menu.SetHeaderStyle(CXGDialog::BackOnly);
    int command = firstEntry;
    for (const auto &[caption, icon] : entries)
        menu.addEntry(caption, icon, command++);
    const int result = menu.DoModal();
    return result >= firstEntry ? std::optional(std::size_t(result - firstEntry)) : std::nullopt;
}

} // namespace

CT2DialogBar::CT2DialogBar(Instruments &instruments, QWidget *parent) : QWidget(parent), m_instruments(instruments)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(gap, gap, gap, gap);
    column->setSpacing(gap);
    m_modeButton = addButton();
    m_tasks = addButton();
    column->addStretch();
    m_measure = addButton();
    m_measure->setIconAbove(true);
    m_measure->setRole(CBtn::Primary);
    m_measure->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    column->setStretchFactor(m_measure, 1);
    connect(m_modeButton, &CBtn::clicked, this, &CT2DialogBar::OnModeMenu);
    connect(m_tasks, &CBtn::clicked, this, &CT2DialogBar::showTasks);
    connect(m_measure, &CBtn::clicked, this, &CT2DialogBar::measure);
    connect(&instruments, &Instruments::changed, this, &CT2DialogBar::refresh);
    connect(&Theme::current(), &Theme::changed, this, &CT2DialogBar::arrangeForScreen);
    arrangeForScreen();
    refresh();
}

/// Measures, and ignores taps that follow at once: where shots are stored without a question, the second tap of a thick
/// glove would store another one.
void CT2DialogBar::measure()
{
    if (m_instruments.canMeasure())
        tapguard::start();
    m_instruments.Measure();
}

CBtn *CT2DialogBar::addButton()
{
    auto *button = new CBtn(QString(), QString());
    adoptButton(button);
    layout()->addWidget(button);
    return button;
}

void CT2DialogBar::CreateButtons(const InstrumentKindEntry &offer)
{
    m_kindEntry = offer;
    // Delete the old cells later: one of them may have opened the choice of instruments, and its function is still
    // running.
    if (QWidget *old = m_cells.release()) {
        old->hide();
        old->deleteLater();
    }
    m_cells.reset(offer.makeCells ? offer.makeCells() : nullptr);
    if (m_cells) {
        static_cast<QVBoxLayout *>(layout())->insertWidget(0, m_cells.get());
        for (CBtn *button : m_cells->findChildren<CBtn *>())
            adoptButton(button);
    }
    refresh();
}

// Sets the heights of the buttons. On a tablet, the large one is easily found without filling the whole height.
void CT2DialogBar::arrangeForScreen()
{
    const bool isTablet = Theme::current().screen() == Theme::Tablet;
    m_modeButton->setFixedHeight(isTablet ? 60 : 56); // for two lines
    m_tasks->setFixedHeight(isTablet ? 56 : 48);
    m_measure->setMaximumHeight(isTablet ? 200 : QWIDGETSIZE_MAX);
}

void CT2DialogBar::refresh()
{
    const Instrument &instrument = m_instruments.current();
    MeasureTool *tool = m_instruments.tool();
    // Without a set-up, the hint on the map refers to this button by the caption that it has when no mode is chosen.
    const bool isChosen = tool
        && !(isPlainMode(m_instruments.mode()) && instrument.isConnected() && instrument.whyNotReady(tool->want()));
    const QString mode = CLoadStr(text::BarNoMode), name = isChosen ? tool->caption() : mode;
    // The caption says what the button opens: the list of modes, or, with "…", what this mode offers.
    const bool hasChoices = isChosen && !tool->choices().empty();
    m_modeButton->setText(hasChoices ? name + u'…' : name == mode ? name : name + u'\n' + mode);
    m_modeButton->setAccessibleName(name);
    // What a method has measured can be seen and stored without a connection.
    m_modeButton->setEnabled(instrument.isConnected() || (tool && !tool->choices().empty()));
    m_tasks->setText(CLoadStr(instrument.isConnected() ? text::BarTasks : text::ConnectInstrument));
    const bool stops = instrument.isMeasuringSeries();
    m_measure->setText(CLoadStr(stops ? text::BarStop : text::BarMeasure));
    m_measure->SetIcon(stops               ? QStringLiteral("stop-circle")
            : isGnssKind(m_kindEntry.type) ? QStringLiteral("rover")
                                           : QStringLiteral("total-station"),
        measureIconSize);
    m_measure->setEnabled(m_instruments.canMeasure());
}

/// Enter measures only while no control has the focus. So a tap on the button does not give it the focus, and after it
/// was pressed by Enter, the focus returns to the window.
void CT2DialogBar::adoptButton(CBtn *button)
{
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &CBtn::clicked, this, [this, button] {
        if (button->hasFocus())
            window()->setFocus();
    });
}

void CT2DialogBar::showTasks()
{
    if (!m_instruments.current().isConnected())
        emit connectionWanted();
    else
        std::function(m_kindEntry.showTasks)(); // a copy, because a task may choose another kind
}

bool CT2DialogBar::ChooseMeasureMode()
{
    const std::vector<Instruments::OfferedMode> modes = m_instruments.offeredModes();
    std::vector<std::pair<QString, QString>> entries;
    for (const Instruments::OfferedMode &mode : modes)
        entries.emplace_back(mode.title, mode.icon);
    // Surveyors who look for the modes of their other instrument find the choice of instruments here.
    entries.emplace_back(CLoadStr(m_kindEntry.instrument ? text::AnotherInstrument : text::ChooseInstrumentFirst),
        isGnssKind(m_kindEntry.type) || !m_kindEntry.instrument ? QStringLiteral("total-station")
                                                                : QStringLiteral("rover"));
    Instrument &instrument = m_instruments.current();
    const bool lacksSetup = instrument.telescope() && instrument.isConnected() && instrument.whyNotReady({});
    const auto chosen
        = chooseEntry(m_kindEntry.modesTitle.isEmpty() ? CLoadStr(text::ModesTitle) : m_kindEntry.modesTitle,
            m_kindEntry.modesHelpPage, entries, lacksSetup ? CLoadStr(text::ModesNeedSetup) : QString());
    if (chosen == modes.size()) {
        emit connectionWanted();
        return m_kindEntry.instrument && ChooseMeasureMode();
    }
    if (chosen)
        m_instruments.OnModeCommand(modes[*chosen].mode);
    return chosen.has_value();
}

void CT2DialogBar::OnModeMenu()
{
    MeasureTool *tool = m_instruments.tool();
    const std::vector<MeasureTool::Choice> choices = tool ? tool->choices() : std::vector<MeasureTool::Choice>();
    if (choices.empty()) {
        ChooseMeasureMode();
        return;
    }
    std::vector<std::pair<QString, QString>> entries;
    for (const MeasureTool::Choice &choice : choices)
        entries.emplace_back(choice.caption, QString());
    const QString helpPage = tool->helpPage().isEmpty() ? m_kindEntry.modesHelpPage : tool->helpPage();
    const auto chosen = chooseEntry(tool->caption(), helpPage, entries);
    if (chosen && tool == m_instruments.tool() && choices[*chosen].run)
        choices[*chosen].run();
}

void CT2DialogBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::current().colour(Tone::Surface));
    painter.fillRect(0, 0, 1, height(), Theme::current().colour(Tone::Divider));
}
