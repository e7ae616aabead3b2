#pragma once

#include "datamodel/roads/alignment.h"
#include "survey/roads/ui/listpage.h"

class RoadDraft;
struct Path;

/// The survey points through which a chain of a centre line runs.
class CChainEditor : public ListPage {
public:
    /// The draft is borrowed; a profile that is made from the chain goes into it. Its name may be none of `profiles`.
    CChainEditor(Workbench &bench, RoadDraft &draft, int index, const QStringList &profiles);

    /// Runs the editor on a working copy. True when that was changed and can be used.
    bool EditChain(Chain &chain);

private:
    void FillGrid();
    void showSelection() override;
    void pickPoint();
    void pickLine();
    void AddPointName(const QString &name, bool isOnArc = false);
    void LoadChain(const Path &line);
    void RemovePointName(const QString &name);
    void setNames(std::vector<QString> names);
    void clear();
    void offerProfile();
    void OnOK() override;

    RoadDraft &m_draft;
    int m_index;
    QStringList m_profiles;
    Chain *m_chain = nullptr;
    CBtn *m_remove;
};
