#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QVector>
#include <QWidget>

/// Measured or computed values, on a card without a border because they cannot be edited. Where two columns fit, the
/// first is read downwards, then the second.
///     auto *card = form->addValues({{northing, "48213.764", "m"}, {easting, "21987.310", "m"}});
///     card->setValue(0, "48213.771");
class ValueCard : public QWidget, public PaintsText {
    Q_OBJECT
public:
    struct Row {
        QString label;
        QString value = {};
        QString unit = {};
        bool isWarning = false;
    };
    explicit ValueCard(const QVector<Row> &rows = {}, QWidget *parent = nullptr);

    int addRow(const Row &row);
    void setValue(int row, const QString &value);
    void setRow(int row, const Row &content);
    void setRows(const QVector<Row> &rows);
    const QVector<Row> &rows() const { return m_rows; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {160, heightForWidth(width())}; }
    int heightForWidth(int width) const override;
    QString cutText() const override;
    void mapTexts(const std::function<QString(const QString &)> &change) override;

protected:
    void paintEvent(QPaintEvent *) override;

private:
    struct Place {
        QRect label;
        QRect value;
        QRect unit;
        QFont valueFont;
        bool fits;
    };
    bool fitsInLines(int width) const;
    int columnsIn(int width) const;
    int rowHeight(int width) const;
    QRect cell(int row, int columns) const;
    Place place(int row, const QRect &cell) const;
    void change(int row, const Row &content);

    QVector<Row> m_rows;
};
