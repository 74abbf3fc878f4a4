/*
 * Cuts NURBS curves and surfaces in two at a parameter, and refines them by inserting knots. A cut
 * checks and clamps the parameter, splits the geometry and hands each piece to addPiece, which
 * makes a new model in the current scene. Refinement instead changes the model's own definitions
 * in place: insertKnots runs the given function on one after another, with the global VN_gblIndex
 * set up beforehand, and then passes that table on to what depends on the points. The place of the
 * knot is taken from the model's current definition before anything is inserted.
 */
#include "editor/geometry/nurbs_command.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "core/construction/surface_of_curves.h"
#include "core/deform/cluster.h"
#include "core/deform/point_remap.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"
#include "core/system/status.h"
#include "editor/ui/module.h"

// A closed direction may be cut anywhere, since that opens it. An open one needs a parameter more
// than NURBS_SAME away from both ends, or one piece would have no length.
static bool mayCut(const VN_NurbsDir &dir, double t)
{
    if (dir.closed || (t > dir.start + NURBS_SAME && t < dir.end - NURBS_SAME))
        return true;
    VN_displayStatusError("Cutting a start or end of curve has no effect.");
    return false;
}

// Adds a piece to the scene. Returns null if geometry is null.
static __VN_Model *addPiece(const char *name, VN_ModelType type, void *geometry, __VN_Model *source)
{
    __VN_Model *piece = nullptr;
    // Null geometry is an ordinary case here: a closed shape that is cut has no second piece.
    if (!geometry || !vn_modelTakeSurface(&piece, name, type, geometry))
        return nullptr;
    vn_modelToOwnSpace(source, type, piece->definition);
    VN_modelCopyTransformation(source, piece);
    VN_graflistAddData(vn_currentGrafList(), piece, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    vn_copyLooks(vn_looksOf(source), piece, VN_LOOKS_MOVING);
    return piece;
}

vn_Pieces vn_cutNurbsCurve(__VN_Model *model, const __VN_NurbsCrv *curve, double u)
{
    if (!mayCut(curve->dir, u))
        return {};
    // Clamping takes a direction that it may write to, while the curve is const, so it gets a
    // copy.
    VN_NurbsDir dir = curve->dir;
    vn_nurbsClampFactor(&u, &dir);
    VN_displayStatus("Splitting nurbs curve.");
    __VN_NurbsCrv *first = nullptr, *second = nullptr;
    VN_nurbsCrvSplit(curve, u, &first, &second);
    return {addPiece("nurbs", VN_MODELTYPE_NURBS_CURVE, first, model),
            addPiece("nurbs", VN_MODELTYPE_NURBS_CURVE, second, model)};
}

vn_Pieces vn_cutNurbsSurface(__VN_Model *model, const VN_NurbsSrf *srf, double t, int direction)
{
    VN_NurbsDir dir = direction == VN_PARAMETER_U ? srf->uDir : srf->vDir;
    if (!mayCut(dir, t))
        return {};
    vn_nurbsClampFactor(&t, &dir);
    VN_displayStatus("Splitting nurbs surface.");
    VN_NurbsSrf *first = nullptr, *second = nullptr;
    VN_nurbsSrfSplit(srf, t, direction, &first, &second);
    const vn_Pieces pieces = {addPiece("nurbs", VN_MODELTYPE_NURBS_SURFACE, first, model),
                              addPiece("nurbs", VN_MODELTYPE_NURBS_SURFACE, second, model)};

    // Textures run along u, but against v.
    const auto cut = float((t - dir.start) / (dir.end - dir.start));
    // A closed surface stays in one piece, whose pictures now begin at the cut and run for one
    // full length. A cut at 0.25 gives 0.25 to 1.25 in u, and 0.75 to 1.75 in v.
    if (pieces.first && dir.closed) {
        const float start = direction ? 1 - cut : cut;
        vn_fitPicturesToPiece(pieces.first, direction, start, start + 1);
    } else if (pieces.first && pieces.second) {
        // The two pieces share the range 0 to 1. With a cut at 0.25 in u, the first gets 0 to 0.25
        // and the second 0.25 to 1; in v, the first gets 0.75 to 1 and the second 0 to 0.75.
        vn_fitPicturesToPiece(pieces.first, direction, direction ? 1 - cut : 0, direction ? 1 : cut);
        vn_fitPicturesToPiece(pieces.second, direction, direction ? 0 : cut, direction ? 1 - cut : 1);
    }
    return pieces;
}

// insert(definition) inserts the knots, and returns false if there are enough already.
static bool insertKnots(__VN_Model *model, const std::function<int(void *definition)> &insert,
                        const char *refusal)
{
    // Must be set before the first insertion. The remaining definitions are handled with index
    // tables ignored, so that the same change isn't recorded once per shape.
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_REMOVED);
    int next = 0;
    const int inserted = insert(VN_modelNextDefGet(model, &next));
    {
        const vn_IgnoreIndexTables ignoreTables;
        while (void *definition = VN_modelNextDefGet(model, &next))
            insert(definition);
    }
    // The first definition's result decides for the whole model. On refusal the table is freed
    // here; otherwise it's needed until it has been propagated.
    if (!inserted) {
        VN_indexModifFree(&VN_gblIndex);
        VN_displayStatusError(refusal);
        VN_mdlStatusMessages();
        return false;
    }
    vn_warnOfClusters(model);
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    VN_clusterModelUpdate(model);
    VN_modelTouchGeometry(model);
    return true;
}

