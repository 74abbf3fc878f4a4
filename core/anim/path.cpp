/*
 * Connects models, waves, cameras, lights and interests to the paths that they follow; a path is
 * itself a model. Most functions turn a record and node type into a VN_PathItem, which gathers the
 * kind, path slot, position and element. The connection is kept twice, as a pointer in the record
 * and as relations in the dictionary. vn_itemSetPath changes both, VN_modelSetPath the pointer,
 * and VN_pathElementSet and VN_pathElementRelax the relations. The searches at the end lead from a
 * path or its geometry to the curves of its items, and from a curve back to its path.
 */
#include "core/anim/path.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/geometry/spline.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"

// --- the kinds of items

enum { MODEL, WAVE, CAMERA, INTEREST, LIGHT, LIGHT_INTEREST };

// The rows must be in the order of the enumeration above, which vn_pathKind uses as indices. Path
// relations and path curve types must differ between rows, since kindBy returns the first match.
static const VN_PathKind kinds[] = {
    {VN_CHAP_MODELS, VN_REL_MODEL_PATH, VN_FCV_MODEL_PATH, VN_ATTR_MODEL_TRANSLATION,
     VN_FCV_MODEL_TRANSLATION_X, VN_REL_POSITION_CONSTRAINT},
    {VN_CHAP_WAVES, VN_REL_WAVE_PATH, VN_FCV_WAVE_PATH, VN_ATTR_WAVE_TRANSLATION, VN_FCV_WAVE_TRANSLATION_X,
     VN_REL_POSITION_CONSTRAINT},
    {VN_CHAP_CAMERAS, VN_REL_CAMERA_PATH, VN_FCV_CAMERA_PATH, VN_ATTR_CAMERA_POSITION,
     VN_FCV_CAMERA_POSITION_X, VN_REL_CAMERA_CONSTRAINT},
    {VN_CHAP_CAMERAS, VN_REL_INTEREST_PATH, VN_FCV_INTEREST_PATH, VN_ATTR_CAMERA_INTEREST,
     VN_FCV_CAMERA_INTEREST_X, VN_REL_INTEREST_CONSTRAINT},
    {VN_CHAP_LIGHTS, VN_REL_LIGHT_PATH, VN_FCV_LIGHT_PATH, VN_ATTR_LIGHT_POSITION, VN_FCV_LIGHT_POSITION_X,
     VN_REL_LIGHT_CONSTRAINT},
    {VN_CHAP_LIGHTS, VN_REL_LIGHT_INTEREST_PATH, VN_FCV_LIGHT_INTEREST_PATH, VN_ATTR_LIGHT_INTEREST,
     VN_FCV_LIGHT_INTEREST_X, VN_REL_LIGHT_INTEREST_CONSTRAINT},
};

// Null means that nodes of this type can't follow a path. The pointer refers to the static table
// and needn't be freed.
const VN_PathKind *vn_pathKind(VN_GrafType type)
{
    switch (type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
        return &kinds[MODEL];
    case VN_GRAF_WAVE:
        return &kinds[WAVE];
    case VN_GRAF_CAMERA:
        return &kinds[CAMERA];
    case VN_GRAF_CAMERA_INTEREST:
        return &kinds[INTEREST];
    case VN_GRAF_SPOT:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
        return &kinds[LIGHT];
    case VN_GRAF_SPOT_INTEREST:
        return &kinds[LIGHT_INTEREST];
    default:
        return nullptr;
    }
}

// The field to compare is passed as a pointer to member, so one search serves for both relations
// and curve types.
static const VN_PathKind *kindBy(int VN_PathKind::*field, int value)
{
    const auto match = std::find_if(std::begin(kinds), std::end(kinds),
                                    [=](const VN_PathKind &kind) { return kind.*field == value; });
    return match != std::end(kinds) ? match : nullptr;
}

const VN_PathKind *vn_pathKindOfRelation(int relid)
{
    return kindBy(&VN_PathKind::path, relid);
}

const VN_PathKind *vn_pathKindOfPathCurve(int fcvType)
{
    return kindBy(&VN_PathKind::curveType, fcvType);
}

int vn_pathRelationId(VN_GrafType type)
{
    const VN_PathKind *kind = vn_pathKind(type);
    return kind ? kind->path : -1;
}

// --- an item

