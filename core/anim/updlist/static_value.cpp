// Reads and writes one parameter of an element of the current scene, as its record has it.

#include <type_traits>

#include "core/anim/access_info.h"
#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/custom_value.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/attdict.h"
#include "core/database/relation_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/opensyst/scene_hooks.h"

// --- the curve of a parameter

static bool isOfCluster(int fcvType)
{
    return fcvType == VN_FCV_CLUSTER_INTERPOLATION || fcvType == VN_FCV_CLUSTER_WEIGHTS;
}

// The element that has the curves: shapes, clusters and lattices have elements of their own. Null: there is no such
// part
static const __VN_Elem *holderOf(const __VN_Elem *elem, int fcvType, int cluster)
{
    int relation;
    switch (fcvType) {
    case VN_FCV_SHAPE_INTERPOLATION:
    case VN_FCV_SHAPE_WEIGHTS:
        relation = VN_REL_SHAPE_ANIMATION;
        break;
    case VN_FCV_CLUSTER_INTERPOLATION:
    case VN_FCV_CLUSTER_WEIGHTS:
        relation = VN_REL_MODEL_CLUSTER;
        break;
    case VN_FCV_NODE_LATTICE_KEYS:
        relation = VN_REL_NODE_LATTICE;
        break;
    case VN_FCV_BRANCH_LATTICE_KEYS:
        relation = VN_REL_BRANCH_LATTICE;
        break;
    default:
        return elem;
    }

    const __VN_Elem *holder = nullptr;
    vn_forEachModelPart(vn_currentDict(), elem, [&](const VN_ModelPart &part) {
        if (!holder && part.relid == relation && (!isOfCluster(fcvType) || part.elem->index == cluster))
            holder = part.elem;
    });
    return holder;
}

// The curve with this index among those of its type; below 0: the first
static fcurve *curveOf(const __VN_Elem *holder, int relation, int group, int fcvType, int index)
{
    fcurve *result = nullptr;
    vn_anyRelated(vn_currentDict(), holder, chapters::animation,
                  [&](__VN_Elem *elem, const VN_ARelation &rel, int relGroup) {
                      fcurve *fcv = vn_curveOf(elem);
                      if (!fcv || rel.id != relation || relGroup != group || fcv->type != fcvType)
                          return false;
                      result = index-- <= 0 ? fcv : nullptr;
                      return result != nullptr;
                  });
    return result;
}

static fcurve *customCurve(const __VN_Elem *elem, const char *name, int *found)
{
    fcurve *fcv = nullptr;
    *found = VN_cusFetchCustomValue(vn_modelOf(elem), name, &fcv) != nullptr;
    return *found ? fcv : nullptr;
}

fcurve *VN_edElementStaticFcvGet(__VN_Elem *elem, int fcvType, const VN_FcvAccessInfo *access, int *relid,
                                 int *group, const char *customName, int *found)
{
    *found = 1;
    if (fcvType == VN_FCV_CUSTOM_VALUE && customName) {
        *relid = VN_REL_EXPRESSION_LINK;
        *group = VN_attdictGetGroupCustomFcurve();
        return customCurve(elem, customName, found);
    }

    int rule, component;
    VN_attdictGetInfoFromFcurve(&VN_ATD, fcvType, relid, group, &rule, &component);
    const __VN_Elem *holder = holderOf(elem, fcvType, access->second);
    const bool several = fcvType == VN_FCV_SHAPE_WEIGHTS || fcvType == VN_FCV_CLUSTER_WEIGHTS;
    const int index = several ? access->first : 0;
    fcurve *fcv = holder ? curveOf(holder, *relid, *group, fcvType, index) : nullptr;

    // Other parameters can exist without a curve.
    const bool needed = several && index != -1;
    *found = fcv || (!needed && (holder || !isOfCluster(fcvType)));
    return fcv;
}

// --- values

struct vn_ParameterKind {
    int (*get)(const vn_Parameter &parameter, VN_AttributeValue *value);
    int (*set)(const vn_Parameter &parameter, VN_AttributeValue *value);
};

