#pragma once

#include <stdint.h>

enum VN_DisplayType : int32_t;
struct VN_GraphicProps;

// Renders pictures by drawing the highlighted view, or else the perspective one, in this display type and at the size
// of rendered pictures. props: the look of shaded frames. The view's state is restored afterwards.
void VN_renderSgi(VN_DisplayType display, VN_GraphicProps *props);
