#pragma once

#include "totalstation/t2.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <map>

/// Steers a motorised instrument: three speeds in each direction, by buttons or arrow keys. The telescope turns until
/// it is stopped, at the latest when the dialog closes.
class CT2JoystickDlg : public CXGDialog {
public:
    explicit CT2JoystickDlg(TotalStationTools &tools);

    int DoModal() override;
    bool PreTranslateMessage(QKeyEvent *key) override;

private:
    void Move(t2::Direction direction, int speed);
    void takeResult(const T2Result &result);
    void OnCancel() override;
    bool isTurning() const;

    TotalStationTools &m_tools;
    std::map<std::pair<t2::Direction, int>, QWidget *> m_buttons;
    t2::Direction m_direction = t2::Direction::None;
    int m_speed = 0;
    bool m_isStopped = true; // the instrument has confirmed the stop
    bool m_wasWarned = false; // the surveyor was told, when leaving, that the telescope did not stop
    int m_lastMove = 0;
};

/// A button that turns the telescope while it is held, after a double tap at full speed. No window uses it yet.
class CBtnRotator : public CBtn {
public:
    CBtnRotator(T2 &station, t2::Direction direction, QWidget *parent = nullptr);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    T2 &m_station;
    t2::Direction m_direction;
};
