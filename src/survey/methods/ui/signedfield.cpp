#include "survey/methods/ui/signedfield.h"

#include "foundation/text.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

namespace {

QString captionOf(const SignedField::Texts &texts, bool isPositive)
{
    return CLoadStr(isPositive ? texts.positive : texts.negative);
}

} // namespace

SignedField::SignedField(CForm &form, const CSurveyUtility &units, const Texts &texts, bool &isPositive)
    : m_length(addField<DistanceField>(form, CLoadStr(texts.label), units)),
      m_direction(new CBtn({}, QStringLiteral("arrow-repeat"))),
      m_texts(texts),
      m_isPositive(isPositive)
{
    show(0);
    form.addWidget(m_direction, true);
    // Where the length needs a whole row, the button must not come to stand beside the next length.
    auto *rowEnd = new QWidget;
    rowEnd->setFixedHeight(0);
    form.addWidget(rowEnd);
    QObject::connect(m_length, &QLineEdit::editingFinished, m_length, [field = m_length] {
        if (const double typed = field->value().value_or(0); typed < 0)
            field->setValue(-typed);
    });
    QObject::connect(m_direction, &CBtn::clicked, m_direction, [button = m_direction, texts, &isPositive] {
        isPositive = !isPositive;
        button->setText(captionOf(texts, isPositive));
    });
}

void SignedField::show(double value)
{
    m_length->setValue(std::abs(value));
    m_direction->setText(captionOf(m_texts, m_isPositive));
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
