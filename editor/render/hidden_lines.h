#pragma once

// Draws the current scene without hidden lines (core/render/hiddenline.h), as seen from the highlighted view. A null
// file: only on the screen. display 1: also on the screen; wait 1: until a mouse button is pressed; allEdges 1: also
// the edges inside smooth surfaces. Returns 0 if there is no view, the file is incomplete, or the user stopped it: an
// older file stays
int VN_hiddenRefresh(const char *file, int display, int wait, int allEdges);

// Draws VN_defaultControl's frames, into files or on the screen or both. False: some are missing, and the user was told
bool vn_drawHiddenLineSequence(bool allEdges);
