#pragma once

#include <stdint.h>

// 2D and 3D textures change the same terms of a material, each by an amount.

template <class Texture>
void vn_copyEffectAmounts(const Texture &from, Texture &to)
{
    for (float Texture::*amount : {&Texture::ambient, &Texture::diffuse, &Texture::specular,
                                   &Texture::reflection, &Texture::transparency, &Texture::roughness})
        to.*amount = from.*amount;
}

// Small amounts don't count: their switches are off, and the renderer passes the term over. Slots: 0 ambient,
// 1 diffuse, 2 specular, 3 reflection, 4 transparency, 7 roughness; the others are the caller's.
template <class Texture>
void vn_setEffectSwitches(const Texture &texture, int32_t *switches)
{
    constexpr float least = 0.0001f;
    auto eitherWay = [](float amount) { return amount < -least || amount > least; };

    switches[0] = texture.ambient > least;
    switches[1] = texture.diffuse > least;
    switches[2] = texture.specular > least;
    switches[3] = eitherWay(texture.reflection);
    switches[4] = eitherWay(texture.transparency);
    switches[7] = eitherWay(texture.roughness);
}
