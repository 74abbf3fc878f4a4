#pragma once

#include "core/matter/light.h"
#include "core/system/lanes.h"

// Renders the scene from a light into light->map. Each pixel holds the depth halfway between the two nearest surfaces,
// so that the first one never shadows itself. Also sets the light's matrices. The rest of the renderer's state is
// restored.
void vn_lightDepthMap(light *source);

bool vn_hasShadowMap(const light &source);

// While an object of this type lives, shadow maps are kept as long as everything that they show stands still, since the
// same scene is rendered many times
struct vn_KeepShadowMaps {
    vn_KeepShadowMaps();
    ~vn_KeepShadowMaps();
    vn_KeepShadowMaps(const vn_KeepShadowMaps &) = delete;
    vn_KeepShadowMaps &operator=(const vn_KeepShadowMaps &) = delete;
};

// True: the light lights the model with this element index
VN_LANES_INLINE bool vn_lightReaches(const light *source, int model)
{
    if (!source->selective)
        return true;
    const bool listed = model >= 0 && model < source->selectiveCount;
    return (listed ? source->selectiveList[model] : 0) == source->include;
}
