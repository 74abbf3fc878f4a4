#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;
struct __VN_CustomContext;
struct custom_effect_list_struct;
struct custom_value_struct;
struct fcurve;

// from init and dialog set-up only
int QLN_customContextSetResult(const __VN_CustomContext *context, int line, const QLN_Elem *res);
int QLN_customContextGetIcon(const __VN_CustomContext *context, QLN_Elem *icon); // 8: the effect has none
int QLN_cusOperatorGetAutoUpdate(int *autoUpdate); // both: 8 outside an effect's init function
int QLN_cusOperatorSetAutoUpdate(int autoUpdate);

// NO plain status: 1 done, -1 failed, 4, 16
int QLN_cusOperatorReinit(const char *module, const char *effect);
using QLN_FcurveFunc = int (*)(const __VN_CustomContext *context, const char *name, void *data);

// scene and icon null: own effect
int QLN_cusOperatorAddFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                     const __VN_CustomContext *context, QLN_FcurveFunc function, void *data);
int QLN_cusOperatorRemoveFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                        const __VN_CustomContext *context, QLN_FcurveFunc function,
                                        void *data);

// *fcv null: not animated
int qln_cusEffectFcurveGet(custom_effect_list_struct *effect, const char *name, custom_value_struct **value,
                           fcurve **fcv);
