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

/// What storing a point needs the surveyor for. Without him nothing is replaced.
class StoreQuestions {
public:
    virtual ~StoreQuestions() = default;

    enum Field { OfNone, OfPlace, OfName, OfCode };
    /// The point stays out until the field holds something else. Without words he has just been asked about it.
    virtual void refuse(Field, const QString & /*why*/) { }
    /// Whether names may have letters from now on.
    virtual bool allowsLetters(const QString & /*question*/) { return false; }
    enum TakenName { OtherName, Replace, FreeName };
    /// There may be no free name of this kind.
    virtual TakenName askAboutTakenName(const QString & /*question*/, const QString & /*freeName*/)
    {
        return OtherName;
    }
    /// The list of codes may lack it.
    virtual bool confirmUnknownCode(const QString & /*code*/) { return true; }
    /// The project knows what became of the points that were measured from this one.
    virtual void showCorrected(const std::optional<Failure> &) { }
};

/// What all ways of storing a point share. The program has one.
struct StoreContext : QObject {
    Q_OBJECT
public:
    /// All borrowed.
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

/// The course of a single point, from where it is measured, computed or typed into the project, or of a stored one that
/// is corrected. The page of the point shows it and passes on what the surveyor does; storing without the page takes
/// the same way.
///
///     StoreController course(context, questions);
///     course.begin(point, PointOrigin::typed());
///     if (course.store())
///         show(course.entry.point.name);
class StoreController {
public:
    /// Both borrowed.
    StoreController(StoreContext &context, StoreQuestions &questions);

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
    void enterName(const QString &name) { m_name = name; }
    /// Without the note that may stand behind it.
    const QString &code() const { return m_code; }
    const QString &typedCode() const { return m_typedCode; }
    void enterCode(const QString &typed);
    /// What was typed behind the code becomes a note.
    void splitCode();
    /// The point has been moved by its measurement or a correction, and that was no entry of this course.
    void takePlace(const Pnt &point);

    // How the point joins the line work
    int lineCommand() const { return m_line.command; }
    /// "Joins KERB:3", or that it begins a line or joins none.
    QString lineText() const;
    /// A line button: its command for this point alone, or none when that is on already.
    void toggleLine(int command);
    bool canDrawArc() const;

    /// Asks what must be asked, and stores the point, or by its flags only takes what was entered. As a next station it
    /// is a traverse leg and leaves the line. False: nothing has changed, and the surveyor knows why.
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
    PointOrigin m_origin = PointOrigin::typed(); // unless he takes it for a traverse leg
    PointToStore m_begun{.origin = PointOrigin::correction()}; // the stored point, as it was at first
    QString m_name, m_typedCode, m_code;
    LineJoin m_line;
    bool m_isLineChosen = false; // else it follows from the code
};
