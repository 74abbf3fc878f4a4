// One parameter of one element of the current scene, as the element's record holds it now.

#include "core/anim/access_info.h"
#include "core/anim/attribute_value.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/relation_types.h"
#include "core/model/current_scene.h"
#include "core/opensyst/custom_dialog.h"

// --- the curve of a parameter

static bool isOfCluster(int fcvType)
{
    return fcvType == VN_FCV_CLUSTER_INTERPOLATION || fcvType == VN_FCV_CLUSTER_WEIGHTS;
}

// Shapes, clusters and lattices are elements of their own, which have the curves. Null: no such part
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

// The curve of that type with that place among its like; place below 0: the first
static fcurve *curveOf(const __VN_Elem *holder, int relation, int group, int fcvType, int place)
{
    fcurve *found = nullptr;
    vn_anyRelated(vn_currentDict(), holder, VN_cid.id[VN_CHAP_ANIMATION],
                  [&](__VN_Elem *elem, const VN_ARelation &rel, int relGroup) {
                      auto *fcv = static_cast<fcurve *>(elem->data);
                      if (!fcv || rel.id != relation || relGroup != group || fcv->type != fcvType)
                          return false;
                      found = place-- <= 0 ? fcv : nullptr;
                      return found != nullptr;
                  });
    return found;
}

static fcurve *customCurve(const __VN_Elem *elem, const char *name, int *found)
{
    fcurve *fcv = nullptr;
    *found = VN_cusFetchCustomValue(static_cast<__VN_Model *>(elem->data), name, &fcv) != nullptr;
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
    const int place = several ? access->first : 0;
    fcurve *fcv = holder ? curveOf(holder, *relid, *group, fcvType, place) : nullptr;

    // Other parameters may do without a curve.
    const bool needed = several && place != -1;
    *found = fcv || (!needed && (holder || !isOfCluster(fcvType)));
    return fcv;
}

// --- values

// The curve stays as it is.

static int vn_customValueGet(custom_value_struct *custom, fcurve *, VN_AttributeValue *value)
{
    value->type = VN_TYP_FLOAT;
    value->value.f = custom->fvalue;
    return 1;
}

static int vn_customValueSet(custom_value_struct *custom, fcurve *, VN_AttributeValue *value)
{
    custom->fvalue = value->value.f;
    custom->changed = 1;
    return 1;
}

static int withCustomValue(int (*access)(custom_value_struct *, fcurve *, VN_AttributeValue *), void *model,
                           const char *name, VN_AttributeValue *value)
{
    fcurve *fcv = nullptr;
    custom_value_struct *custom =
        name ? VN_cusFetchCustomValue(static_cast<__VN_Model *>(model), name, &fcv) : nullptr;
    return custom ? access(custom, fcv, value) : 0;
}

// Whose value is meant. False: there is no such parameter
static bool findCurve(__VN_Elem *elem, int fcvType, const VN_FcvAccessInfo *access, fcurve **fcv)
{
    int relid, group, found = 1;
    *fcv = nullptr;
    if (fcvType != VN_FCV_CUSTOM_VALUE)
        *fcv = VN_edElementStaticFcvGet(elem, fcvType, access, &relid, &group, nullptr, &found);
    return found != 0;
}

int VN_edElementStaticValueGet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, const char *customName)
{
    fcurve *fcv;
    if (!findCurve(elem, fcvType, access, &fcv))
        return 0;

    void *record = elem->data;
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_MODELS:
        return fcvType == VN_FCV_CUSTOM_VALUE
                   ? withCustomValue(vn_customValueGet, record, customName, value)
                   : VN_modelGetParam(fcvType, static_cast<__VN_Model *>(record), fcv, value, access->first);
    case VN_CHAP_CAMERAS:
        return VN_camGetParam(fcvType, static_cast<VN_Camera *>(record), fcv, value);
    case VN_CHAP_WAVES:
        return VN_waveGetParam(fcvType, static_cast<wave_list_struct *>(record), fcv, value);
    case VN_CHAP_MATERIALS:
        return VN_materialGetParam(fcvType, static_cast<__VN_Material *>(record), fcv, value);
    case VN_CHAP_TEXTURES2D:
        return VN_text2dGetParam(fcvType, static_cast<__VN_LclMap *>(record), fcv, value);
    case VN_CHAP_TEXTURES3D:
        return VN_text3dGetParam(fcvType, static_cast<__VN_Texture3D *>(record), fcv, value);
    case VN_CHAP_LIGHTS:
        return VN_lightGetParam(fcvType, static_cast<light *>(record), fcv, value);
    default:
        return 0;
    }
}

static int setValue(__VN_Elem *elem, int chapter, int fcvType, int coordSys, fcurve *fcv,
                    VN_AttributeValue *value, const char *customName)
{
    void *record = elem->data;
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_MODELS:
        return fcvType == VN_FCV_CUSTOM_VALUE
                   ? withCustomValue(vn_customValueSet, record, customName, value)
                   : VN_modelSetParam(fcvType, static_cast<__VN_Model *>(record), fcv, value, coordSys);
    case VN_CHAP_CAMERAS:
        return VN_camSetParam(fcvType, static_cast<VN_Camera *>(record), fcv, value);
    case VN_CHAP_WAVES:
        return VN_waveSetParam(fcvType, static_cast<wave_list_struct *>(record), fcv, value);
    case VN_CHAP_MATERIALS:
        return VN_materialSetParam(fcvType, static_cast<__VN_Material *>(record), value);
    case VN_CHAP_TEXTURES2D:
        return VN_text2dSetParam(fcvType, static_cast<__VN_LclMap *>(record), value);
    case VN_CHAP_TEXTURES3D:
        return VN_text3dSetParam(fcvType, static_cast<__VN_Texture3D *>(record), value);
    case VN_CHAP_LIGHTS:
        return VN_lightSetParam(fcvType, static_cast<light *>(record), fcv, value);
    default:
        return 0;
    }
}

int VN_edElementStaticValueSet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, int, const char *customName)
{
    fcurve *fcv;
    if (!findCurve(elem, fcvType, access, &fcv))
        return 0;

    setValue(elem, chapter, fcvType, access->first, fcv, value, customName);
    return 1;
}

// --- expressions

VN_ARelation *VN_edExprRelGetFromFcvID(VN_ElemDict *dict, __VN_Elem *elem, int fcvType)
{
    int group, serial = -1;
    if (VN_elemdictSetCurrRelPointer(dict, elem, VN_REL_EXPRESSION_LINK, &group))
        serial = VN_elemdictGetCurRelation(dict, elem, 1, group)->serial;

    const auto drives = [=](const VN_ARelation *rel) {
        const auto *data = static_cast<const VN_ExprRelData *>(rel->data);
        return rel->chapter == VN_cid.id[VN_CHAP_EXPRESSIONS] && data &&
               (fcvType == -1 || data->fcvType == fcvType);
    };
    VN_ARelation *rel = VN_elemdictFindSerialRelation(dict, elem, VN_REL_EXPRESSION_LINK, &group, -1, 1, 1);
    while (rel && !drives(rel))
        rel = VN_elemdictFindSerialRelation(dict, elem, VN_REL_EXPRESSION_LINK, &group, -1, 1, 0);

    // The caller's own walk goes on where it was.
    if (serial != -1)
        VN_elemdictSetRelToSerialid(dict, elem, VN_REL_EXPRESSION_LINK, serial, 1);
    return rel;
}

int VN_relGetFcvNumber(int attribId)
{
    return VN_attdictGetNbFcurvesForAttId(&VN_ATD, attribId);
}
