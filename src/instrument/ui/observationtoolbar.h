#pragma once

#include "uikit/ui/bars/readout.h"
#include "uikit/ui/theme/paintstext.h"

#include <QWidget>

#include <array>
#include <vector>

class CBtn;

/// The read-out above the map: the latest observation in three lines of label and value, one page at a time. The
/// instruments fill their pages; staking out adds a page.
class CObservationToolbar : public QWidget, public PaintsText {
    Q_OBJECT
public:
    enum Display { NoDisplay = 0, TotalStation = 1, TotalStationStaking = 2, Gnss = 3, GnssStaking = 4 };
    static constexpr int minTextSize = 9, defaultText = 11, maxTextSize = 18;

    struct Value {
        QString text = {};
        bool isBad = false;
    };
    using Labels = std::array<QString, 3>;
    using Values = std::array<Value, 3>;
    struct Page {
        Labels labels;
        Values values;
    };

    /// `textSize` comes from the program's settings. A size outside 9 to 18 becomes 11.
    explicit CObservationToolbar(int textSize, QWidget *parent = nullptr);

    /// Sets the pages of an instrument; does nothing if this mode is shown already. The page for staking out stays,
    /// because staking out continues with another instrument, or after the same one was connected again.
    void SetDisplayMode(int mode, const std::vector<Labels> &pages);
    int displayMode() const { return m_mode + (isStaking() ? 1 : 0); }
    int pageCount() const { return int(m_pages.size()); }
    int page() const { return m_page; }
    /// Like the next two functions, ignores pages that do not exist.
    void SetPageLabels(int page, const Labels &labels);
    void SetPageValues(int page, const Values &values);
    void ShowPage(int page);
    /// Sets the page to begin with, also after staking out.
    void SetFirstPage(int page);

    /// Adds or removes the page for staking out, which is the last one and is shown at once.
    void SetLive(bool isOn);
    /// Sets the content of the page for staking out, which fills the whole read-out. A tap on it, or Enter, leads to
    /// the first page.
    void SetExtraPage(const QVector<Readout::Cell> &cells);

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override { return {464, heightForWidth(464)}; }
    QString cutText() const override;
    void mapTexts(const std::function<QString(const QString &)> &change) override;

signals:
    void textSizeChanged(int size);

protected:
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *key) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    struct Places {
        std::array<QRect, 3> labels, values;
        QFont labelFont, valueFont;
        bool fits = true;
    };
    bool isStaking() const { return m_isLive && m_mode != NoDisplay; }
    bool showsExtraPage() const { return isStaking() && m_page == pageCount() - 1; }
    Places places() const;
    int valueSize() const;
    int buttonsWidth() const;
    void ApplyFontSize(int delta);
    void arrange();

    int m_mode = NoDisplay; // of the instrument, also while staking out
    bool m_isLive = false;
    int m_textSize;
    int m_page = 0;
    int m_firstPage = 0;
    std::vector<Page> m_pages;
    CBtn *m_smaller;
    CBtn *m_larger;
    CBtn *m_next;
    Readout *m_extra;
};
