#pragma once

#include <stdint.h>

// 2D and 3D textures change the same terms of a material, each by an amount. Small amounts don't count: their
// switches are off, and the renderer passes the term over. Slots: 0 ambient, 1 diffuse, 2 specular, 3 reflection,
// 4 transparency, 7 roughness; the others are the caller's.
inline void vn_setEffectSwitches(int32_t *switches, float ambient, float diffuse, float specular,
                                 float reflection, float transparency, float roughness)
{
    constexpr float least = 0.0001f;
    auto eitherWay = [](float amount) { return amount < -least || amount > least; };

    switches[0] = ambient > least;
    switches[1] = diffuse > least;
    switches[2] = specular > least;
    switches[3] = eitherWay(reflection);
    switches[4] = eitherWay(transparency);
    switches[7] = eitherWay(roughness);
}
