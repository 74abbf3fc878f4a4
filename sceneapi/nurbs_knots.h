#pragma once

#include <vector>

#include "core/deform/point_remap.h"
#include "core/geometry/nurbs.h"
#include "core/model/model.h"
#include "sceneapi/types.h"

// Knots and points of NURBS curves, and of the two directions of NURBS surfaces

static constexpr int qln_mostPoints = 32767; // the most that files can count

void qln_fillDirection(VN_NurbsDir *dir, int degree, bool closed, int nbVertices);
bool qln_fillPoints(VN_NurbsPoint **points, int count, const QLN_DVector *vertices); // false: no memory

// Checks knots for a direction, and fills `checked` with them. `function` ends in "():"
int qln_checkKnots(const char *function, const VN_NurbsDir &dir, const double *knots,
                   std::vector<double> *checked);
void qln_takeKnots(VN_NurbsDir *dir, const std::vector<double> &knots);

// Call this before the knots of a geometry change, so that the deformed geometry is a copy of its own.
// VN_ERR_SHAPE_ID: the knots of shape 0 can't be changed
int qln_prepareKnots(const char *function, __VN_Model *model, VN_GeomType which, int index);
void qln_knotsChanged(__VN_Model *model, VN_GeomType which);

// Makes a closed direction begin `shift` points later, and leaves an open one alone. Neighbours in this direction are
// `step` apart in the array. There are `count` such rows, with `rowStep` between their first points. `table` gets the
// new number of each old point; it may be null
void qln_shiftStart(VN_NurbsDir *dir, int shift, VN_NurbsPoint *points, int step, int count, int rowStep,
                    int *table);

// Calls change(geometry, table) for all shapes of a model. Its clusters and envelopes then follow the table.
template <class Change>
void qln_reorderShapes(__VN_Model *model, Change change)
{
    int *table = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY), *forFirst = table, iterator = 0;
    while (void *definition = VN_modelNextDefGet(model, &iterator)) {
        change(definition, forFirst);
        forFirst = nullptr; // all shapes change alike, so the table is filled once
    }
    VN_indexModifPropagate(model, &table, /*withClusterElements=*/1);
    VN_modelTouchGeometry(model);
}
