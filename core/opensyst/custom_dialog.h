#pragma once

#include <stdint.h>
#include <stdio.h>

struct __VN_CustomContext;
struct __VN_Dialog;
struct __VN_Model;
struct __VN_UDF;
struct custom_effect_list_struct;
struct custom_value_callback_struct;
struct fcurve;
struct VN_CustomDialogDsoData;
struct VN_ElemDict;

// The parameters of custom effects, channel drivers and shaders, and the dialog that shows them. Both are described by
// text: the dialog's items have names, and each name is a custom value, which may be animated.

enum VN_CustomValueType : int32_t {
    VN_CUSTOM_NONE = -1,
    VN_CUSTOM_TEXT,
    VN_CUSTOM_FLOAT,
    VN_CUSTOM_INTEGER,
    VN_CUSTOM_STATE,
    VN_CUSTOM_COLOUR
};

// one parameter of an effect or shader instance, in chains. Made by the dialog reader and
// vn_customValueListCopy; freed by vn_customValueListDispose
struct custom_value_struct {
    char *name;   // symbol; a shader's may end in ".R", ".X" ..
    int32_t type; // VN_CustomValueType
    int32_t item; // = -1; dialog item, from 1
    // ("%hd" in files) value of a state; for a float the hold mark: an expression wrote the value, so
    // evaluation leaves its curve aside
    int16_t state;
    float fvalue;
    int32_t ivalue; // popup menu: the chosen entry
    char *text;
    float color[4]; // red, green, blue, alpha
    // owned; a float uses the first. f-curve type 0 for process effects and shaders, VN_FCV_CUSTOM_VALUE for
    // shared-object effects
    fcurve *fcv[4];
    custom_value_callback_struct *callbacks; // owned; copies of a value begin without
    custom_value_callback_struct *pending;   // next one while they are called
    custom_value_struct *next;
    int32_t changed; // set when a change spreads to it, cleared before the callbacks
};

// registered by an effect through the scene API
struct custom_value_callback_struct {
    int32_t dictIndex, grafIndex; // the scene's
    custom_effect_list_struct *effect;
    int (*function)(const __VN_CustomContext *, const char *name, void *data);
    void *data;
    custom_value_callback_struct *next;
};

using VN_CustomItemFunc = int (*)(const __VN_CustomContext *context, int item, void *data);
struct custom_item_callback_struct {
    VN_CustomItemFunc function;
    void *data;
    custom_item_callback_struct *next;
};

enum : int32_t { VN_SHADER_DIALOG = 6 };

// held inside effects and shader descriptions
struct VN_CustomDialog {
    int32_t kind;                    // = -1; owning module 0 to 5, or VN_SHADER_DIALOG
    __VN_Dialog *dialog;             // owned; number 100
    custom_value_struct values;      // sentinel: only next counts
    custom_value_struct defaults;    // sentinel of the copy made at loading
    VN_CustomDialogDsoData *dsoData; // shared-object effects only
};

struct VN_CustomDialogDsoData {
    custom_item_callback_struct **callbacks; // one list head for each item of the dialog
    int32_t currentItem;                     // = -1; whose callbacks are being called
    custom_item_callback_struct *pending;
    int32_t dirty; // redraw wanted
};

// ---- For the functions of a shared object, while its dialog is open

// Calls `function` when the user has changed the item, from 1, or drags its slider. Its DIALOG_SETUP or DIALOG_EDIT function
// is the place to ask for that; the end of the dialog forgets all. 0 done, 16 no such item, 70 no memory
int VN_cusDialogItemCallbackAdd(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data);
int VN_cusDialogItemCallbackRemove(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function,
                                   void *data); // 0 also when there is none
int VN_cusDialogItemCallbackRemoveAll(VN_CustomDialog *dialog, int item);

// 1: a callback has changed what the dialog looks like, which is drawn again
int VN_cusDialogGetDirtyFlag(const VN_CustomDialog *dialog);
void VN_cusDialogSetDirtyFlag(VN_CustomDialog *dialog, int dirty);

// ---- For the system

// Every effect function answers 95 for an unrecoverable error with a message, 124 for one without,
// anything else for success.
extern int32_t VN_cusValNumCallback;       // registered value callbacks
extern int32_t vn_cusElementArrayCollapse; // = 1; through VN_getSetElementArrayCollapseBool

using VN_CustomValueFunc = int (*)(const __VN_CustomContext *context, const char *name, void *data);
void vn_cusDialogRead(FILE *file, VN_CustomDialog *dialog); // a definition; APPENDS its values

// relates shader to the elements its texts name
void vn_cusDialogAttachArrayElements(VN_CustomDialog *dialog, __VN_UDF *shader);

// values: the SENTINEL
void VN_cusDialogSetAnimatedValues(__VN_Dialog *dialog, custom_value_struct *values, int frame);
int VN_cusHandleDragEvents(__VN_Dialog *dialog, int index); // index FROM 0; 1 callbacks ran
char *VN_cusReadDataSection(FILE *file); // next _DATA or _ANIMATION up to _END; null and a message

// sets the dialog's values; with 1 returns the lines that match none, new, first value
custom_value_struct *VN_cusParseDataString(VN_CustomDialog *dialog, const char *text, int constants);

// new; extra: first value; both may be null
char *VN_cusEncodeDataString(VN_CustomDialog *dialog, float time, custom_value_struct *extra);

// VN_cusReadDataSection, then VN_cusParseDataString
void VN_cusDialogReadData(VN_CustomDialog *dialog, FILE *file);
void VN_cusDialogWriteData(VN_CustomDialog *dialog, float time, FILE *file); // dialog may be null
custom_value_struct *vn_customValueListCopy(custom_value_struct *first);     // new, with f-curves
void vn_customValueListDispose(custom_value_struct *first);                  // f-curves too, callbacks not
custom_value_struct *vn_customValueWithCurve(custom_value_struct *first, const fcurve *curve); // or null

// 0, 16 bad argument, 70 no memory
int VN_customValueCallbackAdd(custom_value_struct *value, int dictIndex, int grafIndex,
                              custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data);

// 0, 16 also when not found
int VN_customValueCallbackRemove(custom_value_struct *value, int dictIndex, int grafIndex,
                                 custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data);

// animated float or null; borrowed; fcv may be null, untouched on failure
custom_value_struct *VN_cusFetchCustomValue(__VN_Model *icon, const char *name, fcurve **fcv);

// 0 removes
void VN_processStringRelations(__VN_UDF *shader, VN_ElemDict *dict, int chapter, int arrayId,
                               const char *names, int add);

// 1 drops the names of existing elements, 0 the others; replaces *names
void VN_deleteStringElements(char **names, VN_ElemDict *dict, int chapter, int existing);
int VN_getSetElementArrayCollapseBool(int set, int value); // the flag; set 0 only reads
int VN_cusReadSelectArrayId(const char *symbol);           // 3 for "SELECT.mdl.3", else 1
int VN_cusGetSelectArrayChapter(const char *symbol);       // lights or models, -1 neither
