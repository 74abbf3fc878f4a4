// The parameters of textures. Views show each change at once.

#include "core/anim/attribute_value/curve_target.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"

// --- 2D textures

static void effectsChanged(__VN_LclMap *texture)
{
    // Used by the rows whose numbers feed the effects: ambient, diffuse, specular, transparency,
    // reflection and roughness. Marking the texture as changed is not enough for them, because
    // what VN_updTxt2dEffects derives from these numbers would stay old.
    VN_updTxt2dEffects(texture);
    VN_texture2DSetDirty(texture);
}

// For settings with which shaded views define the texture
static void displayChanged(__VN_LclMap *texture)
{
    texture->glUpdate = VN_UPDATE_ALL; // reads the picture, and makes the coordinates and the definition anew
    VN_texture2DSetDirty(texture);
}

// Both scales share this. Unlike the offsets, which just mark the texture as changed, a scale has
// results that must be worked out first, and it can alter how views define the texture.
static void scaleChanged(__VN_LclMap *texture)
{
    VN_txt2dSetScale(texture);
    // At scale 1 the picture may close round the model, and views then repeat it without a border.
    displayChanged(texture);
}

// Functions that take the texture alone find the new value already in its field. The row for the
// minimum of U names the whole of `cropU` and also serves VN_FCV_TEXTURE2D_CROP_U_MAXIMUM, which
// has no row of its own. The vertical limits are absent on purpose: they need the height of the
// picture and are handled by the functions below.
static constexpr vn_Param<__VN_LclMap> texture2dParams[] = {
    {VN_FCV_TEXTURE2D_PICTURE, VN_FIELD(__VN_LclMap, picName), VN_FORM_TEXT, vn_Fixed()},
    {VN_FCV_TEXTURE2D_ANIMATION, VN_FIELD(__VN_LclMap, anim), VN_FORM_CHOICE, displayChanged},
    {VN_FCV_TEXTURE2D_INTERPOLATE, VN_FIELD(__VN_LclMap, interpolate), VN_FORM_SWITCH, VN_texture2DSetDirty},
    {VN_FCV_TEXTURE2D_CROP_U_MINIMUM, VN_FIELD(__VN_LclMap, cropU), VN_FORM_INTEGER, VN_validTxt2dCropU},

    {VN_FCV_TEXTURE2D_MAPPING, VN_FIELD(__VN_LclMap, method), VN_FORM_CHOICE, VN_validTxt2dMethod},
    {VN_FCV_TEXTURE2D_U_SCALE, VN_FIELD(__VN_LclMap, uScale), VN_FORM_FLOAT, scaleChanged},
    {VN_FCV_TEXTURE2D_V_SCALE, VN_FIELD(__VN_LclMap, vScale), VN_FORM_FLOAT, scaleChanged},
    {VN_FCV_TEXTURE2D_U_OFFSET, VN_FIELD(__VN_LclMap, uOffset), VN_FORM_FLOAT, VN_texture2DSetDirty},
    {VN_FCV_TEXTURE2D_V_OFFSET, VN_FIELD(__VN_LclMap, vOffset), VN_FORM_FLOAT, VN_texture2DSetDirty},
    {VN_FCV_TEXTURE2D_REPEATS_U, VN_FIELD(__VN_LclMap, uRepeat), VN_FORM_INTEGER, VN_validTxt2dURepeat},
    {VN_FCV_TEXTURE2D_REPEATS_V, VN_FIELD(__VN_LclMap, vRepeat), VN_FORM_INTEGER, VN_validTxt2dVRepeat},
    {VN_FCV_TEXTURE2D_SWAP, VN_FIELD(__VN_LclMap, uvSwap), VN_FORM_SWITCH, displayChanged},
    {VN_FCV_TEXTURE2D_ALTERNATE_U, VN_FIELD(__VN_LclMap, uAlternate), VN_FORM_SWITCH, displayChanged},
    {VN_FCV_TEXTURE2D_ALTERNATE_V, VN_FIELD(__VN_LclMap, vAlternate), VN_FORM_SWITCH, displayChanged},

    {VN_FCV_TEXTURE2D_BLENDING, VN_FIELD(__VN_LclMap, blending), VN_FORM_FLOAT, VN_texture2DSetDirty},
    {VN_FCV_TEXTURE2D_AMBIENT, VN_FIELD(__VN_LclMap, ambient), VN_FORM_FLOAT, effectsChanged,
     VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE2D_DIFFUSE, VN_FIELD(__VN_LclMap, diffuse), VN_FORM_FLOAT, effectsChanged,
     VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE2D_SPECULAR, VN_FIELD(__VN_LclMap, specular), VN_FORM_FLOAT, effectsChanged,
     VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE2D_TRANSPARENCY, VN_FIELD(__VN_LclMap, transparency), VN_FORM_FLOAT, effectsChanged},
    {VN_FCV_TEXTURE2D_REFLECTION, VN_FIELD(__VN_LclMap, reflection), VN_FORM_FLOAT, effectsChanged},
    {VN_FCV_TEXTURE2D_ROUGHNESS, VN_FIELD(__VN_LclMap, roughness), VN_FORM_FLOAT, effectsChanged},
    {VN_FCV_TEXTURE2D_REFLECT_MAP, VN_FIELD(__VN_LclMap, refMap), VN_FORM_FLOAT, VN_texture2DSetDirty,
     VN_CURVE_FROM_0},

    {VN_FCV_TEXTURE2D_ROTATION, VN_FIELD(__VN_LclMap, rotation), VN_FORM_DEGREES, VN_texture2DSetDirty},
    {VN_FCV_TEXTURE2D_SUPPORT_ROTATION_X, VN_FIELD(__VN_LclMap, rot), VN_FORM_DEGREES, VN_texture2DSetDirty},
    {VN_FCV_TEXTURE2D_SUPPORT_SCALING_X, VN_FIELD(__VN_LclMap, scal), VN_FORM_FLOAT, VN_validTxt2dWindowScal,
     VN_CURVE_SCALING},
    {VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_X, VN_FIELD(__VN_LclMap, trans), VN_FORM_FLOAT,
     VN_validTxt2dWindowTrans},

    {VN_FCV_TEXTURE2D_GL_A, VN_FIELD(__VN_LclMap, glFlagA), VN_FORM_SWITCH, displayChanged},
    {VN_FCV_TEXTURE2D_GL_B, VN_FIELD(__VN_LclMap, glFlagB), VN_FORM_SWITCH, displayChanged},
    {VN_FCV_TEXTURE2D_FLAG, VN_FIELD(__VN_LclMap, flag544), VN_FORM_SWITCH, displayChanged},
};

