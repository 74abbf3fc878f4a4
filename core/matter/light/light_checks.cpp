// Checks of new values for lights, and the fields that depend on them. 0: accepted; else refused

#include <stdlib.h>

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"

enum : int { ACCEPTED = 0, REFUSED = 4 };

int VN_validLightShadowType(light *lig, int type)
{
    const bool isMapped = type == VN_SHADOW_MAP || type == VN_SHADOW_FILTERED_MAP;
    // The test comes before the write, so a refused value leaves the former shadow type: a point
    // light asked for VN_SHADOW_MAP keeps the one it had.
    if (isMapped && lig->type != VN_LIGHT_SPOT)
        return REFUSED;

    lig->shadowType = int16_t(type);
    return ACCEPTED;
}

int VN_validLightMapRes(light *lig, int resolution)
{
    // A value that is too small is raised, not refused: 0 and -5 both become 1, and the caller
    // still gets ACCEPTED.
    lig->mapResolution = std::max(1, resolution);
    return ACCEPTED;
}

int VN_validLightFilterStep(light *lig, int step)
{
    lig->filterStep = std::max(1, step);
    return ACCEPTED;
}

int VN_lightValidateSelective(light *lig)
{
    if (!lig)
        return REFUSED;
    if (lig->selective)
        return ACCEPTED;

    if (const __VN_Elem *elem = vn_elementOf(lig))
        VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, elem->index, VN_REL_SELECTIVE_MODELS);

    free(lig->selectiveList);
    lig->selectiveList = nullptr;
    // With a count of 0, vn_lightHasListed answers false for any model without reading the list,
    // which is null now.
    lig->selectiveCount = 0;
    lig->include = 1;
    return ACCEPTED;
}

int VN_lightSunValidateDateTime(light *lig)
{
    // Without sun data, VN_lightSunGetPosition would set the position to 1, 1, 1; refused here,
    // the light stays where it is.
    if (!lig || lig->type != VN_LIGHT_SUN || !lig->sun)
        return REFUSED;

    VN_lightSunGetPosition(lig, &lig->position);
    return ACCEPTED;
}

// --- area lights

static bool mayHaveArea(const light *lig)
{
    return lig && vn_lightHasPosition(lig);
}

// Updates the shape that the renderers read. The index of the radius depends on the type of the area.
static int updateShape(light *lig, bool withRadius)
{
    switch (lig->areaType) {
    case VN_AREA_RECTANGLE:
        VN_setAreaRect(lig);
        return ACCEPTED;
    case VN_AREA_SPHERE:
        if (withRadius)
            lig->areaShape[0] = lig->areaScaling.x;
        return ACCEPTED;
    case VN_AREA_DISK:
        VN_setAreaDisk(lig);
        if (withRadius)
            lig->areaShape[3] = lig->areaScaling.x;
        return ACCEPTED;
    default:
        return REFUSED;
    }
}

int VN_lightValidateAreaLight(light *lig)
{
    if (!mayHaveArea(lig))
        return REFUSED;

    // Applies when an area is switched on before a type was chosen. An earlier choice is kept, and
    // its shape isn't recomputed here.
    if (lig->area && lig->areaType == VN_AREA_NOT_CHOSEN) {
        lig->areaType = VN_AREA_RECTANGLE;
        updateShape(lig, /*withRadius=*/true);
    }
    return ACCEPTED;
}

int VN_validLightAreaType(light *lig, int type)
{
    // VN_AREA_NOT_CHOSEN is 3, one above VN_AREA_DISK, so it can't be set as a type from here.
    if (type < VN_AREA_RECTANGLE || type > VN_AREA_DISK)
        return REFUSED;

    lig->areaType = type;
    return VN_lightValidateAreaType(lig);
}

int VN_lightValidateAreaType(light *lig)
{
    return mayHaveArea(lig) && lig->area ? updateShape(lig, /*withRadius=*/true) : REFUSED;
}

int VN_lightValidateAreaRotation(light *lig)
{
    if (!mayHaveArea(lig) || !lig->area)
        return REFUSED;

    VN_matrixXyzRotation(&lig->areaRotation, lig->areaMatrix);
    // Turning leaves the radius alone; for a sphere updateShape then writes nothing and just
    // accepts.
    return updateShape(lig, /*withRadius=*/false);
}

int VN_lightValidateAreaScaling(light *lig)
{
    // areaScaling.x is also the radius of spheres and disks, so a new scaling needs the full
    // update that a new type gets.
    return VN_lightValidateAreaType(lig);
}
