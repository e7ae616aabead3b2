#pragma once

#include <QWidget>

class CBtn;
class CStaticEx;
class QComboBox;

/// A field of a form: the label on the left and the value on the right, followed by the unit and, if there are sources
/// for the value, a button that fetches it. The border shows whether the value can be changed, has the focus or is
/// wrong.
class FormField : public QWidget {
    Q_OBJECT
public:
    FormField(const QString &label, QWidget *editor, const QString &unit = {}, QWidget *parent = nullptr);

    QWidget *editor() const { return m_editor; }
    /// Returns the field that contains `editor`; nullptr if there is none.
    static FormField *of(const QWidget *editor);
    static bool isFetchButton(const QWidget *widget);

    void setLabel(const QString &label);
    void setUnit(const QString &unit);
    /// Puts the label above the value in small type, so that the value has the whole width. For bars, where several
    /// fields share a row.
    void setStacked();
    bool isStacked() const { return m_isStacked; }
    /// Returns the minimum width of a stacked field, which does not depend on its value.
    int stackedWidth() const;
    /// Marks the entry as wrong, or removes the mark. A change of the entry removes it as well.
    void setError(bool isWrong);
    bool hasError() const { return m_hasError; }

    QSize sizeHint() const override;
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void showEvent(QShowEvent *) override { arrange(); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void arrange();
    void arrangeStacked();
    int widestChoice(const QComboBox &combo) const;
    int valueWidth() const;
    /// Returns the part of `width` that is left for label and value together.
    int sharedWidth(int width) const;
    int labelWidth(int width) const;
    bool isLabelAbove(int width) const;

    CStaticEx *m_label;
    QWidget *m_editor;
    CStaticEx *m_unit;
    CBtn *m_fetch = nullptr;
    QPoint m_pressedAt;
    bool m_hasError = false;
    bool m_isStacked = false;
    mutable int m_widestChoice = -1; ///< width of the widest item of a combo box; -1 until it is measured
};
