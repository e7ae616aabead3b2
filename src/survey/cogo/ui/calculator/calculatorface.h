#pragma once

#include <QWidget>

class CBtn;
class GridView;
class QAbstractItemModel;
class QLineEdit;

/// Arranges the parts of the calculator: the keys below the stack, or beside it on a wide screen.
class CalculatorFace : public QWidget {
public:
    explicit CalculatorFace(QAbstractItemModel *levels);

    /// Adds a key. Add the keys in reading order: three rows of seven functions, then four rows of five larger keys.
    CBtn *addKey(const QString &caption);

    GridView *const stack;
    QLineEdit *const entry;
    CBtn *const back;

protected:
    void resizeEvent(QResizeEvent *) override;

private:
    void placeKeys(const QRect &room);

    QList<CBtn *> m_keys;
};
