#pragma once

#include "uikit/ui/theme/paintstext.h"
#include "uikit/ui/theme/theme.h"

#include <QVector>
#include <QWidget>

/// Large figures above the map: coordinates, or, with coloured tiles, the way to the point that is staked out. They
/// stand below each other on a high screen and side by side on a wide one, in the largest size that fits.
class Readout : public QWidget, public PaintsText {
    Q_OBJECT
public:
    /// The tile beside a value. On: within the limit, shown by a tick. Off: outside the limit. Unjudged: a grey tile
    /// for a value without a limit, or for a missing value.
    enum State { NoTile, Off, On, Unjudged };
    struct Cell {
        QString label; ///< such as "North"
        QString shortLabel; ///< "N", used where the figures stand in one line without room for the labels; may be empty
        QString value;
        QString unit = {};
        State state = NoTile;
        QString icon = {}; ///< name of an icon, such as "arrow-up"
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

/// A cell of the measuring bar: either a state with its colour and icon, or a short label with a value.
class StatusCell : public QWidget, public PaintsText {
    Q_OBJECT
public:
    enum State { Plain, Good, Caution, Bad };

    explicit StatusCell(const QString &label = {}, QWidget *parent = nullptr);

    void setLabel(const QString &label);
    /// Shows `value`. With a state other than Plain, it stands alone beside the icon of that state, without the label:
    /// "Fixed".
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

/// Shows what is running and how far it has come: an icon in a tile, a heading, a line of detail and a progress bar.
class ProgressCard : public QWidget, public PaintsText {
    Q_OBJECT
public:
    explicit ProgressCard(QWidget *parent = nullptr);

    void setTexts(
        const QString &heading, const QString &detail, const QString &icon = QStringLiteral("hourglass-split"));
    /// A `total` of 0 hides the progress bar.
    void setProgress(int done, int total);
    /// Replaces the icon by a tick on green. With `isImprecise` the tile is amber: the result is ready, but not precise
    /// enough to build on.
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
