/*
 * Works out sequence names and frame numbers from picture paths by looking at which files exist,
 * and wraps the file chooser and the frame layout menu for the dialogs.
 */
#include "editor/picture/picture_dialogs/frame_files.h"

#include <stdio.h>
#include <stdlib.h>

#include "core/dialog/dialog.h"
#include "core/picture/picture.h"
#include "core/system/text.h"
#include "editor/ui/file_lists.h"

std::string vn_askForPicture(const char *start, const char *prompt)
{
    char *chosen = VN_getFileName(".pic", start, prompt);
    const std::string path = chosen ? chosen : "";
    free(chosen);
    return path;
}

std::string vn_sequenceName(const std::string &path)
{
    std::string name = path;
    return vn_removeFileExtension(name.data(), /*stripNumbers=*/1, ".pic");
}

std::string vn_pictureName(const std::string &path)
{
    // A copy, because the function works on a writable buffer.
    std::string name = path;
    return vn_removeFileExtension(name.data(), /*stripNumbers=*/0, ".pic");
}

int vn_lastFrame(const std::string &path, int *step)
{
    int frame = 0, field = 0;
    const int numbers = vn_getSequenceNumber(path.c_str(), ".pic", &frame, &field);
    // With a second number, the field, just files of the same field are followed: after
    // "walk.12.1" comes "walk.13.1".
    const std::string name = vn_sequenceName(path), end = numbers == 2 ? "." + std::to_string(field) : "";
    if (numbers == 0)
        return 0;
    const auto isThere = [&](int number) {
        FILE *file = VN_vantOpen((name + "." + std::to_string(number) + end).c_str(), ".pic", "rb",
                                 /*directory=*/nullptr, /*baseName=*/nullptr, VN_FAIL_SILENTLY);
        VN_pictureClose(file, /*list=*/nullptr);
        return file != nullptr;
    };
    constexpr int FARTHEST = 30;
    int distance = 1;
    // Finds the nearest following frame: from 12, with 13 missing and 14 present, the distance is
    // 2. Without `step` it stays 1.
    while (step && distance < FARTHEST && !isThere(frame + distance))
        ++distance;
    // If there is no frame up to 30 further on, the step is 1 and the given frame is the last.
    if (step)
        *step = isThere(frame + distance) ? distance : 1;
    while (isThere(frame + distance))
        frame += distance;
    return frame;
}

vn_FrameFiles vn_frameFilesChosen(__VN_Dialog *dialog, int item)
{
    static constexpr vn_FrameFiles layouts[] = {VN_FRAME_WHOLE, VN_FRAME_2_FIRST, VN_FRAME_1_FIRST};
    const int chosen = VN_popupGetSelItem(dialog, item);
    // No valid selection counts as the full frame.
    return layouts[chosen >= 0 && chosen < 3 ? chosen : 0];
}
