#include "crosssections.h"

#include "fstream.h"
#include "xmlnumber.h"

#include <algorithm>
#include <numeric>

void PntList2D::append(double offset, double elevation)
{
    m_values.push_back(offset);
    m_values.push_back(elevation);
}

void PntList2D::Sort()
{
    std::vector<int> order(m_values.size() / 2);
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [this](int a, int b) { return offset(a) < offset(b); });
    std::vector<double> sorted;
    sorted.reserve(m_values.size());
    for (const int pair : order) {
        sorted.push_back(offset(pair));
        sorted.push_back(elevation(pair));
    }
    if (m_values.size() % 2)
        sorted.push_back(m_values.back());
    m_values = std::move(sorted);
}

void NumberList::Copy(const Object &other)
{
    Object::Copy(other);
    if (const auto list = dynamic_cast<const NumberList *>(&other))
        m_values = list->m_values;
}

ReadCheck NumberList::OnEndElement(QByteArrayView text)
{
    double value;
    NumberCheck check;
    while ((check = takeNumber(text, value)) == NumberCheck::number)
        m_values.push_back(value);
    m_values.shrink_to_fit();
    finishElement();
    return check == NumberCheck::none       ? ReadCheck::fine
         : check == NumberCheck::tooLarge   ? ReadCheck::numberTooLarge
                                            : ReadCheck::notANumber;
}

void NumberList::convertUnits(const UnitChange &change)
{
    Object::convertUnits(change);
    for (double &value : m_values)
        value *= change.length;
}

void NumberList::writeContent(FStream &out) const
{
    const char *blank = "";
    for (const double value : m_values) {
        out.write(blank);
        out.write(value);
        blank = " ";
    }
    Object::writeContent(out);
}

void CrossSects::toXml(FStream &out) const
{
    if (!children().empty())
        Element::toXml(out);
}
