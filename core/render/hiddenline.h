#pragma once

// Line drawings of a scene: all its edges as a wireframe, or only the edges that no surface hides. They are written to
// line files (linefile.h); hidden-line drawings can be shown on the screen, too.

// Draws the current scene from VN_defaultControl's render camera or, with a screen, from the highlighted view. A null
// file: only on the screen. display 1: also on the screen; wait 1: until a mouse button is pressed; allEdges 1: also
// the edges inside smooth surfaces. Returns 0 if there is no view, the file is incomplete, or the user stopped it: an
// older file stays
int VN_hiddenRefresh(const char *file, int display, int wait, int allEdges);

// Write VN_defaultControl's frames, each into its own file. 0: some are missing, and the user was told
int VN_sequenceHiddenLine(int allEdges);
int VN_sequenceWireFrame();
