#pragma once

#include <stdint.h>

#include <string>

// Writes the picture file of a frame or field, line by line. The file counts as unfinished until a mark is set at the
// end, so that a later render can continue a stopped one. There is one file at a time; errors end the render
// (vn_fatal).

// The path of the frame in VN_ren with a suffix: "pic", or that of another file for the same frame
std::string vn_framePath(const char *suffix);

// What happens if several renders share the work, and another one has the frame already
enum vn_TakenFrame : int { VN_RENDER_ANYWAY, VN_SKIP_TAKEN_FRAME };

// Opens the file. `jump` is a vn_TakenFrame; returns 0 if the frame is skipped
int vn_rleInit(int jump);
void VN_rleWrite(int line, int width, const uint8_t *r, const uint8_t *g, const uint8_t *b, const uint8_t *a);

enum vn_FileMark : int { VN_FILE_UNFINISHED, VN_FILE_COMPLETE };
enum vn_FileIcon : int { VN_WITHOUT_ICON, VN_WITH_ICON };

// Closes the file, if one is open, with or without the mark, and with or without a small picture for file lists
void VN_rleClose(int complete, int icon);
