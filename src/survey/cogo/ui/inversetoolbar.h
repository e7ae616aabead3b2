#pragma once

#include "shell/linefrompoints.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/ui/cogobar.h"

/// Shows direction and distance from point to point, along lines and arcs. Can also fetch one of them for a field.
class CInverseToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = InverseMode;
    explicit CInverseToolbar(Workbench &bench);

    /// Opens the bar. `start` may be a point of a design or drawing, which has no id.
    void Activate(const std::optional<Pnt> &start = std::nullopt);
    /// Opens the bar to fetch a value for `field`. When the bar ends, the field gets the length or the direction of the
    /// last straight leg, depending on `mode` (flags of CEditEx::Mode).
    void fetchFor(CEditEx &field, int mode);

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void ended() override;

private:
    enum Command { ShowLeg = FirstOwnCommand };
    enum Mode { Chained, FixedStart };
    /// The start point, or a leg that begins at the point of the previous entry.
    struct InverseSelect {
        QString point;
        PointLineKind kind = PointLineKind::Straight;
        QString third = {};
    };

    PointLineKind kind() const;
    std::optional<Pnt> pointNamed(const QString &name) const;
    std::optional<Path> segmentOf(const QString &from, const InverseSelect &leg) const;
    void showKind();
    void UpdateSelection();
    bool addLeg();
    /// Returns whether the points in the fields make the next leg, or nullopt if none is entered.
    std::optional<bool> makesNextLeg() const;
    void askForNextPoint();
    std::vector<Path> segments() const;
    double askedValue() const;
    void updateDoneButton();
    void DrawSketch(scene::Key sketch, const std::vector<Path> &legs);
    void addRemark();

    EnteredPointField *m_from, *m_third, *m_to;
    CComboEx *m_mode, *m_kind;
    CBtn *m_report, *m_done;
    std::vector<InverseSelect> m_selection;
    std::optional<Pnt> m_externalStart;
    QString m_refusal; // why the last point made no leg
    InverseRun::Leg m_last, m_lastStraight;
    QString m_straightEnds; // ends of the last straight leg, as in 12..15
    QPointer<CEditEx> m_requestingField;
    bool m_asksDirection = false;
};
