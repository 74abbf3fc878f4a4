/*
 * Holds the time settings of the scene and converts them, and the colour and display state of
 * elements, to and from scene text. Numbers are read through readNumber, which takes the next
 * token from the shared buffer VN_dbInToken, so readers must ask for them in the order in which
 * the writers print them. While a model is merged, its settings are parsed completely, but only
 * its range of frames has an effect.
 */
#include "core/database/playctrl.h"

#include <string.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/database/scenefile.h"
#include "core/database/shown_moment.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/tokens.h"

int32_t VN_frameStart = 1, VN_frameEnd = 100, VN_frameCurrent = 1, VN_frameStep = 1, VN_framePause;
float VN_frameRate = 30, VN_framePart;
int32_t VN_stepAdaptive;
int32_t VN_playBackRun;
int32_t VN_playBoxMode;

const char VN_sp3Token[4] = "   ", VN_sp6Token[7] = "      ";

void VN_dbWritePlayControlInfo(FILE *file)
{
    // Seven significant digits keep a rate such as 29.97 short, and to_chars prints a point in
    // every locale. It adds no terminator, so one byte is reserved and the 0 is set where the text
    // ends.
    char rate[32];
    *std::to_chars(rate, rate + sizeof rate - 1, VN_frameRate, std::chars_format::general, 7).ptr = 0;

    fprintf(file, "%s PLAYCTRL \n", VN_sp3Token);
    fprintf(file, "%s FRAME %d %d %d %d \n", VN_sp6Token, VN_frameStart, VN_frameEnd, VN_frameCurrent,
            VN_frameStep);
    fprintf(file, "%s PAUSE %d \n", VN_sp6Token, VN_framePause);
    fprintf(file, "%s RATE %s \n", VN_sp6Token, rate);
    fprintf(file, "%s EndOfPLAYCTRL \n", VN_sp3Token);
}

// Reads a number from the next token. The value doesn't change at the end of the file, or if the token is no number.
template <class T>
static void readNumber(FILE *file, T *value)
{
    VN_fileTokenRead(file);
    // Parsing stops at the first character that doesn't fit, so "12.5" gives 12 for an integer. A
    // number too large for the type leaves the value alone.
    std::from_chars(VN_dbInToken, VN_dbInToken + strlen(VN_dbInToken), *value);
}

static void readFrames(FILE *file, bool isMerging)
{
    // Starts from the present values, so a missing number keeps its setting. All four are read
    // even for a merge, or the rest would be left for the caller's loop.
    int32_t start = VN_frameStart, end = VN_frameEnd, current = VN_frameCurrent, step = VN_frameStep;
    for (int32_t *number : {&start, &end, &current, &step})
        readNumber(file, number);

    if (isMerging) {
        // Merging frames 50 to 240 into 1 to 100 gives 1 to 240; the current frame and the step
        // stay.
        VN_frameStart = std::min(VN_frameStart, start);
        VN_frameEnd = std::max(VN_frameEnd, end);
        return;
    }
    VN_frameStart = start;
    VN_frameEnd = end;
    VN_frameCurrent = current;
    VN_frameStep = step;
    VN_stepAdaptive = step == 0;
}

void VN_dbReadPlayControlInfo(FILE *file)
{
    const bool isMerging = VN_cusReadingAnimModel() != 0;
    int32_t pause = VN_framePause;
    float rate = VN_frameRate;
    // Unknown keywords and their numbers are skipped token by token.
    while (VN_fileTokenRead(file) && strcmp(VN_dbInToken, "EndOfPLAYCTRL") != 0) {
        if (strcmp(VN_dbInToken, "FRAME") == 0)
            readFrames(file, isMerging);
        else if (strcmp(VN_dbInToken, "PAUSE") == 0)
            readNumber(file, &pause);
        else if (strcmp(VN_dbInToken, "RATE") == 0)
            readNumber(file, &rate);
    }
    if (isMerging)
        return;
    VN_framePause = pause;
    if (std::isfinite(rate) && rate > 0) // otherwise no time could be computed
        VN_frameRate = rate;
}

void VN_dbWriteElementWireColor(__VN_Elem *elem, FILE *file)
{
    const int16_t colour = int16_t(elem->colour);
    // The index comes first and the palette second, as VN_dbReadElementWireColor expects.
    if (colour != VN_grafnodeDefColor())
        fprintf(file, "WIRECOL %d %d ", VN_mapWireToIndexColour(colour, /*givesIndex=*/1),
                VN_mapWireToIndexColour(colour, /*givesIndex=*/0));
}

int VN_dbReadElementWireColor(__VN_Elem *elem, FILE *file)
{
    // A number that can't be read counts as 0 here, instead of keeping the element's colour.
    int16_t index = 0, palette = 0;
    readNumber(file, &index);
    readNumber(file, &palette);
    elem->colour = VN_mapIndexToWireColour(index, palette);
    return elem->colour;
}

void VN_dbWriteElementDisplay(__VN_Elem *elem, FILE *file)
{
    // One state that differs is enough to write both, since the reader takes two numbers.
    if (elem->selState != VN_SELECTED_NOT || elem->dispState != VN_SHOW_VISIBLE)
        fprintf(file, "DISPLAY %d %d ", elem->selState, elem->dispState);
}

void VN_dbReadElementDisplay(__VN_Elem *elem, FILE *file)
{
    readNumber(file, &elem->selState);
    readNumber(file, &elem->dispState);
}
