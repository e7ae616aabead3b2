#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QVector>
#include <QWidget>

/// Measured values with their limits. Each row has an icon that shows whether the value is within its limit, then name,
/// limit and value.
class LimitsList : public QWidget, public PaintsText {
    Q_OBJECT
public:
    enum State { Waiting, Good, Bad, Unlimited };
    struct Row {
        QString name;
        QString limit = {}; ///< "max 0.020 m"; may be empty
        QString value = {};
        State state = Waiting;
    };

    /// Compares a value of a finished measurement with its limit. A missing value gives Unlimited, which has no icon,
    /// since nothing more will arrive.
    static State stateOf(double difference, double limit);

    explicit LimitsList(QWidget *parent = nullptr);

    /// Makes all rows high, with large figures, on every screen.
    void setLarge();
    int addRow(const Row &row);
    void setRow(int row, const Row &content);
    void setValue(int row, const QString &value, State state);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {224, sizeHint().height()}; }
    QString cutText() const override;
    void mapTexts(const std::function<QString(const QString &)> &change) override;

protected:
    void paintEvent(QPaintEvent *) override;

private:
    struct Place {
        QRect icon;
        QRect name;
        QRect limit;
        QRect value;
        QFont valueFont;
        bool fits;
    };
    Place place(int row) const;
    int figureSize(int room) const;
    void paintIcon(QPainter &painter, const QRect &place, State state) const;

    QVector<Row> m_rows;
    bool m_isLarge = false;
};
