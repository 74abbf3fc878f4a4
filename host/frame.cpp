/*
 * Extends what a tool has rendered, often just a part of the frame, to the full frame: the picture
 * in memory, and the depths in a file. The depth file doesn't say which part it covers, so
 * moveDepths() works that out again from the tool. The tool's wanted part must therefore not
 * change between the two calls.
 */
#include "host/frame.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <vector>

#include "core/picture/sample_colour.h"
#include "core/system/binary_file.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "host/job.h"
#include "platform/hostkit/tool.h"

// Converts fractions of the frame to pixels: 0.25 to 0.75 of a width of 1280 is 320 to 960. A part
// that rounds to no pixels, such as 0.5 to 0.5001, stands for the whole frame.
static DK_IRect2 partOf(const DK_IRect2 &fullRect, const DK_Tool::Part &part)
{
    const auto pixelAt = [](float fraction, int size) {
        return static_cast<int>(std::lround(std::clamp(fraction, 0.0f, 1.0f) * static_cast<float>(size)));
    };
    const DK_IRect2 wanted({pixelAt(part.left, fullRect.max.x), pixelAt(part.bottom, fullRect.max.y)},
                           {pixelAt(part.right, fullRect.max.x), pixelAt(part.top, fullRect.max.y)});
    return wanted.width() && wanted.height() ? wanted : fullRect;
}

DK_Image renderFrame(DK_Tool &tool, float time)
{
    const DK_IRect2 fullRect = tool.defaultRect(time);
    DK_IRect2 part = partOf(fullRect, tool.wantedPart);
    DK_Image image(part);
    if (tool.render(time, image, part) == 0 || !image.isFilled())
        return {};
    if (image.getRect() == fullRect)
        return image;

    DK_Image frame(fullRect);
    frame.copyRect(image.getRect().min, image, image.getRect());
    return frame;
}

// Pixels outside the part keep vn_noDistance, as do all of them if the file can't be opened.
static std::vector<float> readDepths(const std::string &path, const DK_IRect2 &fullRect,
                                     const DK_IRect2 &part)
{
    const size_t width = fullRect.width();
    std::vector<float> depths(width * fullRect.height(), vn_noDistance);
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path.c_str()), fclose);
    if (!file)
        return depths;

    BinaryReader reader{file.get()};
    // Rows of the file run from the top, those of the rectangles from the bottom. In a height of
    // 720, a part from 0 to 180 fills rows 540 to 719.
    for (int y = fullRect.max.y - part.max.y; y < fullRect.max.y - part.min.y; y++)
        reader.read(&depths[y * width + part.min.x], part.width());
    return depths;
}

std::string moveDepths(DK_Tool &tool, float time, const std::string &target)
{
    const std::string path = tool.depthsFile();
    if (path.empty())
        return "";

    // The file contains the depths of the rendered part or, from the external ray tracer, those of the whole frame.
    const DK_IRect2 fullRect = tool.defaultRect(time);
    // Keeps file_size() from throwing. The size it returns on failure doesn't match, so the file
    // is then not taken for a whole frame.
    std::error_code unreadable;
    const bool hasWholeFrame =
        std::filesystem::file_size(path, unreadable) == sizeof(float) * fullRect.width() * fullRect.height();
    // Renaming fails between file systems, for example; the depths are then copied like those of a
    // part.
    if (hasWholeFrame && rename(path.c_str(), target.c_str()) == 0)
        return target;

    const std::vector<float> depths =
        readDepths(path, fullRect, hasWholeFrame ? fullRect : partOf(fullRect, tool.wantedPart));
    NewFile file(target.c_str());
    if (file.file())
        BinaryWriter{file.file()}.write(depths.data(), depths.size());
    if (!file.keep())
        throw Failure(target + " can't be written: " + strerror(errno) + ".");
    // Comes after keep(), so that a failed write leaves the tool's file in place.
    unlink(path.c_str());
    return target;
}