// Called instead of the rows' functions when curves write. A frame may change several parameters, and the views draw
// the texture once.
static void animated(__VN_LclMap *texture)
{
    // It is not told which parameters the curves wrote, so it does the work for coordinates and
    // effects in either case.
    VN_texture2DSetDirty(texture);
    // The bit is added rather than assigned, so that a fuller update still waiting, such as the
    // one displayChanged asks for, is not lost.
    texture->glUpdate |= VN_UPDATE_COORDINATES; // only the coordinates
    VN_updTxt2dEffects(texture);
}

static const vn_CurveRows driven2d(texture2dParams, animated);

// The vertical crop parameters count the rows of the picture from below, while `cropV` counts from the top. So the
// minimum is the bottom row, cropV[1].

static bool isCropV(int type)
{
    // These two types have no row in texture2dParams, so the get and set functions must catch them
    // before they turn to the table.
    return type == VN_FCV_TEXTURE2D_CROP_V_MINIMUM || type == VN_FCV_TEXTURE2D_CROP_V_MAXIMUM;
}

// Expects a texture that is not null and whose crop window has been brought up to date, which
// VN_text2dGetParam sees to.
static bool getCropV(int type, const __VN_LclMap *texture, VN_AttributeValue *value)
{
    int height;
    // Counting from below needs the height. If the size can't be had, the parameter is reported as
    // unreadable instead of being given a made-up row. The width is not needed, hence the null
    // pointer.
    if (vn_txt2dPictureSize(texture, /*width=*/nullptr, &height) != 0)
        return false;

    value->type = VN_TYP_INTEGER;
    // The comparison serves as the index: 1 for the minimum, 0 for the maximum. With a height of
    // 100 and cropV holding 10 and 79, the minimum is 99 - 79 = 20 and the maximum is 99 - 10 =
    // 89. The two swap roles because the direction of counting is reversed.
    value->value.i = height - 1 - texture->cropV[type == VN_FCV_TEXTURE2D_CROP_V_MINIMUM];
    return true;
}