static __VN_Model *modelOf(void *record, VN_GrafType type)
{
    // A wave is represented by its icon model, so the path and translation of a wave are those of
    // that model.
    wave_list_struct *wave = vn_waveOf(record, type);
    return wave ? VN_waveGetIconModel(wave) : vn_modelOf(record, type);
}

// Returns the address of the pointer, so that callers can both read and replace the path. Null
// means that there is no place for a path, while a slot that contains null means that no path is
// set.
__VN_Model **vn_pathSlot(void *record, VN_GrafType type)
{
    if (!record || !vn_pathKind(type))
        return nullptr;
    // A camera record holds two paths, and so does a light. The node type decides which of them is
    // meant.
    if (VN_Camera *camera = vn_cameraOf(record, type))
        return type == VN_GRAF_CAMERA_INTEREST ? &camera->interestPath : &camera->positionPath;
    if (light *lamp = vn_lightOf(record, type))
        return type == VN_GRAF_SPOT_INTEREST ? &lamp->interestPath : &lamp->positionPath;

    __VN_Model *model = modelOf(record, type);
    return model ? &model->path : nullptr;
}

static VN_Vector *positionOf(void *record, VN_GrafType type)
{
    __VN_Model *model = modelOf(record, type);
    return model ? &model->trans : vn_placeOfNode(record, type);
}

// Without a kind, record or dictionary the item stays empty. Callers have to test it before they
// use its pointers.
VN_PathItem vn_pathItem(void *record, VN_GrafType type)
{
    VN_PathItem item = {};
    item.kind = vn_pathKind(type);
    if (!item.kind || !record || !vn_currentDict())
        return item;

    item.record = record;
    item.model = modelOf(record, type);
    item.path = vn_pathSlot(record, type);
    item.position = positionOf(record, type);
    item.chapter = VN_cid.id[item.kind->chapter];
    item.elem = vn_edConstrainedElem(record, type);
    item.index = vn_indexOf(item.elem);
    return item;
}

// For a model that is moved by a goal the goal counts, not its translation. vn_placeAt makes the
// same distinction, so a place that is read here can be written back there.
VN_Vector vn_placeOf(const VN_PathItem &item)
{
    return item.model && vn_movesByGoal(item.model) ? vn_goalOf(item.model) : *item.position;
}

void vn_placeAt(const VN_PathItem &item, const VN_Vector &position)
{
    if (item.model && vn_movesByGoal(item.model))
        VN_invKinSetGoal(item.model, position);
    else
        *item.position = position;
}

// The item must have a path. The point is first found in the path's own coordinates and then
// converted in place: for models by their own computation, for the others with the path's gmat.
bool vn_findPlaceOnPath(const VN_PathItem &item, float percentage, VN_Vector *position)
{
    float distance;
    if (!vn_pathPointAt(*item.path, item.model, percentage, &distance, position))
        return false;
    if (item.model)
        vn_modelComputePathTranslation(item.model, *item.path, position);
    else
        VN_vectorMultiplyMatrix(position, (*item.path)->gmat, position, 1);
    return true;
}

fcurve *vn_pathItemCurve(const VN_PathItem &item, int relid)
{
    return vn_firstCurve(vn_currentDict(), item.elem, VN_RELGR_TRANSFO, relid);
}

fcurve *vn_pathItemAddCurve(const VN_PathItem &item, int fcvType)
{
    fcurve *fcv = VN_fcurveAllocate(fcvType, item.record);
    // A curve that the dictionary doesn't accept has no owner, so it is disposed of here.
    if (fcv && VN_edFcvAdd(fcv, item.elem, item.chapter, item.index) < 0)
        VN_fcurveDispose(&fcv);
    return fcv;
}

void vn_pathItemRemoveCurves(const VN_PathItem &item, int relid)
{
    vn_edFcvRemove(item.record, item.chapter, VN_RELGR_TRANSFO, relid, relid);
}

std::vector<__VN_GrafNode *> vn_selectedPathItems()
{
    const VN_GrafList *list = vn_currentGrafList();
    std::vector<__VN_GrafNode *> result;
    for (__VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT && vn_pathItem(node->data, node->type))
            result.push_back(node);
    return result;
}

// --- relations to paths

static __VN_Elem *pathElemOf(const __VN_Elem *elem, int relid)
{
    // Taking the first is enough, since setRelatedPath removes the former path before it adds
    // another.
    const auto paths = vn_relationTargets(vn_currentDict(), elem, VN_RELGR_TRANSFO, relid, chapters::models);
    return paths.empty() ? nullptr : paths.front();
}

