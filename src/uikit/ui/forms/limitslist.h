#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QVector>
#include <QWidget>

/// Measured values with their limits: a row says whether it is within them by an icon, then name, limit and value.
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

    /// Of a finished measurement. What it did not give has no mark: nobody waits for it any more.
    static State stateOf(double difference, double limit);

    explicit LimitsList(QWidget *parent = nullptr);

    /// Every row is high, and has large figures, wherever the list stands.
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
