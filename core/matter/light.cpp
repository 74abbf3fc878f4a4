/*
 * Creates, copies and frees lights. VN_lightAllocate gives a zeroed record its defaults, and
 * VN_newLight also enters it in the graph. VN_lightCopy starts from VN_defaultLight and lays the
 * source's settings over it, then duplicates what the copy must own. VN_lightDispose frees those
 * owned parts together with the light.
 */
#include "core/matter/light.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light_types.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/matter/light/settings.h"
#include "core/matter/settings_list.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// The position is set last because vn_lightInitialize puts a point light at the origin.
static light templateLight()
{
    light made = {};
    vn_lightInitialize(&made, VN_LIGHT_POINT);
    made.position = {100, 100, 100};
    return made;
}

light VN_defaultLight = templateLight();

VN_GrafType VN_lightGetGrafType(light *light)
{
    return vn_lightKind(light->type).node;
}

// --- life

light *VN_lightAllocate(int kind)
{
    auto *made = static_cast<light *>(VN_calloc(1, sizeof(light)));
    if (made)
        vn_lightInitialize(made, kind);
    return made;
}

// Overwrites the whole record, pointers included, and frees nothing, so the light must not own
// anything yet. The old position is read too and has to be initialised, which is why
// VN_lightAllocate uses zeroed memory.
void vn_lightInitialize(light *lig, int kind)
{
    if (!lig)
        return;

    const VN_Vector former = lig->position;
    *lig = {};
    strcpy(lig->name, "default");
    lig->type = int16_t(kind);
    lig->colour = {1, 1, 1, 0};

    // A number that isn't a light type has no default position, so the light stays where it was.
    lig->position = vn_isLightType(kind) ? vn_lightKind(kind).position : former;

    lig->cone = 0.5235988f;    // 30 degrees
    lig->spread = 0.08726646f; // 5 degrees
    lig->start = lig->end = 10000;

    lig->shadowType = VN_SHADOW_NONE;
    lig->umbra = 0.75f;
    lig->mapResolution = 500;
    lig->filterSize = 10;
    lig->filterStep = 2;
    lig->penumbra = 0.5f;
    lig->filterFactor = 1;

    lig->pathFlag = 1;
    lig->include = 1;
    lig->elemIndex = -1;
    lig->dirty = 1;
    lig->visible = 1;

    lig->areaType = VN_AREA_NOT_CHOSEN;
    lig->areaSamplesU = lig->areaSamplesV = 3;
    lig->areaScaling = {1, 1, 1};
    VN_matrixCopy(VN_identite, lig->areaMatrix);

    // Has to follow the clearing above, which would lose the pointer to the sun's data.
    if (kind == VN_LIGHT_SUN)
        vn_initSunDefault(lig);
}

void VN_lightDispose(light *lig)
{
    if (!lig)
        return;

    free(lig->selectiveList);
    // The location goes first, as it can only be reached through `sun`. The two paths are borrowed
    // and are left alone.
    if (lig->sun)
        free(lig->sun->location);
    free(lig->sun);
    VN_udfDispose(lig->shader);
    VN_userDataDispose(&lig->userData);
    free(lig);
}

// With a number that isn't a light type, the light is returned without a graph node.
light *VN_newLight(int kind)
{
    light *made = VN_lightAllocate(kind);
    if (made && vn_isLightType(kind))
        VN_graflistAddData(vn_currentGrafList(), made, VN_lightGetGrafType(made), VN_ADD_UNSELECTED);
    return made;
}

// --- copies

static VN_SunData *copySun(const VN_SunData *source)
{
    auto *copy = static_cast<VN_SunData *>(VN_malloc(sizeof(VN_SunData)));
    if (!copy)
        return nullptr;

    *copy = *source;
    // Both records free their own location, so the string can't be shared. A null location is
    // valid, and only a failed copy of an existing string counts as out of memory.
    copy->location = stringCopy(source->location);
    if (source->location && !copy->location) {
        free(copy);
        return nullptr;
    }
    return copy;
}

static void copyAreaShape(const light *source, light *copy)
{
    // Indexed by areaType itself, so rectangle, sphere and disk must be 0, 1 and 2. A disk copies
    // 4 floats, its axis and radius; other types copy nothing.
    static constexpr int lengths[] = {12, 1, 4}; // rectangle, sphere, disk
    if (source->areaType >= VN_AREA_RECTANGLE && source->areaType <= VN_AREA_DISK)
        std::copy_n(source->areaShape, lengths[source->areaType], copy->areaShape);
}

light *VN_lightCopy(light *source)
{
    light *copy = source ? VN_lightAllocate(VN_LIGHT_POINT) : nullptr;
    if (!copy)
        return nullptr;

    // The fields that aren't copied belong to the source's place in the scene, or to a frame
    *copy = VN_defaultLight;
    vn_copySettings(vn_lightSettings, *source, *copy);
    memcpy(copy->name, source->name, sizeof copy->name);
    copy->position = source->position;
    copy->interest = source->interest;
    copy->filterFactor = source->filterFactor;
    copy->pathFlag = source->pathFlag;
    copyAreaShape(source, copy);
    copy->areaScaling = source->areaScaling;
    copy->areaRotation = source->areaRotation;
    copy->areaSelected = source->areaSelected;
    VN_matrixCopy(source->areaMatrix, copy->areaMatrix);

    vn_userDataTransfer(source->userData, &copy->userData);
    const bool hasSun = source->type == VN_LIGHT_SUN && source->sun;
    if (hasSun)
        copy->sun = copySun(source->sun);
    // A sun without its data isn't handed out: the half-made copy is freed with all it has
    // gathered so far.
    if (hasSun && !copy->sun) {
        VN_lightDispose(copy);
        return nullptr;
    }
    return copy;
}
