#pragma once

#include <QList>
#include <QWidget>

class CBtn;

/// Buttons of one width, as many in a row as the caller wants. Hidden ones leave no gap.
class ButtonGrid : public QWidget {
    Q_OBJECT
public:
    explicit ButtonGrid(int columns, QWidget *parent = nullptr);

    CBtn *add(const QString &caption, const QString &icon);
    void setShown(CBtn *button, bool isShown);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    QList<CBtn *> shown() const;
    void arrange();

    int m_columns;
    QList<CBtn *> m_buttons;
};
