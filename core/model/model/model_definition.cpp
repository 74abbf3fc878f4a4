// The geometry of a model: its shapes, the working copy that deformers change, and the original.

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "core/construction/curve_users.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/render/rendertri.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"

// Keeps three things of a model consistent: the shapes in `data`, the shown `definition` and the
// original in `orgdef`. The shown geometry is either a record of `data` or a separate working
// copy; isSeparate compares it with the current shape, and callers save the answer before they
// change the array. Work that depends on the type goes through vn_geometryKind, which gives null
// for types such as metaballs. After an edit, VN_modelTouchGeometry either deforms the model again
// or calls VN_modelTouchDefinition, which marks dependent data as outdated.
static bool isSeparate(const __VN_Model *model)
{
    return model->nbdef > 0 && model->definition != model->data[model->curdef];
}

// An expansion of an instance borrows its master's geometry.
static bool isBorrowed(const __VN_Model *model)
{
    // Borrowed records must not be freed through this model, since the master still uses them.
    return model->flags & VN_MARK_SHARES_GEOMETRY;
}

static void disposeRecord(VN_ModelType type, void *geometry)
{
    if (!geometry)
        return;

    // Metaballs have no geometry kind, so they need a branch of their own.
    if (const vn_GeometryKind *kind = vn_geometryKind(type)) {
        kind->dispose(geometry);
    } else if (type == VN_MODELTYPE_METABALL) {
        auto *ball = static_cast<VN_Metaball *>(geometry);
        VN_metaballDispose(&ball);
    }
}

static void *copyRecord(const __VN_Model *model, void *geometry)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    // Null can mean a type without kind, nothing to copy or a failed copy; callers treat these
    // cases alike.
    return kind && geometry ? kind->copy(geometry) : nullptr;
}

// Frees nothing: a caller that replaces a separate copy must dispose of it first, or its only
// pointer is lost.
static void setShownGeometry(__VN_Model *model, void *geometry)
{
    model->definition = geometry;
    vn_curveNoteShown(model);
}

static void renewWorkingCopy(__VN_Model *model, void *from)
{
    // If no copy can be made, the model shows shape 0 directly. This needs at least one shape.
    if (void *copy = copyRecord(model, from))
        setShownGeometry(model, copy);
    else
        setShownGeometry(model, model->data[0]);
}

// Belongs after renewWorkingCopy, which leaves an undeformed copy in `definition`.
static void refreshDeformation(__VN_Model *model)
{
    if (vn_modelIsSkin(model))
        VN_envelopCompUpdate(model);
    else
        VN_modelReadjustDefinition(model);
}

// Adding, removing, replacing

__VN_Model *VN_modelGetNode(void *geometry, VN_ModelType type, const char *name)
{
    __VN_Model *model = VN_modelAllocate(name);
    // If adding fails, only the new node is disposed of. The geometry was never attached and still
    // belongs to the caller.
    if (model && !VN_modelAddDefinition(model, type, geometry))
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);

    return model;
}

int VN_modelAddDefinition(__VN_Model *model, VN_ModelType type, void *geometry)
{
    return model ? VN_modelAddIDefinition(model, model->nbdef, type, geometry) : 0;
}

// Takes over `geometry` as a new shape in front of `index`. The index is clamped, so a large one
// appends. If memory runs out, it returns 0 and the geometry stays with the caller.
int VN_modelAddIDefinition(__VN_Model *model, int index, VN_ModelType type, void *geometry)
{
    if (!model)
        return 0;

    auto **data = static_cast<void **>(VN_realloc(model->data, sizeof(void *) * (size_t(model->nbdef) + 1)));
    if (!data)
        return 0;

    // Remembered before the shift, so that a model which shows shape 0 directly can follow when a
    // new record takes that place.
    void *base = model->nbdef ? data[0] : nullptr;
    // Only the first shape sets the type. Later on `type` is ignored, so the geometry must be of
    // the model's type.
    if (model->nbdef == 0)
        model->type = type;
    index = std::clamp(index, 0, int(model->nbdef));
    // Runs from the end because the ranges overlap. Inserting X at 1 into A, B, C first gives A,
    // B, B, C and then A, X, B, C.
    std::copy_backward(data + index, data + model->nbdef, data + model->nbdef + 1);
    data[index] = geometry;

    model->data = data;
    ++model->nbdef;
    // Covers the first shape too, as `base` and the definition of an empty model are both null.
    if (model->definition == base)
        setShownGeometry(model, data[0]);
    VN_modelChangeName(model, model->name);
    return 1;
}