template <class Record, auto Get, auto Set>
static constexpr vn_ParameterKind kindOf()
{
    return {[](const vn_Parameter &p, VN_AttributeValue *value) {
                return Get(p.fcvType, static_cast<Record *>(p.record), p.fcv, value);
            },
            [](const vn_Parameter &p, VN_AttributeValue *value) {
                auto *record = static_cast<Record *>(p.record);
                if constexpr (std::is_invocable_v<decltype(Set), int, Record *, VN_AttributeValue *>)
                    return Set(p.fcvType, record, value);
                else
                    return Set(p.fcvType, record, p.fcv, value);
            }};
}

static constexpr vn_ParameterKind
    modelKind = {
        [](const vn_Parameter &p, VN_AttributeValue *value) {
            return VN_modelGetParam(p.fcvType, static_cast<__VN_Model *>(p.record), p.fcv, value, p.coordSys);
        },
        [](const vn_Parameter &p, VN_AttributeValue *value) {
            return VN_modelSetParam(p.fcvType, static_cast<__VN_Model *>(p.record), p.fcv, value, p.coordSys);
        }},
    cameraKind = kindOf<VN_Camera, VN_camGetParam, VN_camSetParam>(),
    lightKind = kindOf<light, VN_lightGetParam, VN_lightSetParam>(),
    waveKind = kindOf<wave_list_struct, VN_waveGetParam, VN_waveSetParam>(),
    materialKind = kindOf<__VN_Material, VN_materialGetParam, VN_materialSetParam>(),
    texture2DKind = kindOf<__VN_LclMap, VN_text2dGetParam, VN_text2dSetParam>(),
    texture3DKind = kindOf<__VN_Texture3D, VN_text3dGetParam, VN_text3dSetParam>(),
    customKind = {[](const vn_Parameter &p, VN_AttributeValue *value) {
                      value->type = VN_TYP_FLOAT;
                      value->value.f = static_cast<custom_value_struct *>(p.record)->fvalue;
                      return 1;
                  },
                  [](const vn_Parameter &p, VN_AttributeValue *value) {
                      auto *custom = static_cast<custom_value_struct *>(p.record);
                      custom->fvalue = value->value.f;
                      custom->state = 1; // the curve isn't used in this frame
                      custom->changed = 1;
                      return 1;
                  }};

// Settings of the scene. During a render they also change in the copy that it works on.
static int setSetting(const vn_Parameter &p, VN_AttributeValue *value)
{
    return VN_sceneSetParam(p.fcvType, &VN_defaultControl, p.fcv, value) &&
           (!vn_renderPass || VN_sceneSetParam(p.fcvType, &VN_ren, p.fcv, value));
}

static constexpr vn_ParameterKind settingKind = {[](const vn_Parameter &p, VN_AttributeValue *value) {
                                                     return VN_sceneGetParam(p.fcvType, &VN_defaultControl,
                                                                             p.fcv, value);
                                                 },
                                                 setSetting};

static bool canBeAnimated(int fcvType)
{
    VN_AttGrpIndex index;
    return VN_attdictGetGrpIndexFromFcurve(&VN_ATD, fcvType, &index) &&
           VN_attdictAttributeIsAnimatable(VN_attdictAttributeGetByIndex(&VN_ATD, &index));
}

// The same steps that curves take one after the other: see update_transfo.cpp.
static int placeWithoutMatrices(const vn_Parameter &p, VN_AttributeValue *value)
{
    auto *model = static_cast<__VN_Model *>(p.record);
    vn_curveStore(*p.target, model, VN_getAttrValInFloat(value));

    const int axis = p.target->component, first = p.fcvType - axis;
    if (first == VN_FCV_MODEL_ROTATION_X && axis < 2)
        model->pathParam[axis] = vn_axis(model->vrot, axis);
    vn_modelMarkChanged(model, first == VN_FCV_MODEL_SCALING_X    ? VN_CHANGED_SCALING
                               : first == VN_FCV_MODEL_ROTATION_X ? VN_CHANGED_ROTATION
                                                                  : VN_CHANGED_TRANSLATION);
    return 1;
}

static constexpr vn_ParameterKind placeKind = {modelKind.get, placeWithoutMatrices};

