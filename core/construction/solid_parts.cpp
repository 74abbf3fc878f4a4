/*
 * Turns contour models into faces in world coordinates, closes extruded or revolved surfaces with
 * caps, and stores the parts in the model of a solid. A single surface without caps can be the
 * geometry of the model itself; otherwise the solid is an empty model whose first children are the
 * bottom, the surfaces and the top. setGroup writes this order and Sons reads it back, so both
 * must agree on it. If there is no top, the number of surfaces in the solid's relation tells where
 * the parts end and the user's children begin. vn_solidFollow runs a build again when a digest of
 * the inputs and the stored geometry has changed.
 */
#include "core/construction/solid_parts.h"

#include <algorithm>
#include <utility>

#include "core/construction/extrusion.h"
#include "core/construction/revolution.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/geometry/digest.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_numbers.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

// ---- Contours

static VN_Face *faceOfNurbs(const __VN_NurbsCrv *curve)
{
    VN_Face *face = VN_faceAllocate();
    if (!face)
        return nullptr;
    face->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(1, sizeof(__VN_NurbsCrv)));
    if (!face->nurbsCurves)
        return face;
    VN_nurbsCrvInit(face->nurbsCurves, curve);
    face->nurbsCurves->pathKeys = 0; // the path keys belong to the model
    // In a NURBS face this number includes the outer curve, so 1 means a contour without holes.
    face->nbHoles = 1;
    face->isSpline = 0;
    return face;
}

// Returns false if there is no outer contour.
static bool dropEmptyCurves(VN_Face *face)
{
    const auto isEmpty = [=](int curve) {
        return face->isSpline ? vn_faceSpline(face, curve)->nbKey < 1
                              : !vn_nurbsDirValid(&face->nurbsCurves[curve].dir);
    };
    // A spline face keeps its outer contour apart from the holes, as curve -1. A NURBS face keeps
    // it in the same array, as curve 0.
    const int outer = face->isSpline ? -1 : 0; // curves are numbered as in face.h
    // The first test keeps isEmpty from reading curve 0 of a NURBS face that has no curves.
    if (outer >= face->nbHoles || isEmpty(outer))
        return false;
    // Goes from the last curve to the first, so that a deletion doesn't shift curves that are
    // still to be tested. Holes are counted from 1 in the call: curve 0 of a spline face and curve
    // 1 of a NURBS face are both hole 1.
    for (int curve = face->nbHoles - 1; curve > outer; --curve)
        if (isEmpty(curve))
            VN_faceDeleteHole(face, curve - outer);
    return true;
}

// The result is a copy that the caller owns, and the geometry of the model stays as it is. Null:
// the model has no definition, is of a type without a contour, or has an empty outer contour.
vn_FacePtr vn_worldFace(const __VN_Model *model)
{
    vn_FacePtr face;
    if (!model->definition)
        return face;
    if (model->type == VN_MODELTYPE_FACE) {
        face.reset(VN_faceCopy(static_cast<VN_Face *>(model->definition)));
    } else if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        face.reset(faceOfNurbs(static_cast<__VN_NurbsCrv *>(model->definition)));
    } else if (model->type == VN_MODELTYPE_SPLINE) {
        face.reset(VN_faceAllocate());
        if (face)
            VN_splineTransfer(static_cast<VN_Spline *>(model->definition), &face->contour);
    }
    if (!face || !dropEmptyCurves(face.get()))
        return nullptr;
    VN_faceOrdinatePoints(face.get());
    VN_faceTransform(face.get(), model->latdep->gmat);
    return face;
}

// ---- Parts

bool vn_SolidParts::complete() const
{
    // A null among the surfaces stands for one that could not be made, and a single one makes the
    // whole set unusable. capOf relies on this check, since it needs at least one surface and
    // reads them all.
    return !surfaces.empty() && std::find(surfaces.begin(), surfaces.end(), nullptr) == surfaces.end();
}

// ---- Caps

