#pragma once

#include <QWidget>

class BarCell;
class CBtn;
class G2;
struct GnssContext;

/// The receiver's state at the top of the measuring bar: solution, dilution of precision, satellites, and the antenna
/// height that the next point will have.
class GnssCells : public QWidget {
    Q_OBJECT
public:
    /// The desk is borrowed.
    explicit GnssCells(GnssContext &context, QWidget *parent = nullptr);

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *bar, QEvent *event) override;

private:
    void refresh();
    void showSolution();
    void showSystem();
    void showAntenna();

    GnssContext &m_context;
    G2 &m_gnss;
    BarCell *m_solution;
    BarCell *m_system; // while there are no good coordinates for want of another
    BarCell *m_dop;
    BarCell *m_satellites;
    CBtn *m_antenna;
};
