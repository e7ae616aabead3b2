#pragma once

#include "foundation/instrumentkind.h"
#include "job/points/pointentry.h"

#include <QObject>

class CFigures;
class CQuillmarkDoc;
class ProjectCoding;
class ProjectCoordSys;
class TopoState;
struct JobState;

/// The questions that arise when a point is stored. Unless they are answered, nothing is replaced.
class StoreQuestions {
public:
    virtual ~StoreQuestions() = default;

    enum Field { OfNone, OfPlace, OfName, OfCode };
    /// Says that the point is not stored until this field is changed. `why` is empty if the surveyor was just asked
    /// about it.
    virtual void refuse(Field, const QString & /*why*/) { }
    /// Returns whether names may contain letters from now on.
    virtual bool allowsLetters(const QString & /*question*/) { return false; }
    enum TakenName { OtherName, Replace, FreeName };
    /// Asks what to do about a name that is taken. `freeName` is empty if there is no free name of this kind.
    virtual TakenName askAboutTakenName(const QString & /*question*/, const QString & /*freeName*/)
    {
        return OtherName;
    }
    /// Returns whether the point may be stored with this code, which the code list may lack.
    virtual bool confirmUnknownCode(const QString & /*code*/) { return true; }
    /// Reports what became of the points that were measured from a corrected one, which the project knows, or the
    /// failure.
    virtual void showCorrected(const std::optional<Failure> &) { }
};

/// What all ways of storing a point work with. The program has one object.
struct StoreContext : QObject {
    Q_OBJECT
public:
    /// Borrows all three.
    StoreContext(CQuillmarkDoc &project, ProjectCoding &coding, ProjectCoordSys &coordSys);

    CQuillmarkDoc &project;
    JobState &job;
    CSvPnts &points;
    NextPointId &nextName;
    ProjectCoding &coding;
    ProjectCoordSys &coordSys;
    PointNameRules names;
    PointDefaults defaults;
};

/// Stores a single point that was measured, computed or typed, or corrects a stored one. The page of the point displays
/// this object and passes on what the surveyor does; points that are stored without the page go through the same
/// functions.
///
///     StoreController course(context, questions);
///     course.begin(point, PointOrigin::typed());
///     if (course.store())
///         show(course.entry.point.name);
class StoreController {
public:
    /// Borrows both.
    StoreController(StoreContext &context, StoreQuestions &questions);

    // To be set before begin()
    bool isNewPoint = true; // otherwise, a stored point is corrected
    bool mayRename = false; // a stored point gets the name that was entered
    std::optional<InstrumentKind> measuredWith;
    /// Writes the raw records of a new point, which are saved together with it. Not needed for a typed point.
    PointEntry::Records writeRecords;

    void begin(const Pnt &given, const PointOrigin &origin, int flags = 0);

    /// Place, note and attributes are entered here, name and code by the functions below.
    PointEntry entry;
    const QString &name() const { return m_name; }
    void enterName(const QString &name) { m_name = name; }
    /// Returns the code without a note that was typed behind it.
    const QString &code() const { return m_code; }
    const QString &typedCode() const { return m_typedCode; }
    void enterCode(const QString &typed);
    /// Moves a note that was typed behind the code to the point's note.
    void splitCode();
    /// Takes over a place to which a measurement or a correction has moved the point. It does not count as typed.
    void takePlace(const Pnt &point);

    // How the point joins the line work
    int lineCommand() const { return m_line.command; }
    /// Returns a text such as "Joins KERB:3", or that the point begins a line or joins none.
    QString lineText() const;
    /// Handles a tap on a line button: uses its command for this point alone, or no line if that command is already in
    /// use.
    void toggleLine(int command);
    bool canDrawArc() const;

    /// Asks what must be asked, and stores the point; depending on the flags, only accepts the entry. With
    /// `isNextStation`, the point is a traverse leg and joins no line. Returns false if the point was not stored as
    /// entered; the surveyor then knows why.
    bool store(bool isNextStation = false);

private:
    TopoState &topo() const;
    CFigures &figures() const;
    bool refuse(StoreQuestions::Field field, const QString &why);
    bool resolveName();
    bool resolveTakenName(const PointEntry::NameVerdict &verdict);
    LineJoin joinWith(const QString &code) const;
    std::optional<LineJoin> chosenLine() const { return m_isLineChosen ? std::optional(m_line) : std::nullopt; }
    bool storeNew();
    bool correctPlace();
    bool correct();

    StoreContext &m_context;
    StoreQuestions &m_questions;
    PointOrigin m_origin = PointOrigin::typed(); // as given to begin()
    PointToStore m_initial{.origin = PointOrigin::correction()}; // the point as it was when the entry began
    QString m_name, m_typedCode, m_code;
    LineJoin m_line;
    bool m_isLineChosen = false; // by the surveyor; otherwise, the line follows from the code
};
