#pragma once

#include <QWidget>

class BarCell;
class G2;

/// The receiver's state at the top of the measuring bar: solution, dilution of precision and satellites.
class GnssCells : public QWidget {
    Q_OBJECT
public:
    /// The receiver is borrowed.
    explicit GnssCells(G2 &gnss, QWidget *parent = nullptr);

private:
    void refresh();
    void showSolution();

    G2 &m_gnss;
    BarCell *m_solution;
    BarCell *m_dop;
    BarCell *m_satellites;
};
