#pragma once

// What a render took: VN_ren.timestat, treestat and memstat say which of it goes into VN_ren.statfile, a text file beside
// the pictures. Without the file nothing is written.

void vn_openStatistics(); // when any of the three is on; all are off when it can't be written
void vn_closeStatistics();

void VN_dtime(const char *label); // time since the last call; null only starts it
void vn_treestatus();             // the cells of the frame's triangles
void vn_reportMemory();           // VN_stats
