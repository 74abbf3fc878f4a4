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

// The parameters of custom effects, channel drivers and shaders, and the dialog that shows them. A text file describes
// both: it gives the dialog's items names, and each name is a custom value, which may be animated.

enum VN_CustomValueType : int32_t {
    VN_CUSTOM_NONE = -1,
    VN_CUSTOM_TEXT,
    VN_CUSTOM_FLOAT,
    VN_CUSTOM_INTEGER,
    VN_CUSTOM_STATE,
    VN_CUSTOM_COLOUR
};

// A parameter of an effect or shader instance, in a linked list. Made by the dialog reader and vn_customValueListCopy,
// freed by vn_customValueListDispose.
struct custom_value_struct {
    char *name;   // symbol; those of shaders may end in ".R", ".X" and so on
    int32_t type; // VN_CustomValueType
    int32_t item; // = -1; number of the dialog item, from 1
    // States: the value ("%hd" in files). Floats: 1 if an expression has set the value, so that evaluation doesn't take
    // it from the curve.
    int16_t state;
    float fvalue;
    int32_t ivalue; // popup menus: the chosen entry
    char *text;
    float color[4]; // red, green, blue, alpha
    // Owned. A float has only the first. Curves have type 0 for shaders and effects with a program, and
    // VN_FCV_CUSTOM_VALUE for effects in shared objects.
    fcurve *fcv[4];
    custom_value_callback_struct *callbacks; // owned; not copied with the value
    custom_value_callback_struct *pending;   // the next one to call, during the calls
    custom_value_struct *next;
    int32_t changed; // set when a change spreads to this value, cleared before the callbacks
};

// A callback that an effect has registered through the scene API
struct custom_value_callback_struct {
    int32_t dictIndex, grafIndex; // of the effect's scene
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

// The dialog of an effect, a channel driver or a shader, with its parameters
struct VN_CustomDialog {
    int32_t kind;                    // = -1; number of the module, 0 to 5, or VN_SHADER_DIALOG
    __VN_Dialog *dialog;             // owned; number 100
    custom_value_struct values;      // sentinel: only next is used
    custom_value_struct defaults;    // sentinel of a copy made when the description was read
    VN_CustomDialogDsoData *dsoData; // effects in shared objects only
};

struct VN_CustomDialogDsoData {
    custom_item_callback_struct **callbacks; // a list for each item of the dialog
    int32_t currentItem;                     // = -1; the item whose callbacks are being called
    custom_item_callback_struct *pending;
    int32_t dirty; // 1: the dialog must be redrawn
};

// ---- For the functions of a shared object, while the effect's dialog is open

// Registers a function to be called when the user changes an item (from 1) or drags its slider. Call it from the
// DIALOG_SETUP or DIALOG_EDIT function; all callbacks end with the dialog. Returns 0, 16: no such item, 70: no memory.
int VN_cusDialogItemCallbackAdd(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data);
// Returns 0 even if it isn't registered
int VN_cusDialogItemCallbackRemove(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data);
int VN_cusDialogItemCallbackRemoveAll(VN_CustomDialog *dialog, int item);

// 1: a callback has changed the look of the dialog, which is redrawn then
int VN_cusDialogGetDirtyFlag(const VN_CustomDialog *dialog);
void VN_cusDialogSetDirtyFlag(VN_CustomDialog *dialog, int dirty);

// ---- For the system

// All functions of effects return 95 for an unrecoverable error with a message, 124 for one without, and anything else
// for success.
extern int32_t VN_cusValNumCallback;       // number of registered value callbacks
extern int32_t vn_cusElementArrayCollapse; // = 1; set by VN_getSetElementArrayCollapseBool

using VN_CustomValueFunc = int (*)(const __VN_CustomContext *context, const char *name, void *data);
void vn_cusDialogRead(FILE *file, VN_CustomDialog *dialog); // reads a definition, and appends its values

// Relates a shader to the elements that its texts name.
void vn_cusDialogAttachArrayElements(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusNameElements(VN_CustomDialog *dialog, __VN_UDF *shader); // names its elements in the texts

// Shows the animated values at a frame. values: the sentinel of the list
void VN_cusDialogSetAnimatedValues(__VN_Dialog *dialog, custom_value_struct *values, int frame);
int VN_cusHandleDragEvents(__VN_Dialog *dialog, int index); // index from 0; returns 1 if there were callbacks
char *VN_cusReadDataSection(FILE *file); // from _DATA or _ANIMATION to _END; null: none, with a message

// Sets the dialog's values from a text. With constants = 1, returns the lines that match no value as a new list.
custom_value_struct *VN_cusParseDataString(VN_CustomDialog *dialog, const char *text, int constants);

// Returns the values as a new text. extra: first of further values. Both dialog and extra may be null.
char *VN_cusEncodeDataString(VN_CustomDialog *dialog, float time, custom_value_struct *extra);

// Reads a section of a file and sets the dialog's values from it.
void VN_cusDialogReadData(VN_CustomDialog *dialog, FILE *file);
void VN_cusDialogWriteData(VN_CustomDialog *dialog, float time, FILE *file); // dialog may be null
custom_value_struct *vn_customValueListCopy(custom_value_struct *first);     // copies the f-curves too
void vn_customValueListDispose(custom_value_struct *first);                  // frees f-curves, not callbacks
custom_value_struct *vn_customValueWithCurve(custom_value_struct *first, const fcurve *curve); // null: none

// Returns 0, 16: bad argument, 70: no memory.
int VN_customValueCallbackAdd(custom_value_struct *value, int dictIndex, int grafIndex,
                              custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data);

// Returns 0, or 16: bad argument or not found.
int VN_customValueCallbackRemove(custom_value_struct *value, int dictIndex, int grafIndex,
                                 custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data);

// Returns the animated float of that name, or null. The effect owns it. fcv may be null, and is unchanged on failure.
custom_value_struct *VN_cusFetchCustomValue(__VN_Model *icon, const char *name, fcurve **fcv);

// Relates a shader to the elements in names, or with add = 0 removes these relations.
void VN_processStringRelations(__VN_UDF *shader, VN_ElemDict *dict, int chapter, int arrayId,
                               const char *names, int add);

// Removes names from a list: with existing = 1 those of existing elements, with 0 all others. Replaces *names.
void VN_deleteStringElements(char **names, VN_ElemDict *dict, int chapter, int existing);
int VN_getSetElementArrayCollapseBool(int set, int value); // returns the flag; set 0: doesn't change it
int VN_cusReadSelectArrayId(const char *symbol);           // 3 for "SELECT.mdl.3"; 1: there is no number
int VN_cusGetSelectArrayChapter(const char *symbol);       // lights or models; -1: neither
