#pragma once

#include <QLineEdit>
#include <QPointer>

class PageStack;

/// An edit for names and values. Besides being typed, a value can be fetched from the sources that Init() allows, such
/// as the map or the calculator; the program provides them through KitServices. In a form, create the edit with
/// CForm::addText() or addNumber(), which call Init().
class CEditEx : public QLineEdit {
    Q_OBJECT
public:
    enum Mode {
        NoMode = 0, ///< no source; RunMode() then empties the edit and cancels a pending reading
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
    /// What is typed into the edit; decides which keys the key pad offers.
    enum Typing { Letters, Numbers, DigitsOnly };

    explicit CEditEx(QWidget *parent = nullptr);
    ~CEditEx() override;

    /// Sets the allowed sources, a combination of Mode. `parent` is a widget of the dialog that is hidden while the
    /// surveyor picks on the map; without it, the dialog around the edit is hidden.
    void Init(int modes, QWidget *parent = nullptr);
    /// Returns the sources that were set with Init(), without those that the program lacks.
    int modes() const;
    void setTyping(Typing typing);
    Typing typing() const { return m_typing; }
    /// Sets the unit that stands beside the edit. The key pad shows it, and has a key for it if it can be typed.
    void setUnit(const QString &unit) { m_unit = unit; }
    QString unit() const { return m_unit; }

    void SetSeedPnt(const QString &name) { m_seedPoint = name; }
    void SetPassword(bool on) { setEchoMode(on ? Password : Normal); }
    void SetReadOnly(bool on);
    bool SetFontName(const QString &face);
    /// Sets whether the focus moves on to the next field after a value was fetched.
    void setMovesOn(bool movesOn) { m_movesOn = movesOn; }

    /// Fetches a value from one of the allowed sources. Lets the surveyor choose if there are several, or if the source
    /// provides points.
    void chooseSource();
    /// Handles a tap on the edit: selects the text and opens the key pad. In tap mode 2 it offers the sources instead.
    void takeTap();
    /// Fetches a value from one source, given as a single bit of Mode.
    void RunMode(int mode);

    bool isFetching() const { return m_isBusy; }

    /// Called when a pick on the map or in the point list has ended. `text` is the new text of the edit, `value` the
    /// exact number, if there is one.
    virtual void ModeReturn(const QString &text, double value);
    double returnedValue() const { return m_returnedValue; }
    /// Returns the name that was last chosen in the point list or the database. A second call returns an empty text.
    QString GetPoint();
    /// Called when the instrument has a new reading. Enters it if the edit is waiting for one.
    void ReadingReady();

    /// Emits editingFinished() if `field` is an edit with typed text. For a button whose press leaves the focus in the
    /// edit.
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
    QPoint m_pressedAt; // on the screen, since the form may scroll under the finger
    bool m_isSecondTap = false;
    bool m_isBusy = false;
    bool m_isReadingPending = false;
    bool m_movesOn = true;
};
