// Draws line files into picture files.

#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/picture/picture.h"
#include "core/render/linefile.h"
#include "core/system/plain_numbers.h"
#include "core/system/process.h"
#include "core/system/text.h"

// ---- The arguments

static constexpr char usage[] = "This standalone program converts Lumacast line files into\n"
                                "Lumacast picture files.\n\n"
                                "The output picture height will be computed automatically according\n"
                                "to its width and the bounding rectangle of the input image.\n\n"
                                "Usage: %s <input> <output> <image width> [-a]\n"
                                "       [-b <red> <green> <blue> [<alpha>]]\n"
                                "       [-f <red> <green> <blue> [<alpha>]]\n"
                                "       [-p <pixel ratio>] [-A]\n"
                                "       [-r <repeat count>] [-s <start frame> <end frame> <step>] [-v]\n\n"
                                "       <input  file> : name of the Lumacast line file (.lin).\n"
                                "       <output file> : name of the Lumacast picture file (.pic).\n"
                                "       <image width> : output picture width in pixels.\n\n"
                                "Options:  a turns on the antialiasing mode.\n"
                                "          A suppresses the creation of an alpha channel.\n"
                                "          b followed by values between 0 and 1 sets the background\n"
                                "            red, green, blue, and alpha intensities (Only the first\n"
                                "            3 values must be entered when the -A option is used).\n"
                                "          f followed by values between 0 and 1 sets the foreground\n"
                                "            red, green, blue, and alpha intensities (Only the first\n"
                                "            3 values must be entered when the -A option is used).\n"
                                "          p sets the pixel ratio (the default pixel ratio is 1).\n"
                                "          r lets you specify how many times each frame should be\n"
                                "            repeated. The default is 1.\n"
                                "          s lets you perform the conversion on a whole sequence\n"
                                "            instead of only one frame.\n"
                                "          v turns on the verbose mode.\n\n";

namespace
{
// The settings of one run. Without -s, the defaults for start, end and step make the loop over the
// frames run exactly once.
struct Conversion {
    const char *program = "", *input = nullptr, *output = nullptr;
    int width = 0, height = 0;
    float background[4] = {0.8f, 0.8f, 0.8f, 1}, foreground[4] = {0, 0, 0, 0}; // red, green, blue and alpha
    float heightFactor = 1; // height / width; also the picture's pixel ratio
    float divisor = 1;      // for horizontal distances from the middle, only without antialiasing
    float reduction = 1;    // size of the drawing in its picture
    int repeat = 1;
    int start = 0, end = 0, step = 1;
    bool isSequence = false, isSmooth = false, hasAlpha = true, isVerbose = false;
};

// Goes through the arguments once. `position` is shared: the functions that read values move it
// on, so the main loop continues behind the values of an option.
class ArgumentReader
{
  public:
    ArgumentReader(int number, const char *const *all) : count(number), arguments(all) {}

    // Returns false if the arguments are refused; prints the reason unless the usage makes it clear
    bool read(Conversion *job)
    {
        const PlainNumbers plainNumbers;
        job->program = count > 0 ? arguments[0] : "lintopic";
        const char *plain[3] = {};
        int nbPlain = 0;
        for (position = 1; position < count; ++position) {
            const char *argument = arguments[position];
            // A lone "-" is a file name, standing for standard input or output, and not an option.
            const bool isPlain = argument[0] != '-' || !argument[1];
            if (!isPlain && !readOption(argument[1], job))
                return false;
            if (!isPlain)
                continue;
            // The third plain argument is the width, for which "-" makes no sense.
            if (nbPlain == 3 || (nbPlain == 2 && argument[0] == '-')) {
                fprintf(stderr, "Too many parameters!\n");
                return false;
            }
            plain[nbPlain++] = argument;
        }

        job->input = plain[0];
        job->output = plain[1];
        // A missing width counts as 0 and is refused below. As the width comes third, passing that
        // check also means that both file names are there.
        const double width = plain[2] ? atof(plain[2]) : 0;
        // This has to wait until all options are read, since -p may follow the width. The 0.5
        // rounds: 640 at a ratio of 0.75 gives 480.5, hence 480 rows.
        const double height = trunc(width) * double(job->heightFactor) + 0.5;
        // Written as a negation so that NaN is refused too. The upper limits let both sizes fit
        // the 16-bit fields of the picture.
        if (!(width >= 15 && width < 32768 && height >= 1 && height < 32768))
            return false;
        job->width = int(width);
        job->height = int(float(job->width) * job->heightFactor + 0.5);
        return true;
    }

