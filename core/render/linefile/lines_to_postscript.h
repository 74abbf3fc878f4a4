#pragma once

#include <stdint.h>

#include <string>

// Line files on paper: a page of PostScript for each, all of them one job of the print spooler.

struct vn_LinePrint {
    std::string file;                     // or the base name of a sequence
    std::string include;                  // a PostScript file that goes before each page; empty: none
    std::string printer;                  // empty: the spooler's choice
    float lineWidth = 1;                  // points
    int32_t width = 6;                    // inches, of the drawing
    int32_t x = 0, y = 0;                 // inches, from the middle of the page
    int32_t start = 1, end = 1, step = 1; // start below end: a sequence
    int32_t copies = 1;
    bool isRound = false; // line ends
    bool isLandscape = false;
    bool isMirroredX = false, isMirroredY = false; // X alone where both are on
    bool showsFrame = false, showsName = true;     // below the drawing
    bool hasBox = false;                           // around it
};

int VN_linPrintPostScript(const vn_LinePrint &job); // 0 failed, and told why