// With `workOnly`, a separate working copy is dropped and shape 0 is shown. Otherwise all geometry
// goes and the model becomes an empty null.
void VN_modelDeleteDefinition(__VN_Model *model, int workOnly)
{
    if (!model || model->nbdef == 0)
        return;

    if (!isBorrowed(model)) {
        if (model->type == VN_MODELTYPE_META_SYSTEM) {
            // The working definition is the system itself. VN_metaSystemDispose doesn't free its record.
            if (workOnly)
                return;
            auto *system = static_cast<VN_MetaSystem *>(model->definition);
            if (system)
                VN_metaSystemDispose(&system);
            // VN_metaSystemDispose was given the address of the local pointer, so
            // model->definition still holds the record to free.
            free(model->definition);
        } else if (model->definition != model->data[0]) {
            disposeRecord(model->type, model->definition);
        }
    }
    // Leads `definition` away from the working copy that was just freed.
    setShownGeometry(model, model->data[0]);
    if (workOnly)
        return;

    if (!isBorrowed(model)) {
        // A meta system was already freed through `definition`, and freeing its entry in `data`
        // would free it twice.
        if (model->type != VN_MODELTYPE_META_SYSTEM)
            for (int i = 0; i < model->nbdef; ++i)
                disposeRecord(model->type, model->data[i]);
        disposeRecord(model->type, model->orgdef);
        if (model->type == VN_MODELTYPE_PATCH)
            VN_patchRemoveFitting(model);
        free(model->data);
    }

    // In this state VN_modelAddDefinition can fill the model again, even with another type.
    model->data = nullptr;
    model->definition = nullptr;
    model->orgdef = nullptr;
    model->type = VN_MODELTYPE_NULL;
    model->nbdef = 0;
    model->curdef = 0;
}

int VN_modelDeleteIDefinition(__VN_Model *model, int index)
{
    if (!model || index < 0 || index >= model->nbdef)
        return 0;

    // Other functions read data[0] whenever there are shapes, so removing the last one clears the
    // whole definition, including the original and the working copy.
    if (model->nbdef == 1) {
        VN_modelDeleteDefinition(model, VN_ALL_DEFINITIONS);
        VN_modelChangeName(model, model->name);
        return 1;
    }

    // With curdef 1 and `definition` equal to data[0], isSeparate is true although no copy exists,
    // so the whole array is searched. This has to happen before the record is freed and the array
    // shifts.
    const bool wasSeparate = isSeparate(model) && std::find(model->data, model->data + model->nbdef,
                                                            model->definition) == model->data + model->nbdef;
    disposeRecord(model->type, model->data[index]);
    // Closes the gap: deleting 1 from A, B, C leaves A, C, and the next line clears the stale last
    // entry.
    std::copy(model->data + index + 1, model->data + model->nbdef, model->data + index);
    model->data[--model->nbdef] = nullptr;
    vn_wholeShape(model, /*shape=*/0); // shape 0 is shown, and may have been a folded key until now
    // Without a separate copy, `definition` may still point to the freed record.
    if (!wasSeparate)
        setShownGeometry(model, model->data[0]);
    if (model->curdef >= model->nbdef)
        model->curdef = 0;

    VN_modelChangeName(model, model->name);
    return 1;
}

// Takes over `geometry`. Types with a geometry kind have their old record freed, so the caller
// must not keep using it.
int VN_modelSubstituteIDefinition(__VN_Model *model, int index, void *geometry)
{
    if (!model || index < 0 || index >= model->nbdef)
        return 0;

    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (!kind) { // for metaballs the old record isn't freed, since others still use it
        if (model->definition == model->data[index])
            setShownGeometry(model, geometry);
        model->data[index] = geometry;
        VN_modelTouchGeometry(model);
        return 1;
    }

    // Both answers are needed before the entry changes, because they compare `definition` with the
    // old record.
    const bool wasSeparate = index == model->curdef && isSeparate(model);
    const bool isShown = model->definition == model->data[index];
    void *old = model->data[index];
    model->data[index] = geometry;
    if (wasSeparate) {
        // The working copy came from the former shape, so it is made anew and then deformed again.
        kind->dispose(model->definition);
        renewWorkingCopy(model, geometry);
        refreshDeformation(model);
    } else if (isShown) {
        setShownGeometry(model, geometry);
    }
    // Freed last, when the model no longer shows it. Passing the same record again is allowed and
    // merely refreshes the model.
    if (old != geometry)
        kind->dispose(old);

    VN_modelTouchGeometry(model);
    return 1;
}

