#pragma once

#include <stdint.h>

#include <string>

// Prints line files: each becomes a page of PostScript, and all pages are one job of the print spooler.

struct vn_LinePrint {
    std::string file;                     // or the first part of a sequence's names
    std::string include;                  // a PostScript file that is inserted before each page; empty: none
    std::string printer;                  // empty: the spooler's default
    float lineWidth = 1;                  // points
    int32_t width = 6;                    // of the drawing, in inches
    int32_t x = 0, y = 0;                 // from the middle of the page, in inches
    int32_t start = 1, end = 1, step = 1; // start below end: a sequence
    int32_t copies = 1;
    bool isRound = false; // the ends of lines are round
    bool isLandscape = false;
    bool isMirroredX = false, isMirroredY = false; // if both are set, only X is mirrored
    bool showsFrame = false, showsName = true;     // texts below the drawing
    bool hasBox = false;                           // a box around the drawing
};

int VN_linPrintPostScript(const vn_LinePrint &job); // 0: it failed, and the user was told why
