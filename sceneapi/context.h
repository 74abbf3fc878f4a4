#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct __VN_CustomContext;
struct custom_effect_list_struct;
struct custom_value_struct;
struct fcurve;

// For custom effects, which are called with a context: why they run, and for which instance.

// A result of the effect, and the icon that stands for it in the scene (8: it has none)
int QLN_customContextSetResult(const __VN_CustomContext *context, int line, const QLN_Elem *res);
int QLN_customContextGetIcon(const __VN_CustomContext *context, QLN_Elem *icon);

// Whether the effect follows the scene by itself. 8 outside its init function
int QLN_cusOperatorGetAutoUpdate(int *autoUpdate);
int QLN_cusOperatorSetAutoUpdate(int autoUpdate);

// Reads its description again. No plain status: 1 done, -1 failed; 4 and 16 as everywhere
int QLN_cusOperatorReinit(const char *module, const char *effect);

// Calls `function` when a value changes: of the effect that the icon stands for, or without scene and icon of the
// context's own
using QLN_FcurveFunc = int (*)(const __VN_CustomContext *context, const char *name, void *data);
int QLN_cusOperatorAddFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                     const __VN_CustomContext *context, QLN_FcurveFunc function, void *data);
int QLN_cusOperatorRemoveFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                        const __VN_CustomContext *context, QLN_FcurveFunc function,
                                        void *data);

// The first value of that name with its curve, both the effect's. No such value: 0, *fcv null and *value left alone
int qln_cusEffectFcurveGet(custom_effect_list_struct *effect, const char *name, custom_value_struct **value,
                           fcurve **fcv);