// Exchanging

static bool isSelected(__VN_Model *model)
{
    return VN_stateGlData(vn_currentGrafList(), model) != VN_SELECTED_NOT;
}

// These records point back to their model, so after a swap the pointers have to be set for the new
// holder.
static void setMetaballOwner(__VN_Model *model)
{
    for (int i = 0; i < model->nbdef; ++i)
        if (model->type == VN_MODELTYPE_METABALL)
            static_cast<VN_Metaball *>(model->data[i])->owner = model;
        else if (model->type == VN_MODELTYPE_META_SYSTEM)
            static_cast<VN_MetaSystem *>(model->data[i])->owner = model;
}

static void exchangeGeometry(__VN_Model *model, __VN_Model *other)
{
    // Gives `other` a working copy beforehand, so that `model` still has one after the swap.
    if (model->nbdef && other->nbdef && isSeparate(model) && !isSeparate(other))
        renewWorkingCopy(other, other->data[0]);

    std::swap(model->type, other->type);
    std::swap(model->nbdef, other->nbdef);
    std::swap(model->curdef, other->curdef);
    std::swap(model->orgdef, other->orgdef);
    std::swap(model->data, other->data);
    std::swap(model->definition, other->definition);
    // Clusters refer to points by number, so they have to move together with the geometry.
    std::swap(model->klusters, other->klusters);
    setMetaballOwner(model);
    setMetaballOwner(other);

    if (model->type == VN_MODELTYPE_PATCH && model->nbdef) {
        VN_patchComputeSurface(static_cast<VN_Patch *>(model->data[0]));
        if (isSeparate(model))
            VN_patchComputeSurface(static_cast<VN_Patch *>(model->definition));
    }
    VN_modelTouchGeometry(model);
}

int VN_modelSubstituteGeometry(__VN_Model *model, __VN_Model *other, int recurse)
{
    if (!model || !other)
        return 0;

    // Walks over both trees side by side. A branch without counterpart doesn't change, and makes the function return 0.
    struct Pair {
        __VN_Model *model, *other;
    };
    int isComplete = 1;
    // A stack of its own replaces recursion, so long chains of brothers don't use up the call
    // stack.
    std::vector<Pair> pairs{{model, other}};
    while (!pairs.empty()) {
        const Pair pair = pairs.back();
        pairs.pop_back();
        // Two missing ends match. If just one is missing, the trees differ there.
        if (!pair.model && !pair.other)
            continue;
        if (!pair.model || !pair.other) {
            isComplete = 0;
            continue;
        }

        // A model that isn't selected keeps its geometry, but the walk still continues below it.
        if (isSelected(pair.model))
            exchangeGeometry(pair.model, pair.other);
        if (recurse) {
            // The brothers of the starting models take part too. The sons are pushed last and
            // therefore handled first.
            pairs.push_back({pair.model->brother, pair.other->brother});
            pairs.push_back({pair.model->son, pair.other->son});
        }
    }
    return isComplete;
}

// Exchanges the shapes with a set that the caller holds, so a second call with the same variables
// brings the shapes back. The working copy isn't exchanged but freed and made anew.
int VN_modelSwapGeometry(__VN_Model *model, VN_ModelType *type, int *count, void ***data, void **orgdef)
{
    if (!model || !model->data || !model->definition)
        return 0;

    const bool wasSeparate = isSeparate(model);
    // Has to precede the swap, since disposal needs the type that belongs to the old record.
    if (wasSeparate && !isBorrowed(model))
        disposeRecord(model->type, model->definition);

    std::swap(model->type, *type);
    std::swap(model->nbdef, *count);
    std::swap(model->data, *data);
    std::swap(model->orgdef, *orgdef);
    // The new array may be shorter, so the old index can't be kept.
    model->curdef = 0;
    setShownGeometry(model, model->nbdef ? model->data[0] : nullptr);

    if (!model->nbdef)
        return 1;
    if (wasSeparate) {
        renewWorkingCopy(model, model->data[0]);
        refreshDeformation(model);
    } else {
        VN_modelTouchDefinition(model);
    }
    return 1;
}

// The original and the working copy

