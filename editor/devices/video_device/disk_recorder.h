#pragma once

#include <memory>
#include <string>

struct VN_Picture;

// Recorders of digital video keep frames under their numbers. Pictures go there and come from there one by one; what can't be
// done is told, and the next one follows.
class DiskRecorder
{
  public:
    virtual ~DiskRecorder() = default;

    // A picture to be recorded, at any number of places
    virtual bool take(VN_Picture *picture, bool alphaKey) = 0; // key: where its alpha is 0 there is nothing
    virtual bool record(int place) = 0;

    virtual bool grab(int place, VN_Picture *picture) = 0; // new planes

    // The user has pressed the middle button, now or before
    bool isStopped();

    bool isLost = false; // nothing more can be done with it

  private:
    bool stopped = false;
};

struct vn_RecorderJob {
    std::string name; // of the picture; of a sequence without the numbers
    bool isSequence = false;
    int first = 1, last = 1, step = 1;
    std::string host;            // of the recorder
    int place = 1;               // there, of the first one
    int repeat = 1;              // frames that each picture is recorded to
    bool hasLongNumbers = false; // 8 digits, not 4
    bool isMatte = false;        // records the alpha in place of the colours
    bool alphaKey = false;
};

// Named in the file, in the current directory or in the resource directory, as "HOSTNAME name". "": it isn't, which is told
std::string vn_recorderHost(const char *file);

// False: not all was done
bool vn_recordPictures(const vn_RecorderJob &job, DiskRecorder &recorder);
bool vn_grabPictures(const vn_RecorderJob &job, DiskRecorder &recorder);

// On a host of the network, as a file for each frame that rcp copies
std::unique_ptr<DiskRecorder> vn_networkRecorder(const vn_RecorderJob &job);

// Attached as a disk without files. The folder tells which device it is ("scsidev") and for which television ("tvstd"). Null:
// told
std::unique_ptr<DiskRecorder> vn_volumeRecorder(const std::string &folder = "/usr/accom");
