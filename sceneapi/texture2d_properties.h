/*
 * Declares the calls that read, change and animate single properties of a 2D texture, each given
 * by a scene and an element handle. Getters write through pointers, setters take plain values, and
 * the result is a status, 0 for success. Float properties also have a pair of curve functions, in
 * the last part; the int and short ones have none. Some properties are changed by calls in
 * texture.h as well: QLN_texture2DSetPicName resets the crop, and qln_textureValidate resets both
 * the crop and most of the material amounts, so set these properties after those calls.
 */
#pragma once

// Only pointers to these types are used here, so the declarations suffice; a caller that reads
// members such as `elemid` needs the full types.
struct QLN_Elem;
struct QLN_Scene;

// The properties of a 2D texture, one by one: how it lies on a surface and what it changes there. Angles are degrees.
// Functions with FcurveCreate give the handle of a new curve, on which those of fcurve.h work; VN_ERR_ERROR: the
// property has a curve. Functions with FcurveGet give a handle with `elemid` -1 if there is no curve.

// VN_T2dMethod
int QLN_texture2DGetMapping(const QLN_Scene *scene, const QLN_Elem *element, int *value);
// The value is an int rather than the enum, so the compiler doesn't stop a number that is no
// method.
int QLN_texture2DSetMapping(const QLN_Scene *scene, const QLN_Elem *element, int value);
int QLN_texture2DGetUScale(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// U and V are scaled separately: to scale a picture evenly, set both this and VScale.
int QLN_texture2DSetUScale(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetVScale(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetVScale(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetUOffset(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// Like the scale, the offset has a separate value and a separate curve for each direction.
int QLN_texture2DSetUOffset(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetVOffset(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetVOffset(const QLN_Scene *scene, const QLN_Elem *element, float value);

// How much the texture changes these terms of the material
int QLN_texture2DGetAmbient(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// qln_textureValidate puts ambient and diffuse back to the amounts of the default map, not to 0,
// so a texture that has just been put on a model still changes these two terms.
int QLN_texture2DSetAmbient(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetDiffuse(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetDiffuse(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetSpecular(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// Unlike ambient and diffuse, this amount goes to 0 in qln_textureValidate, as do transparency,
// reflection, roughness and the reflection map. To keep an effect on the model, set it after that
// call.
int QLN_texture2DSetSpecular(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetBlending(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// Not among the amounts that qln_textureValidate resets, so a blending set earlier isn't cleared
// by its reset of the amounts.
int QLN_texture2DSetBlending(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetTransparency(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetTransparency(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetReflection(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetReflection(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetRoughness(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetRoughness(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_texture2DGetRefMap(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_texture2DSetRefMap(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Turns only reflection maps about the upright axis. The support turns other pictures
int QLN_texture2DGetRotation(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// One angle with one curve, whereas SRotation has an angle and a curve for each of three axes.
int QLN_texture2DSetRotation(const QLN_Scene *scene, const QLN_Elem *element, float value);

// The support, the object from which the picture is projected
int QLN_texture2DGetSRotation(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
// The three axes are set together. To change one, read all three first and hand the others back:
// to turn y from 30 to 45 degrees, get x, y and z, then set x, 45, z.
int QLN_texture2DSetSRotation(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_texture2DGetSScaling(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_texture2DSetSScaling(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_texture2DGetSTranslat(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_texture2DSetSTranslat(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_texture2DGetInterpolate(const QLN_Scene *scene, const QLN_Elem *element, short *value);
// Can't be animated: there is no curve function for it.
int QLN_texture2DSetInterpolate(const QLN_Scene *scene, const QLN_Elem *element, short value);

// The part of the picture that is shown, in pixels from the picture's lower left corner. VN_ERR_ERROR: the picture
// can't be read
int QLN_texture2DGetCropMin(const QLN_Scene *scene, const QLN_Elem *element, int *u, int *v);
// The corners are pixel indices, and the far one is included: a whole picture of 640 by 480 runs
// from (0, 0) to (639, 479). Its left half is a minimum of (0, 0) with a maximum of (319, 479),
// which is 320 pixels wide.
int QLN_texture2DSetCropMin(const QLN_Scene *scene, const QLN_Elem *element, int u, int v);
int QLN_texture2DGetCropMax(const QLN_Scene *scene, const QLN_Elem *element, int *u, int *v);
// Set the crop after the picture's name, since QLN_texture2DSetPicName goes back to the whole
// picture.
int QLN_texture2DSetCropMax(const QLN_Scene *scene, const QLN_Elem *element, int u, int v);
int QLN_texture2DGetRepeats(const QLN_Scene *scene, const QLN_Elem *element, int *u, int *v);
// Whole numbers, one for each direction; both are set in one call, so pass the present value for
// the one that should stay.
int QLN_texture2DSetRepeats(const QLN_Scene *scene, const QLN_Elem *element, int u, int v);
int QLN_texture2DGetUVSwap(const QLN_Scene *scene, const QLN_Elem *element, short *value);
// One value for the texture as a whole, while Alternate below has one for each direction.
int QLN_texture2DSetUVSwap(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_texture2DGetAlternate(const QLN_Scene *scene, const QLN_Elem *element, short *u, short *v);
int QLN_texture2DSetAlternate(const QLN_Scene *scene, const QLN_Elem *element, short u, short v);
int QLN_texture2DGetAnim(const QLN_Scene *scene, const QLN_Elem *element, int *value);
// QLN_texture2DSetPicName looks at the animation kind when it takes a name: a script's name is
// stored without conversion to the picture format, and numbered pictures are converted as such.
// Choose the kind before the name.
int QLN_texture2DSetAnim(const QLN_Scene *scene, const QLN_Elem *element, int value);

// ---- Curves

int QLN_texture2DFcurveCreateUScale(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// Ask this before creating a curve: an `elemid` of -1 tells that there is none yet, while creating
// one where a curve exists fails.
int QLN_texture2DFcurveGetUScale(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateVScale(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetVScale(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateUOffset(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetUOffset(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateVOffset(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetVOffset(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateAmbient(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// The material amounts are animated one by one, so a curve on ambient leaves diffuse without one.
int QLN_texture2DFcurveGetAmbient(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateDiffuse(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetDiffuse(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateSpecular(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetSpecular(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateBlending(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetBlending(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateTransparency(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetTransparency(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateReflection(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetReflection(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateRoughness(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetRoughness(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateRefMap(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetRefMap(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveCreateRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_texture2DFcurveGetRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// Gives three handles, one curve for each axis, so the caller must supply room for all of them.
int QLN_texture2DFcurveCreateSRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                       QLN_Elem *y, QLN_Elem *z);
// Each axis has its own handle, so look at the `elemid` of each before using it.
int QLN_texture2DFcurveGetSRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                    QLN_Elem *z);
int QLN_texture2DFcurveCreateSScaling(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                      QLN_Elem *y, QLN_Elem *z);
int QLN_texture2DFcurveGetSScaling(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                   QLN_Elem *z);
int QLN_texture2DFcurveCreateSTranslat(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                       QLN_Elem *y, QLN_Elem *z);
int QLN_texture2DFcurveGetSTranslat(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                    QLN_Elem *z);
