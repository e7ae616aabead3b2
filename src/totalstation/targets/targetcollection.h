#pragma once

#include "totalstation/targets/target.h"
#include <vector>

/// Heights in metres for targets whose file has none.
struct DefaultTargetHeights {
    double prism = 0;
    double reflectorless = 0; // also for tape
};

/// The built-in targets and the surveyor's own. Profiles store the indexes of the current ones.
class CTargetCollection {
public:
    static inline const QString fileName = QStringLiteral("Settings.xml");

    const std::vector<CTarget> &all() const { return m_targets; }
    int GetCount() const { return int(m_targets.size()); }
    /// Returns the target at `index`, or the first target if `index` is out of range; nullptr if there are no targets.
    const CTarget *GetAt(int index) const;
    CTarget *GetAt(int index);
    /// Returns the first target with this name, ignoring case; nullptr if there is none.
    const CTarget *FindByName(const QString &name) const;
    /// Returns the index of the first target that suits instruments of this make; 0 if there is none.
    int FindFirstForMake(t2::GeoComFamily family) const;

    /// Adds a target. Returns false if one with the same name and manufacturer exists.
    bool Add(const CTarget &target);
    bool SetAt(const CTarget &target, int index);
    /// Removes a target. Correct stored indexes with indexAfterRemoval() afterwards; T2::RemoveTarget() does so for all
    /// profiles.
    bool RemoveAt(int index);
    static int indexAfterRemoval(int index, int removed) { return index == removed ? 0 : index - (index > removed); }
    /// Adds the built-in targets that are missing.
    void SetDefaults();

    /// Adds the targets in the file, and the missing built-in ones if the file is old or the list is still empty.
    /// Returns false, and changes nothing, if the file has no list of targets.
    bool Load(const QString &path, DefaultTargetHeights heights = {});
    /// Replaces all targets by those in the file, or by the built-in ones. A file that cannot be read is renamed, so
    /// that the next save does not overwrite it; the failure tells the surveyor.
    [[nodiscard]] std::optional<Failure> loadOrSetDefaults(const QString &path, DefaultTargetHeights heights = {});
    [[nodiscard]] std::optional<Failure> Save(const QString &path) const;

    /// Returns the number of a prism type in GeoCOM.
    static int GetPrismTypeCode(int type);

private:
    bool has(int index) const { return index >= 0 && index < GetCount(); }
    void SetDefaultsForModel();

    std::vector<CTarget> m_targets;
};
