#pragma once

#include <string>
#include <vector>

// Custom effects that work on pictures need a whole one. While the scene has such effects, finished lines are gathered, and
// go to the file and the screen together, after them.

void vn_beginPicture();            // before the first line of a frame or field
bool vn_gathersPicture();          // there are such effects
void vn_gatherLine(int count);     // the output row of VN_database
void vn_finishPicture(float time); // after the last line

// Pictures that something else than the built-in render has made. Effects change them in their files, without depths
struct vn_FinishedPicture {
    std::string path;
    float time; // of the scene, in seconds
};
void vn_workOnPictureFiles(const std::vector<vn_FinishedPicture> &pictures);
void vn_workOnPictureFile(const char *path, int frame);
