#pragma once

#include <deque>
#include <functional>
#include <future>
#include <string>

#include "platform/hostkit/image.h"

// Pictures on their way from and to files.

// Of any format that the system reads, with colours as they are in the file. Failure: it can't be read.
DK_Image readPicture(const std::string &path);

// A path with #### in its file's name stands for a picture for each frame, unless there is a file that is called so. Before
// its first and after its last number it shows the nearest one.
bool isSequence(const std::string &path);
std::string pictureOfFrame(const std::string &path, int frame); // of a single picture the path itself

// What a user is told who has these frames rendered; empty: each has a picture of its own
std::string whySomeStandStill(const std::string &path, int firstFrame, int lastFrame);

// Failure: one of them is missing, or the first can't be read. Told before hours of work
void checkPictures(const std::string &path, int first, int last, int step);

// A rendered picture as a PNG file. onAllCores: nothing else is left for them to do. Failure: it can't be written
void writePicture(DK_Image image, const std::string &path, bool onAllCores = false);

// Failure: such a name belongs to another format than frames have
void checkEnding(const std::string &path);

// Where neither is a picture, by its content or its name, somebody has a model of an unknown format
bool isAboutPictures(const std::string &from, const std::string &to);

// From one format to another, which the ending of its name tells. Failure: one of them can't be read or written
void convertPicture(const std::string &from, const std::string &to);

// The files of rendered frames. Pictures are compressed while the next frames are rendered: that takes longer than some
// frames do.
class PictureFiles
{
  public:
    // isWritten(frame) is called in their order, by other threads
    PictureFiles(
        std::string names, bool alsoPic, std::function<void(int frame)> isWritten = [](int) {})
        : names(std::move(names)), alsoPic(alsoPic), isWritten(std::move(isWritten))
    {
    }

    std::string nameOf(int frame) const;       // without suffix
    bool hasDepths() const { return alsoPic; } // beside the .pic, as .Zpic

    // Failure: a picture of these frames can't be written. Told before hours of work
    void checkPlaces(int first, int last, int step) const;
    void write(int frame, DK_Image image, bool isLast);
    void finish(); // Failure: one of them could not be written

  private:
    void finishFirst();

    const std::string names; // with #### for the number
    const bool alsoPic;      // in the system's own format as well
    const std::function<void(int frame)> isWritten;
    std::deque<std::shared_future<void>> underWay;
};