// Covers the four limits of the window, since a window that is off makes each of them stale, not
// just the vertical ones.
static bool isCrop(int type)
{
    return isCropV(type) || type == VN_FCV_TEXTURE2D_CROP_U_MINIMUM ||
           type == VN_FCV_TEXTURE2D_CROP_U_MAXIMUM;
}

int VN_text2dGetParam(int fcvType, __VN_LclMap *texture, fcurve *, VN_AttributeValue *value)
{
    vn_valueReset(value);
    // Also keeps a null texture away from the copy below, which dereferences it.
    if (!texture || !isCrop(fcvType))
        return vn_paramGet(texture2dParams, fcvType, texture, value);

    __VN_LclMap shown = *texture; // a copy, since reading must not change the texture
    // The same reset that VN_text2dSetParam makes on the texture itself, so the limits read here
    // are the ones that a following write would start from.
    vn_txt2dResetCropIfOff(&shown);
    return isCropV(fcvType) ? getCropV(fcvType, &shown, value)
                            : vn_paramGet(texture2dParams, fcvType, &shown, value);
}

// Horizontal limits go through the table after the reset, while vertical ones skip it and go
// straight to their check. Returns 1 if the value was accepted and 0 if not.
int VN_text2dSetParam(int fcvType, __VN_LclMap *texture, VN_AttributeValue *value)
{
    if (texture && isCrop(fcvType))
        vn_txt2dResetCropIfOff(texture); // the other limits of a window that is off would be stale
    if (!texture || !isCropV(fcvType))
        return vn_paramSet(texture2dParams, fcvType, texture, value);

    // The row is passed on as counted from below, without the subtraction that getCropV makes, and
    // the last argument tells which end of the window is meant.
    const int row = vn_valueWhole(value, VN_FORM_INTEGER);
    // The check answers 0 for success, the opposite of vn_paramSet, so the comparison brings both
    // paths to the same meaning.
    return VN_validTxt2dCropV(texture, row, fcvType == VN_FCV_TEXTURE2D_CROP_V_MINIMUM) == 0;
}

// --- solid textures