__VN_Elem *VN_findElementPath(__VN_Elem *elem, VN_GrafType type)
{
    const VN_PathKind *kind = vn_pathKind(type);
    return elem && kind && vn_currentDict() ? pathElemOf(elem, kind->path) : nullptr;
}

// An item has two relations to its path: one since the path moves the item, the other since the path's geometry must be
// evaluated first.
static constexpr int rules[] = {1, 2};

// Replaces the relations to the former path with those to the new one. A null path, or one without
// an element, just removes them.
static void setRelatedPath(const VN_PathItem &item, __VN_Model *path)
{
    VN_ElemDict *dict = vn_currentDict();
    const int relid = item.kind->path;
    int index = -1;
    __VN_Elem *elem = path ? VN_elemdictGetElemFromData(dict, chapters::models, path, &index) : nullptr;

    __VN_Elem *former = pathElemOf(item.elem, relid);
    // Setting the same path again must not add a second pair of relations.
    if (former == elem)
        return;
    // Both rules have to change together. From path A to path B, the relation to A is removed and
    // that to B added for rule 1, then the same for rule 2.
    for (const int rule : rules) {
        if (former)
            VN_elemdictRemoveRelationPair(dict, &VN_RD, item.index, former->index, relid, rule);
        if (elem)
            VN_elemdictAddRelation(dict, &VN_RD, item.index, index, relid, rule, /*position=*/0);
    }
}

void VN_modelSetPath(__VN_Model *model, __VN_Model *path)
{
    if (model)
        model->path = path;
}

// A null path is ignored here and doesn't disconnect the item; VN_pathElementRelax does that.
void VN_pathElementSet(void *record, VN_GrafType type, __VN_Model *path)
{
    const VN_PathItem item = vn_pathItem(record, type);
    if (item && path)
        setRelatedPath(item, path);
}

void VN_pathElementRelax(void *record, VN_GrafType type)
{
    const VN_PathItem item = vn_pathItem(record, type);
    if (!item)
        return;

    // Keys of the path curve are positions along a path and mean nothing without one, so they go
    // with the relations. The pointer in the record stays as it is.
    vn_pathItemRemoveCurves(item, item.kind->path);
    setRelatedPath(item, nullptr);
}

// Keeps the path curve, unlike VN_pathElementRelax, so an item that gets another path follows it
// with the same keys. Null clears the pointer and the relations.
void vn_itemSetPath(void *record, VN_GrafType type, __VN_Model *path)
{
    const VN_PathItem item = vn_pathItem(record, type);
    if (!item)
        return;

    *item.path = path;
    setRelatedPath(item, path);
}

// --- new paths

static constexpr std::string_view defaultName = "path"; // the scene adds a number

bool vn_pathHasDefaultName(const __VN_Elem *path)
{
    const std::string_view name = path && path->listNode ? path->listNode->name : "";
    // After the default name only digits and underscores may follow: "path", "path12" and "path_3"
    // match, "pathway" and "path_a" don't.
    return name.starts_with(defaultName) &&
           name.find_first_not_of("0123456789_", defaultName.size()) == name.npos;
}

// Makes a path without any points of its own from the user. The result is null if the spline or
// the model can't be allocated.
__VN_Model *VN_pathNew(VN_SplineType type)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    spline->type = type;
    spline->tension = 0.5f;
    // Comes after the type and tension, on which the matrix of a spline depends.
    VN_splineUpdateMatrix(spline);
    VN_allDummy(spline);

    __VN_Model *path = VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, defaultName.data());
    if (!path) {
        // As long as there is no model to hold the spline, it must be disposed of here.
        VN_splineDispose(&spline);
        return nullptr;
    }
    // Without a current list the path is returned all the same, but it isn't in a list of nodes.
    if (VN_GrafList *list = vn_currentGrafList())
        VN_graflistAddData(list, path, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    return path;
}

// --- the items on a curve

static fcurve *pathCurveOf(void *record, VN_GrafType type)
{
    const VN_PathItem item = vn_pathItem(record, type);
    return item ? vn_pathItemCurve(item, item.kind->path) : nullptr;
}

// Only searches the dictionary for items whose path has this geometry, since each edit of a path calls it for all
// items.
static fcurve *pathCurveIfAlong(const void *curve, void *record, VN_GrafType type)
{
    __VN_Model **path = vn_pathSlot(record, type);
    // The geometry may be a spline or a NURBS curve, so it is compared with both. It must not be
    // null, or a path that lacks one of the two could match; vn_pathCurvesAlong makes sure of
    // that.
    const bool isOnCurve = path && (vn_pathSpline(*path) == curve || vn_pathNurbs(*path) == curve);
    return isOnCurve ? pathCurveOf(record, type) : nullptr;
}

