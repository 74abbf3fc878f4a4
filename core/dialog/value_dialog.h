#pragma once

#include <stdint.h>
#include <stdio.h>

#include <functional>
#include <string>

#include "core/anim/custom_value.h"

struct __VN_Dialog;
struct VN_CustomDialogDsoData;
struct VN_Scroll;

// Dialogs whose items have names and hold custom values. The description files of custom effects, channel drivers and
// shaders define them.

enum : int32_t { VN_SHADER_DIALOG = 6 };

struct VN_CustomDialog {
    int32_t kind;                    // = -1; number of the module, 0 to 5, or VN_SHADER_DIALOG
    __VN_Dialog *dialog;             // owned; number 100
    custom_value_struct values;      // sentinel: only next is used
    custom_value_struct defaults;    // sentinel of a copy made when the description was read
    VN_CustomDialogDsoData *dsoData; // effects in shared objects only
};

void vn_cusDialogRead(FILE *file, VN_CustomDialog *dialog); // reads a definition, and appends its values
bool vn_cusBeginsWith(const VN_Scroll *item, const char *symbol);
int vn_cusFieldOf(const __VN_Dialog *dialog, const VN_Scroll *button); // the text field of a button; 0: none

// ---- Values as text: lines "name value", after the curves of animated values

char *VN_cusReadDataSection(FILE *file); // from _DATA or _ANIMATION to _END; null: none, with a message

// Sets the dialog's values from a text. With constants = 1, returns the lines that match no value as a new list.
custom_value_struct *VN_cusParseDataString(VN_CustomDialog *dialog, const char *text, int constants);

// Returns the values as a new text. extra: first of further values. Both dialog and extra may be null.
char *VN_cusEncodeDataString(VN_CustomDialog *dialog, float time, custom_value_struct *extra);

// Reads a section of a file and sets the dialog's values from it.
void VN_cusDialogReadData(VN_CustomDialog *dialog, FILE *file);
void VN_cusDialogWriteData(VN_CustomDialog *dialog, float time, FILE *file); // dialog may be null

// Calls work for each curve in a text of values, and returns the text with the changed curves. For effects and shaders
// that aren't installed: without their dialog, VN_cusParseDataString can't read the text.
std::string vn_textWithCurves(const char *text, const std::function<void(fcurve *)> &work);

// ---- Description files

int vn_cusReadDescription(FILE *file, char **text); // new text up to "_END"; *text must be null; 0: refused

// Writes to standard error if effects and shaders are debugged: VN_CUSTOM_SHADER_DEBUG is set, or the last description
// asked for it.
void vn_cusTrace(const char *format, ...);
extern int32_t vn_cusDebug;
