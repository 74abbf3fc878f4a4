#pragma once

#include <stdint.h>

#include <string>

// The picture file of a frame or field, written line by line. Until its completion mark is set it counts as unfinished:
// a later render can go on where this one was stopped. One at a time; failures end the render (vn_fatal).

// The path of the frame in VN_ren: suffix "pic", or of what lies beside it
std::string vn_framePath(const char *suffix);

// 0: another render has this frame. That is only asked with jump 1, when several share the work
int vn_rleInit(int jump);
void VN_rleWrite(int line, int width, const uint8_t *r, const uint8_t *g, const uint8_t *b, const uint8_t *a);

// complete 1 sets the mark, icon 1 adds a small picture for file lists. Nothing when none is open
void VN_rleClose(int complete, int icon);
