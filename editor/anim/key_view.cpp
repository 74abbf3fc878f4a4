// Saves keys of cameras and lights.

#include "editor/anim/key_view.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"
#include "core/render/ray/space_tree.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "editor/matter/light.h"

// The call fills in three values, but the code here decides by the relation alone, which the x, y
// and z curves of a position share.
static int relationOf(int fcvType)
{
    int relation, rule, component;
    VN_fcvGetRelInfo(fcvType, &relation, &rule, &component);
    return relation;
}

// Saves either keys of the translation or a key on the path, not both; the translation is tried
// first. If neither is possible, nothing is saved. type and attribute must belong together: both
// for the position or both for the interest.
static void keyPosition(void *record, VN_GrafType type, __VN_Elem *elem, int attribute)
{
    if (vn_isKeyedByTranslation(record, type))
        vn_keyAttributes(elem, record, {attribute});
    else if (vn_mayKeyOnPath(record, type))
        vn_keyOnPath(record, type, /*link=*/0);
}

// ---- Cameras

void VN_savekeySingleCam(VN_Camera *camera, int fcvType, float value, int link)
{
    __VN_Elem *elem = vn_elementOf(camera);
    if (!elem)
        return;

    const int relation = relationOf(fcvType);
    // A key on a path takes link but not value. The return stands outside the inner check, so a
    // path that can't be keyed doesn't end up in vn_keyParameter().
    if (relation == VN_REL_CAMERA_PATH || relation == VN_REL_INTEREST_PATH) {
        const VN_GrafType type = relation == VN_REL_CAMERA_PATH ? VN_GRAF_CAMERA : VN_GRAF_CAMERA_INTEREST;
        if (vn_mayKeyOnPath(camera, type))
            vn_keyOnPath(camera, type, link);
        return;
    }

    // Position and interest can be keyed only where their translation can. Other parameters, such
    // as the roll, need no such check.
    if ((relation == VN_ATTR_CAMERA_POSITION && !vn_mayKeyTranslation(camera, VN_GRAF_CAMERA)) ||
        (relation == VN_ATTR_CAMERA_INTEREST && !vn_mayKeyTranslation(camera, VN_GRAF_CAMERA_INTEREST)))
        return;
    vn_keyParameter(elem, camera, fcvType, value, VN_frameCurrent);
}

void VN_savekeyCamera(VN_Camera *camera, __VN_GrafNode *node)
{
    __VN_Elem *elem = vn_elementOf(camera);
    if (!elem)
        return;

    // Position and interest are decided separately, so one can be keyed on a path and the other by
    // its translation.
    keyPosition(camera, VN_GRAF_CAMERA, elem, VN_ATTR_CAMERA_POSITION);
    keyPosition(camera, VN_GRAF_CAMERA_INTEREST, elem, VN_ATTR_CAMERA_INTEREST);
    vn_keyAttributes(elem, camera,
                     {VN_ATTR_CAMERA_ROLL, VN_ATTR_FIELD_OF_VIEW, VN_ATTR_CAMERA_NEAR, VN_ATTR_CAMERA_FAR,
                      VN_ATTR_FOCAL_LENGTH, VN_ATTR_CAMERA_F_STOP, VN_ATTR_FOCUS_DISTANCE, VN_ATTR_NEAR_FOCUS,
                      VN_ATTR_FAR_FOCUS, VN_ATTR_OUT_OF_FOCUS, VN_ATTR_CONFUSION_CIRCLE});
    // Visibility belongs to the node and not to the camera, so its value is passed explicitly.
    VN_savekeySingleCam(camera, VN_FCV_CAMERA_VISIBLE, vn_keyOfVisibility(node), /*link=*/0);
}

// ---- Lights

// Returns the type of the node that shows the position of a light, or its interest.
static VN_GrafType nodeTypeOf(int relation)
{
    // Whatever isn't an interest counts as the position, so this is meant only for the four
    // relations of position, interest and their paths.
    return relation == VN_ATTR_LIGHT_INTEREST || relation == VN_REL_LIGHT_INTEREST_PATH
               ? VN_GRAF_SPOT_INTEREST
               : VN_GRAF_SPOT;
}

