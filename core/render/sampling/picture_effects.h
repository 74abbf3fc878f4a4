#pragma once

#include <string>
#include <vector>

// Custom effects that work on pictures need complete ones. If the scene has such effects, finished lines are collected,
// and written to the file and the screen after the effects.

void vn_beginPicture();            // call it before the first line of a frame or field
bool vn_gathersPicture();          // whether there are such effects
void vn_gatherLine(int count);     // adds the output row of VN_database
void vn_finishPicture(float time); // call it after the last line

// Pictures that were not made by the built-in renderer. Effects change their files, and get no depths
struct vn_FinishedPicture {
    std::string path;
    float time; // of the scene, in seconds
};
void vn_applyEffectsToFiles(const std::vector<vn_FinishedPicture> &pictures);
void vn_applyEffectsToFile(const char *path, int frame);
