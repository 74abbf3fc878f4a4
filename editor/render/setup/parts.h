#pragma once

#include <stdint.h>
#include <string>

struct VN_GraphicProps;

// The dialogs behind the buttons of the render setup. They edit VN_defaultControl and return 1 if the user accepts.

int vn_renderOptionsDialog(int kind); // VN_RenderType
int vn_antialiasDialog(int32_t *active);
int vn_tracerAntialiasDialog();
int vn_ditherDialog();
int vn_blurDialog();
int vn_tracerBlurDialog();
int vn_fieldsDialog();
int vn_renderSwitchesDialog();
void vn_dialogIncrustation();                  // changes apply at once
int vn_dialogSubregion(int width, int height); // size of the picture
int vn_dialogTracerOptions();
// A library or option in each line; if cancelled, returns `text`
std::string vn_linkStringEdit(const std::string &text);

// VN_MentalRay::mrfiltt
enum : int { VN_TRACER_NO_FILTER = 1, VN_TRACER_GAUSS = 2, VN_TRACER_BOX = 4, VN_TRACER_TRIANGLE = 8 };

VN_GraphicProps *vn_glRenderProps(); // look of views that are rendered
