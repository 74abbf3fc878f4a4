#pragma once

// The picture on the screen while it is rendered. VN_ren.fborgx, fborgy tell where its lower left pixel stands

void VN_fbWrite(int line); // the output row, as that line of the picture

// A label for the frame, or for its field 1 or 2, 30 pixels above y; the first one is in render_window.h
void VN_showfield(int frame, int field, int y);
