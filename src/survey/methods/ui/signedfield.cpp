#include "survey/methods/ui/signedfield.h"

#include "foundation/text.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

#include <cmath>

class DirectionButton : public CBtn {
public:
    DirectionButton(const SignedField::Texts &texts, bool &chosen)
        : CBtn({}, QStringLiteral("arrow-repeat")),
          m_texts(texts),
          m_chosen(chosen)
    {
        show(chosen);
        connect(this, &CBtn::clicked, this, [this] { show(m_chosen = !m_isPositive); });
    }
    bool isPositive() const { return m_isPositive; }
    bool chosen() const { return m_chosen; }
    void show(bool isPositive)
    {
        m_isPositive = isPositive;
        setText(CLoadStr(isPositive ? m_texts.positive : m_texts.negative));
    }

private:
    const SignedField::Texts m_texts;
    bool &m_chosen;
    bool m_isPositive = true;
};

SignedField::SignedField(CForm &form, const CSurveyUtility &units, const Texts &texts, bool &isPositive)
    : m_length(addField<DistanceField>(form, CLoadStr(texts.label), units)),
      m_direction(new DirectionButton(texts, isPositive))
{
    show(0);
    form.addWidget(m_direction, true);
    // Ends the row. If the length fills a whole row, the button would otherwise stand beside the next length.
    auto *rowEnd = new QWidget;
    rowEnd->setFixedHeight(0);
    form.addWidget(rowEnd);
    m_length->onNegativeEntry([button = m_direction] { button->show(false); });
}

void SignedField::show(double value)
{
    m_direction->show(value == 0 ? m_direction->chosen() : value > 0);
    m_length->setValue(std::abs(value));
}

double SignedField::withDirection(double length) const
{
    return m_direction->isPositive() || length == 0 ? std::abs(length) : -std::abs(length);
}

bool SignedField::readInto(double &value) const
{
    double length = 0;
    if (!m_length->isBlank() && !m_length->readInto(length))
        return false;
    value = withDirection(length);
    return true;
}

void SignedField::whenEdited(const std::function<void(double value)> &take)
{
    const auto handOver = [field = *this, take] {
        const auto length = field.m_length->isBlank() ? std::optional(0.0) : field.m_length->value();
        if (length)
            take(field.withDirection(*length));
    };
    QObject::connect(m_length, &QLineEdit::textChanged, m_length, handOver);
    QObject::connect(m_direction, &CBtn::clicked, m_length, handOver);
}
