// Changes the types of keys: free, locked, raw, or linked to points of a path.

#include "core/anim/fcurve.h"

#include <initializer_list>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/database/relation_types.h"
#include "core/model/graflist.h"

// Sets the type in place and leaves times and values alone. A null curve is accepted, so callers
// can pass the result of a search directly.
void vn_fcurveSetKeyType(fcurve *fcv, int keyType, bool atTime, float time)
{
    if (!fcv)
        return;

    // Keys are matched by whole frame and not by seconds, so a small difference in time doesn't
    // matter. Without atTime the frame isn't compared and each key changes.
    const int frame = VN_secToFrame(time);
    for (int i = 0; i < fcv->nbKeys; ++i) {
        VN_Fcvkey &key = fcv->keys[i];
        if (atTime && VN_fkeyFrame(&key) != frame)
            continue;
        key.keyType = int16_t(keyType);
        // A point number belongs to a linked key, so the other types reset it to -1. For
        // VN_KEY_PATH it stays as it was.
        if (keyType != VN_KEY_PATH)
            key.pathPoint = -1;
    }
}

static void setRelationKeyType(const VN_PathItem &item, int relid, int keyType, bool atTime, float time)
{
    vn_anyRelated(vn_currentDict(), item.elem, chapters::animation,
                  [=](__VN_Elem *curve, const VN_ARelation &rel, int group) {
                      if (group == VN_RELGR_TRANSFO && rel.id == relid)
                          vn_fcurveSetKeyType(vn_curveOf(curve), keyType, atTime, time);
                      return false;
                  });
}

// For the keys of the item's position, and of other relations
static void setItemKeyType(const VN_PathItem &item, std::initializer_list<int> relations, int keyType,
                           bool atTime, float time)
{
    if (!item)
        return;

    fcurve *pathCurve = vn_pathItemCurve(item, item.kind->path);
    // Linking takes the whole path curve at once, so relations, atTime and time have no effect
    // here. An item without a path or a path curve is left as it is.
    if (keyType == VN_KEY_PATH) {
        if (*item.path && pathCurve)
            vn_pathLinkKeys(pathCurve, *item.path);
        return;
    }
    for (const int relid : relations)
        setRelationKeyType(item, relid, keyType, atTime, time);
    for (const int relid : {item.kind->path, item.kind->translation})
        setRelationKeyType(item, relid, keyType, atTime, time);
    // Comes last, since the changes above can undo links between keys and points of the path.
    vn_pathRenewMarks({*item.path});
}

void vn_setModelAnimFcurveKeyType(__VN_Model *model, int keyType, int atTime, float time)
{
    setItemKeyType(vn_pathItem(model, VN_GRAF_MODEL), {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION},
                   keyType, atTime, time);
}

void vn_setCameraAnimFcurveKeyType(VN_Camera *camera, int keyType, int atTime, float time)
{
    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        setItemKeyType(vn_pathItem(camera, type), {}, keyType, atTime, time);
}

void vn_setLightAnimFcurveKeyType(light *lit, int keyType, int atTime, float time)
{
    // vn_pathKind gives point and infinite lights the same row as VN_GRAF_SPOT, so the type of the
    // light needn't be known.
    for (const VN_GrafType type : {VN_GRAF_SPOT, VN_GRAF_SPOT_INTEREST})
        setItemKeyType(vn_pathItem(lit, type), {}, keyType, atTime, time);
}