  private:
    bool readOption(char letter, Conversion *job)
    {
        // Only the first letter after the dash counts; anything behind it is ignored.
        switch (letter) {
        case 'a':
            job->isSmooth = true;
            return true;
        case 'A':
            job->hasAlpha = false;
            return true;
        case 'v':
            job->isVerbose = true;
            return true;
        case 'b':
            // The number of values depends on whether -A has been seen, so -A must come before -b
            // and -f if these have only three.
            return readColour(job->hasAlpha, job->background);
        case 'f':
            return readColour(job->hasAlpha, job->foreground);
        case 'p':
            // A ratio of 0 needs no check here, because the height then comes out below 1 and is
            // refused.
            return readSize(&job->heightFactor);
        case 'P':
            // Zero is refused, as place() divides by this value.
            return readSize(&job->divisor) && job->divisor > 0;
        case 'R':
            return readReduction(&job->reduction);
        case 'r':
            return readRepeat(&job->repeat);
        case 's':
            // The step must be positive, or the loop over the frames would never get past the end.
            job->isSequence = true;
            return readInteger(&job->start) && readInteger(&job->end) && readInteger(&job->step) &&
                   job->step > 0;
        default:
            fprintf(stderr, "Invalid option -%c\n\n", letter);
            return false;
        }
    }

    bool readNumber(float *value)
    {
        // The next argument is taken whatever it looks like, so a negative number isn't mistaken
        // for an option.
        if (++position >= count)
            return false;
        char *end;
        *value = float(strtod(arguments[position], &end));
        // Refuses text that doesn't start with a number, and also infinity, NaN and numbers too
        // large for a float. Text behind the number is ignored.
        return end != arguments[position] && isfinite(*value);
    }

    // The sign is dropped: -0.5 is read as 0.5.
    bool readSize(float *value)
    {
        const bool isThere = readNumber(value);
        *value = fabsf(*value);
        return isThere;
    }

    bool readInteger(int *value)
    {
        if (++position >= count)
            return false;
        // The value is limited while it is still a long, so narrowing it to int can't change it.
        char *end;
        *value = int(std::clamp<long>(strtol(arguments[position], &end, 10), -(1 << 30), 1 << 30));
        return end != arguments[position];
    }

    bool readColour(bool withAlpha, float (&colour)[4])
    {
        for (int i = 0; i < 3 + withAlpha; ++i) {
            if (!readSize(&colour[i]))
                return false;
            // Together with the dropped sign this keeps intensities from 0 to 1, so 255 times the
            // value fits a byte.
            colour[i] = std::min(colour[i], 1.0f);
        }
        return true;
    }

    bool readReduction(float *value)
    {
        if (!readNumber(value))
            return false;
        if (*value > 0 && *value < 1)
            return true;
        fprintf(stderr, "reduce factor must > 0 and < 1\n");
        return false;
    }

    bool readRepeat(int *value)
    {
        if (!readInteger(value))
            return false;
        if (*value < 0)
            fprintf(stderr, "%d is an invalid repeat value.\n", *value);
        // Zero is accepted: the frame is then read and drawn, but no picture is written.
        return *value >= 0;
    }

    const int count;
    const char *const *const arguments;
    int position = 0;
};

// ---- The picture

struct Pixel {
    int64_t column, row;
    bool operator==(const Pixel &other) const = default;
};

// The pixels of one picture, stored as separate planes of `size` bytes for red, green, blue and,
// if wanted, alpha. It keeps a reference to the settings, which must outlive it. One canvas serves
// all frames of a run.
class Canvas
{
  public:
    explicit Canvas(const Conversion &from)
        : job(from), size(size_t(from.width) * size_t(from.height)), nbPlanes(3 + from.hasAlpha),
          bytes(size * size_t(nbPlanes))
    {
    }

    void draw(const vn_LineDrawing &lines)
    {
        // Wipes the previous frame, since the canvas is reused.
        for (int i = 0; i < nbPlanes; ++i)
            std::fill_n(plane(i), size, uint8_t(255 * job.background[i]));

        if (!place(lines.bounds))
            return;
        lines.eachPolyline([this](const VN_Fcoor2D *points, int count) {
            // A single sum tests all four coordinates, because infinity and NaN carry through an
            // addition. Converting such values to integers would be undefined.
            for (int i = 1; i < count; ++i)
                if (isfinite(points[i - 1].x + points[i - 1].y + points[i].x + points[i].y))
                    drawLine(pixelAt(points[i - 1]), pixelAt(points[i]));
        });
    }

