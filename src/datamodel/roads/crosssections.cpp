#include "datamodel/roads/crosssections.h"

#include "datamodel/xml/fstream.h"
#include "datamodel/xml/xmlnumber.h"

#include <algorithm>
#include <cmath>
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
    return check == NumberCheck::none    ? ReadCheck::fine
        : check == NumberCheck::tooLarge ? ReadCheck::numberTooLarge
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

int CrossSectSurf::getCount() const
{
    int count = 0;
    for (const PntList2D *list : getPntList2D())
        count += list->getCount();
    return count;
}

std::optional<CrossSectSurf::Pair> CrossSectSurf::getOffsetElevAt(int index) const
{
    for (const PntList2D *list : getPntList2D()) {
        if (index >= 0 && index < list->getCount())
            return Pair{list->offset(index), list->elevation(index)};
        index -= list->getCount();
    }
    return std::nullopt;
}

int CrossSectSurf::getOffsetIndex(double offset) const
{
    int before = 0;
    for (const PntList2D *list : getPntList2D()) {
        for (int i = 0; i < list->getCount(); ++i)
            if (std::abs(list->offset(i) - offset) < 0.0001)
                return before + i;
        before += list->getCount();
    }
    return -1;
}

double CrossSectSurf::getOffsetElev(double offset) const
{
    for (const PntList2D *list : getPntList2D())
        for (int i = 1; i < list->getCount(); ++i) {
            const double from = list->offset(i - 1), to = list->offset(i);
            if (from != to && std::min(from, to) <= offset && offset <= std::max(from, to))
                return list->elevation(i - 1)
                    + (offset - from) / (to - from) * (list->elevation(i) - list->elevation(i - 1));
        }
    return undefined;
}

CrossSectSurf::Extents CrossSectSurf::CalcMinMax() const
{
    Extents extents;
    for (const PntList2D *list : getPntList2D())
        for (int i = 0; i < list->getCount(); ++i) {
            // std::fmin and std::fmax ignore the undefined start values.
            extents.left = std::fmin(extents.left, list->offset(i));
            extents.right = std::fmax(extents.right, list->offset(i));
            extents.lowest = std::fmin(extents.lowest, list->elevation(i));
            extents.highest = std::fmax(extents.highest, list->elevation(i));
        }
    return extents;
}
