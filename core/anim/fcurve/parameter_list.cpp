// Lists of the curves that an object can have, for the user to choose from. Types that all objects of a kind have are
// in tables here; those of materials and textures are in the tables of their parameters (attribute_value/parameter.h).
// Models add their own: weights of shapes, keys of clusters, settings of deformers.

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/system/alloc.h"
#include "core/system/textlist.h"

namespace
{
// A range with both ends included. A row with a single value, like {VN_FCV_MODEL_PATH}, stands for
// that type alone, since last defaults to first.
struct Types {
    int first, last = first;
};

struct Choice {
    int type;
    std::string prefix; // name of the cluster
    int index = -1;     // of the key or shape
    // Set for types of which a model can have several curves. The list entry then carries its
    // cluster name and index, so that the user's choice can be traced back to one curve.
    bool isOneOfMany = false;
};
} // namespace

// ---- Types that all objects of a kind have

static constexpr Types ofModels[] = {
    {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Z},
    {VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_ROTATION_Z},
    {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Z},
    {VN_FCV_MODEL_PATH},
    {VN_FCV_NODE_VISIBLE},
    {VN_FCV_BRANCH_VISIBLE},
    {VN_FCV_NODE_MATTE, VN_FCV_BRANCH_MATTE},
};

// Ranges follow the numeric order of the types, so the first row takes in whatever lies between
// the position's X and the interest's Z. A type that is inserted into the enumeration within a
// range appears in the lists too.
static constexpr Types ofCameras[] = {
    {VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_INTEREST_Z},
    {VN_FCV_CAMERA_PATH, VN_FCV_INTEREST_PATH},
    {VN_FCV_CAMERA_VISIBLE},
    {VN_FCV_CAMERA_ROLL, VN_FCV_FOCUS_DISTANCE},
    {VN_FCV_FADE_START, VN_FCV_FADE_TRANSPARENCY},
    {VN_FCV_PLANE_DISTANCE, VN_FCV_PLANE_OFFSET_Y},
    {VN_FCV_NEAR_FOCUS, VN_FCV_CONFUSION_CIRCLE},
    {VN_FCV_PLANE_ACTIVE},
};

// Includes types that some kinds of lights don't have
static constexpr Types ofLights[] = {
    {VN_FCV_LIGHT_POSITION_X, VN_FCV_LIGHT_INTEREST_Z},
    {VN_FCV_LIGHT_PATH, VN_FCV_LIGHT_INTEREST_PATH},
    {VN_FCV_LIGHT_VISIBLE},
    {VN_FCV_LIGHT_COLOUR_RED, VN_FCV_SPOT_SPREAD},
    {VN_FCV_LIGHT_START, VN_FCV_LIGHT_UMBRA},
    {VN_FCV_AREA_ROTATION_X, VN_FCV_AREA_SCALING_Z},
};

// Used as it stands: suns don't pass through the filter in typesOfLight.
static constexpr Types ofSuns[] = {
    {VN_FCV_LIGHT_COLOUR_RED, VN_FCV_LIGHT_COLOUR_BLUE},
    {VN_FCV_LIGHT_UMBRA},
};

static constexpr Types ofWaves[] = {
    {VN_FCV_WAVE_TRANSLATION_X, VN_FCV_WAVE_TRANSLATION_Z},
    {VN_FCV_WAVE_ROTATION_X, VN_FCV_WAVE_ROTATION_Z},
    {VN_FCV_WAVE_SCALING_X, VN_FCV_WAVE_SCALING_Z},
    {VN_FCV_WAVE_PATH},
};

// Expands ranges in the order of the table, which becomes the order of the list that the user
// sees. Ranges {5, 7} and {9} would give 5, 6, 7, 9.
static std::vector<int> typesIn(std::span<const Types> ranges)
{
    std::vector<int> result;
    for (const Types &types : ranges)
        for (int type = types.first; type <= types.last; ++type)
            result.push_back(type);
    return result;
}

// Starts from the types of all lights and drops those whose attribute this kind of light lacks.
// Nodes that are neither point nor infinite lights are treated as spots.
static std::vector<int> typesOfLight(VN_GrafType node)
{
    const int light = node == VN_GRAF_POINT      ? VN_LIGHT_POINT
                      : node == VN_GRAF_INFINITE ? VN_LIGHT_INFINITE
                                                 : VN_LIGHT_SPOT;
    std::vector<int> types = typesIn(ofLights);
    std::erase_if(types, [=](int type) {
        int attribute, rule, serial;
        // Only the attribute is used; the other two are results that the call also delivers.
        VN_fcvGetRelInfo(type, &attribute, &rule, &serial);
        return !vn_lightHas(light, attribute);
    });
    return types;
}

