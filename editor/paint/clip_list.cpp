// The list of a session's clips, which are the pictures that can be painted. It shows small copies of them in place of
// the picture view. Also loads and saves pictures.

#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "core/database/dbdir.h"
#include "core/database/painted_files.h"
#include "core/dialog/dialog.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/picture/file_icon.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/texture_paint.h"
#include "editor/database/icons.h"
#include "editor/paint/clips.h"
#include "editor/paint/dialog.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/palette/picture_files.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/message_field.h"

using enum dialogs::texture_paint::Item;

// ---- The rows

namespace
{
// The content of the list, to which the dialog keeps pointers
struct Rows {
    // Owns the text and pixels that the entries point to. icon.pixels stays unset until show.
    struct Row {
        std::string text;
        VN_DbIcon icon = {};
        std::vector<uint32_t> pixels;
    };
    std::vector<Row> rows;
    std::vector<__VN_Textnode> entries;
    VN_Textlist list = {};

    void add(vn_PaintClip &clip)
    {
        Row row;
        row.text = vn_paintClipInfo(clip);
        VN_PictureRGBA pixels = vn_paintPixels(clip.picture);
        // Without a picture or a small copy, row.pixels stays empty and show gives the entry no
        // icon. The small copy is disposed of once its pixels are in the row.
        if (VN_PictureRGBA *small = clip.picture ? VN_iconLoadFromPicRGBA(&pixels) : nullptr) {
            row.icon.width = small->width;
            row.icon.height = small->height;
            row.pixels.assign(small->pixels, small->pixels + size_t(small->width) * size_t(small->height));
            VN_pictureDisposeRGBA(&small);
        }
        rows.push_back(std::move(row));
    }

    // Sets all pointers in one go after the last add: rows may move while it grows, and short
    // texts move with it. Adding a row later would need another show.
    void show(__VN_Dialog *dialog, int chosen)
    {
        entries.assign(rows.size() + 1, {});
        for (size_t i = 0; i < rows.size(); ++i) {
            rows[i].icon.pixels = rows[i].pixels.data();
            entries[i].text = rows[i].text.data();
            entries[i].icon = rows[i].pixels.empty() ? nullptr : &rows[i].icon;
            entries[i].selected = int(i) == chosen;
        }
        // The count leaves out the extra entry, which stays cleared behind the last row.
        list = {int32_t(rows.size()), entries.data()};
        VN_dbListPrepareIcons(/*db=*/nullptr, /*chapter=*/nullptr, /*chapterId=*/-1, &list, dialog, CLIPS,
                              VN_ICONS_OF_CLIPS);
    }
};
} // namespace

static Rows shown;

void vn_paintClipListRefresh()
{
    vn_PaintSession &session = *vn_paintSession;
    // The dialog still points into shown, so its icons must be turned off before the next line
    // frees them.
    vn_dbListTurnOffIcons(session.dialog, CLIPS);
    shown = {};
    int chosen = -1;
    // The first clip gets no row, so row 0 is the second clip; clipAt adds the 1 back. At least
    // one clip must exist. If the first one is active, chosen stays -1 and no row is selected.
    for (auto clip = std::next(session.clips.begin()); clip != session.clips.end(); ++clip) {
        if (&*clip == session.clip)
            chosen = int(shown.rows.size());
        shown.add(*clip);
    }
    shown.show(session.dialog, chosen);
}

void vn_paintClipListDraw()
{
    VN_dbListIconsDraw(vn_paintSession->dialog, CLIPS, /*clear=*/1);
}

// ---- Between list and picture

static void exchangeViews(bool showsPicture)
{
    vn_PaintSession &session = *vn_paintSession;
    session.showsPicture = showsPicture;
    // The selection belongs to the picture view, so either change of view drops it.
    session.hasSelection = false;
    VN_scrollSetVisible(session.dialog, PICTURE, showsPicture);
    VN_scrollSetVisible(session.dialog, CLIPS, !showsPicture);
}

void vn_paintClipListShow()
{
    vn_paintCropModeOff();
    exchangeViews(/*showsPicture=*/false);
    vn_paintClipListRefresh();
}

void vn_paintShowPicture()
{
    vn_PaintSession &session = *vn_paintSession;
    if (session.showsPicture)
        return;
    // As in vn_paintClipListRefresh, the icons go before the rows that they point to.
    vn_dbListTurnOffIcons(session.dialog, CLIPS);
    shown = {};
    exchangeViews(/*showsPicture=*/true);
    vn_paintViewFit();
    // These tools mix colours, which isn't possible with colour indexes.
    const bool isUseless =
        session.tool == VN_PAINT_SPRAY || session.tool == VN_PAINT_SMEAR || session.tool == VN_PAINT_BLUR;
    if (session.clip->mode == VN_PAINT_INDEXES && isUseless)
        vn_paintChooseTool(VN_PAINT_PEN);
}

// ---- Clicks

static vn_PaintClip *clipAt(int row)
{
    // A negative row gives null. Others must be rows of the list, as the end isn't checked.
    return row < 0 ? nullptr : &*std::next(vn_paintSession->clips.begin(), row + 1);
}

static void deleteClip(int row)
{
    if (!vn_paintClipDelete(row))
        return VN_displayStatusError("Can only delete user clips");
    // The rows after the deleted one have moved up, so the list is built again; a refused deletion
    // leaves it alone.
    vn_paintClipListRefresh();
}

