#pragma once

#include <stdint.h>

enum VN_DisplayType : int32_t;
struct VN_GraphicProps;

// Renders pictures by drawing: as the highlighted view shows the scene in this display type, else the perspective one, in the
// size of a rendered picture. Shaded frames look as props say. The view is as before afterwards
void VN_renderSgi(VN_DisplayType display, VN_GraphicProps *props);