// Checks one parameter before it is keyed, and reports an error if this type of light lacks it.
// Functions that save several attributes ask vn_lightHas() themselves, so that they skip the
// missing ones without a message.
static bool mayKey(light *lit, int relation)
{
    if (!vn_lightHas(lit->type, relation)) {
        VN_displayStatusError("Incorrect light type for this property.");
        return false;
    }
    if (relation == VN_ATTR_LIGHT_POSITION || relation == VN_ATTR_LIGHT_INTEREST)
        return vn_mayKeyTranslation(lit, nodeTypeOf(relation));
    if (relation == VN_REL_LIGHT_PATH || relation == VN_REL_LIGHT_INTEREST_PATH)
        return vn_mayKeyOnPath(lit, nodeTypeOf(relation));
    return true;
}

void VN_savekeyLit(light *lit, int fcvType, float value, int link)
{
    const int relation = relationOf(fcvType);
    __VN_Elem *elem = vn_elementOf(lit);
    // The element is tested first, so a light without one is ignored without an error message.
    if (!elem || !mayKey(lit, relation))
        return;

    if (relation == VN_REL_LIGHT_PATH || relation == VN_REL_LIGHT_INTEREST_PATH)
        vn_keyOnPath(lit, nodeTypeOf(relation), link);
    else
        vn_keyParameter(elem, lit, fcvType, value, VN_frameCurrent);
}

// firstType must be the first of three consecutive f-curve types: firstType + 0, + 1 and + 2 take
// the three components of value.
void vn_savekeyTripleLit(light *lit, int firstType, VN_Vector value)
{
    const int relation = relationOf(firstType);
    __VN_Elem *elem = vn_elementOf(lit);
    // A sun takes only its colour this way. Its position or interest is turned down before
    // mayKey() could show an error.
    if (!elem || (lit->type == VN_LIGHT_SUN && relation != VN_ATTR_LIGHT_COLOUR) || !mayKey(lit, relation))
        return;

    for (int i = 0; i < 3; ++i)
        vn_keyCurve(VN_fcurveCheckAdd(elem, firstType + i), vn_axis(value, i), VN_frameCurrent);
}

void VN_savekeyLightMatter(light *lit)
{
    __VN_Elem *elem = vn_elementOf(lit);
    if (!elem)
        return;

    // Attributes are passed one by one, as each type of light has its own subset of them.
    for (const int attribute :
         {VN_ATTR_SPOT_CONE, VN_ATTR_SPOT_SPREAD, VN_ATTR_LIGHT_COLOUR, VN_ATTR_LIGHT_START,
          VN_ATTR_LIGHT_END, VN_ATTR_LIGHT_UMBRA, VN_ATTR_SUN_TIME})
        if (vn_lightHas(lit->type, attribute))
            vn_keyAttributes(elem, lit, {attribute});
}

void vn_savekeyLight(light *lit, __VN_GrafNode *node)
{
    __VN_Elem *elem = vn_elementOf(lit);
    if (!elem)
        return;

    // The sun is asked about before the first key is saved, so that leaving here doesn't result in
    // a light with only some of its keys.
    if (lit->type == VN_LIGHT_SUN && !vn_askSunPosition(lit, /*canChangeLocation=*/true))
        return;
    VN_savekeyLightMatter(lit);
    VN_savekeyLit(lit, VN_FCV_LIGHT_VISIBLE, vn_keyOfVisibility(node), /*link=*/0);

    // keyPosition() doesn't check whether the light has a position or an interest at all, so this
    // must happen here.
    if (vn_lightHas(lit->type, VN_ATTR_LIGHT_POSITION))
        keyPosition(lit, VN_GRAF_SPOT, elem, VN_ATTR_LIGHT_POSITION);
    if (vn_lightHas(lit->type, VN_ATTR_LIGHT_INTEREST))
        keyPosition(lit, VN_GRAF_SPOT_INTEREST, elem, VN_ATTR_LIGHT_INTEREST);
}
