#pragma once

#include <vector>

#include "core/deform/point_remap.h"
#include "core/geometry/nurbs.h"
#include "core/model/model.h"
#include "sceneapi/types.h"

// What NURBS curves have in common with the two directions of surfaces

static constexpr int qln_mostPoints = 32767; // what files can count

void qln_fillDirection(VN_NurbsDir *dir, int degree, bool closed, int nbVertices);
bool qln_fillPoints(VN_NurbsPoint **points, int count, const QLN_DVector *vertices); // false: no memory

// Whether these can be the knots of a direction, which then has them. `function` ends in "():"
int qln_checkKnots(const char *function, const VN_NurbsDir &dir, const double *knots,
                   std::vector<double> *good);
void qln_takeKnots(VN_NurbsDir *dir, const std::vector<double> &knots);

// Before the knots of a geometry change: what is seen now gets a copy of its own. 27 shape 0 isn't changed that way
int qln_prepareKnots(const char *function, __VN_Model *model, VN_GeomType which, int index);
void qln_knotsChanged(__VN_Model *model, VN_GeomType which);

// Lets a closed direction begin `shift` points later; nothing in an open one. Its points are `step` apart, in `count` rows
// whose first points are `rowStep` apart. table: where each old point is now, or null
void qln_shiftPoints(VN_NurbsDir *dir, int shift, VN_NurbsPoint *points, int step, int count, int rowStep,
                     int *table);

// Gives change(geometry, table) for all shapes of a model; its clusters and envelopes follow the table.
template <class Change>
void qln_shiftDefinitions(__VN_Model *model, Change change)
{
    int *table = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY), *forFirst = table, iterator = 0;
    while (void *definition = VN_modelNextDefGet(model, &iterator)) {
        change(definition, forFirst);
        forFirst = nullptr; // the others change alike
    }
    VN_indexModifPropagate(model, &table, 1);
    VN_modelTouchGeometry(model);
}
