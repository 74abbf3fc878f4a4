// Saves pictures to files, which the textures then show

#include <string.h>

#include <algorithm>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/painted_files.h"
#include "core/database/scenefile.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/picture/picture.h"
#include "core/system/collected_errors.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/database/chosen_file.h"
#include "editor/database/dialogs.h"
#include "editor/paint/clips.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"

namespace
{
// NEXT leaves one picture unsaved and goes on with the others; STOP ends the whole saving.
enum Answer { SAVE, NEXT, STOP };

struct Target {
    Answer answer;
    std::string path;                           // without suffix
    std::shared_ptr<LockWhenWriting> lock = {}; // see vn_ChosenFile
};
} // namespace

// Removes just ".pic": "wood.pic" becomes "wood", while "wood.rgb" stays. Paths are compared and
// written in this form.
static std::string withoutSuffix(std::string name)
{
    if (name.ends_with(".pic"))
        name.resize(name.size() - 4);
    return name;
}

static std::string shownName(const __VN_LclMap &texture)
{
    return withoutSuffix(texture.fileName ? texture.fileName : "");
}

static std::string fileNameOf(const vn_PaintClip &clip)
{
    const std::string path = clip.texture ? shownName(*clip.texture) : withoutSuffix(clip.name);
    // "PICTURES/wood" gives "wood"; a name without a slash stays whole, as npos + 1 is 0.
    return path.substr(path.rfind('/') + 1);
}

// ---- Where to save

// Asks before a frame of a sequence is written to its own file.
static Target askForFrame(const __VN_LclMap &texture)
{
    const std::string path = vn_picturePath(shownName(texture));
    const std::string name = path.substr(path.rfind('/') + 1);
    // A note means that the file has changed since, so the question then warns of the loss.
    const std::string changeNote = vn_savedMeanwhile(path + ".pic");
    const int answer = changeNote.empty()
                           ? VN_dialogRequest3("This picture is one of a sequence:", name.c_str(),
                                               "Write it there?", "Write", "Next", "Stop")
                           : vn_dialogAskLoss(name.c_str(), changeNote.c_str(), "Write yours there?", "Write",
                                              "Next", "Stop");
    // Any answer but the first two counts as STOP, so nothing is written without a clear yes.
    return {answer == 0 ? SAVE : answer == 1 ? NEXT : STOP, path};
}

static Target askForPicture(const vn_PaintClip &clip)
{
    // Without a database there is no place for any of the pictures, so this stops them all instead
    // of going on to the next.
    if (!vn_dbProvideDatabase(vn_currentDict(), &VN_pDbiout))
        return {STOP, ""};
    bool stopsAll;
    const auto file = vn_chooseElementPlace(chapters::pictures, "pic", fileNameOf(clip), &stopsAll);
    vn_dropTypedAhead();
    // stopsAll matters only if no place was chosen. The lock goes along in the Target, which
    // vn_paintClipsSave keeps until the picture is written.
    return file ? Target{SAVE, file->path, file->lock} : Target{stopsAll ? STOP : NEXT, ""};
}

// ---- Updating textures

// Call when the picture in a file has changed: all textures that show it read it again.
static void updateTexturesWith(const std::string &path)
{
    const VN_ElemList &textures = vn_currentDict()->chapters[chapters::textures2D];
    // Includes deleted textures, as undo can bring them back.
    for (int i = 0; i < textures.nbElems; ++i) {
        __VN_LclMap *texture = vn_texture2DOf(textures.elems[i]);
        // path must be complete and without suffix, as the texture's name is brought into that
        // form here.
        if (texture && texture->fileName && vn_picturePath(shownName(*texture)) == path) {
            VN_texture2DSetDirty(texture);
            texture->glUpdate = VN_UPDATE_ALL; // shaded views would keep the old picture
        }
    }
}

