#pragma once

#include <stdint.h>

struct __VN_Grafport;

// How a view of each display type is drawn anew. Flags: VN_REFRESH_

void vn_refreshWire(__VN_Grafport *view, int flags);  // lines, also over a picture
void vn_refreshDepth(__VN_Grafport *view, int flags); // lines that fade with their distance
void vn_refreshGhost(__VN_Grafport *view, int flags); // with the frames around the present one

uint64_t vn_seenState(); // of all that active views show

// Grid, field guide, rulers and axes, on a clean ground. The view is current
void vn_clearDecorations();
void vn_refreshDecorations(__VN_Grafport *view);
void vn_drawViewRulers(__VN_Grafport *view);
