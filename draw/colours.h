#pragma once

struct VN_DepthCue;
struct VN_GpropsGbl;

// Setting the present colour, by the indexes of core/model/graflist/colour.h

void VN_winColour(int index); // as views of VN_currentDisplayType show it

// The depth cue by which VN_winColour fades lines; set while a DEPTH view is drawn
extern const VN_DepthCue *vn_drawingDepthCue;

// Sets the colour of a point by its class: 0 to 2 and 4 to 7 selection colours, 3 black, 8 no colour yet, from 9 on
// colour index less 9. Returns 0 if the last call had the same class: then nothing is done, unless `force` is set
int VN_changePointColor(int code, int force);
void vn_pointColoursStart(const VN_GpropsGbl *shared); // call before a draw: sets the palette