void VN_modelCopyOrgDef(__VN_Model *model, void *geometry)
{
    if (!model || !geometry)
        return;

    // Copying first means that a failed copy keeps the old original, and that `geometry` may be
    // the original itself.
    if (void *copy = copyRecord(model, geometry)) {
        disposeRecord(model->type, model->orgdef);
        model->orgdef = copy;
    }
}

// To be called before something writes to `definition`, which could otherwise be the stored shape
// itself.
void VN_modelCheckCreateDefinition(__VN_Model *model)
{
    if (model && model->nbdef && !isBorrowed(model) && !isSeparate(model))
        renewWorkingCopy(model, model->data[0]);
}

// Shapes

int VN_modelSetCurrentDefinition(__VN_Model *model, int index)
{
    if (!model || index < 0 || index >= model->nbdef)
        return 0;
    if (index == model->curdef)
        return 1;

    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (!kind)
        return 0;
    if (model->type == VN_MODELTYPE_PATCH)
        VN_patchComputeSurface(static_cast<VN_Patch *>(model->data[index]));
    if (!kind->transferPoints(model->data[index], model->data[0]))
        return 0; // the shape has another number of points than the model
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY); // or a skin would keep its pose of the former shape

    const bool wasSeparate = isSeparate(model);
    if (vn_modelIsSkin(model)) {
        // The envelope renews the pose of a skin, so no copy is disposed of or made here.
        VN_envelopCompUpdate(model);
    } else if (wasSeparate) {
        // Must precede renewWorkingCopy, which overwrites the pointer to the old copy.
        kind->dispose(model->definition);
        renewWorkingCopy(model, model->data[0]);
        VN_modelReadjustDefinition(model);
    } else {
        setShownGeometry(model, model->data[model->curdef]);
    }
    return 1;
}

int VN_modelValidateShape(__VN_Model *model)
{
    const vn_GeometryKind *kind = model && model->nbdef >= 2 ? vn_geometryKind(model->type) : nullptr;
    // Only shapes 0 and 1 are compared. If their numbers of points differ, a copy of shape 1
    // replaces shape 0; a result of 0 can also mean that nothing had to be done.
    if (!kind || kind->nbPoints(model->data[0]) == kind->nbPoints(model->data[1]))
        return 0;

    // It must be a copy, since every entry of `data` is disposed of separately and a shared record
    // would be freed twice.
    void *copy = kind->copy(vn_wholeShape(model, /*shape=*/1));
    return copy ? VN_modelSubstituteIDefinition(model, /*index=*/0, copy) : 0;
}

// Loops over all records of a model: the shapes, the separate working copy, the original

int VN_modelDefCount(__VN_Model *model)
{
    if (!model)
        return 0;

    // Two shapes with a separate working copy and an original make 4.
    return model->nbdef + isSeparate(model) + (model->orgdef ? 1 : 0);
}

static void *wholeGeometry(const __VN_Model *model, void *geometry)
{
    // Unfolds in place, so the stored record itself changes and the same pointer is returned.
    if (geometry && model->type == VN_MODELTYPE_MESH)
        vn_meshUnfold(static_cast<VN_Mesh *>(geometry));
    return geometry;
}

void *vn_wholeShape(const __VN_Model *model, int shape)
{
    return wholeGeometry(model, model->data[shape]);
}

// Start with an iterator of 0 and call until null comes back. Records come out unfolded, so they
// can be edited directly.
void *VN_modelNextDefGet(__VN_Model *model, int *iterator)
{
    return wholeGeometry(model, vn_nextShapeAsItIs(model, iterator));
}

void *vn_nextShapeAsItIs(__VN_Model *model, int *iterator)
{
    if (!model || !iterator || model->nbdef == 0 || *iterator < 0 || *iterator > model->nbdef + 1)
        return nullptr;

    if (*iterator < model->nbdef)
        return model->data[(*iterator)++];
    // With two shapes, an original and no separate copy, 0 and 1 give the shapes, 2 is skipped and
    // gives the original, and the iterator ends at 4, where the next call returns null.
    if (*iterator == model->nbdef) {
        ++*iterator;
        if (isSeparate(model))
            return model->definition;
    }
    ++*iterator;
    return model->orgdef;
}

