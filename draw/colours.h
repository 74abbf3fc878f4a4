#pragma once

struct VN_DepthCue;
struct VN_GpropsGbl;

// The present colour, by the indexes of core/model/graflist/colour.h

void VN_winColour(int index); // as VN_currentDisplayType asks

// What VN_winColour fades lines by; set while a DEPTH view is drawn
extern const VN_DepthCue *vn_drawingDepthCue;

// Of a point by its class: 0 to 2 and 4 to 7 selection colours, 3 black, 8 none set, from 9 on colour index less 9.
// 0: it was that of the last call and nothing was done, unless forced
int VN_changePointColor(int code, int force);
void vn_pointColoursStart(const VN_GpropsGbl *shared); // before a draw: its palette, and no colour yet