static constexpr vn_Param<__VN_Texture3D> texture3dParams[] = {
    {VN_FCV_TEXTURE3D_FREQUENCY, VN_FIELD(__VN_Texture3D, frequency)},
    {VN_FCV_TEXTURE3D_TURBULENCE, VN_FIELD(__VN_Texture3D, turbulence)},
    {VN_FCV_TEXTURE3D_EXPONENT, VN_FIELD(__VN_Texture3D, exponent)},
    {VN_FCV_TEXTURE3D_ANGLE, VN_FIELD(__VN_Texture3D, angle), VN_FORM_DEGREES},
    {VN_FCV_TEXTURE3D_ITERATIONS, VN_FIELD(__VN_Texture3D, nbIter), VN_FORM_INTEGER, VN_validTxt3dNbIter},
    {VN_FCV_TEXTURE3D_BLEND_MODE, VN_FIELD(__VN_Texture3D, alphaMapping), VN_FORM_CHOICE},
    {VN_FCV_TEXTURE3D_BLENDING, VN_FIELD(__VN_Texture3D, blending)},

    {VN_FCV_TEXTURE3D_AMBIENT, VN_FIELD(__VN_Texture3D, ambient), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_DIFFUSE, VN_FIELD(__VN_Texture3D, diffuse), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_SPECULAR, VN_FIELD(__VN_Texture3D, specular), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_REFLECTION, VN_FIELD(__VN_Texture3D, reflection), VN_CURVE_FROM_MINUS_1},
    {VN_FCV_TEXTURE3D_TRANSPARENCY, VN_FIELD(__VN_Texture3D, transparency), VN_CURVE_FROM_MINUS_1},
    {VN_FCV_TEXTURE3D_ROUGHNESS, VN_FIELD(__VN_Texture3D, roughness)},

    {VN_FCV_TEXTURE3D_RAMP1, VN_FIELD(__VN_Texture3D, fct1), VN_FORM_FLOAT, VN_validTxt3dFct1,
     VN_CURVE_0_TO_1},
    {VN_FCV_TEXTURE3D_RAMP2, VN_FIELD(__VN_Texture3D, fct2), VN_FORM_FLOAT, VN_validTxt3dFct2,
     VN_CURVE_0_TO_1},
    {VN_FCV_TEXTURE3D_RAMP3, VN_FIELD(__VN_Texture3D, fct3), VN_FORM_FLOAT, VN_validTxt3dFct3,
     VN_CURVE_0_TO_1},
    {VN_FCV_TEXTURE3D_COLOUR1_RED, VN_FIELD(__VN_Texture3D, colors[0]), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR1_ALPHA, VN_FIELD(__VN_Texture3D, colors[0].alpha), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR2_RED, VN_FIELD(__VN_Texture3D, colors[1]), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR2_ALPHA, VN_FIELD(__VN_Texture3D, colors[1].alpha), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR3_RED, VN_FIELD(__VN_Texture3D, colors[2]), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR3_ALPHA, VN_FIELD(__VN_Texture3D, colors[2].alpha), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR4_RED, VN_FIELD(__VN_Texture3D, colors[3]), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR4_ALPHA, VN_FIELD(__VN_Texture3D, colors[3].alpha), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR5_RED, VN_FIELD(__VN_Texture3D, colors[4]), VN_CURVE_FROM_0},
    {VN_FCV_TEXTURE3D_COLOUR5_ALPHA, VN_FIELD(__VN_Texture3D, colors[4].alpha), VN_CURVE_FROM_0},

    {VN_FCV_TEXTURE3D_SCALING_X, VN_FIELD(__VN_Texture3D, scale), VN_CURVE_SCALING},
    {VN_FCV_TEXTURE3D_ROTATION_X, VN_FIELD(__VN_Texture3D, rotation), VN_FORM_DEGREES},
    {VN_FCV_TEXTURE3D_TRANSLATION_X, VN_FIELD(__VN_Texture3D, translation)},
};
// Curves use the table above too, and the turbulence is brought up to date after they write. In
// that table a red row names a whole entry of `colors`, while alpha has a row of its own, because
// it is addressed as a separate member.
static const vn_CurveRows driven3d(texture3dParams, VN_updTxt3dTurb);

int VN_text3dGetParam(int fcvType, __VN_Texture3D *texture, fcurve *, VN_AttributeValue *value)
{
    // Done before the search, so if the parameter is not found the caller sees a reset value and
    // not what was there before.
    vn_valueReset(value);
    return vn_paramGet(texture3dParams, fcvType, texture, value);
}

int VN_text3dSetParam(int fcvType, __VN_Texture3D *texture, VN_AttributeValue *value)
{
    // Leaves before the updates below, so a refused value or an unknown parameter causes no
    // redrawing.
    if (!vn_paramSet(texture3dParams, fcvType, texture, value))
        return 0;

    // Most rows of this table have no function of their own, so the follow-up is done here for
    // each accepted value, whichever parameter it was. In the 2D table the rows bring their own
    // functions instead.
    VN_texture3DSetDirty(texture);
    // The same update that driven3d is given, so a value set here and one written by a curve both
    // refresh the turbulence.
    VN_updTxt3dTurb(texture);
    return 1;
}