// Sets the record at the same positions that VN_modelNextDefGet runs through, and returns nonzero
// while more records follow.
int VN_modelNextDefSet(__VN_Model *model, int *iterator, void *geometry)
{
    if (!model || !iterator || model->nbdef == 0 || *iterator < 0 || *iterator > model->nbdef + 1)
        return 0;

    const int index = (*iterator)++;
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    auto replace = [kind, geometry](void *&record) {
        // Setting the record that is already there must not free it.
        if (kind && record && record != geometry)
            kind->dispose(record);
        record = geometry;
    };

    if (index < model->nbdef) {
        // Compared beforehand, because replace overwrites the old address.
        const bool isShown = model->definition == model->data[index];
        replace(model->data[index]);
        if (isShown)
            setShownGeometry(model, geometry);
        return index + 1 < model->nbdef || isSeparate(model) || model->orgdef;
    }
    if (index == model->nbdef && isSeparate(model)) {
        replace(model->definition);
        return model->orgdef != nullptr;
    }

    *iterator = model->nbdef + 2;
    // Without a working copy, position nbdef falls through to here, so the geometry replaces the
    // original just as the reading loop would deliver it.
    if (model->orgdef)
        replace(model->orgdef);
    return 0;
}

// Transforming

void VN_modelMultiplyDefinition(__VN_Model *model, const float matrix[4][4])
{
    if (!model)
        return;

    float normalMatrix[4][4];
    // Normals need the transposed inverse, or a scaling that differs by axis would tilt them off
    // the surface.
    VN_matrixTransposeInverse(matrix, normalMatrix);
    const vn_GeometryKind *kind = vn_geometryKind(model->type);

    int iterator = 0;
    // Covers the shapes, the working copy and the original alike, so that they stay in the same
    // space.
    while (void *geometry = VN_modelNextDefGet(model, &iterator)) {
        if (kind) {
            kind->transform(geometry, matrix, normalMatrix);
        } else if (model->type == VN_MODELTYPE_METABALL) {
            auto *ball = static_cast<VN_Metaball *>(geometry);
            // A metaball has no points to move, so the transform goes into its own matrix.
            VN_matrixMultiply(ball->matrix, matrix, ball->matrix);
        }
    }
    VN_modelTouchGeometry(model);
}

static void multiplyKeys(VN_Spline &spline, const float matrix[4][4])
{
    // A bezier key is three points in a row, with a handle on each side of the position.
    const int first = spline.type == VN_SPLINETYPE_BEZIER ? 0 : 1;
    const int count = spline.type == VN_SPLINETYPE_BEZIER ? 3 : 1;
    for (int i = 0; i < spline.nbKey; ++i) {
        VN_SplineKey &key = spline.keys[i];
        VN_Vector *points[3] = {&key.inHandle, &key.position, &key.outHandle};
        for (int point = first; point < first + count; ++point)
            VN_vectorMultiplyMatrix(points[point], matrix, points[point], 1);
    }
}

static void multiplyFace(VN_Face &face, const float matrix[4][4])
{
    if (face.isSpline)
        multiplyKeys(face.contour, matrix);
    for (int i = 0; i < face.nbHoles; ++i) {
        if (face.isSpline)
            multiplyKeys(face.holes[i], matrix);
        else
            VN_nurbsCrvApplyMatrix(&face.nurbsCurves[i], matrix);
    }
}

static void multiplyPatch(VN_Patch &patch, const float matrix[4][4])
{
    VN_hvectorMultiplyMatrix(patch.points, matrix, patch.points, patch.uNbPoints * patch.vNbPoints);
    if (patch.uLines)
        VN_vectorMultiplyMatrix(patch.uLines, matrix, patch.uLines, patch.nbULines * patch.uLinePoints);
    if (patch.vLines)
        VN_vectorMultiplyMatrix(patch.vLines, matrix, patch.vLines, patch.nbVLines * patch.vLinePoints);
    // The lines were moved along with the points, but the subdivision wasn't, so it has to be made
    // again.
    patch.subdivDone = 0;
}

// Changes one record without knowing its model, so nothing is marked as changed. If the geometry
// belongs to a model, the caller has to touch that model.
void VN_modelMultiplyDef(const float matrix[4][4], VN_ModelType type, void *geometry)
{
    if (!geometry)
        return;

    switch (type) {
    case VN_MODELTYPE_FACE:
        multiplyFace(*static_cast<VN_Face *>(geometry), matrix);
        break;
    case VN_MODELTYPE_PATCH:
        multiplyPatch(*static_cast<VN_Patch *>(geometry), matrix);
        break;
    case VN_MODELTYPE_SPLINE:
        multiplyKeys(*static_cast<VN_Spline *>(geometry), matrix);
        break;
    case VN_MODELTYPE_MESH: {
        float normalMatrix[4][4];
        VN_matrixTransposeInverse(matrix, normalMatrix);
        VN_meshTransform(static_cast<VN_Mesh *>(geometry), matrix, normalMatrix);
        break;
    }
    case VN_MODELTYPE_NURBS_CURVE:
        VN_nurbsCrvApplyMatrix(static_cast<__VN_NurbsCrv *>(geometry), matrix);
        break;
    case VN_MODELTYPE_NURBS_SURFACE:
        VN_nurbsSrfApplyMatrix(static_cast<VN_NurbsSrf *>(geometry), matrix);
        break;
    default:
        break;
    }
}

