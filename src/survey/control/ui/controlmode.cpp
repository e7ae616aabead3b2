#include "survey/control/ui/controlmode.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "survey/setup/ui/setupmanager.h"

#include <QTimer>

void ControlMode::showDialogSoon()
{
    QTimer::singleShot(0, &m_lifetime, [this] {
        if (m_manager.instruments().mode() != m_mode)
            return;
        setTitle({});
        showDialog();
    });
}

MeasureTool::Choice ControlMode::dialogChoice(int caption)
{
    return {CLoadStr(caption), [this] { showDialogSoon(); }};
}

void ControlMode::begin()
{
    m_manager.instruments().SetMeasureMode(m_mode);
    showDialog();
}

void ControlMode::awaitShot(const QString &title)
{
    m_manager.instruments().SetMeasureMode(m_mode);
    setTitle(title);
}

void ControlMode::endMode()
{
    if (m_manager.instruments().mode() == m_mode)
        m_manager.instruments().RestoreMeasureMode();
}
