// A stand-in for the preview library of the external ray tracer: draws the shader ball in the diffuse colour of its
// material, in blocks that become finer.
//
//     VN_MI_PREVIEW=/path/to/flatPreview.so

#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <string>

// What the library tells the program about the preview
enum State : int { STARTING = 1, RENDERING, RENDERED };

static int (*tellState)(int state) = nullptr; // returns 1 if the preview is to stop
// Atomic, so that an abort from another thread reaches the loop in drawBall().
static std::atomic<bool> isAborted = false;

// write() may accept just a part, so the rest is sent again from there. An error ends the attempt
// silently.
static void writeAll(int to, const void *bytes, size_t size)
{
    for (const char *next = static_cast<const char *>(bytes); size > 0;) {
        const ssize_t put = write(to, next, size);
        if (put <= 0)
            return;
        next += put;
        size -= size_t(put);
    }
}

static void drawBall(int to, int width, int height, const double *colour)
{
    isAborted = false;
    tellState(STARTING);
    // Each pass covers the whole picture. At a width of 128 the rows have 16, 32 and then 128
    // blocks.
    for (const int size : {8, 4, 1})
        for (int y = 0; y < height && !isAborted; y += size) {
            std::string row;
            for (int x = 0; x < width; x += size) {
                // Maps the picture to -1 to 1. What is left of 1 is the squared depth of a unit
                // sphere: its root shades the ball, and negative values lie outside and become
                // black.
                const double right = 2.0 * x / width - 1, up = 2.0 * y / height - 1, left = 1 - right * right - up * up;
                for (int i = 0; i < 3; ++i)
                    row += char(left > 0 ? 255 * std::clamp(colour[i] * std::sqrt(left), 0.0, 1.0) : 0);
                row += char(255);
            }
            // Tells the reader how many blocks follow: 16 blocks have the last index 15.
            const int32_t header[] = {size, 0, y, int32_t(row.size() / 4) - 1, y};
            writeAll(to, header, sizeof header);
            writeAll(to, row.data(), row.size());
            if (tellState(RENDERING))
                return;
        }
    tellState(RENDERED);
}

extern "C" {

// Must be called before a render line arrives, since drawBall() calls the function.
void mi_register_preview_function(const char *name, void *function)
{
    if (strcmp(name, "vn_interrupt_checkflag") == 0)
        tellState = reinterpret_cast<int (*)(int)>(function);
}

void mi_preview_render_abort()
{
    isAborted = true;
}

void mi_start_preview(int sceneEnd)
{
    // Closing the duplicate leaves the caller's descriptor open.
    FILE *text = fdopen(dup(sceneEnd), "r");
    int picture = -1, width = 128, height = 128;
    double colour[3] = {1, 1, 1};
    char *line = nullptr;
    size_t capacity = 0;
    while (text && getline(&line, &capacity, text) > 0) {
        // A line that doesn't match changes nothing, so values hold until "render" uses them.
        sscanf(line, "output pipeline %d", &picture);
        sscanf(line, "resolution %d %d", &width, &height);
        sscanf(line, " \"diffuse\" %lf %lf %lf", &colour[0], &colour[1], &colour[2]);
        if (strncmp(line, "render", 6) == 0)
            drawBall(picture, width, height, colour);
    }
    free(line);
    if (text)
        fclose(text);
}
}
