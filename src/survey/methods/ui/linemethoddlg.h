#pragma once

#include "survey/methods/linemethods.h"
#include "survey/methods/lineshots.h"
#include "survey/setup/ui/methodpage.h"
#include "uikit/rowmodel.h"

class GridView;
class QLabel;
class RawWriter;

/// The page of a method that constructs a point from shots on lines. Its Ok button measures the selected shot.
class LineMethodDlg : public MethodPage {
public:
    struct Texts {
        int title;
        const char *helpPage;
        std::vector<int> slotNames;
        int note; // heads the comments in the raw data file
        int failure;
    };
    LineMethodDlg(CSetupManager &manager, LineShots &shots, const Texts &texts);

    int slotCount() const { return int(m_texts.slotNames.size()); }
    /// Returns what is to be measured next, for the title over the map.
    QString nextShot() const;

protected:
    void OnInitDialog() override { RefreshGrid(); }
    void OnOK() override;
    void OnCommand(int command) override;

    /// Copies the method's own fields to the shots. Returns false if one cannot be read; the surveyor has then been
    /// told.
    virtual bool takeFields() { return true; }
    virtual void showFields() { }
    virtual bool isComplete() const;
    virtual std::optional<PntXYZ> solve() const = 0;
    /// Returns a remark about the measured lines that helps to judge the result.
    virtual QString describeLines() const { return {}; }
    virtual QString labelInRecords(int slot) const;
    /// Writes further comments after those about the shots.
    virtual void writeOwnComments(RawWriter &) const { }
    /// Returns how many measured lines there are. They take the first slots, two for each line.
    virtual int lineCount() const { return 1; }

    void RefreshGrid();
    void showNote();
    void ShowLineGraphics();
    MeasuredLine line(int number = 0) const;
    PntXYZ placeOf(int slot) const;

    LineShots &m_shots;

private:
    void OnStore();
    void writeComments(RawWriter &records) const;
    void writeSight(RawWriter &records, const Pnt &point) const;

    const Texts m_texts;
    RowModel m_rows;
    GridView *m_grid;
    QLabel *m_note;
};
