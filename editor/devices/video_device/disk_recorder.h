#pragma once

#include <memory>
#include <string>

struct VN_Picture;

// Recorders of digital video store frames by numbers. Pictures are recorded and grabbed one by one. If one fails, the
// user is told and the next one follows.
class DiskRecorder
{
  public:
    virtual ~DiskRecorder() = default;

    // Prepares a picture, which can then be recorded at any number of places
    virtual bool prepare(VN_Picture *picture, bool alphaKey) = 0; // alphaKey: parts with alpha 0 are empty
    virtual bool record(int location) = 0;

    virtual bool grab(int location, VN_Picture *picture) = 0; // allocates the planes of the picture

    // Returns whether the user has stopped it since the start, by the middle button or Escape
    bool isStopped();

    bool isLost = false; // the connection is lost: nothing more can be done

  private:
    bool stopped = false;
};

struct vn_RecorderJob {
    std::string name; // of the picture; for a sequence, without the numbers
    bool isSequence = false;
    int first = 1, last = 1, step = 1;
    std::string host;            // of the recorder
    int location = 1;            // of the first picture on the recorder
    int repeat = 1;              // number of frames for each picture
    bool hasLongNumbers = false; // 8 digits instead of 4
    bool isMatte = false;        // records the alpha channel as a grey picture
    bool alphaKey = false;
};

// Reads the name of the host from a file in the current or in the resource directory: "HOSTNAME name". "": there is
// none, and the user was told
std::string vn_recorderHost(const char *file);

// Return false if not all pictures were recorded or grabbed
bool vn_recordPictures(const vn_RecorderJob &job, DiskRecorder &recorder);
bool vn_grabPictures(const vn_RecorderJob &job, DiskRecorder &recorder);

// A recorder on the network. Each frame is a file, which rcp copies
std::unique_ptr<DiskRecorder> vn_networkRecorder(const vn_RecorderJob &job);

// A recorder that is attached as a disk without files. Files in the folder name the device ("scsidev") and the
// television standard ("tvstd"). Null: it can't be used, and the user was told
std::unique_ptr<DiskRecorder> vn_volumeRecorder(const std::string &folder = "/usr/accom");
