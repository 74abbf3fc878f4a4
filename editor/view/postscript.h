#pragma once

#include <stdint.h>

struct __VN_Grafport;

// Views as PostScript files

void VN_setPostscript();  // options dialog
void VN_postscriptDump(); // asks for a name, writes the highlighted view
void VN_packageDump();    // face outlines of the highlighted orthographic view
int VN_postscriptRefresh(__VN_Grafport *view, const char *path); // one page; 0 not created

// A file for each frame that is drawn, while this is on
extern int32_t vn_psPrevFlag;
void VN_postscriptPreview(int on); // asks for the name that they begin with
void vn_postscriptDumpFrame(int frame);
