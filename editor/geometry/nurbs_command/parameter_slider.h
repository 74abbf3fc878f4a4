#pragma once

struct __VN_Dialog;
struct VN_NurbsDir;

// The dialogs that cut and refine NURBS choose the parameter in the same two items. Those with one for each direction
// name the text, which its slider follows.
enum { VN_PARAMETER_TEXT = 2, VN_PARAMETER_SLIDER };

// and its range
void vn_parameterSliderSet(__VN_Dialog *dialog, const VN_NurbsDir &dir, double value,
                           int text = VN_PARAMETER_TEXT);

// inside the range
double vn_parameterSliderGet(__VN_Dialog *dialog, const VN_NurbsDir &dir, int text = VN_PARAMETER_TEXT);

// Redraws what is selected in the main window, while the dialog has another one
void vn_refreshUnderDialog();
