#pragma once

#include <stdint.h>

struct custom_value_callback_struct;
struct fcurve;

// Custom values: the named parameters of custom effects, channel drivers and shaders. They may be animated. A dialog
// shows them (core/dialog/value_dialog.h).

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
    custom_value_callback_struct *callbacks; // vn_cusForgetCallbacks frees them; not copied with the value
    custom_value_callback_struct *pending;   // the next one to call, during the calls
    custom_value_struct *next;
    int32_t changed; // set when a change spreads to this value, cleared before the callbacks
};

custom_value_struct *vn_customValueListCopy(custom_value_struct *first); // copies the f-curves too
void vn_customValueListDispose(custom_value_struct *first);              // frees f-curves, not callbacks
custom_value_struct *vn_customValueWithCurve(custom_value_struct *first, const fcurve *curve); // null: none

extern int32_t VN_cusValNumCallback; // number of registered value callbacks
