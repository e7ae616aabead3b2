#pragma once

#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/forms/valuecard.h"
#include "uikit/ui/theme/theme.h"

class CBtn;
class CComboEx;
class CEditEx;
class FormLayout;
class QLabel;
class SwitchBtn;

/// Fields, values and buttons below each other; from 600 pixels width fields stand in two columns. It scrolls when
/// it is higher than its room. Every call adds one piece and returns it.
///     CForm *form = dialog.form();
///     CEditEx *name = form->addText(CLoadStr(text::PointName), next);
///     CEditEx *height = form->addNumber(CLoadStr(text::AntennaHeight), "2.000", "m");
///     form->addValues({{CLoadStr(text::Elevation), "12.482", "m"}});
class CForm : public TouchScroll {
    Q_OBJECT
public:
    explicit CForm(QWidget *parent = nullptr);

    CEditEx *addText(const QString &label, const QString &value = {});
    CEditEx *addNumber(const QString &label, const QString &value = {}, const QString &unit = {}, int modes = 0);
    CEditEx *addPassword(const QString &label);
    CComboEx *addCombo(const QString &label, const QStringList &items = {}, int selected = 0);
    SwitchBtn *addSwitch(const QString &label, bool isOn = false);
    ValueCard *addValues(const QVector<ValueCard::Row> &rows);
    /// Buttons side by side, as {caption, icon}.
    QList<CBtn *> addButtons(const QList<std::pair<QString, QString>> &buttons);
    QLabel *addHeading(const QString &text);
    QLabel *addNote(const QString &text);
    /// Anything else; a half takes one of two columns, if there are two.
    void addWidget(QWidget *widget, bool isHalf = false);

    /// Shows or hides a piece with its label; the others close up.
    void setShown(QWidget *piece, bool isShown);
    /// Marks an entry as wrong and puts the focus there. The mark goes with the next change.
    void refuse(QWidget *editor);

    QSize sizeHint() const override;

private:
    static QWidget *blockOf(QWidget *piece);
    template <class Editor> Editor *addField(Editor *editor, const QString &label, const QString &unit = {});

    FormLayout *m_layout;
};