    VN_Picture picture()
    {
        // The result points into `bytes`, so it can be used only as long as the canvas exists.
        return {int16_t(job.width),
                int16_t(job.height),
                job.heightFactor,
                VN_FIELD_BOTH,
                /*renderMark=*/0,
                plane(0),
                plane(1),
                plane(2),
                job.hasAlpha ? plane(3) : nullptr};
    }

  private:
    uint8_t *plane(int number) { return bytes.data() + size * size_t(number); }

    bool place(const VN_FbndChunk &bounds) // false: the bounds have no area
    {
        // Columns run from 0 to width - 1, so the middle of 640 columns is 319.5.
        centre = {float(job.width - 1) / 2, float(job.height - 1) / 2};
        // Only the extent of the bounds counts, and the origin of the drawing lands in the middle
        // of the picture. With x from -2 to 2 and 640 columns the scale is 159.75, so -2 falls on
        // column 0 and 2 on column 639.
        scale.x = centre.x / ((bounds.xmax - bounds.xmin) / 2) * job.reduction;
        scale.y = centre.y / ((bounds.ymax - bounds.ymin) / 2) * job.reduction;
        if (!job.isSmooth)
            scale.x /= job.divisor;
        // Bounds without width or height make a scale infinite or NaN; the picture then shows just
        // the background.
        return isfinite(scale.x + scale.y);
    }

    // Points far outside the picture are limited, so that integers can hold lines from there.
    Pixel pixelAt(const VN_Fcoor2D &point) const
    {
        constexpr float limit = 1 << 28;
        const float x = point.x * scale.x + centre.x, y = point.y * scale.y + centre.y;
        // Rows count against the y axis: of 480 rows, the highest point of the drawing gets row 0
        // and the lowest row 479.
        return {int64_t(std::clamp(x, -limit, limit)),
                job.height - 1 - int64_t(std::clamp(y, -limit, limit))};
    }

    void drawLine(const Pixel &from, const Pixel &to)
    {
        const int64_t across = to.column - from.column, down = to.row - from.row;
        const bool isFlat = std::abs(across) >= std::abs(down);
        // A line within one pixel is painted as a dot. It has to be caught here, because walk()
        // divides by the length.
        if (from == to)
            blend(from, /*fraction=*/1);
        else if (isFlat)
            walk(from.column, across, from.row, down, job.width,
                 [this](int64_t column, int64_t row, double fraction) {
                     blend({column, row}, fraction);
                 });
        else
            walk(from.row, down, from.column, across, job.height,
                 [this](int64_t row, int64_t column, double fraction) {
                     // For steep lines rows and columns trade places, and they are swapped back
                     // here before painting.
                     blend({column, row}, fraction);
                 });
    }

    // Visits the pixels of a line along its longer direction, as far as they are in the picture
    template <class Paint>
    void walk(int64_t start, int64_t run, int64_t sideStart, int64_t rise, int size, Paint paint) const
    {
        const int64_t length = std::abs(run), step = run < 0 ? -1 : 1;
        // `before` is the number of steps until the line enters the picture, `after` the last step
        // inside it. With 640 columns, a line that starts at -10 and runs right has 10 and 649;
        // one that starts at 700 and runs left has 61 and 700. Steps outside are never visited, so
        // even a very long line costs no more than the picture's size.
        const int64_t before = step > 0 ? -start : start - (size - 1),
                      after = step > 0 ? size - 1 - start : start;
        // Without antialiasing the end pixel is left out; the next line of the polyline starts
        // there.
        const int64_t first = std::max<int64_t>(before, 0),
                      last = std::min(after, job.isSmooth ? length : length - 1);
        for (int64_t i = first; i <= last; ++i)
            if (job.isSmooth)
                paintColumn(start + step * i, double(sideStart) + double(rise) * double(i) / double(length),
                            double(std::abs(rise)) / double(length), paint);
            else
                paint(start + step * i,
                      sideStart + (rise < 0 ? -1 : 1) * ((2 * std::abs(rise) * i + length) / (2 * length)),
                      1);
    }

    // Draws one column of a line that is a pixel wide, with the part of each pixel that the line covers.
    template <class Paint>
    static void paintColumn(int64_t column, double middle, double slope, Paint paint)
    {
        // Half the thickness measured along the column, which grows with the slope: 0.5 for a
        // level line, about 0.71 at 45 degrees.
        const double half = 0.5 * sqrt(1 + slope * slope);
        // Pixel i reaches from i to i + 1 here, so 0.5 moves the line to the middle of its pixel.
        // A level line at 5 covers 5 to 6, which is all of pixel 5 and nothing of pixel 6.
        const double low = middle + 0.5 - half, high = middle + 0.5 + half;
        // The edges rise or fall by half the slope within the column, so the range is widened by
        // that much. The covered part is the area below the upper edge less the area below the
        // lower one.
        for (int64_t i = int64_t(floor(low - slope / 2)); i <= int64_t(floor(high + slope / 2)); ++i)
            paint(column, i, areaBelow(high - double(i), slope) - areaBelow(low - double(i), slope));
    }

