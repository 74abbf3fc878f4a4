#pragma once

#include <array>
#include <optional>
#include <string>

#include "editor/devices/video_device/film_recorder.h"

// Pictures that go on film, one exposure after the other

struct vn_FilmJob {
    std::string name;                  // of the picture; of a sequence without the numbers
    int first = 1, last = 1, step = 1; // one picture, whose name is whole, when first and last are the same
    int copies = 1;                    // exposures of each

    // Where it lies on the raster, in its lines
    int resolution = 2; // of the raster: 2, 4 or 8 times 1024 lines
    bool isCentred = false;
    int x = 0, y = 0;
    float zoom = 1, blur = 1;
    bool isDoubled = false; // each pixel becomes four
    bool isFitted = false;  // centred and as large as the raster, whatever the others say

    float gamma = 1;
    int table = FilmRecorder::TABLE_DEFAULT;
    std::string tableFile; // in place of that
    bool isCalibrated = true;
    std::optional<std::array<int, 4>> calibration; // numbers of sets to use, instead of that

    bool isFast = true; // all colours in memory at once
    bool isShown = false, isVerbose = false;
};

std::string vn_filmFault(const vn_FilmJob &job); // what can't be done; "" when all can

// Both begin with the recorder's settings. The user stops between two exposures, with a button of the mouse. False: not all
// was done, which the status line has told
bool vn_filmExpose(const vn_FilmJob &job);
bool vn_filmMove(const vn_FilmJob &job, int frames); // below 0: back
