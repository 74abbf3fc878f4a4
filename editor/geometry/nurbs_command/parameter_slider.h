#pragma once

struct __VN_Dialog;
struct VN_NurbsDir;

// Functions for dialogs that cut and refine NURBS. The user sets a parameter by a field with arrows and a slider.

// Sets the value and the range of the direction. text: item of the field
void vn_parameterSliderSet(__VN_Dialog *dialog, const VN_NurbsDir &dir, double value, int text);

// Returns the value, limited to the range
double vn_parameterSliderGet(__VN_Dialog *dialog, const VN_NurbsDir &dir, int text);

// Redraws the selection in the main window while a dialog with its own window is open
void vn_refreshUnderDialog();