// Calls visit(record, type) for everything in the scene that can follow a path
template <class Visit>
static void eachPossibleItem(const Visit &visit)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || !vn_currentDict())
        return;
    // The current camera is visited on its own and may come again among the nodes. Visitors must
    // therefore cope with repeated items.
    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        visit(VN_procData->camera, type);
    for (const __VN_GrafNode *node : vn_nodes(list))
        visit(node->data, node->type);
}

std::vector<fcurve *> vn_pathCurvesAlong(const void *curve)
{
    std::vector<fcurve *> result;
    if (!curve)
        return result;
    eachPossibleItem([&](void *record, VN_GrafType type) {
        fcurve *fcv = pathCurveIfAlong(curve, record, type);
        // Items can share a curve and can be visited twice, so duplicates are dropped. The order
        // of the visits is kept, because findOwner picks the first.
        if (fcv && std::find(result.begin(), result.end(), fcv) == result.end())
            result.push_back(fcv);
    });
    return result;
}

// Goes from the path's element backwards along the relations to its items, and from there to their
// curves. This avoids a pass over the whole scene.
std::vector<fcurve *> vn_pathCurvesOfItems(__VN_Model *path)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = path && dict ? vn_elementOf(path) : nullptr;
    std::vector<fcurve *> result;
    if (!elem)
        return result;
    for (const VN_ARelation &relation : vn_relations(elem->backward)) {
        if (!vn_pathKindOfRelation(relation.id))
            continue;
        if (const __VN_Elem *item = vn_elementAt(dict, relation))
            if (fcurve *fcv = vn_firstCurve(dict, item, VN_RELGR_TRANSFO, relation.id))
                result.push_back(fcv);
    }
    // An item has two relations to its path, one for each rule, so its curve is found twice.
    // Sorting brings equal pointers together for unique; the resulting order has no meaning.
    std::ranges::sort(result);
    result.erase(std::unique(result.begin(), result.end()), result.end());
    return result;
}

std::set<const __VN_Model *> vn_keyedPaths()
{
    std::set<const __VN_Model *> result;
    eachPossibleItem([&](void *record, VN_GrafType type) {
        __VN_Model **path = vn_pathSlot(record, type);
        // A path counts if at least one item on it has keys that are linked to points. Several
        // items on the same path give one entry in the set.
        if (path && *path && vn_hasPathKeys(pathCurveOf(record, type)))
            result.insert(*path);
    });
    return result;
}

// Several items may follow the same geometry. The first curve with keys linked to points is
// preferred, then the first of any kind, and null is returned if nothing follows it.
static fcurve *findOwner(const void *curve)
{
    const std::vector<fcurve *> curves = vn_pathCurvesAlong(curve);
    const auto keyed = std::find_if(curves.begin(), curves.end(), vn_hasPathKeys);
    return keyed != curves.end() ? *keyed : curves.empty() ? nullptr : curves.front();
}

fcurve *VN_findPathFcurveOwner(VN_Spline *spline)
{
    return findOwner(spline);
}

fcurve *VN_findNURBSPathFcurveOwner(__VN_NurbsCrv *curve)
{
    return findOwner(curve);
}

// Works backwards: the curve's type gives the kind of item, the curve's element leads to the items
// that use it, and an item leads to its path. Null is returned if one of these steps finds
// nothing.
__VN_Model *vn_findPathSplineOwner(fcurve *pathFcv)
{
    const VN_PathKind *kind = pathFcv ? kindBy(&VN_PathKind::curveType, pathFcv->type) : nullptr;
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *curve =
        kind && dict ? VN_elemdictGetElemFromData(dict, chapters::animation, pathFcv, nullptr) : nullptr;
    if (!curve)
        return nullptr;

    // All groups are searched, and items without a path are passed over. If the curve moves
    // several items, the first one with a path decides.
    for (int group = 0; group < curve->backward.nbGroups; ++group)
        for (const __VN_Elem *item :
             vn_relationSources(dict, curve, group, kind->path, VN_cid.id[kind->chapter]))
            if (const __VN_Elem *path = pathElemOf(item, kind->path))
                return vn_modelOf(path);
    return nullptr;
}
