#pragma once

#include <QList>
#include <QWidget>

class CBtn;

/// Buttons that share the width of their row evenly. Hidden buttons leave no gap, and a grid without visible buttons
/// hides itself.
class ButtonGrid : public QWidget {
    Q_OBJECT
public:
    explicit ButtonGrid(int columns, QWidget *parent = nullptr);

    CBtn *add(const QString &caption, const QString &icon);
    void setLowScreenColumns(int columns) { m_lowScreenColumns = columns; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }
    bool eventFilter(QObject *button, QEvent *event) override;

private:
    QList<CBtn *> shown() const;
    void arrange();
    int columns() const;

    int m_columns;
    int m_lowScreenColumns = 0;
    bool m_isEmpty = false;
    QList<CBtn *> m_buttons;
};
