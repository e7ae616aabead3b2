#pragma once

#include "totalstation/targets/target.h"
#include <vector>

/// Metres, for targets whose file gives no height.
struct DefaultTargetHeights {
    double prism = 0;
    double reflectorless = 0; // and tape
};

/// The built-in targets and the surveyor's own. Which of them are in use is kept by the profile, as indices.
class CTargetCollection {
public:
    static inline const QString fileName = QStringLiteral("Settings.xml");

    const std::vector<CTarget> &all() const { return m_targets; }
    int GetCount() const { return int(m_targets.size()); }
    /// The first target for an index out of range; null when there is none.
    const CTarget *GetAt(int index) const;
    CTarget *GetAt(int index);
    /// The first with this name, without regard to case.
    const CTarget *FindByName(const QString &name) const;
    /// The index of the first target that suits the make, 0 without one.
    int FindFirstForMake(t2::GeoComFamily family) const;

    /// Refuses a second target with the same name and manufacturer.
    bool Add(const CTarget &target);
    bool SetAt(const CTarget &target, int index);
    /// Whoever keeps an index must then take indexAfterRemoval; T2::RemoveTarget does so for all profiles.
    bool RemoveAt(int index);
    static int indexAfterRemoval(int index, int removed) { return index == removed ? 0 : index - (index > removed); }
    /// Adds the built-in targets that are missing.
    void SetDefaults();

    /// Adds the file's targets. False, and nothing changes, when it holds no list of targets.
    bool Load(const QString &path, DefaultTargetHeights heights = {});
    /// For the start of the program. A file that cannot be read is renamed, so that the next save cannot destroy it.
    [[nodiscard]] std::optional<Failure> loadOrSetDefaults(const QString &path, DefaultTargetHeights heights = {});
    [[nodiscard]] std::optional<Failure> Save(const QString &path) const;

    /// The number of a prism type in GeoCOM.
    static int GetPrismTypeCode(int type);

private:
    bool has(int index) const { return index >= 0 && index < GetCount(); }
    void SetDefaultsForModel();

    std::vector<CTarget> m_targets;
};
