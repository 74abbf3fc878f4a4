/*
 * Adds lights to a scene, reads their type and checks that a handle stands for a light, or for a
 * light of one kind. The checks build on each other: those for spot lights and suns read the type
 * through QLN_lightGetType(), which has qln_lightVerify() as its own check, so the type is
 * compared only after that check.
 */
#include "sceneapi/light.h"

#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/matter/light.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light_types.h"
#include "sceneapi/accessor.h"
#include "sceneapi/new_element.h"
#include "sceneapi/types.h"

int QLN_lightCreate(const QLN_Scene *scene, int type, QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_lightCreate():", {{scene, "scn:"}, {element, "el:"}}))
        return status;
    // Refused before the scene is entered, so a wrong type allocates nothing.
    if (!vn_isLightType(type))
        return VN_error(QLN_ERR_LIGHT_TYPE, "Invalid Light Type provided");

    return qln_inScene(scene, [&] {
        light *record = VN_lightAllocate(type);
        if (!record)
            return VN_error(VN_ERR_MEMORY, "Insufficient memory for light allocation");
        return qln_addToScene(scene, record, VN_lightGetGrafType(record), vn_lightKind(type).name, element);
    });
}

int QLN_lightGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type)
{
    return qln_attributesGet<int>({"QLN_lightGetType(): ", qln_lightVerify, scene, element},
                                  {{VN_FCV_LIGHT_TYPE, type, "ligtyp:"}});
}

// --- kinds

int qln_lightVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    // A null scene has no chapter to read, so -1 stands in and qln_kindVerify() gets the null
    // scene as well.
    return qln_kindVerify(scene, element, QLN_VERIFY_LIGHTS, scene ? scene->chapIds.id[VN_CHAP_LIGHTS] : -1,
                          "qln_lightVerify(): Element is not a Light");
}

// Passes every element while lights aren't checked. Otherwise a failure to read the type is
// returned as it is, and a light of another type gives QLN_ERR_ELEMENT_KIND with the caller's
// complaint.
static int verifyType(const QLN_Scene *scene, const QLN_Elem *element, VN_LightType type,
                      const char *complaint)
{
    if (!qln_verifyFlagGet(QLN_VERIFY_LIGHTS))
        return 0;

    int actualType = 0;
    if (const int status = QLN_lightGetType(scene, element, &actualType))
        return status;
    return actualType == type ? 0 : VN_error(QLN_ERR_ELEMENT_KIND, complaint);
}

int qln_spotLightVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    return verifyType(scene, element, VN_LIGHT_SPOT, "qln_spotLightVerify(): Light is not a Spot Light");
}

int qln_sunLightVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    return verifyType(scene, element, VN_LIGHT_SUN, "QLN_sunLightVerify(): Light is not a Sun Light");
}