// Returns the border where a patch begins or ends in u.
static vn_SplinePtr borderOf(VN_Patch *patch, bool atEnd)
{
    // The u parameter of a patch runs from 0 to its number of segments. The step is only there
    // because the call returns it too.
    int segments, step;
    VN_splineNbSegmentStep(patch->uType, patch->uNbPoints, patch->uClosed, &segments, &step);
    return vn_SplinePtr(VN_patchExtractSpline(patch, VN_PATCH_ALONG_V, atEnd ? float(segments) : 0));
}

// Returns the border where a surface begins or ends in u or v.
static vn_NurbsCrvPtr borderOf(const VN_NurbsSrf *srf, bool inU, bool atEnd)
{
    // Unlike a patch, a NURBS surface has its own parameter range in each direction, so the ends
    // come from there.
    const VN_NurbsDir &dir = inU ? srf->uDir : srf->vDir;
    return vn_NurbsCrvPtr(
        VN_nurbsSrfExtractCurve(srf, atEnd ? dir.end : dir.start, inU ? VN_NURBS_U : VN_NURBS_V));
}

enum SolidEnd : bool { AT_START, AT_END };

// Each surface gives one border curve. The first surface belongs to the outer contour, and the
// others to the holes, in the same order. inU matters only for NURBS surfaces, as patches are cut
// at their ends in u.
static vn_FacePtr capOf(const vn_SolidParts &parts, bool inU, bool atEnd)
{
    vn_FacePtr cap(VN_faceAllocate());
    const int count = int(parts.surfaces.size());
    if (!cap)
        return cap;

    if (parts.type == VN_MODELTYPE_PATCH) {
        cap->holes = static_cast<VN_Spline *>(VN_calloc(size_t(count) - 1, sizeof(VN_Spline)));
        cap->nbHoles = cap->holes ? count - 1 : 0;
        // Starts at -1, which is the outer contour. With three surfaces, i runs over -1, 0 and 1
        // and reads surfaces 0, 1 and 2. If the holes could not be allocated, only the contour is
        // filled.
        for (int i = -1; i < cap->nbHoles; ++i) {
            if (i >= 0)
                VN_splineInit(&cap->holes[i]);
            if (const vn_SplinePtr border = borderOf(static_cast<VN_Patch *>(parts.surfaces[i + 1]), atEnd))
                VN_splineTransfer(border.get(), vn_faceSpline(cap.get(), i));
        }
        return cap;
    }

    cap->isSpline = 0;
    cap->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(count, sizeof(__VN_NurbsCrv)));
    // nbHoles is both the next free place and the count, so a border that can't be extracted
    // leaves no gap in the array.
    for (void *surface : parts.surfaces)
        if (const vn_NurbsCrvPtr border = borderOf(static_cast<VN_NurbsSrf *>(surface), inU, atEnd);
            border && cap->nurbsCurves)
            VN_nurbsCrvInit(&cap->nurbsCurves[cap->nbHoles++], border.get());
    return cap;
}

// Both borders run in the same direction, so the two caps would face the same way. One of them is
// reversed to make them face opposite ways, and turnBottom says which. Incomplete parts get no
// caps.
void vn_addCaps(vn_SolidParts *parts, bool inU, bool turnBottom)
{
    if (!parts->complete())
        return;
    parts->bottom = capOf(*parts, inU, AT_START);
    parts->top = capOf(*parts, inU, AT_END);
    if (VN_Face *turned = (turnBottom ? parts->bottom : parts->top).get())
        VN_faceInverse(turned);
}

// ---- Models

static bool isCap(const __VN_Model *model)
{
    // Accepts null, so that a walk along the children may run off the end of the list. isSurface
    // does the same.
    return model && model->type == VN_MODELTYPE_FACE;
}

static bool isSurface(const __VN_Model *model)
{
    return model && (model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE);
}

// A spline face with two holes has 2 + 1 curves, while a NURBS face already includes its outer
// curve in nbHoles. A contour that isn't a face, or a face without a definition, counts as one
// curve.
static size_t nbCurves(const __VN_Model *contour)
{
    const auto *face = contour->type == VN_MODELTYPE_FACE && contour->nbdef > 0
                           ? static_cast<VN_Face *>(contour->data[0])
                           : nullptr;
    return face ? size_t(face->nbHoles) + (face->isSpline ? 1 : 0) : 1;
}