void vn_paintClipListClick(bool isDouble)
{
    vn_PaintSession &session = *vn_paintSession;
    // Noted before the event is handled, since a click beside the icons can leave nothing
    // selected. The former row is then selected again and the active clip stays.
    const int former = VN_dbListIconGetSel(session.dialog, CLIPS);
    VN_dbListHandleIconEvent(session.dialog, /*dict=*/nullptr, /*chapter=*/nullptr, &shown.list, CLIPS);
    const int chosen = VN_dbListIconGetSel(session.dialog, CLIPS);
    if (chosen < 0) {
        VN_dbListIconSetSel(session.dialog, CLIPS, former, /*value=*/1);
        return;
    }
    if (session.heldMode == VN_KEYMODE_DELETE)
        return deleteClip(chosen);
    // Clicking the active clip again doesn't activate it a second time, but a double click still
    // opens it.
    if (clipAt(chosen) != session.clip) {
        vn_paintClipActivate(clipAt(chosen));
        if (session.showsModel)
            vn_paintFlagClipPolygons(VN_buttonLeft);
    }
    if (isDouble)
        vn_paintShowPicture();
}

// ---- Files

// The browser starts in the picture folder of the database, where textures look for pictures. Other browsers keep the
// folder that the user chose last.
static std::string askWhereToSave()
{
    // A copy, as VN_cwd is about to be replaced. It is put back below if the browser ends in the
    // picture folder, while a folder that the user went to stays.
    const std::string former = VN_cwd ? VN_cwd : "",
                      database = VN_pDbiout && VN_pDbiout->path ? VN_pDbiout->path : "",
                      pictures = VN_diskPath(database + "/PICTURES");
    // The folder must allow both writing and entering; otherwise the browser starts where it was.
    if (access(pictures.c_str(), W_OK | X_OK) == 0)
        VN_strSet(&VN_cwd, pictures.c_str());
    std::string path = vn_askPicturePath("painted.pic", "Save the picture", /*writes=*/true);
    if (VN_cwd == pictures) // the user hasn't changed the folder
        VN_strSet(&VN_cwd, former.c_str());
    // Adds the ending, unless this would replace a file without a question.
    if (!path.empty() && !std::filesystem::path(path).has_extension() &&
        access((path + ".pic").c_str(), F_OK) != 0)
        path += ".pic";
    return path;
}

void vn_paintPictureSave()
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    const std::string path = askWhereToSave();
    if (path.empty())
        return;
    // Frames of a sequence keep their files
    const bool isFrame = clip.texture && clip.texture->anim != VN_T2D_STILL;
    // This way the clip's texture, if it has one, also changes to the new file. vn_paintClipWrite
    // takes the path without the suffix: "a/wood.pic" is passed as "a/wood". A frame is just
    // exported below, even to a .pic file, and the clip isn't marked as saved.
    if (path.ends_with(".pic") && !isFrame) {
        if (vn_paintClipWrite(clip, path.substr(0, path.size() - 4)))
            vn_statusSaved(path.c_str());
        return;
    }
    const VN_PictureRGBA pixels = vn_paintPixels(clip.picture);
    // A clip with colour indexes is written with its palette instead of as plain colours.
    const bool isSaved = clip.mode == VN_PAINT_INDEXES
                             ? vn_saveIndexedPicture(path, clip.colours.picture, clip.colours.palette)
                             : vn_savePicture(path, pixels);
    if (!isSaved)
        return VN_dialogRequest("Error: Image file not written", path.c_str(),
                                "Its suffix must name a format", "Ok");
    vn_notePictureFile(path);
    vn_statusSaved(path.c_str());
    if (!clip.texture) // a texture needs a file that it can show
        vn_paintClipSetSavedPicture(clip, std::move(clip.picture));
}

void vn_paintPictureLoad()
{
    vn_PaintSession &session = *vn_paintSession;
    const std::string path = vn_askPicturePath("", "Load a picture", /*writes=*/false);
    const int image = path.empty() ? -1 : vn_askImage(path);
    if (image < 0)
        return;
    vn_notePictureFile(path);
    vn_PaintPicture picture = vn_paintPictureTake(vn_loadPicture(path, image));
    if (!picture)
        return vn_printMessage(VN_SEVERITY_ERROR, "%s can't be read", path.c_str());
    // Read before another clip becomes active, so that the loaded picture can continue in the mode
    // the user was working in.
    const vn_PaintMode mode = session.clip->mode;
    // Without a slash, rfind gives npos and npos + 1 is 0, so the whole path becomes the name.
    vn_PaintClip *clip = vn_paintClipFromPicture(std::move(picture), path.substr(path.rfind('/') + 1));
    if (!clip)
        return;
    // The file is read a second time for its indexes and palette. If it has them, the clip keeps
    // them, with the full colours in unreduced. The use counts must be right before painting, as
    // each painted pixel changes two of them.
    if (vn_loadIndexedPicture(path, image, &clip->colours.picture, &clip->colours.palette)) {
        clip->mode = VN_PAINT_INDEXES;
        clip->unreduced = clip->picture;
        clip->colours.countPixels();
    }
    // vn_paintSetMode takes no clip, so the new one has to be active first. An indexed picture
    // stays indexed whatever the former mode was.
    vn_paintClipActivate(clip);
    if (clip->mode != VN_PAINT_INDEXES)
        vn_paintSetMode(mode);
    if (!session.showsPicture)
        vn_paintClipListRefresh();
}
