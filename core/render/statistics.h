#pragma once

// Time and memory that a render takes. VN_ren.timestat, treestat and memstat say which statistics are written into
// VN_ren.statfile, a text file beside the pictures. Without the file nothing is written.

void vn_openStatistics(); // if any of the three is on; switches all off if the file can't be written
void vn_closeStatistics();

void VN_dtime(const char *label); // writes the time since the last call; null: only starts the clock
void vn_treestatus();             // writes the numbers of the frame's cells
void vn_reportMemory();           // writes VN_stats
