/*
 * Copies pictures between files and a disk recorder, one picture or a numbered sequence at a time.
 * Recording and grabbing both check the range with isPossible and then hand a function for one
 * picture to eachPicture, which counts frames and places, shows progress and decides whether to go
 * on. The recorder object carries the state that ends a job early: a stop by the user or a lost
 * connection. A picture that merely fails makes the result false, but the next one is still tried.
 */
#include "editor/devices/video_device/disk_recorder.h"

#include <stdio.h>

#include <fstream>
#include <functional>

#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// A stop is remembered, so the loop over repeats and eachPicture both learn of the same key press,
// whichever asks first.
bool DiskRecorder::isStopped()
{
    if (gl::inputPossible() && (vn_wasPressed(gl::MIDDLEMOUSE) || vn_wasPressed(gl::ESCKEY)))
        stopped = true;
    return stopped;
}

std::string vn_recorderHost(const char *file)
{
    // The current directory goes first. A successful second open clears the error of the first, so
    // the loop can read.
    std::ifstream settings(file);
    if (!settings && VN_resdir)
        settings.open(std::string(VN_resdir) + "/" + file);
    std::string host;
    // The last HOSTNAME line counts. Lines with fewer than two words are skipped, and the width 80
    // leaves room for the final zero in the arrays of 81.
    for (std::string line; std::getline(settings, line);) {
        char word[81], name[81];
        if (line[0] != '#' && sscanf(line.c_str(), "%80s %80s", word, name) == 2 &&
            std::string(word) == "HOSTNAME")
            host = name;
    }
    if (!settings.is_open())
        vn_printMessage(VN_SEVERITY_ERROR, "Resource file %s not found.", file);
    else if (host.empty())
        vn_printMessage(VN_SEVERITY_ERROR, "Resource file %s names no recorder: HOSTNAME and its name.",
                        file);
    return host;
}

static std::string frameName(const vn_RecorderJob &job, int64_t frame)
{
    return job.isSequence ? job.name + "." + std::to_string(frame) : job.name;
}

// For a single picture, job.last is ignored, which gives the loops exactly one round.
static int64_t lastFrame(const vn_RecorderJob &job)
{
    return job.isSequence ? job.last : job.first;
}

static bool isPossible(const vn_RecorderJob &job, const DiskRecorder &recorder, int placesEach)
{
    if (recorder.isLost)
        return false;
    // Counting in 64 bits keeps this sum from overflowing. Frames 1 to 10 with step 3 are 4
    // pictures; with 2 places each from place 100, the sum is 108, the place after the last one.
    // That must fit too, as eachPicture still adds to location after the last picture.
    const int64_t last = lastFrame(job);
    if (job.step >= 1 && job.repeat >= 1 && last >= job.first && job.location >= 0 &&
        job.location + ((last - job.first) / job.step + 1) * placesEach <= INT32_MAX)
        return true;
    VN_displayStatusError("There are no frames in this range");
    return false;
}

// Calls transfer(name of the picture, place on the recorder) for each picture.
static bool eachPicture(const vn_RecorderJob &job, DiskRecorder &recorder, const char *message,
                        int placesEach,
                        const std::function<bool(const std::string &name, int location)> &transfer)
{
    bool allDone = true;
    int location = job.location;
    // The 64-bit frame can step past a last frame near the limit of int without overflowing.
    for (int64_t frame = job.first; frame <= lastFrame(job); frame += job.step, location += placesEach) {
        const std::string name = frameName(job, frame);
        vn_printMessage(VN_SEVERITY_STATUS, message, name.c_str(), job.host.c_str(),
                        job.hasLongNumbers ? 8 : 4, location);
        const bool done = transfer(name, location);
        allDone = allDone && done;
        // The stop is asked for after the transfer, so a picture cut short in its repeats ends
        // here as well. Emptying the queue keeps the remaining events from acting elsewhere.
        if (recorder.isStopped()) {
            VN_displayStatusError("Voluntary exit...");
            if (gl::inputPossible())
                gl::qreset();
            return false;
        }
        if (recorder.isLost)
            return false;
        if (!done)
            VN_pause(/*seconds=*/2);
    }
    if (allDone)
        VN_displayStatus("Done.");
    return allDone;
}

bool vn_recordPictures(const vn_RecorderJob &job, DiskRecorder &recorder)
{
    const auto record = [&](const std::string &name, int location) {
        VN_Picture picture = {};
        if (!VN_pictureRead(name.c_str(), &picture)) {
            vn_printMessage(VN_SEVERITY_ERROR, "File %s not found.", name.c_str());
            return false;
        }
        // This copy shares the planes of picture, and for a matte its three colours are one and
        // the same alpha plane. Therefore picture is disposed of and never shown, which would free
        // that plane more than once.
        VN_Picture shown = picture;
        if (job.isMatte)
            shown.red = shown.green = shown.blue = picture.alpha;
        bool done = shown.red && shown.green && shown.blue;
        if (!done)
            vn_printMessage(VN_SEVERITY_ERROR, "%s has no %s.", name.c_str(),
                            job.isMatte ? "alpha" : "colours");
        done = done && recorder.prepare(&shown, job.alphaKey);
        VN_pictureDispose(&picture);
        // After a stop, done may still be true; eachPicture then asks isStopped itself and returns
        // false.
        for (int i = 0; done && i < job.repeat && !recorder.isStopped(); ++i)
            done = recorder.record(location + i);
        return done;
    };
    return isPossible(job, recorder, job.repeat) &&
           eachPicture(job, recorder, "Record %s.pic to %s:%0*d.yuv", job.repeat, record);
}

bool vn_grabPictures(const vn_RecorderJob &job, DiskRecorder &recorder)
{
    const auto grab = [&](const std::string &name, int location) {
        VN_Picture picture = {};
        if (!recorder.grab(location, &picture))
            return false;
        const bool done = VN_pictureWrite(name.c_str(), &picture, "Converted YUV picture") != 0;
        if (!done)
            vn_printMessage(VN_SEVERITY_ERROR, "Cannot write output file: %s", name.c_str());
        VN_pictureDispose(&picture);
        return done;
    };
    // One place is passed for each frame number, so the step also applies to the recorder: frames
    // 1, 3 and 5 from place 50 come from 50, 52 and 54. The check must precede the loop below,
    // which would not end with a step of 0.
    if (!isPossible(job, recorder, job.step))
        return false;
    // All names are gathered first, so replacing files is settled for the whole job before the
    // first picture is grabbed.
    vn_NewFiles files;
    for (int64_t frame = job.first; frame <= lastFrame(job); frame += job.step)
        files.push_back(vn_withSuffix(frameName(job, frame), "pic"));
    return vn_mayReplace(files) && eachPicture(job, recorder, "Grab %s.pic from %s:%0*d.yuv", job.step, grab);
}