bool vn_paintClipWrite(vn_PaintClip &clip, const std::string &path)
{
    VN_cursorChange(VN_CURSOR_BUSY);
    VN_PictureRGBA picture = vn_paintPixels(clip.picture);
    const std::string name = path.substr(path.rfind('/') + 1);
    // Holds until the method returns, so it covers the writing below.
    const ReplaceOthersFiles replacing; // the user has agreed
    const vn_CollectedErrors errors;
    const bool isWritten = VN_pictureRGBAWrite(path.c_str(), &picture, name.c_str()) != 0;
    VN_cursorChange(VN_CURSOR_NORMAL);
    if (!isWritten) { // shown in a notice, as the paint dialog hides the status line
        // After a failure nothing more will be written, so the lock is returned before the notice
        // waits for the user.
        LockWhenWriting::giveBack();
        const std::string why = errors.texts.empty() ? path : errors.texts[0];
        VN_dialogNotice(VN_SEVERITY_ERROR, "Cannot save file", why.c_str(), "");
        return false;
    }
    vn_notePictureFile(path + ".pic");
    // Comes after the successful write, so a failed one leaves the clip modified and the user can
    // try again.
    vn_paintClipSetSavedPicture(clip, std::move(clip.picture));
    // A still texture changes to the new file. A frame's texture keeps its names, as they stand
    // for the sequence.
    if (__VN_LclMap *texture = clip.texture; texture && texture->anim == VN_T2D_STILL) {
        VN_strSet(&texture->picName, path.c_str());
        VN_strSet(&texture->fileName, path.c_str());
    }
    // Must follow the new names, as textures are found by fileName; the clip's own texture is then
    // found too.
    updateTexturesWith(path);
    return true;
}

// ---- Saving after a crash

bool vn_paintIsUnsaved()
{
    return vn_paintSession && std::ranges::any_of(vn_paintSession->clips, vn_paintClipModified);
}

// Asks nothing and stops at the first picture that can't be written. Still textures then name the
// files in folder.
bool vn_paintClipsRescue(const std::string &folder)
{
    if (!vn_paintSession)
        return true;
    std::set<std::string> taken;
    for (vn_PaintClip &clip : vn_paintSession->clips) {
        if (!vn_paintClipModified(clip))
            continue;
        const std::string name = fileNameOf(clip);
        std::string path = folder + "/" + name;
        // Keeps clips of the same name apart within this call: three called "wood" become "wood",
        // "wood2" and "wood3". Files already in the folder aren't looked at.
        for (int number = 2; !taken.insert(path).second; ++number)
            path = folder + "/" + name + std::to_string(number);
        if (!vn_paintClipWrite(clip, path))
            return false;
    }
    return true;
}

// ---- Ending a session

// The picture wasn't saved: sets the crop so that the texture shows the same part of the picture in the file.
static void keepShownPart(const vn_PaintClip &clip)
{
    if (!clip.texture || !clip.texture->cropOn)
        return;
    const auto &[state, savedWidth, savedHeight, isMirrored, quarters] = clip.saved;
    int width = clip.picture.width, height = clip.picture.height;
    // Goes back from the edited picture to the one in the file: first the turns, then the
    // mirroring, then the size. One quarter is undone by three more, which make a full turn; no
    // quarters stay none.
    vn_PaintArea area = vn_paintAreaTurned(vn_paintCroppedArea(clip), width, height, (4 - quarters) % 4);
    // An odd number of quarters has exchanged the sides, and the steps below need those of the
    // picture turned back.
    if (quarters % 2)
        std::swap(width, height);
    if (isMirrored)
        area = vn_paintAreaMirrored(area, width);
    vn_paintCropTexture(clip.texture, vn_paintAreaScaled(area, width, height, savedWidth, savedHeight),
                        savedWidth, savedHeight);
}

// ---- Copies of textures in editors

void vn_paintTextureFollow(__VN_LclMap *copy, const __VN_LclMap &texture)
{
    // Fields not named here, such as anim, keep the copy's own values.
    VN_strSet(&copy->picName, texture.picName);
    VN_strSet(&copy->fileName, texture.fileName);
    copy->method = texture.method;
    vn_paintCropSet(copy, vn_paintCropOf(texture));
    copy->uvSwap = texture.uvSwap;
    copy->uRepeat = texture.uRepeat;
    copy->uAlternate = texture.uAlternate;
    copy->uScale = texture.uScale;
    copy->vScale = texture.vScale;
    copy->uOffset = texture.uOffset;
    copy->vOffset = texture.vOffset;
}

bool vn_paintClipsSave()
{
    std::vector<const vn_PaintClip *> unsaved;
    for (vn_PaintClip &clip : vn_paintSession->clips) {
        if (!vn_paintClipModified(clip))
            continue;
        const bool isFrame = clip.texture && clip.texture->anim != VN_T2D_STILL;
        const Target target = isFrame ? askForFrame(*clip.texture) : askForPicture(clip);
        if (target.answer == STOP || (target.answer == SAVE && !vn_paintClipWrite(clip, target.path)))
            return false;
        // Crops are changed after the last question. If the user stops halfway, the textures of
        // skipped pictures are as before, though pictures already written stay written.
        if (target.answer == NEXT)
            unsaved.push_back(&clip);
    }
    for (const vn_PaintClip *clip : unsaved)
        keepShownPart(*clip);
    return true;
}
