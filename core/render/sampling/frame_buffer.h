#pragma once

// The picture on the screen while it is rendered. VN_ren.fborgx, fborgy tell where its lower left pixel stands

void VN_fbWrite(int line); // the output row, as that line of the picture

// Labels 30 pixels above y: "frame n", and for its field 1 or 2 "frame n.1"
void VN_showframe(int frame, int y);
void VN_showfield(int frame, int field, int y);
