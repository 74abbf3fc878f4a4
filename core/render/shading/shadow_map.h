#pragma once

struct light;

// Renders the scene as the light sees it, into light->map: for each pixel the depth halfway between the two nearest
// surfaces, so that the first one never shadows itself. Sets the light's matrices too. All else of the renderer's state
// is as before.
void vn_lightDepthMap(light *source);

bool vn_hasShadowMap(const light &source);

// While it lives a map is kept for as long as all that it shows stands still: the scene is looked at many times
struct vn_KeepShadowMaps {
    vn_KeepShadowMaps();
    ~vn_KeepShadowMaps();
    vn_KeepShadowMaps(const vn_KeepShadowMaps &) = delete;
    vn_KeepShadowMaps &operator=(const vn_KeepShadowMaps &) = delete;
};

// 1: the light lights the model of this element index
int vn_lightReaches(const light *source, int model);
