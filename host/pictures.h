#pragma once

#include <deque>
#include <functional>
#include <future>
#include <string>

#include "platform/hostkit/image.h"

// Reading, writing and converting picture files

// Reads a picture in any supported format, with the colours as they are in the file. Throws Failure if it can't be
// read.
DK_Image readPicture(const std::string &path);

// Returns whether the path stands for a sequence: #### in the file name is replaced by the frame's number, unless a
// file with this very name exists. Frames outside the sequence use its first or last picture.
bool isSequence(const std::string &path);
std::string pictureOfFrame(const std::string &path, int frame); // for a single picture, returns `path`

// Returns a warning for the user if some of these frames have no picture of their own, otherwise "".
std::string warningOfMissingFrames(const std::string &path, int firstFrame, int lastFrame);

// Throws Failure if the first picture can't be read or another one is missing. Called before a render that can take
// hours.
void checkPictures(const std::string &path, int first, int last, int step);

// Writes a rendered picture as a PNG file. onAllCores: true if no other work is left. Throws Failure if it can't be
// written.
void writePicture(DK_Image image, const std::string &path, bool onAllCores = false);

// Throws Failure if the name ends like that of a format in which frames aren't written.
void checkEnding(const std::string &path);

// Returns whether either file is a picture, by its content or its name. If not, the user may have a model in an unknown
// format.
bool isAboutPictures(const std::string &from, const std::string &to);

// Converts a picture to the format of the new name's suffix. Throws Failure if one of the files can't be read or
// written.
void convertPicture(const std::string &from, const std::string &to);

// Writes the files of rendered frames. Pictures are compressed while the next frames are rendered, as compression can
// take longer than rendering.
class PictureFiles
{
  public:
    // onWritten(frame) is called on other threads, in the order of the frames.
    PictureFiles(
        std::string names, bool alsoPic, std::function<void(int frame)> onWritten = [](int) {})
        : names(std::move(names)), alsoPic(alsoPic), onWritten(std::move(onWritten))
    {
    }

    std::string nameOf(int frame) const;       // without suffix
    bool hasDepths() const { return alsoPic; } // next to the .pic file, as .Zpic

    // Throws Failure if a file of these frames can't be replaced. Called before a render that can take hours.
    void checkReplaceable(int first, int last, int step) const;
    void write(int frame, DK_Image image, bool isLast);
    void finish(); // throws Failure if a picture couldn't be written

  private:
    void finishFirst();

    const std::string names; // with #### for the number
    const bool alsoPic;      // also writes files in the system's own format
    const std::function<void(int frame)> onWritten;
    std::deque<std::shared_future<void>> pendingWrites;
};
