#pragma once

#include "drawing/ndcmodel.h"
#include "kit/geodesy/dictionary.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectdesign.h"
#include "project/tests/projectfixture.h"
#include "units/unitcodes.h"

/// A project with its drawing, codes and figures, and no window.
struct OpenProject : Office {
    explicit OpenProject(int lengthUnit = unit::Metre)
    {
        settings.defaults.lengthUnit = lengthUnit;
        project.design().setScene(&model.scene());
        EXPECT_TRUE(project.CreateProject(folderOfProject())) << qPrintable(surveyor.told.join('\n'));
    }
    void reopen() { ASSERT_TRUE(project.OnOpenDocument(folderOfProject())); }

    /// A file outside the project's folder; returns its path.
    QString given(const QString &name, const QByteArray &bytes) const
    {
        write("../" + name, bytes);
        return folder.filePath(name);
    }
    Pnt store(const Pnt &point)
    {
        EXPECT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
        return point;
    }
    /// A figure through stored points, each with the kind of the segment that arrives at it.
    void addFigure(const QString &code, const std::vector<std::pair<Pnt, int>> &vertices)
    {
        auto figure = CFigures::AllocFigure();
        figure->code = code;
        std::ignore = coding.codes().addToList(code); // it may be there
        for (const auto &[point, kind] : vertices)
            CFigures::NewVertex(*figure, project.points().PointExists(point.name) ? point : store(point), kind);
        EXPECT_TRUE(coding.figures().InsertFigure(std::move(figure)));
    }
    /// How many items are shown below a segment.
    int shown(scene::Key segment) const
    {
        const scene::Scene &drawing = model.scene();
        if (drawing.attributes(segment).isHidden)
            return 0;
        int count = int(drawing.items(segment).size());
        for (const scene::Key child : drawing.children(segment))
            count += shown(child);
        return count;
    }

    NDCModel model;
    CQuillmarkDoc project{settings, settingsFile(), surveyor};
    ProjectCoding coding{project, model, surveyor};
};

/// A project with everything that storing a point needs.
struct ProjectWithSystem : OpenProject {
    ProjectWithSystem() { reopen(); }

    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    ProjectCoordSys coordSys{project, positions, surveyor, [] {}};
};