namespace
{
// What a solid is made from: the contour, and the number of surfaces that its extrusion or revolution has stored
struct Origin {
    // Takes the first extrusion or revolution among the geometry relations of the solid. Without a
    // solid, a dictionary, an element or such a relation, both fields stay null.
    explicit Origin(__VN_Model *solid)
    {
        VN_ElemDict *dict = vn_currentDict();
        const __VN_Elem *elem = solid && dict ? vn_elementOf(solid) : nullptr;
        // The group can only be read if the element has more groups than its index.
        if (!elem || elem->forward.nbGroups <= VN_RELGR_GEOM)
            return;
        for (const VN_ARelation &each : vn_relations(elem->forward.groups[VN_RELGR_GEOM])) {
            // Keeps a pointer into the data of the relation rather than a copy, because setGroup
            // stores the new number through it.
            if (each.data && each.id == VN_REL_EXTRUDED_SURFACE)
                nbSurfaces = &static_cast<__VN_ExtrusionData *>(each.data)->nbSurfaces;
            else if (each.data && each.id == VN_REL_REVOLVED_SURFACE)
                nbSurfaces = &static_cast<__VN_RevolutionData *>(each.data)->nbSurfaces;
            else
                continue;
            if (const __VN_Elem *generator = vn_elementAt(dict, each))
                contour = vn_modelOf(generator);
            return;
        }
    }
    // Returns the number of surfaces: one for each curve of the contour. SIZE_MAX: unknown.
    size_t countSurfaces() const
    {
        // A stored number that isn't positive says nothing, so the curves of the contour are
        // counted instead. SIZE_MAX leaves the list in Sons as long as it is, since the smaller
        // number wins there.
        return !nbSurfaces       ? SIZE_MAX
               : *nbSurfaces > 0 ? size_t(*nbSurfaces)
               : contour         ? nbCurves(contour)
                                 : SIZE_MAX;
    }

    int32_t *nbSurfaces = nullptr; // null: no relation
    const __VN_Model *contour = nullptr;
};

// The parts among the children of a solid. They come first; the children after them are the user's.
struct Sons {
    // Only an empty model can have parts. For null or a model with its own geometry, all fields
    // stay empty.
    explicit Sons(__VN_Model *solid)
    {
        __VN_Model *son = solid && solid->type == VN_MODELTYPE_NULL ? solid->son : nullptr;
        if (isCap(son))
            bottom = std::exchange(son, son->brother);
        for (; isSurface(son); son = son->brother)
            surfaces.push_back(son);
        // A face after the surfaces is the top only if there is also a bottom; otherwise it is the
        // user's. A top marks the end of the surfaces. Without one, the number from the relation
        // does: if it is 2 and three surfaces follow each other, the third is the user's.
        if (bottom && isCap(son))
            top = son;
        else if (surfaces.size() > 1) // children of the user may follow directly
            surfaces.resize(std::min(surfaces.size(), Origin(solid).countSurfaces()));
    }

    // These point to children of the solid, which keeps owning them.
    __VN_Model *bottom = nullptr, *top = nullptr;
    std::vector<__VN_Model *> surfaces;
};
} // namespace

// The surfaces come first, then the caps. A solid without parts stands for itself, so the list is
// never empty.
std::vector<__VN_Model *> vn_solidModels(__VN_Model *solid)
{
    const Sons sons(solid);
    std::vector<__VN_Model *> models = sons.surfaces;
    for (__VN_Model *part : {sons.bottom, sons.top})
        if (part)
            models.push_back(part);
    if (models.empty())
        models.push_back(solid);
    return models;
}

