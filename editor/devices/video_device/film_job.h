#pragma once

#include <array>
#include <optional>
#include <string>

#include "editor/devices/video_device/film_recorder.h"

// Pictures to be exposed on film, one after the other

struct vn_FilmJob {
    std::string name;                  // of the picture; for a sequence, without the numbers
    int first = 1, last = 1, step = 1; // first == last: a single picture, with its whole name
    int copies = 1;                    // exposures of each picture

    // Place of the picture on the raster, in lines of the raster
    int resolution = 2; // number of lines of the raster: 2, 4 or 8 times 1024
    bool isCentred = false;
    int x = 0, y = 0;
    float zoom = 1, blur = 1;
    bool isDoubled = false; // doubles width and height
    bool isFitted = false;  // centred and enlarged to the whole raster; the settings above are ignored

    float gamma = 1;
    int table = FilmRecorder::TABLE_DEFAULT;
    std::string tableFile; // used instead of `table`
    bool isCalibrated = true;
    std::optional<std::array<int, 4>> calibration; // numbers of sets, instead of a new one

    bool isFast = true; // reads all colours of a picture into memory at once
    bool isShown = false, isVerbose = false;
};

std::string vn_filmFault(const vn_FilmJob &job); // returns why the job can't be done; "": it can

// Both functions set up the recorder first. The user can stop between two exposures with a mouse button. Return false
// if not all was done, with the reason on the status line
bool vn_filmExpose(const vn_FilmJob &job);
bool vn_filmMove(const vn_FilmJob &job, int frames); // below 0: back
