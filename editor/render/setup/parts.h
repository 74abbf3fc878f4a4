#pragma once

#include <stdint.h>
#include <string>

struct VN_GraphicProps;

// The dialogs behind the buttons of the render setup. Each edits VN_defaultControl; 1 accepted.

int vn_renderOptionsDialog(int kind); // VN_RenderType
int vn_antialiasDialog(int32_t *active);
int vn_tracerAntialiasDialog();
int vn_ditherDialog();
int vn_blurDialog();
int vn_tracerBlurDialog();
int vn_fieldsDialog();
int vn_renderSwitchesDialog();
void vn_dialogIncrustation();                  // works at once
int vn_dialogSubregion(int width, int height); // of the picture
int vn_dialogTracerOptions();
std::string
vn_linkStringEdit(const std::string &text); // a library or option in each line; cancelled: as it was

VN_GraphicProps *vn_glRenderProps(); // how views are drawn that are rendered
