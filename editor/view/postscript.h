#pragma once

#include <stdint.h>

struct __VN_Grafport;

// Output of views to PostScript files

void VN_setPostscript();  // opens the options dialog
void VN_postscriptDump(); // asks for a name, writes the highlighted view
void VN_packageDump();    // writes the face outlines of the highlighted orthographic view
int VN_postscriptRefresh(__VN_Grafport *view, const char *path); // writes one page; 0: can't create the file

// 1: writes a file for each frame that is drawn
extern int32_t vn_psPrevFlag;
void VN_postscriptPreview(int on); // asks for the first part of the file names
void vn_postscriptDumpFrame(int frame);
