#pragma once

// Drawings of a scene: all its edges as wire, or without what its surfaces hide. They go to line files (linefile.h), and
// hidden lines to the screen too.

// The current scene as VN_defaultControl's render camera or, with a screen, the highlighted view sees it. File null: only
// to the screen. display 1: to the screen too; wait 1: until a mouse button is pressed; allEdges 1: the edges inside smooth
// surfaces too. 0 no view, the file isn't whole, or the user stopped it: an older file stays
int VN_hiddenRefresh(const char *file, int display, int wait, int allEdges);

// VN_defaultControl's frames, each into a file of its own. 0: some are missing, which was told
int VN_sequenceHiddenLine(int allEdges);
int VN_sequenceWireFrame();
