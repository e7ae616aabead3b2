#pragma once

#include "uikit/ui/theme/paintstext.h"
#include "uikit/ui/theme/theme.h"

#include <QVector>
#include <QWidget>

/// Large figures above the map: coordinates, or with a coloured tile the way to go when staking out. They stand below
/// each other on a high screen and side by side on a wide one, as large as there is room.
class Readout : public QWidget, public PaintsText {
    Q_OBJECT
public:
    /// On: within the limit; the tile then shows a tick. Unjudged: a grey tile, for a value without limit or none.
    enum State { NoTile, Off, On, Unjudged };
    struct Cell {
        QString label; ///< "North"
        QString shortLabel; ///< "N", where the figures stand in one line; may be empty
        QString value;
        QString unit = {};
        State state = NoTile;
        QString icon = {}; ///< "arrow-up"
    };

    explicit Readout(QWidget *parent = nullptr);

    void setCells(const QVector<Cell> &cells);
    const QVector<Cell> &cells() const { return m_cells; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {0, sizeHint().height()}; }
    QString cutText() const override;
    void mapTexts(const std::function<QString(const QString &)> &change) override;

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { chooseLine(); }

private:
    struct Place {
        QRect tile;
        QRect label;
        QRect value;
        QRect unit;
        QFont labelFont;
        QFont valueFont;
        QString labelText;
        bool fits = true;
    };
    Place place(int index) const;
    void chooseLine();
    bool isStacked() const;
    bool hasTiles() const;

    QVector<Cell> m_cells;
    int m_lineSize = 28;
    bool m_usesShortLabels = false;
};

/// A cell of the measuring bar: a state in colour with its icon, or a short name with a value.
class StatusCell : public QWidget, public PaintsText {
    Q_OBJECT
public:
    enum State { Plain, Good, Caution, Bad };

    explicit StatusCell(const QString &label = {}, QWidget *parent = nullptr);

    void setLabel(const QString &label);
    /// With a state the text stands alone beside its icon: "Fixed".
    void setValue(const QString &value, State state = Plain);

    QSize sizeHint() const override { return {104, Theme::current().screen() == Theme::Tablet ? 56 : 48}; }
    QSize minimumSizeHint() const override { return sizeHint(); }
    QString cutText() const override;

protected:
    void paintEvent(QPaintEvent *) override;

private:
    QFont valueFont() const;

    QString m_label;
    QString m_value;
    State m_state = Plain;
};

/// What runs and how far it is: an icon in a tile, a heading, a line below it, a bar.
class ProgressCard : public QWidget, public PaintsText {
    Q_OBJECT
public:
    explicit ProgressCard(QWidget *parent = nullptr);

    void setTexts(
        const QString &heading, const QString &detail, const QString &icon = QStringLiteral("hourglass-split"));
    /// A total of 0 shows no bar.
    void setProgress(int done, int total);
    /// The tile turns to a tick on green; on amber where what is ready is not good enough to build on.
    void setReady(bool isReady, bool isImprecise = false);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {224, sizeHint().height()}; }
    QString cutText() const override;
    void mapTexts(const std::function<QString(const QString &)> &change) override;

protected:
    void paintEvent(QPaintEvent *) override;

private:
    QRect textPlace() const;
    void paintLargeCount(QPainter &painter, const QRect &room) const;

    QString m_heading;
    QString m_detail;
    QString m_icon;
    int m_done = 0;
    int m_total = 0;
    bool m_isReady = false;
    bool m_isImprecise = false;
};
