#pragma once

#include <stdint.h>

// 2D and 3D textures change the same terms of a material, each by an amount.

// Indexes of these terms in a texture's switches (effectOn, effectFlags) and in its amounts for a frame
// (renderAmount, renderFactors). The amount of bumps and their switch have different indexes.
enum vn_TextureEffect : int {
    VN_EFFECT_AMBIENT,
    VN_EFFECT_DIFFUSE,
    VN_EFFECT_SPECULAR,
    VN_EFFECT_REFLECTION,
    VN_EFFECT_TRANSPARENCY,
    VN_EFFECT_REFRACTION,
    VN_EFFECT_BUMP_AMOUNT,
    VN_EFFECT_BUMP_SWITCH,
    VN_EFFECT_SURROUNDINGS = 7, // amount of a reflection map
    VN_EFFECT_IS_REFLECTION_MAP = 9
};

// The part of a texel's colour that scales a texture's blending or its effects
enum vn_TextureMask : int { VN_MASK_ALPHA = 1, VN_MASK_INTENSITY, VN_MASK_NONE };

template <class Texture>
void vn_copyEffectAmounts(const Texture &from, Texture &to)
{
    for (float Texture::*amount : {&Texture::ambient, &Texture::diffuse, &Texture::specular,
                                   &Texture::reflection, &Texture::transparency, &Texture::roughness})
        to.*amount = from.*amount;
}

// Sets the switches of terms whose amounts are large enough to count; the renderer skips the others. The switches that
// aren't set here are the caller's.
template <class Texture>
void vn_setEffectSwitches(const Texture &texture, int32_t *switches)
{
    constexpr float least = 0.0001f;
    auto eitherWay = [](float amount) { return amount < -least || amount > least; };

    switches[VN_EFFECT_AMBIENT] = texture.ambient > least;
    switches[VN_EFFECT_DIFFUSE] = texture.diffuse > least;
    switches[VN_EFFECT_SPECULAR] = texture.specular > least;
    switches[VN_EFFECT_REFLECTION] = eitherWay(texture.reflection);
    switches[VN_EFFECT_TRANSPARENCY] = eitherWay(texture.transparency);
    switches[VN_EFFECT_BUMP_SWITCH] = eitherWay(texture.roughness);
}