namespace
{
// A parameter, stored as its place between two knots. The knots of other shapes can differ if they are computed from
// the points.
struct PlaceAmongKnots {
    int nbKnots, span;
    double parameter, fraction;

    PlaceAmongKnots(const VN_NurbsDir &dir, double t)
        : nbKnots(dir.noKnots), span(vn_nurbsInterv(&dir, t, !dir.closed)), parameter(t)
    {
        // Equal knots leave a span without length; the fraction is then 0 instead of a division by
        // zero. With knots 2 and 4, parameter 2.5 gives 0.25, which lands on 4 in a shape whose
        // knots there are 3 and 7.
        const double length = dir.knots[span + 1] - dir.knots[span];
        fraction = length > 0 ? std::clamp((t - dir.knots[span]) / length, 0.0, 1.0) : 0;
    }
    double parameterIn(VN_NurbsDir &dir) const
    {
        // With another number of knots the span index would mean a different place, so the plain
        // parameter is used.
        double t = parameter;
        if (dir.noKnots == nbKnots)
            t = dir.knots[span] + fraction * (dir.knots[span + 1] - dir.knots[span]);
        vn_nurbsClampFactor(&t, &dir);
        return t;
    }
};
} // namespace

// For order 4, continuity 2 needs one knot and continuity 0 needs three. Values outside the range
// are limited to 1 and order - 1, which requires an order of at least 2.
static int knotCountFor(const VN_NurbsDir &dir, int continuity)
{
    return std::clamp(dir.order - continuity - 1, 1, dir.order - 1);
}

bool vn_subdivideNurbsCurve(__VN_Model *model, double u, int continuity)
{
    const PlaceAmongKnots place(static_cast<__VN_NurbsCrv *>(model->definition)->dir, u);
    const auto insert = [=](void *definition) {
        auto *curve = static_cast<__VN_NurbsCrv *>(definition);
        return VN_nurbsCrvKnotInsert(curve, place.parameterIn(curve->dir),
                                     knotCountFor(curve->dir, continuity), VN_LIMIT_EQUAL_KNOTS);
    };
    return insertKnots(model, insert, "Not subdivided: the curve would stay as it is.");
}

bool vn_subdivideNurbsSurface(__VN_Model *model, double t, int direction, int continuity)
{
    // Returns a reference, so that clamping and insertion work with the direction of the very
    // definition being changed. Any direction but 0 means v.
    const auto dirOf = [=](void *definition) -> VN_NurbsDir & {
        auto *srf = static_cast<VN_NurbsSrf *>(definition);
        return direction ? srf->vDir : srf->uDir;
    };
    const PlaceAmongKnots place(dirOf(model->definition), t);
    const auto insert = [=](void *definition) {
        auto *srf = static_cast<VN_NurbsSrf *>(definition);
        VN_NurbsDir &dir = dirOf(definition);
        return VN_nurbsSrfKnotInsert(srf, place.parameterIn(dir), knotCountFor(dir, continuity), direction);
    };
    return insertKnots(model, insert,
                       direction ? "Nothing inserted: the surface would stay as it is."
                                 : "Not subdivided: the surface would stay as it is.");
}
