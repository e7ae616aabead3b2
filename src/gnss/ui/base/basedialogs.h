#pragma once

#include "gnss/base/basecourse.h"

struct GnssDesk;
struct Workbench;

/// Words what a base needs the surveyor for.
class BaseDialogs : public BaseQuestions {
public:
    /// Both outlive it; the desk is only used when there is something to ask.
    BaseDialogs(Workbench &bench, GnssDesk &desk) : m_bench(bench), m_desk(desk) { }

    bool usesDespite(const BaseDoubt &doubt) override;
    bool standsThere(const BasePlace &base, std::optional<double> metresFromReceiver) override;
    bool isSameMark(
        const BaseRecords::Base &earlier, const BasePlace &here, double metres, const BaseEffect &along) override;
    bool wasHeightWrong(double before, const BaseEffect &along) override;
    bool takesNewPlace(const BasePlace &base, double metres, bool isPointCorrected, const BaseEffect &along) override;
    bool keepsWithoutPoint(const Pnt &point) override;
    std::optional<Pnt> storePoint(
        const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records) override;
    void tell(News news, double metres) override;
    void tellOfCorrection(const BaseEffect &along) override;
    void tellFailure(const Failure &failure) override;

private:
    QString title() const;
    QString length(double metres) const;
    bool ask(QString question, const BaseEffect &along, bool yesIsDefault, int yes, int no) const;

    Workbench &m_bench;
    GnssDesk &m_desk;
};
