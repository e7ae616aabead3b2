#include "uikit/optiontreeitem.h"

#include "foundation/writtennumbers.h"
#include "uikit/optiontreemodel.h"

#include <charconv>
#include <cmath>

// ---- COptionTreeItem

void COptionTreeItem::changed()
{
    if (m_model)
        m_model->itemChanged(this);
}

void COptionTreeItem::SetLabelText(const QString &text)
{
    m_label = text;
    changed();
}

void COptionTreeItem::SetInfoText(const QString &text)
{
    m_info = text;
    changed();
}

void COptionTreeItem::SetReadOnly(bool isReadOnly)
{
    m_isReadOnly = isReadOnly;
    changed();
}

void COptionTreeItem::SetHidden(bool isHidden)
{
    m_isHidden = isHidden;
    if (m_model)
        emit m_model->hiddenChanged(this);
}

int COptionTreeItem::row() const
{
    if (m_parent)
        for (size_t i = 0; i < m_parent->m_children.size(); ++i)
            if (m_parent->m_children[i].get() == this)
                return int(i);
    return 0;
}

COptionTreeItem *COptionTreeItem::GetNextSibling() const
{
    const size_t next = size_t(row()) + 1;
    return m_parent && next < m_parent->m_children.size() ? m_parent->m_children[next].get() : nullptr;
}

// ---- COptionTreeItemStatic

void COptionTreeItemStatic::SetStaticText(const QString &text)
{
    m_text = text;
    changed();
}

bool COptionTreeItemStatic::SetStaticValue(int value)
{
    if (!isInTree())
        return false;
    m_value = value;
    return true;
}

// ---- COptionTreeItemCheckBox

bool COptionTreeItemCheckBox::CreateCheckBoxItem(bool isChecked, int options)
{
    if (!isInTree() || m_options)
        return false;
    m_options = options;
    SetCheck(isChecked);
    return true;
}

void COptionTreeItemCheckBox::SetCheck(bool isChecked)
{
    m_isChecked = isChecked;
    changed();
}

QString COptionTreeItemCheckBox::valueText() const
{
    return m_options & DrawText ? (m_isChecked ? QStringLiteral("Checked") : QStringLiteral("UnChecked")) : QString();
}

// ---- COptionTreeItemComboBox

bool COptionTreeItemComboBox::CreateComboBoxItem()
{
    if (!isInTree())
        return false;
    m_texts.clear();
    m_data.clear();
    select(-1);
    return true;
}

void COptionTreeItemComboBox::AddItem(const QString &text, int data)
{
    m_texts.append(text);
    m_data.push_back(data);
    changed();
}

void COptionTreeItemComboBox::SelectByData(int value, bool isExact)
{
    int nearest = -1;
    for (int i = 0; i < int(m_data.size()); ++i)
        if (nearest < 0 || std::abs(qint64(m_data[i]) - value) < std::abs(qint64(m_data[nearest]) - value))
            nearest = i;
    if (isExact && (nearest < 0 || m_data[nearest] != value))
        return;
    select(nearest);
}

int COptionTreeItemComboBox::GetSelectedData() const { return m_selected < 0 ? -1 : m_data[m_selected]; }

void COptionTreeItemComboBox::select(int entry)
{
    m_selected = entry < int(m_data.size()) ? entry : -1;
    changed();
}

// ---- COptionTreeItemEdit

bool COptionTreeItemEdit::CreateEditItem(int options)
{
    if (!isInTree())
        return false;
    m_options = options;
    changed();
    return true;
}

void COptionTreeItemEdit::SetUnit(const QString &unit)
{
    m_unit = unit;
    changed();
}

void COptionTreeItemEdit::SetEditText(const QString &text)
{
    m_text = text;
    changed();
}

template <class Number> static Number leadingNumber(const QString &text)
{
    QByteArray bytes = withDecimalPoints(text).trimmed().toLatin1();
    if (bytes.startsWith('+'))
        bytes.remove(0, 1);
    Number value = 0;
    const auto result = std::from_chars(bytes.constData(), bytes.constData() + bytes.size(), value);
    // False for "1,234", of which only the 1 was read.
    const bool isWhole = result.ptr == bytes.constData() + bytes.size() || *result.ptr != ',';
    return result.ec == std::errc() && isWhole && std::isfinite(double(value)) ? value : 0;
}

double COptionTreeItemEdit::GetEditDouble() const { return leadingNumber<double>(m_text); }
long COptionTreeItemEdit::GetEditLong() const { return leadingNumber<long>(m_text); }
void COptionTreeItemEdit::SetEditDouble(double value, int decimals)
{
    SetEditText(QString::number(value, 'f', decimals));
}

QString COptionTreeItemEdit::valueText() const
{
    const QString text = m_options & Password ? QString(m_text.size(), QLatin1Char('*')) : m_text;
    return m_unit.isEmpty() || text.isEmpty() ? text : text + QLatin1Char(' ') + m_unit;
}
