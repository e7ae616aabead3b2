#pragma once

#include <QLineEdit>
#include <QPointer>

class PageStack;

/// The edit for names and values. Besides typing, a value can be fetched in the ways that its modes allow; the
/// program answers through KitServices. Inside a form use CForm::addText and its kin, which set the modes.
class CEditEx : public QLineEdit {
    Q_OBJECT
public:
    enum Mode {
        NoMode = 0, ///< gives up a pending reading and empties the edit
        FromCalculator = 1,
        DistanceFromMap = 2,
        DirectionFromMap = 4,
        FromPointList = 8,
        FromDatabase = 16,
        NewPoint = 32,
        SeedPoint = 64,
        FromInstrument = 128,
        FromKeyPad = 256,
        FromKeyPadOnLeft = 512,
        SecondDistanceFromMap = 1024,
        SecondDirectionFromMap = 2048,
        PointName = FromKeyPad | NewPoint | FromDatabase | FromPointList
    };
    /// What the key pad offers for it.
    enum Typing { Letters, Numbers, DigitsOnly };

    explicit CEditEx(QWidget *parent = nullptr);
    ~CEditEx() override;

    /// The parent is the dialog or bar that steps aside for a pick; by default the window around the edit.
    void Init(int modes, QWidget *parent = nullptr);
    /// Those of them that the program has.
    int modes() const;
    void setTyping(Typing typing);
    Typing typing() const { return m_typing; }
    /// The unit that stands beside the value, for the key pad's unit key.
    void setUnit(const QString &unit) { m_unit = unit; }
    QString unit() const { return m_unit; }

    void SetSeedPnt(const QString &name) { m_seedPoint = name; }
    void SetPassword(bool on) { setEchoMode(on ? Password : Normal); }
    void SetReadOnly(bool on);
    bool SetFontName(const QString &face);
    /// Whether the focus goes on to the next field after a value was fetched.
    void setMovesOn(bool movesOn) { m_movesOn = movesOn; }

    /// Asks for one of the allowed ways, when there is more than one, and goes it.
    void chooseSource();
    /// What one tap on the field does: it selects the text and brings the key pad, or the choices in tap mode 2.
    void takeTap();
    /// Goes one way: a single bit of Mode.
    void RunMode(int mode);

    bool isFetching() const { return m_isBusy; }

    /// A pick on the map or the point list has ended with this name or value.
    virtual void ModeReturn(const QString &text, double value);
    double returnedValue() const { return m_returnedValue; }
    /// The name chosen in the point list or the database, once.
    QString GetPoint();
    /// The instrument's next reading can be fetched.
    void ReadingReady();

    /// What is being typed counts as it does when the field is left, for a press that leaves the focus there.
    static void finishTyping(QWidget *field);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    bool hasChoices() const;
    int askForMode();
    void take(const QString &text);
    void cancelReading();
    void pointDecimals();
    void moveOn();
    PageStack *stackToHide() const;

    int m_modes = NoMode;
    int m_lastMode = NoMode;
    Typing m_typing = Letters;
    QString m_unit;
    QPointer<QWidget> m_parent;
    QString m_seedPoint;
    QString m_chosenPoint;
    double m_returnedValue = 0;
    QPoint m_pressedAt; // on the screen: the form may scroll under the finger
    bool m_isSecondTap = false;
    bool m_isBusy = false;
    bool m_isReadingPending = false;
    bool m_movesOn = true;
};