// After edits

void VN_modelTouchDefinition(__VN_Model *model)
{
    if (!model)
        return;

    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    vn_outdateRenderArrays(model);
    // These arrays were built from the former geometry, and one of them is enough to require the
    // removal.
    if (model->renVrt || model->renTri || model->tcoord || model->tmesh)
        VN_removeTriangle(model, VN_MODEL_ALONE);
    if (!model->definition)
        return;

    vn_curveNoteShown(model);
    // Curves and NURBS surfaces keep a change state in their own record, so marking the model
    // isn't enough for them.
    if (model->type == VN_MODELTYPE_SPLINE) {
        VN_splineTouch(static_cast<VN_Spline *>(model->definition));
    } else if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        auto *curve = static_cast<__VN_NurbsCrv *>(model->definition);
        curve->flags |= VN_NURBS_CHANGED;
        VN_nurbsCrvAnimUpdate(curve);
    } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        static_cast<VN_NurbsSrf *>(model->definition)->flags |= VN_NURBS_CHANGED;
    }
}

void VN_modelTouchGeometry(__VN_Model *model)
{
    if (!model)
        return;

    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    // With a deformer, or a `latdep` other than the model itself, the shown geometry is derived
    // and must be computed again. Otherwise marking is enough.
    if (vn_modelHasDeformer(model) || model->latdep != model)
        VN_modelReadjustDefinition(model);
    else
        VN_modelTouchDefinition(model);

    // Comes last because the box is taken from `definition`, which the steps above may have
    // changed.
    if (model->bboxDisp)
        VN_modelComputeBounding(model);
}

static void copyPatchSettings(const VN_Patch &from, VN_Patch &to)
{
    // The shown patch may be handed in as both arguments. Then there is nothing to copy, but its
    // matrix and surface are still updated.
    if (&from != &to) {
        to.uType = from.uType;
        to.vType = from.vType;
        to.uStep = from.uStep;
        to.vStep = from.vStep;
    }
    VN_patchUpdateMatrix(&to);
    VN_patchUpdateSurface(&to);
}

static void copySurfaceSettings(const VN_NurbsSrf &from, VN_NurbsSrf &to)
{
    to.flags |= VN_NURBS_CHANGED;
    // The lines belong to the former settings, so they are dropped.
    VN_nurbsSrfDisposeLines(&to);
    to.uNoStep = from.uNoStep;
    to.vNoStep = from.vNoStep;
    to.uCurveDraw = from.uCurveDraw;
    to.vCurveDraw = from.vCurveDraw;
}

// `surfaces` spreads the settings of the shown geometry to all shapes, for patches and NURBS
// surfaces only; `definitions` has the model deformed again.
void VN_modelUpdateAll(__VN_Model *model, int surfaces, int definitions)
{
    if (!model)
        return;

    const bool isPatch = model->type == VN_MODELTYPE_PATCH,
               isNurbs = model->type == VN_MODELTYPE_NURBS_SURFACE;
    if (surfaces && model->nbdef && (isPatch || isNurbs)) {
        // One more round for a separate copy: with two shapes, rounds 0 and 1 take `data` and
        // round 2 takes `definition`. The original is left out.
        const int count = model->nbdef + isSeparate(model);
        for (int i = 0; i < count; ++i) {
            void *record = i < model->nbdef ? model->data[i] : model->definition;
            if (isPatch)
                copyPatchSettings(*static_cast<VN_Patch *>(model->definition),
                                  *static_cast<VN_Patch *>(record));
            else
                copySurfaceSettings(*static_cast<VN_NurbsSrf *>(model->definition),
                                    *static_cast<VN_NurbsSrf *>(record));
        }
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    }

    if (definitions) {
        // A skin goes through both steps here, whereas refreshDeformation runs just one of them.
        if (vn_modelIsSkin(model))
            VN_envelopCompUpdate(model);
        VN_modelReadjustDefinition(model);
    }
}
