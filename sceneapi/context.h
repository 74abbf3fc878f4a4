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

// For custom effects, which are called with a context: the reason for the call, and the instance that it is for.

int QLN_customContextGetState(const __VN_CustomContext *context, VN_CusCallState *state);

// The elements of an instance stand in lines, one line for each ARG and RES of its operator. These give the number of
// lines, the number of elements on each, and all elements line by line. `groupid` of an element is its VN_RelGroup.
// QLN_ERR_COUNT: there are more or fewer than the caller has room for, and as many as fit are filled in
int QLN_customContextGetNbArgumentLines(const __VN_CustomContext *context, int *nbargLines);
int QLN_customContextGetArgumentOccurrences(const __VN_CustomContext *context, int count, int *occurrences);
int QLN_customContextGetNbArguments(const __VN_CustomContext *context, int *nbargs);
int QLN_customContextGetArguments(const __VN_CustomContext *context, int count, QLN_Elem *args);
int QLN_customContextGetNbResultLines(const __VN_CustomContext *context, int *nbresLines);
int QLN_customContextGetResultOccurrences(const __VN_CustomContext *context, int count, int *occurrences);
int QLN_customContextGetNbResults(const __VN_CustomContext *context, int *nbres);
int QLN_customContextGetResults(const __VN_CustomContext *context, int count, QLN_Elem *res);

// The result for which an update function is called, as its place among the results; -1: all results
int QLN_customContextGetCurrentResultIndex(const __VN_CustomContext *context, int *resIndex);

// Hands over an element that the init function made for a NEWRES of the operator. Lines count from 0.
// VN_ERR_NOT_SUPPORTED: the call comes at another time, or there are too many elements
int QLN_customContextSetResult(const __VN_CustomContext *context, int line, const QLN_Elem *res);

// The effect's own data, kept from call to call
int QLN_customContextGetInstanceData(const __VN_CustomContext *context, void **instdata);
int QLN_customContextSetInstanceData(const __VN_CustomContext *context, void *instdata);

// The parameters of the instance as a list (core/opensyst/custom_dialog.h), with their values at the time of the call
int QLN_customContextGetCustomValueList(const __VN_CustomContext *context, custom_value_struct **val);

// The dialog of the parameters while it is open (core/opensyst/custom_dialog.h); its items are in dialog->dialog
int QLN_customContextGetDialog(const __VN_CustomContext *context, VN_CustomDialog **dialog);

// The icon that stands for the instance in the scene; VN_ERR_NOT_SUPPORTED: it has none
int QLN_customContextGetIcon(const __VN_CustomContext *context, QLN_Elem *icon);

// Whether the effect is updated whenever the scene changes. VN_ERR_NOT_SUPPORTED: called from outside its init
// function
int QLN_cusOperatorGetAutoUpdate(int *autoUpdate);
int QLN_cusOperatorSetAutoUpdate(int autoUpdate);

// Reads the effect's description again. Returns 1 if done, -1 if that failed, and VN_ERR_ERROR or VN_ERR_BAD_ARGUMENT
// for bad arguments
int QLN_cusOperatorReinit(const char *module, const char *effect);

// The instances of an effect in a scene. QLN_ERR_COUNT: there are more or fewer than the caller has room for, and as
// many as fit are filled in
int QLN_cusOperatorGetNbInstances(const QLN_Scene *scene, const char *module, const char *effect, int *nb);
int QLN_cusOperatorGetInstances(const QLN_Scene *scene, const char *module, const char *effect, int nb,
                                QLN_Elem *icons);

// ---- An instance, by its icon. Texts go into buffers of `size` bytes: their length and one more
int QLN_cusOperatorGetModuleNameLength(const QLN_Scene *scene, const QLN_Elem *icon, int *length);
int QLN_cusOperatorGetModuleName(const QLN_Scene *scene, const QLN_Elem *icon, int size, char *moduleName);
int QLN_cusOperatorGetNameLength(const QLN_Scene *scene, const QLN_Elem *icon, int *length);
int QLN_cusOperatorGetName(const QLN_Scene *scene, const QLN_Elem *icon, int size, char *name);

// The parameters that can be animated, and the curve of one of them: its chapter is 200, and its element -1 while there
// is no curve. A new curve is level, with a key at the first frame and one at the last
int QLN_cusOperatorGetNbFcurves(const QLN_Scene *scene, const QLN_Elem *icon, int *nb);
int QLN_cusOperatorGetFcurveNameLengths(const QLN_Scene *scene, const QLN_Elem *icon, int nb, int *lengths);
int QLN_cusOperatorGetFcurveNames(const QLN_Scene *scene, const QLN_Elem *icon, int nb, const int *sizes,
                                  char **names);
int QLN_cusOperatorFcurveGet(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                             QLN_Elem *fcurve);

// Has `function` called when a value changes. With scene and icon: a value of the instance behind the icon; without
// both: a value of the instance that the context is for
using QLN_FcurveFunc = int (*)(const __VN_CustomContext *context, const char *name, void *data);
int QLN_cusOperatorAddFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                     const __VN_CustomContext *context, QLN_FcurveFunc function, void *data);
int QLN_cusOperatorRemoveFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                        const __VN_CustomContext *context, QLN_FcurveFunc function,
                                        void *data);

// The effect's first value of that name, and its curve. Returns 0 if there is none; *fcv is null then, and *value
// unchanged
int qln_cusEffectFcurveGet(custom_effect_list_struct *effect, const char *name, custom_value_struct **value,
                           fcurve **fcv);

// Shows a line in the status bar; kind: VN_SEVERITY_MESSAGE, VN_SEVERITY_WARNING or VN_SEVERITY_ERROR. VN_ERR_ERROR:
// there is no status bar, as in a renderer
int QLN_statusBarSet(const char *message, int kind);
