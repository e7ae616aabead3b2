#pragma once

#include "foundation/instrumentkind.h"
#include "job/points/pointentry.h"

#include <QObject>

class CFigures;
class CQuillmarkDoc;
class ProjectCoding;
class ProjectCoordSys;
class TopoState;
struct FigureVertex;
struct figure_rec;

/// What storing a point needs the surveyor for. Without him nothing is replaced or moved.
class StoreQuestions {
public:
    virtual ~StoreQuestions() = default;

    enum Field { OfNone, OfPlace, OfName, OfCode };
    /// The point stays out until the field holds something else. Without words he has just been asked about it.
    virtual void refuse(Field, const QString & /*why*/) { }
    enum TakenName { OtherName, Replace, FreeName };
    /// There may be no free name of this kind.
    virtual TakenName settleTakenName(const QString & /*question*/, const QString & /*freeName*/) { return OtherName; }
    /// The list of codes may lack it.
    virtual bool isCodeMeant(const QString & /*code*/) { return true; }
    enum PlaceChange { StaysThere, MovesAlone, IsCorrected };
    /// Of a stored point; what rests on its place is told, and stays. A typed one may have been wrong from the start,
    /// so that the answer has corrected it with all of that.
    virtual PlaceChange changesPlace(const QString & /*question*/, const Pnt & /*point*/, bool /*isTyped*/)
    {
        return StaysThere;
    }
    /// The point has attributes of another code.
    virtual void settleAttributes(const QString & /*point*/, const QString & /*code*/) { }

    /// A line was left open and may go on here.
    struct OpenLine {
        QString question;
        bool isLikely; // else it may have begun by mistake
        bool isJoining; // the point joins a line in any case
    };
    virtual bool goesOn(const OpenLine &) { return false; }
    /// The line is back at its first point. Else that was only measured again.
    virtual bool closesLine(const QString & /*question*/) { return false; }
    /// This point of a line got a better place. Else another line runs through it, too.
    virtual bool isOnlyAgain(const QString & /*question*/) { return true; }
    enum WayOfLine { AsShown, RunsPast, RunsThrough, IsNewLine };
    /// A line of another code is being drawn. Without an answer the point joins it as the line buttons show.
    virtual WayOfLine wayOfLine(const QString & /*question*/, bool /*isLikelyNew*/) { return AsShown; }
    /// Lines of their old code run through points that get this one. They move to another line, or only out of theirs.
    virtual bool leavesLines(const QString & /*question*/, bool /*hasOther*/) { return false; }
};

/// What all ways of storing a point share. The program has one.
struct StoreDesk : QObject {
    Q_OBJECT
public:
    /// All borrowed.
    StoreDesk(CQuillmarkDoc &project, ProjectCoding &coding, ProjectCoordSys &coordSys);

    JobState &job;
    CSvPnts &points;
    NextPointId &nextName;
    ProjectCoding &coding;
    ProjectCoordSys &coordSys;
    PointNameRules names;
    PointHabits habits;

signals:
    /// He has named a point otherwise than the ones before, which would have gone on with this name.
    void rowLeft(const QString &next);
    /// He has typed a point with another code than this one, which the next point would have got.
    void codeLeft(const QString &next);
};

/// The course of a single point, from where it is measured, computed or typed into the project, or of a stored one that
/// is corrected. The page of the point shows it and passes on what the surveyor does; storing without the page takes
/// the same way.
///
///     StoreCourse course(desk, questions);
///     course.begin(point, PointOrigin::typed());
///     if (course.store())
///         show(course.entry.point.name);
class StoreCourse {
public:
    /// Both borrowed.
    StoreCourse(StoreDesk &desk, StoreQuestions &questions);

    // Set before it begins
    bool isNewPoint = true; // else a stored one is corrected
    bool mayRename = false; // a stored point gets the name that was entered
    std::optional<InstrumentKind> measuredWith;
    /// Words the raw records of a new point, unless it is only typed. They are written together with it.
    PointEntry::Records writeRecords;

    void begin(const Pnt &given, const PointOrigin &origin, int flags = 0);

    /// Place, note and attributes are entered here, name and code below.
    PointEntry entry;
    const QString &name() const { return m_name; }
    /// Another name may bring the code of the point that has it.
    void enterName(const QString &name);
    /// Without the note that may stand behind it.
    const QString &code() const { return m_code; }
    const QString &typedCode() const { return m_typedCode; }
    void enterCode(const QString &typed);
    /// The surveyor has typed or chosen the code himself.
    void noteCodeChosen() { m_isCodeChosen = true; }
    /// What was typed behind the code becomes a note.
    void partCode();
    /// The stored point has been moved meanwhile, and that was no entry of this course.
    void takePlace(const Pnt &stored);

    // How the point joins the line work
    int lineCommand() const { return m_line.command; }
    /// A line button: its command, or none when that is on already.
    void toggleLine(int command);
    bool canDrawArc() const;
    /// What is not plain from the buttons: where an arc begins and ends, and which line runs through a point that has
    /// not the code of the one being drawn.
    QString wayOfLine() const;

    /// Asks what must be asked, and stores the point, or by its flags only takes what was entered. As a next station it
    /// is a traverse leg and leaves the line. False: nothing has changed, and the surveyor knows why.
    bool store(bool isNextStation = false);

private:
    TopoState &topo() const;
    CFigures &figures() const;
    bool isCodeMeantFor(const QString &stored) const;
    bool refuse(StoreQuestions::Field field, const QString &why);
    void settleOrigin(bool isNextStation);
    bool isNameSettled();
    bool isTakenNameSettled(const PointEntry::NameVerdict &verdict);
    QString questionOfTaken(const PointEntry::NameVerdict &verdict) const;
    bool leavesElevation(const CgPointQM &taken) const;
    bool isMoveSettled();
    LineJoin joinWith(const QString &code) const;
    int lineToDraw() const;
    FigureVertex lastCorner() const;
    const figure_rec *lineMeasuredAgain();
    int lineOfCornerAgain();
    bool isBackAtStart();
    void settleLine();
    const figure_rec *lineLeftOpen() const;
    void settleOpenLine();
    bool isLineSettled() const;
    bool isBetweenSettled();
    void chooseLine(const LineJoin &line);
    std::optional<LineJoin> chosenLine() const;
    bool storeNew();
    bool correct();
    bool rename();

    StoreDesk &m_desk;
    StoreQuestions &m_questions;
    PointOrigin m_origin = PointOrigin::typed(); // unless he takes it for a traverse leg
    PointToStore m_begun{.origin = PointOrigin::asBefore()}; // the stored point, as it was at first
    QString m_name, m_typedCode, m_code;
    bool m_isCodeChosen = false;
    bool m_hasCodeOfStored = false; // of the point whose name was entered
    LineJoin m_closing; // to the line that ends where it began
    QString m_corner; // of its line, beside which it lies; empty where it doesn't lie between others
    QString m_mark; // that is measured again, and gets another name for it
    LineJoin m_line;
    int m_lineLeft = 0; // switched off here: switched on again, another one begins
    std::optional<QString> m_codeOfLine; // with which the surveyor has chosen that; none: it follows from the code
};

/// These points are about to get this code. Where a line of their old one runs through them, the surveyor says whether
/// they leave it when they are stored next. Those that were measured last go on as if they had had this code at once.
void settleLinesOf(ProjectCoding &coding, StoreQuestions &questions, const QStringList &points, const QString &code);
