#pragma once

#include <stdint.h>

#include <string>

// Writes the picture file of a frame or field, line by line. The file counts as unfinished until a mark is set at the
// end, so that a later render can continue a stopped one. There is one file at a time; errors end the render
// (vn_fatal).

// The path of the frame in VN_ren with a suffix: "pic", or that of another file for the same frame
std::string vn_framePath(const char *suffix);

// Opens the file. With jump 1, for several renders that share the work, returns 0 if another render has this frame
int vn_rleInit(int jump);
void VN_rleWrite(int line, int width, const uint8_t *r, const uint8_t *g, const uint8_t *b, const uint8_t *a);

// Closes the file, if one is open. complete 1 sets the mark, icon 1 adds a small picture for file lists
void VN_rleClose(int complete, int icon);
