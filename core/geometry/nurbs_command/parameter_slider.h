#pragma once

struct VN_NurbsDir;
struct __VN_Dialog;

// The dialogs that cut and refine NURBS choose the parameter in the same two items.
enum { VN_PARAMETER_TEXT = 2, VN_PARAMETER_SLIDER };

void vn_parameterSliderSet(__VN_Dialog *dialog, const VN_NurbsDir &dir, double value); // and its range
double vn_parameterSliderGet(__VN_Dialog *dialog, const VN_NurbsDir &dir);             // inside the range

// Redraws what is selected in the main window, while the dialog has another one
void vn_refreshUnderDialog();