// An empty result means that the kind has no curves: VN_isValidFcv then answers 0, and
// VN_fcvBuildList prints a message and leaves the list alone.
static std::vector<int> typesOf(VN_GrafType node)
{
    switch (const VN_ChapKind kind = vn_kindOfNode(node)) {
    case VN_CHAP_MODELS:
        return typesIn(ofModels);
    case VN_CHAP_CAMERAS:
        return typesIn(ofCameras);
    case VN_CHAP_LIGHTS:
        return node == VN_GRAF_SUN ? typesIn(ofSuns) : typesOfLight(node);
    case VN_CHAP_WAVES:
        return typesIn(ofWaves);
    case VN_CHAP_MATERIALS:
    case VN_CHAP_TEXTURES2D:
    case VN_CHAP_TEXTURES3D:
        return vn_curveTypesOf(kind);
    default:
        return {};
    }
}

// Judges by the kind alone. What addOwnTypes finds in a particular model isn't considered, since
// no model is given.
int VN_isValidFcv(VN_GrafType kind, int fcvType)
{
    const std::vector<int> types = typesOf(kind);
    return std::find(types.begin(), types.end(), fcvType) != types.end();
}

// ---- What one model has

using Choices = std::vector<Choice>;

static void add(Choices &choices, const Types &types)
{
    for (int type = types.first; type <= types.last; ++type)
        choices.push_back({type, {}});
}

// A model has either one interpolation curve or weights. The interpolation is offered if its curve
// already exists, while weights are offered whether they have curves or not.
static void addShapes(Choices &choices, __VN_Model *model)
{
    if (model->shapeInterp != VN_SHAPES_WEIGHTED) {
        if (VN_edFindFcv(VN_edGetElemFromShape(model, nullptr), VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION))
            add(choices, {VN_FCV_SHAPE_INTERPOLATION});
        return;
    }
    // There is one weight fewer than nbdef: with nbdef 4 the indices are 0, 1 and 2. With 0 or 1
    // nothing is added.
    for (int i = 0; i + 1 < model->nbdef; ++i)
        choices.push_back({VN_FCV_SHAPE_WEIGHTS, {}, i, /*isOneOfMany=*/true});
}

static void addClusters(Choices &choices, const __VN_Model *model)
{
    for (const kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        const char *name = cluster->name ? cluster->name : "";
        if (!cluster->anim)
            continue;
        if (cluster->anim->kind != VN_SHAPES_WEIGHTED)
            choices.push_back({VN_FCV_CLUSTER_INTERPOLATION, name, /*index=*/-1, /*isOneOfMany=*/true});
        // The test of the kind is part of the loop's condition, so interpolated clusters add no
        // weights. Unlike the shapes above, the last key gets an entry as well.
        for (int i = 0; cluster->anim->kind == VN_SHAPES_WEIGHTED && i < cluster->anim->nbKeys; ++i)
            choices.push_back({VN_FCV_CLUSTER_WEIGHTS, name, i, /*isOneOfMany=*/true});
    }
}

static bool hasLatticeKeys(__VN_Model *model, bool branch)
{
    const int attribute = branch ? VN_ATTR_BRANCH_LATTICE_KEYS : VN_ATTR_NODE_LATTICE_KEYS;
    // The count is tested first, so models without such lattices don't cost a search for the
    // curve.
    return (branch ? model->nbBranchLat : model->nbNodeLat) > 0 &&
           VN_edFindFcv(VN_edGetElemFromLattice(model, branch, nullptr), VN_RELGR_GEOM, attribute);
}

static void addOwnTypes(Choices &choices, __VN_Model *model)
{
    addShapes(choices, model);
    addClusters(choices, model);

    const struct {
        bool isThere;
        Types types;
    } parts[] = {
        {hasLatticeKeys(model, /*branch=*/false), {VN_FCV_NODE_LATTICE_KEYS}},
        {hasLatticeKeys(model, /*branch=*/true), {VN_FCV_BRANCH_LATTICE_KEYS}},
        {model->nodeSplFit != nullptr,
         {VN_FCV_NODE_CURVE_FITTING_SCALING_X, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Z}},
        {model->branchSplFit != nullptr,
         {VN_FCV_BRANCH_CURVE_FITTING_SCALING_X, VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_Z}},
        {model->nodePtchFit != nullptr,
         {VN_FCV_NODE_SURFACE_FITTING_SCALING_X, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_Z}},
        {model->branchPtchFit != nullptr,
         {VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X, VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Z}},
        {model->type == VN_MODELTYPE_METABALL, {VN_FCV_METABALL_WEIGHT, VN_FCV_METABALL_FIELD3}},
        {model->type == VN_MODELTYPE_PATCH, {VN_FCV_PATCH_STEPS_U, VN_FCV_PATCH_STEPS_V}},
        {model->phyProps != nullptr, {VN_FCV_MODEL_ELASTICITY, VN_FCV_KINETIC_FRICTION}},
        {model->chnVars != nullptr, {VN_FCV_ROOT_ATTACHED}},
        {model->kineInfo != nullptr, {VN_FCV_LINEAR_VELOCITY_X, VN_FCV_ANGULAR_ACCEL_Z}},
    };
    // Rows are independent of each other, so a model gets the types of each part that it has, in
    // the order of the table.
    for (const auto &part : parts)
        if (part.isThere)
            add(choices, part.types);
}

