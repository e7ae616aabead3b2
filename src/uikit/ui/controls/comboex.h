#pragma once

#include <QComboBox>

/// A combo box whose items each have a number. In a form, create it with CForm::addCombo().
class CComboEx : public QComboBox {
    Q_OBJECT
public:
    explicit CComboEx(QWidget *parent = nullptr);

    void AddItem(const QString &text, int value) { addItem(text, value); }
    /// Selects the item with the number `value`, else the one with the nearest number. With `isExact`, keeps the
    /// selection if no item has that number. A single item is always selected.
    void SelectByData(int value, bool isExact = false);
    /// Selects the first item with the number `value`, or the first of all if there is none.
    void SelectData(int value);
    bool HasData(int value) const { return findData(value) >= 0; }
    /// Returns the number of the selected item, or -1 if none is selected.
    int GetSelectedData() const;

    /// Adapts the combo box to a place inside a field: without a border of its own, and with the text on the right.
    void setBare(bool bare);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent *) override;
    void showPopup() override;
    void wheelEvent(QWheelEvent *event) override;

private:
    bool m_isBare = false;
    bool m_isSingleReported = false;
};