// Makes the part a child of the solid, in the same space as the geometry that the solid had.
static void addPart(__VN_Model *father, __VN_Model *part)
{
    // If the current list has a node for the father, the part needs a node too, and is attached
    // through it. Otherwise linking the two models is enough.
    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *node = list ? VN_findGlData(list, father, VN_GRAF_MODEL) : nullptr;
    if (!node) {
        VN_modelCreateParentship(father, part);
        return;
    }
    if (VN_hrchCpst)
        VN_modelCopyTransformation(father, part);
    VN_modelCreateParent(node, VN_graflistAddData(list, part, VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                         VN_KEEP_SELECTION);
}

static void *emptyGeometry(VN_ModelType type)
{
    return type == VN_MODELTYPE_FACE    ? static_cast<void *>(VN_faceAllocate())
           : type == VN_MODELTYPE_PATCH ? static_cast<void *>(VN_patchAllocate())
                                        : VN_nurbsSrfAllocate();
}

// Existing children are used again by position, and models are added only where there are too few.
// The geometry passes from `parts` to the models.
static void setGroup(__VN_Model *solid, const Sons &sons, const char *name, vn_SolidParts *parts)
{
    const Origin origin(solid);
    std::vector<__VN_Model *> order;
    const auto setPart = [&](__VN_Model *part, const char *partName, VN_ModelType type, void *geometry) {
        // Must be noted before the call, which receives the address of the pointer and can set it
        // to a new model.
        const bool isNew = !part;
        if (!vn_modelTakeSurface(&part, partName, type, geometry))
            return;
        if (isNew)
            addPart(solid, part);
        // Parts enter this list in the order of the calls below, which becomes the order of the
        // children. A part that could not take its geometry is left out here; if it was a child
        // already, it follows later among the others.
        order.push_back(part);
    };
    // A cap that is no longer needed stays as a model with an empty face.
    const auto setCap = [&](__VN_Model *part, const char *partName, vn_FacePtr &face) {
        // Does nothing if there was no cap and none is wanted.
        if (part || face)
            setPart(part, partName, VN_MODELTYPE_FACE,
                    face ? face.release() : emptyGeometry(VN_MODELTYPE_FACE));
    };

    setCap(sons.bottom, "bottom", parts->bottom);
    const size_t count = parts->surfaces.size();
    for (size_t i = 0; i < count; ++i)
        setPart(i < sons.surfaces.size() ? sons.surfaces[i] : nullptr, name, parts->type, parts->surfaces[i]);
    // Parts whose holes no longer exist get an empty surface. Without a top or a relation, the surfaces that follow may
    // be the user's, and stay as they are.
    const bool areAllParts = sons.top || origin.nbSurfaces;
    // If a solid had three surfaces and now needs one, the second and third become empty.
    for (size_t i = count; areAllParts && i < sons.surfaces.size(); ++i)
        setPart(sons.surfaces[i], name, parts->type, emptyGeometry(parts->type));
    // Counts the emptied surfaces too. In the example above, 3 is stored, so that the next Sons
    // still takes all three for parts and can fill them again.
    if (origin.nbSurfaces)
        *origin.nbSurfaces = int32_t(std::max(count, sons.surfaces.size()));
    setCap(sons.top, "top", parts->top);

    // Put the parts first among the children, in this order.
    for (__VN_Model *son = solid->son; son; son = son->brother)
        if (std::find(order.begin(), order.end(), son) == order.end())
            order.push_back(son);
    solid->son = order.front();
    // The old links may only be overwritten now, because the loop above still walks along them to
    // collect the remaining children.
    for (size_t i = 0; i < order.size(); ++i)
        order[i]->brother = i + 1 < order.size() ? order[i + 1] : nullptr;
}

// Takes over the surfaces in `parts`, which are plain pointers: if any is missing, the others are
// disposed of here, and the model stays as it is. *model may be null, and is then created.
bool vn_modelTakeParts(__VN_Model **model, const char *name, vn_SolidParts *parts)
{
    if (!parts->complete()) {
        for (void *surface : parts->surfaces)
            if (surface)
                vn_geometryKind(parts->type)->dispose(surface);
        return false;
    }

    // Read before the model is changed. A model that still has its own geometry has no parts, so
    // all its children count as the user's.
    const Sons sons(*model);
    // A single surface without caps needs no group. But a solid that already has surfaces as
    // children stays a group, so that these are filled or emptied in place.
    if (parts->surfaces.size() == 1 && !parts->bottom && sons.surfaces.empty())
        return vn_modelTakeSurface(model, name, parts->type, parts->surfaces[0]);

    if (!*model)
        *model = VN_modelAllocate("null");
    if (!*model)
        return false;
    // From here on the geometry lies in the children, and the solid itself must have none.
    VN_modelDeleteDefinition(*model, VN_ALL_DEFINITIONS);
    setGroup(*model, sons, name, parts);
    return true;
}

// ---- Following

static uint64_t withGeometry(vn_Digest digest, __VN_Model *solid)
{
    // The digest is passed by value, so the caller's inputs stay as they were and can be used
    // again after the build. Only the number of definitions and the address of the first are
    // added, so this notices replaced geometry, but not points moved in place.
    for (const __VN_Model *model : vn_solidModels(solid)) {
        digest.add(model->nbdef);
        digest.add(model->data ? model->data[0] : nullptr);
    }
    return digest.value();
}

// Whether the models show their own geometry. Shapes and deformers change it in each frame, and must start from the
// original.
static bool showsOwnGeometry(__VN_Model *solid)
{
    const std::vector<__VN_Model *> models = vn_solidModels(solid);
    return std::all_of(models.begin(), models.end(), [](const __VN_Model *model) {
        // Fails if a model has further definitions, or currently shows another one than its first.
        return model->nbdef == 1 && model->definition == model->data[0];
    });
}

// `madeFrom` and `refused` are the caller's memory between calls. The digest is taken again after
// the build, because the build may have replaced the geometry that is part of it.
void vn_solidFollow(__VN_Model *solid, vn_Digest inputs, uint64_t *madeFrom, int32_t *refused,
                    const vn_SolidBuilder &build)
{
    // Unchanged inputs are not enough: a solid that shows changed geometry is built again on each
    // call. After a refusal this doesn't matter, and the same inputs aren't tried twice.
    if (*madeFrom == withGeometry(inputs, solid) && (*refused || showsOwnGeometry(solid)))
        return;

    // The build reverses copies of the curves. Their point numbers aren't those of the model that the user edits.
    const vn_IgnoreIndexTables ignored;
    // Both objects act until the end of the function, and so also cover the updates after the
    // build.
    const vn_ScopedHigherPolygonLimit raised;
    std::string why;
    // The build may put another model into `solid`. The lines below then use that one, but the
    // caller's own pointer doesn't change.
    const bool isBuilt = build(&solid, &why);
    if (isBuilt)
        for (__VN_Model *model : vn_solidModels(solid))
            vn_surfaceChanged(model);
    // The message appears once. It can appear again only after a build that gave no reason.
    if (!why.empty() && !*refused)
        vn_surfaceMessage(why.c_str(), VN_SEVERITY_ERROR);
    *refused = !why.empty();
    *madeFrom = withGeometry(inputs, solid);
}

// ---- Shared rules

std::string vn_tooManyPolygons()
{
    return "This operation has not been performed on all objects because the \n   resulting number of "
           "polygons "
           "for these objects will exceed " +
           std::to_string(vn_mostPolygonsOfSolid()) +
           ". You can \n   modify the limit by setting the environment variable: VN_MAX_NB_POL.";
}

bool vn_isClosedCurve(const __VN_Model *model)
{
    // A model that has neither a spline nor a NURBS curve counts as open.
    const VN_Spline *spline = vn_modelSpline(model);
    const __VN_NurbsCrv *curve = vn_modelNurbsCrv(model);
    return spline ? spline->closed : curve && curve->dir.closed;
}

VN_SplineType vn_rowType(int stored)
{
    // Any other stored value, Bezier included, becomes linear, so the result is one of three
    // types.
    return stored == VN_SPLINETYPE_BSPLINE || stored == VN_SPLINETYPE_CARDINAL ? VN_SplineType(stored)
                                                                               : VN_SPLINETYPE_LINEAR;
}
