#include "totalstation/targets/targetcollection.h"

#include <QList>
#include <algorithm>

const CTarget *CTargetCollection::GetAt(int index) const
{
    return m_targets.empty() ? nullptr : &m_targets[has(index) ? size_t(index) : 0];
}

CTarget *CTargetCollection::GetAt(int index) { return const_cast<CTarget *>(std::as_const(*this).GetAt(index)); }

const CTarget *CTargetCollection::FindByName(const QString &name) const
{
    const auto found = std::ranges::find_if(
        m_targets, [&](const CTarget &target) { return target.GetName().compare(name, Qt::CaseInsensitive) == 0; });
    return found == m_targets.end() ? nullptr : &*found;
}

int CTargetCollection::FindFirstForMake(t2::GeoComFamily family) const
{
    const auto found = std::ranges::find_if(m_targets, [&](const CTarget &target) { return target.suits(family); });
    return found == m_targets.end() ? 0 : int(found - m_targets.begin());
}

bool CTargetCollection::Add(const CTarget &target)
{
    const bool isKnown = std::ranges::any_of(m_targets, [&](const CTarget &known) {
        return known.GetName() == target.GetName() && known.GetKind() == target.GetKind();
    });
    if (!isKnown)
        m_targets.push_back(target);
    return !isKnown;
}

bool CTargetCollection::SetAt(const CTarget &target, int index)
{
    if (has(index))
        m_targets[size_t(index)] = target;
    return has(index);
}

bool CTargetCollection::RemoveAt(int index)
{
    if (!has(index))
        return false;
    m_targets.erase(m_targets.begin() + index);
    return true;
}

void CTargetCollection::SetDefaults()
{
    using T = CTarget;
    Add({"Default Prism", "", T::Prism, T::Circular, 0, T::UserTarget});
    Add({"Default Reflectorless", "", T::Reflectorless, T::NoPrism, 0, T::UserTarget});
    Add({"Leica Round Prism", "", T::Prism, T::Circular, 0, T::Leica});
    Add({"Leica 360 Prism", "TV 360", T::Prism, T::Prism360, 23.1, T::Leica});
    Add({"Leica Mini Zero", "TV Mini Zero", T::Prism, T::MiniZero, 0, T::Leica});
    Add({"Leica Mini Prism", "TV Mini", T::Prism, T::Mini, 17.5, T::Leica});
    Add({"Leica Mini 360", "TV Mini 360", T::Prism, T::Mini360, 30, T::Leica});
    Add({"MPR122", "TV MPR122", T::Prism, T::Mpr122, 28.1, T::Leica});
    Add({"Leica HDS Target", "TV HDS Target", T::Tape, T::HdsTape, 34.4, T::Leica});
    Add({"Leica Reflective Tape", "TV Ref.Tape", T::Tape, T::ReflectiveTape, 34.4, T::Leica});
    Add({"Reflectorless", "", T::Reflectorless, T::NoPrism, 34.4, T::Leica});
    SetDefaultsForModel();
}

void CTargetCollection::SetDefaultsForModel()
{
    using T = CTarget;
    Add({"Circular Prism", "", T::Prism, T::Circular, 0, T::GeoMax});
    Add({"360 Prism", "TV 360", T::Prism, T::Prism360, 23.1, T::GeoMax});
    Add({"Mini Zero", "TV Mini Zero", T::Prism, T::MiniZero, 0, T::GeoMax});
    Add({"Mini Prism", "TV Mini", T::Prism, T::Mini, 17.5, T::GeoMax});
    Add({"Mini 360", "TV Mini 360", T::Prism, T::Mini360, 30, T::GeoMax});
    Add({"Reflective Tape", "TV Ref.Tape", T::Tape, T::ReflectiveTape, 34.4, T::GeoMax});
    Add({"Reflectorless", "", T::Reflectorless, T::NoPrism, 34.4, T::GeoMax});
}

int CTargetCollection::GetPrismTypeCode(int type) { return QList{3, 0, 13, 1, 9, 7, 2, 10, 12, 8}.value(type, 0); }
