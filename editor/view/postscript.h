#pragma once

#include <stdint.h>

struct __VN_Grafport;

// Views as PostScript files: one page, or one a frame.

void VN_setPostscript();  // options dialog
void VN_postscriptDump(); // asks for a name, writes the highlighted view
void VN_packageDump();    // face outlines of the highlighted orthographic view
int VN_postscriptRefresh(__VN_Grafport *view, const char *path); // one page; 0 not created
void VN_postscriptPreview(int on);      // one file a frame; on asks for the base name
void vn_postscriptDumpFrame(int frame); // only while vn_psPrevFlag is 1

extern int32_t vn_psPrevFlag;      // write every refreshed frame as PostScript
