// Prepares the lights of a frame, before its geometry is gathered.

#include "core/matter/light.h"

#include <math.h>

#include "core/matter/jitter.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/render/render_matrix.h"
#include "core/render/shading/shadow_map.h"
#include "core/render/shading/unit_vector.h"

// The light of infinite lights and the sun has the same direction everywhere, which is converted into camera space like
// a normal.
static void placeDirectional(light &source)
{
    float inverse[4][4];
    if (!VN_invert(VN_database.viewMatrix, inverse))
        vn_fatal("noninvertable matrix found in lights", " ", /*seconds=*/2);
    VN_transpose(inverse, VN_database.normalMatrix);
    for (int i = 0; i < 3; ++i) // directions have no translation, which could even reverse them
        VN_database.normalMatrix[i][3] = 0;

    VN_rawToWorldVect(&source.position, &source.renPosition);
    source.direction = vn_unitVector(source.renPosition);
}

static void placeInScene(light &source)
{
    VN_rawToWorld(&source.position, &source.renPosition);
    source.direction = vn_unitVector(source.renPosition);
    if (source.type != VN_LIGHT_SPOT)
        return;

    VN_Vector interest;
    VN_rawToWorld(&source.interest, &interest);
    source.spotDir = vn_unitVector(interest - source.renPosition);
    source.innerCos = cosf(source.cone / 2);
    source.outerCos = cosf((source.cone + source.spread) / 2);
    source.cosSpan = source.outerCos - source.innerCos;
}

static void prepareShadows(light &source)
{
    if (source.shadowType == VN_SHADOW_TRACED)
        VN_ren.rtflags |= VN_TRACES_RAYS;
    if (!vn_hasShadowMap(source))
        return;

    vn_lightDepthMap(&source);
    source.filterFactor = 4 * source.penumbra;
}

void vn_lights()
{
    const float endless = 10000;
    for (light *source = VN_database.lights; source; source = source->next) {
        if (vn_lightIsFar(source))
            placeDirectional(*source);
        else
            placeInScene(*source);
        source->falloffOn = endless - source->start > 0.01f;
        if (source->visible)
            prepareShadows(*source);
        if (source->jitter.amount > 0.01f)
            vn_initJitter(237, &source->jitter);
    }
}
