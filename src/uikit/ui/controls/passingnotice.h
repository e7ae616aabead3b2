#pragma once

#include <QTimer>
#include <QWidget>

/// Says what has happened, for as long as it takes to read and without asking for an answer. Taps go through it.
///     PassingNotice::say(CLoadStr(text::PointStoredNotice).arg(name));
class PassingNotice : public QWidget {
    Q_OBJECT
public:
    enum Kind {
        Done,
        Caution ///< something has ended or was left out
    };

    /// Over the program's window, in place of the notice before. Without a window nothing happens.
    static void say(const QString &text, Kind kind = Done);
    /// Other bars stand around the map now.
    static void placeIn(const QWidget *window);
    /// Another page is in front. A notice goes with the page before, once the surveyor has worked on; what was said
    /// just as the page changed stays for its time.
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
    bool m_isSeen = false; // the surveyor has tapped or typed since
    QTimer m_timer;
};