void vn_parameterDeferMatrices(vn_Parameter *parameter)
{
    if (parameter->kind != &modelKind || parameter->coordSys == QLN_COORDSYS_GLOBAL)
        return;

    int relation, group, rule, component;
    VN_attdictGetInfoFromFcurve(&VN_ATD, parameter->fcvType, &relation, &group, &rule, &component);
    const auto *model = static_cast<const __VN_Model *>(parameter->record);
    const bool isTransformation = relation == VN_ATTR_MODEL_SCALING || relation == VN_ATTR_MODEL_ROTATION ||
                                  relation == VN_ATTR_MODEL_TRANSLATION;
    if (!isTransformation || vn_movesByGoal(model) || vn_isSimulated(model))
        return;
    parameter->target = vn_curveTarget(relation, parameter->fcvType);
    if (parameter->target)
        parameter->kind = &placeKind;
}

static const vn_ParameterKind *kindIn(int chapter, int fcvType)
{
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_MODELS:
        return &modelKind;
    case VN_CHAP_CAMERAS:
        return &cameraKind;
    case VN_CHAP_WAVES:
        return &waveKind;
    case VN_CHAP_MATERIALS:
        return &materialKind;
    case VN_CHAP_TEXTURES2D:
        return &texture2DKind;
    case VN_CHAP_TEXTURES3D:
        return &texture3DKind;
    case VN_CHAP_LIGHTS:
        return &lightKind;
    case VN_CHAP_SCENES:
        return canBeAnimated(fcvType) ? &settingKind : nullptr;
    default:
        return nullptr;
    }
}

vn_Parameter vn_edFindParameter(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                                const char *customName)
{
    vn_Parameter parameter = {kindIn(chapter, fcvType), elem->data, /*fcv=*/nullptr, fcvType, access->first,
                              /*target=*/nullptr};
    int relid, group, found = 1;
    if (fcvType != VN_FCV_CUSTOM_VALUE) {
        parameter.fcv =
            VN_edElementStaticFcvGet(elem, fcvType, access, &relid, &group, /*customName=*/nullptr, &found);
    } else {
        __VN_Model *icon = parameter.kind == &modelKind ? vn_modelOf(elem) : nullptr;
        parameter.record =
            icon && customName ? VN_cusFetchCustomValue(icon, customName, &parameter.fcv) : nullptr;
        parameter.kind = parameter.record ? &customKind : nullptr;
    }
    if (!found)
        parameter.kind = nullptr;
    return parameter;
}

int vn_parameterGet(const vn_Parameter &parameter, VN_AttributeValue *value)
{
    return parameter.kind ? parameter.kind->get(parameter, value) : 0;
}

int vn_parameterSet(const vn_Parameter &parameter, VN_AttributeValue *value)
{
    return parameter.kind ? parameter.kind->set(parameter, value) : 0;
}

int VN_edElementStaticValueGet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, const char *customName)
{
    return vn_parameterGet(vn_edFindParameter(elem, chapter, fcvType, access, customName), value);
}

int VN_edElementStaticValueSet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, int, const char *customName)
{
    const vn_Parameter parameter = vn_edFindParameter(elem, chapter, fcvType, access, customName);
    vn_parameterSet(parameter, value);
    return parameter.kind != nullptr;
}

// --- expressions

VN_ARelation *VN_edExprRelGetFromFcvID(VN_ElemDict *dict, __VN_Elem *elem, int fcvType)
{
    int group, serial = -1;
    if (VN_elemdictSetCurrRelPointer(dict, elem, VN_REL_EXPRESSION_LINK, &group))
        serial = VN_elemdictGetCurRelation(dict, elem, VN_FORWARD, group)->serial;

    const auto drives = [=](const VN_ARelation *rel) {
        const auto *data = static_cast<const VN_ExprRelData *>(rel->data);
        return rel->chapter == chapters::expressions && data && (fcvType == -1 || data->fcvType == fcvType);
    };
    VN_ARelation *rel = VN_elemdictFindSerialRelation(dict, elem, VN_REL_EXPRESSION_LINK, &group,
                                                      /*chapter=*/-1, /*forward=*/1, /*restart=*/1);
    while (rel && !drives(rel))
        rel = VN_elemdictFindSerialRelation(dict, elem, VN_REL_EXPRESSION_LINK, &group, /*chapter=*/-1,
                                            /*forward=*/1, /*restart=*/0);

    // Restores the position of the caller's own search.
    if (serial != -1)
        VN_elemdictSetRelToSerialid(dict, elem, VN_REL_EXPRESSION_LINK, serial, VN_FORWARD);
    return rel;
}

int VN_relGetFcvNumber(int attribId)
{
    return VN_attdictGetNbFcurvesForAttId(&VN_ATD, attribId);
}
