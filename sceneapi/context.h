#pragma once

#include <stdint.h>

enum VN_CusCallState : int32_t;
struct QLN_Elem;
struct QLN_Scene;
struct VN_CustomDialog;
struct __VN_CustomContext;
struct custom_effect_list_struct;
struct custom_value_struct;
struct fcurve;

// For custom effects, which are called with a context: why they run, and for which instance.

int QLN_customContextGetState(const __VN_CustomContext *context, VN_CusCallState *state);

// Its elements stand in lines, one for each ARG and RES of its operator: how many lines there are, how many elements are
// on each, and all elements one line after the other. Their `groupid` is a VN_RelGroup. 75: the caller has room for more
// or fewer, and what fits is filled in
int QLN_customContextGetNbArgumentLines(const __VN_CustomContext *context, int *nbargLines);
int QLN_customContextGetArgumentOccurrences(const __VN_CustomContext *context, int count, int *occurrences);
int QLN_customContextGetNbArguments(const __VN_CustomContext *context, int *nbargs);
int QLN_customContextGetArguments(const __VN_CustomContext *context, int count, QLN_Elem *args);
int QLN_customContextGetNbResultLines(const __VN_CustomContext *context, int *nbresLines);
int QLN_customContextGetResultOccurrences(const __VN_CustomContext *context, int count, int *occurrences);
int QLN_customContextGetNbResults(const __VN_CustomContext *context, int *nbres);
int QLN_customContextGetResults(const __VN_CustomContext *context, int count, QLN_Elem *res);

// The result for which an update function is called, place among the results; -1: for all
int QLN_customContextGetCurrentResultIndex(const __VN_CustomContext *context, int *resIndex);

// What its init function made and is a NEWRES of the operator. Line from 0. 8: not now, or too many
int QLN_customContextSetResult(const __VN_CustomContext *context, int line, const QLN_Elem *res);

// The effect's own, kept from call to call
int QLN_customContextGetInstanceData(const __VN_CustomContext *context, void **instdata);
int QLN_customContextSetInstanceData(const __VN_CustomContext *context, void *instdata);

// Its parameters, the first of a chain (core/opensyst/custom_dialog.h), brought to the time of the call
int QLN_customContextGetCustomValueList(const __VN_CustomContext *context, custom_value_struct **val);

// The dialog of these parameters, while it is open (core/opensyst/custom_dialog.h); its items are those of dialog->dialog
int QLN_customContextGetDialog(const __VN_CustomContext *context, VN_CustomDialog **dialog);

// The icon that stands for it in the scene; 8: it has none
int QLN_customContextGetIcon(const __VN_CustomContext *context, QLN_Elem *icon);

// Whether the effect follows the scene by itself. 8 outside its init function
int QLN_cusOperatorGetAutoUpdate(int *autoUpdate);
int QLN_cusOperatorSetAutoUpdate(int autoUpdate);

// Reads its description again. No plain status: 1 done, -1 failed; 4 and 16 as everywhere
int QLN_cusOperatorReinit(const char *module, const char *effect);

// The instances of an effect in a scene. 75: there are more or fewer, and what fits is filled in
int QLN_cusOperatorGetNbInstances(const QLN_Scene *scene, const char *module, const char *effect, int *nb);
int QLN_cusOperatorGetInstances(const QLN_Scene *scene, const char *module, const char *effect, int nb,
                                QLN_Elem *icons);

// Of the instance that the icon stands for. Texts go into buffers of `size` bytes, the length and one more
int QLN_cusOperatorGetModuleNameLength(const QLN_Scene *scene, const QLN_Elem *icon, int *length);
int QLN_cusOperatorGetModuleName(const QLN_Scene *scene, const QLN_Elem *icon, int size, char *moduleName);
int QLN_cusOperatorGetNameLength(const QLN_Scene *scene, const QLN_Elem *icon, int *length);
int QLN_cusOperatorGetName(const QLN_Scene *scene, const QLN_Elem *icon, int size, char *name);

// Its parameters that can be animated, and the curve of one: of chapter 200, element -1 while it has none. A new one is level,
// with a key at the first frame and one at the last
int QLN_cusOperatorGetNbFcurves(const QLN_Scene *scene, const QLN_Elem *icon, int *nb);
int QLN_cusOperatorGetFcurveNameLengths(const QLN_Scene *scene, const QLN_Elem *icon, int nb, int *lengths);
int QLN_cusOperatorGetFcurveNames(const QLN_Scene *scene, const QLN_Elem *icon, int nb, const int *sizes,
                                  char **names);
int QLN_cusOperatorFcurveGet(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                             QLN_Elem *fcurve);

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

// A line for the user: kind 1 a message, 2 a warning, 3 an error. 4 in a renderer, where nobody reads it
int QLN_statusBarSet(const char *message, int kind);
