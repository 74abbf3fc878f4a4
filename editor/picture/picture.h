#pragma once

// Small ones for lists of files: file_icon.h

void vn_fileShow(const char *path, int pixelRatio); // whole screen until a click

// path: one picture of it; cut in a copy
void vn_sequenceShow(const char *path, int endFrame, int pixelRatio);
