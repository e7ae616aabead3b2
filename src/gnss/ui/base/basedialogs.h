#pragma once

#include "gnss/base/basecourse.h"

struct GnssDesk;
struct Workbench;

/// Words what a base needs the surveyor for.
class BaseDialogs : public BaseQuestions {
public:
    /// Both outlive it; the desk is only used when there is something to ask.
    BaseDialogs(Workbench &bench, GnssDesk &desk) : m_bench(bench), m_desk(desk) { }

    std::optional<Pnt> storePoint(
        const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records) override;
    void tell(const QString &text) override;

private:
    QString title() const;

    Workbench &m_bench;
    GnssDesk &m_desk;
};