// ---- As entries of a dialog's list

static constexpr int NAME_SIZE = 80;

namespace
{
// The text of an entry, with the data that tells curves of one type apart in the same block, so that freeing the text
// frees both.
struct EntryText {
    // Has to stay the first member: entry.text points here, and a block can only be freed by the
    // address at which it starts.
    char shown[NAME_SIZE];
    char cluster[NAME_SIZE];
    int index;
};
} // namespace

// The buffer must hold NAME_SIZE characters. The width limits the cluster's name and not the whole
// text: with 24, an interpolation shows up to 21 characters of it and a weight up to 18.
char *VN_itemFcvName(int fcvType, const char *prefix, int index, int width, char *buffer)
{
    const char *name = fcvType == 0 ? "default" : VN_fcvGetNameFromType(fcvType);
    // Never negative, because printf ignores a negative precision and would print the cluster's
    // name in full.
    const auto room = [width](int suffix) { return std::max(width - suffix, 0); };
    if (!prefix)
        prefix = "";
    switch (fcvType) {
    case VN_FCV_CLUSTER_INTERPOLATION:
        snprintf(buffer, NAME_SIZE, "%s_%.*s", name, room(3), prefix);
        break;
    case VN_FCV_CLUSTER_WEIGHTS:
        snprintf(buffer, NAME_SIZE, "%s_%.*s_%d", name, room(6), prefix, index);
        break;
    case VN_FCV_SHAPE_WEIGHTS:
        snprintf(buffer, NAME_SIZE, "%s_%d", name, index);
        break;
    default:
        snprintf(buffer, NAME_SIZE, "%s", name);
    }
    return buffer;
}

// Writes behind the last entry without checking for space, so the caller must have enlarged the
// array. If there is no memory for the text, the list stays unchanged.
static bool append(VN_Textlist *list, const Choice &choice)
{
    constexpr int width = 24;
    auto *text = static_cast<EntryText *>(VN_calloc(1, sizeof(EntryText)));
    if (!text)
        return false;
    VN_itemFcvName(choice.type, choice.prefix.c_str(), choice.index, width, text->shown);
    // Shape weights have no cluster, so VN_fcvAccessListInfo reports "no" as their name. Longer
    // names are cut to fit the array.
    snprintf(text->cluster, sizeof text->cluster, "%s", choice.prefix.empty() ? "no" : choice.prefix.c_str());
    text->index = choice.index;

    __VN_Textnode &entry = list->entries[list->count++];
    // The enlarged part of the array isn't initialised, so fields that aren't set below must be
    // cleared here.
    entry = {};
    entry.text = text->shown;
    entry.value = choice.type;
    // Points to the same block as the text and must not be freed separately. Null marks types of
    // which there is one curve.
    entry.user = choice.isOneOfMany ? text : nullptr;
    return true;
}

// Appends to the entries that the list already has. A negative count is taken as an empty list.
void VN_fcvBuildList(VN_GrafType kind, void *data, VN_Textlist *list)
{
    Choices choices;
    // The curves of the interest are listed with those of its camera. The interest by itself
    // therefore leaves choices empty and ends at the message below.
    if (kind != VN_GRAF_CAMERA_INTEREST)
        for (const int type : typesOf(kind))
            choices.push_back({type, {}});
    if (choices.empty()) {
        printf("Channels fcurveBuildList: Unknown graphics type \n");
        return;
    }
    if (__VN_Model *model = vn_modelOf(data, kind))
        addOwnTypes(choices, model);

    // One more than the entries, for the empty one that closes the list. With 2 old entries and 5
    // choices there is room for 8, and the closing one has index 7.
    const size_t room = size_t(std::max(list->count, 0)) + choices.size() + 1;
    void *entries = VN_realloc(list->entries, room * sizeof(__VN_Textnode));
    if (!entries)
        return;
    // Stored before any text is allocated, since the array may have moved and the old pointer
    // would be invalid.
    list->entries = static_cast<__VN_Textnode *>(entries);
    list->count = std::max(list->count, 0);
    for (const Choice &choice : choices)
        if (!append(list, choice))
            break;
    // Written even if the loop stopped early, so a shortened list is closed properly too. It isn't
    // included in count.
    list->entries[list->count] = {};
}

// The entry must be one that append made, or have no user data. The name still belongs to the
// entry and is valid until its text is freed. For types with one curve the results are null and
// -1.
void VN_fcvAccessListInfo(VN_Textlist *list, int entry, const char **name, int *index)
{
    const auto *text = static_cast<const EntryText *>(list->entries[entry].user);
    if (name)
        *name = text ? text->cluster : nullptr;
    if (index)
        *index = text ? text->index : -1;
}