    // The part of a pixel below a slanted line; `height` is that of the line in the middle of the pixel
    static double areaBelow(double height, double slope)
    {
        // For a level line the height is the area, and the formula below would divide by almost
        // nothing.
        if (slope < 1e-9)
            return std::clamp(height, 0.0, 1.0);
        // The integral of the height limited to 0 to 1. Its difference between the two sides of
        // the pixel, divided by the slope, is the mean height. For height 0.5 and slope 1 that is
        // 0.5 - 0, so half the pixel is covered.
        const auto sum = [](double h) { return h <= 0 ? 0 : h < 1 ? h * h / 2 : h - 0.5; };
        return (sum(height + slope / 2) - sum(height - slope / 2)) / slope;
    }

    void blend(const Pixel &pixel, double fraction)
    {
        // walk() limits only the longer direction, so a line can still leave the picture sideways.
        if (pixel.column < 0 || pixel.column >= job.width || pixel.row < 0 || pixel.row >= job.height)
            return;
        const size_t offset = size_t(pixel.row) * size_t(job.width) + size_t(pixel.column);
        for (int i = 0; i < nbPlanes; ++i) {
            uint8_t &value = plane(i)[offset];
            // A fraction of 1 replaces the old value completely. At 0.5, black over 204 gives 102.
            // Alpha is mixed in the same way as the colours.
            value = uint8_t(value * (1 - fraction) + trunc(255 * double(job.foreground[i]) * fraction));
        }
    }

    const Conversion &job;
    const size_t size;
    const int nbPlanes;
    std::vector<uint8_t> bytes;
    VN_Fcoor2D centre = {}, scale = {};
};
} // namespace

// ---- Frames

static std::string numbered(const char *name, int64_t number)
{
    return std::string(name) + "." + std::to_string(number);
}

static bool writePicture(const Conversion &job, const std::string &input, const std::string &output,
                         Canvas *canvas)
{
    if (job.isVerbose)
        fprintf(stderr, "%s %s %s  width = %d  height = %d  pixel ratio = %6f\n", job.program, input.c_str(),
                output.c_str(), job.width, job.height, double(job.heightFactor));

    const std::string name = VN_shortName(input.c_str());
    // The limit on the name keeps the comment to at most 75 characters.
    const std::string comment = name.size() < 40 ? "Picture created from the line file " + name + "\n"
                                                 : "Picture created from a line file\n";
    VN_Picture picture = canvas->picture();
    if (VN_pictureWrite(output.c_str(), &picture, comment.c_str()))
        return true;
    fprintf(stderr, "Unable to open the image file %s!\n", output.c_str());
    return false;
}

static bool convertFrame(const Conversion &job, int frame, int64_t index, Canvas *canvas)
{
    const std::string input = job.isSequence ? numbered(job.input, frame) : job.input;
    vn_LineDrawing lines;
    if (!vn_linRead(input.c_str(), &lines))
        return false;

    canvas->draw(lines);
    // The lines are read and drawn once, and the same canvas is written for each repetition.
    for (int i = 0; i < job.repeat; ++i) {
        // Repeated frames are spread over consecutive output numbers. With start 10, step 5 and
        // two repetitions, frame 10 becomes pictures 10 and 15, and frame 15 becomes 20 and 25. A
        // single frame that is repeated is numbered from 1.
        const std::string output = job.isSequence
                                       ? numbered(job.output, (index * job.repeat + i) * job.step + job.start)
                                   : job.repeat > 1 ? numbered(job.output, i + 1)
                                                    : job.output;
        if (!writePicture(job, input, output, canvas))
            return false;
    }
    return true;
}

int lintopic(int count, const char *const *arguments)
{
    VN_standaloneRenderer = 1;
    Conversion job;
    // Refused arguments end the run before any file is opened.
    if (!ArgumentReader(count, arguments).read(&job)) {
        fprintf(stderr, usage, job.program);
        return -1;
    }

    Canvas canvas(job);
    int64_t index = 0;
    // The first failure ends the run, and pictures written before it remain. If the start lies
    // beyond the end, nothing is converted and the result is still 0.
    for (int frame = job.start; frame <= job.end; frame += job.step)
        if (!convertFrame(job, frame, index++, &canvas))
            return -1;
    return 0;
}
