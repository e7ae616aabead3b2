#pragma once

#include <QWidget>

class BarCell;
class CBtn;
class G2;
struct GnssContext;

/// The state of the receiver at the top of the measuring bar: solution, dilution of precision, satellites, and the
/// antenna height for the next point.
class GnssCells : public QWidget {
    Q_OBJECT
public:
    /// Borrows `context`.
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
    BarCell *m_system; // shown only while the coordinate system is missing or does not cover the position
    BarCell *m_dop;
    BarCell *m_satellites;
    CBtn *m_antenna;
};
