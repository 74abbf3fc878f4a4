#pragma once

struct __VN_Dialog;
struct VN_NurbsDir;

// The dialogs that cut and refine NURBS choose a parameter in a text with arrows and a slider.

// and its range
void vn_parameterSliderSet(__VN_Dialog *dialog, const VN_NurbsDir &dir, double value, int text);

// inside the range
double vn_parameterSliderGet(__VN_Dialog *dialog, const VN_NurbsDir &dir, int text);

// Redraws what is selected in the main window, while the dialog has another one
void vn_refreshUnderDialog();
