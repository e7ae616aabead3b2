#pragma once

#include <QTimer>
#include <QWidget>

/// A short notice that needs no answer. It disappears after the time that it takes to read, and taps go through it.
///     PassingNotice::showText(CLoadStr(text::PointStoredNotice).arg(name));
class PassingNotice : public QWidget {
    Q_OBJECT
public:
    enum Kind {
        Done,
        Caution ///< something has ended or was left out
    };

    /// Shows `text` over the program's window, in place of the previous notice. Does nothing if there is no window.
    static void showText(const QString &text, Kind kind = Done);
    /// Positions the notice in `window` again, after the bars around the map have changed.
    static void placeIn(const QWidget *window);
    /// Called when another page is in front. Hides the notice if the surveyor has tapped or typed since it appeared; a
    /// notice from just before the change stays for its full time.
    static void pageChanged(const QWidget *window);

protected:
    bool eventFilter(QObject *window, QEvent *event) override;
    void paintEvent(QPaintEvent *) override;

private:
    explicit PassingNotice(QWidget *window);
    static PassingNotice *in(const QWidget *window);
    void place();

    QString m_text;
    Kind m_kind = Done;
    bool m_hasActedSince = false; // whether the surveyor has tapped or typed since the notice appeared
    QTimer m_timer;
};
