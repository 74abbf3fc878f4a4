#pragma once

#include <vector>

#include "core/render/hiddenline/visible_lines.h"
#include "core/system/vector.h"

struct __VN_Grafport;

// Line drawings of a scene: all its edges as a wireframe, or only the edges that no surface hides. They are written to
// line files (linefile.h); the editor shows hidden-line drawings on the screen, too (editor/render/hidden_lines.h).

// Write VN_defaultControl's frames, each into its own file. 0: some are missing, and the user was told
int VN_sequenceHiddenLine(int allEdges); // 1: also the edges inside smooth surfaces
int VN_sequenceWireFrame();

// ---- One frame without hidden lines

struct vn_LinesInSight {
    VN_Vector half; // the drawing covers -x to x and -y to y; the larger of the two is 1
    std::vector<vn_VisibleLine> lines;
    bool hasEdges; // of the scene, whether they are visible or not
};

// The highlighted view, else the one that fills the screen, else one in perspective. Null: none shows the scene, and
// the user was told
__VN_Grafport *vn_viewOfLines();

// Finds the lines of the current scene from the view's camera, or without a screen (null) from VN_defaultControl's
// render camera. False: there is no camera, or the user has stopped it
bool vn_findLinesInSight(__VN_Grafport *view, bool allEdges, vn_LinesInSight *linesInSight);

// False: the file is incomplete, and an older one stays
bool vn_writeLinesInSight(const char *file, const vn_LinesInSight &linesInSight);
