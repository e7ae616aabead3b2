#pragma once

#include "datamodel/roads/alignment.h"
#include "survey/roads/ui/listpage.h"

class RoadDraft;
struct Path;

/// Edits the list of survey points through which a chain of a centre line runs.
class CChainEditor : public ListPage {
public:
    /// Borrows the draft, which also gets a profile if the surveyor creates one from the chain. Its name must differ
    /// from `profiles`.
    CChainEditor(Workbench &bench, RoadDraft &draft, int index, const QStringList &profiles);

    /// Runs the editor on a working copy. Returns true if the copy was changed and can be used.
    bool EditChain(Chain &chain);

private:
    void FillGrid();
    void showSelection() override;
    void pickPoint();
    void pickLine();
    void AddPointName(const QString &name);
    void append(const QString &name, bool isOnArc);
    void LoadChain(const Path &line);
    void RemovePointName(int row);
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
