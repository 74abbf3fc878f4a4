/*
 * Keeps the list of clips in a paint session: it makes them from textures, files, the clipboard or
 * a plain colour, and decides which one is current. Pictures are loaded before a clip is added, so
 * a failed load leaves no entry behind. Each new clip stores a hash of its picture as its saved
 * state, and later comparisons with that hash tell whether it has been changed. The dummy must be
 * added first, because deletion counts positions from the clip after it. The session's current
 * clip is a plain pointer into the list, so it has to be switched before its clip is erased.
 */
#include "editor/paint/clips.h"

#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/painted_files.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/paint/picture_view.h"

// ---- Pictures

vn_PaintPicture vn_paintPictureTake(VN_PictureRGBA *picture)
{
    vn_PaintPicture result;
    // The pixels are copied, so the result doesn't depend on the source. A source without pixels
    // or with a side of 0 or less gives an empty picture, and is disposed of all the same.
    if (picture && picture->pixels && picture->width > 0 && picture->height > 0) {
        result = {picture->width, picture->height, {}, picture->ratio};
        result.pixels.assign(picture->pixels,
                             picture->pixels + size_t(picture->width) * size_t(picture->height));
    }
    // This gets the address of the function's own copy of the pointer. The caller's pointer isn't
    // reset and must not be used afterwards.
    VN_pictureDisposeRGBA(&picture);
    return result;
}

VN_PictureRGBA vn_paintPixels(const vn_PaintPicture &picture)
{
    constexpr int16_t fullFrame = 3;
    // The result points into the picture's vector, so it is valid only while the picture exists
    // and its pixels aren't reallocated. The sides are narrowed to 16 bits and must not exceed
    // 32767.
    return {.width = int16_t(picture.width),
            .height = int16_t(picture.height),
            .ratio = picture.ratio,
            .fields = fullFrame,
            .alpha = 1,
            .pixels = const_cast<uint32_t *>(picture.pixels.data())};
}

// Returns a hash of the picture: FNV-1a, a pixel at a time. Never 0.
static uint64_t hashOf(const vn_PaintPicture &picture)
{
    constexpr uint64_t prime = 0x100000001B3;
    uint64_t hash = 0xCBF29CE484222325;
    // The width is part of the hash, so the same pixels arranged as 2 by 6 and as 3 by 4 differ.
    // The height needs no place of its own, as it follows from the width and the number of pixels.
    hash = (hash ^ uint64_t(picture.width)) * prime;
    for (const uint32_t pixel : picture.pixels) {
        hash = (hash ^ pixel) * prime;
        hash ^= hash >> 32; // mixes the upper bytes into the lower ones
    }
    // With 0 left out, a saved state of 0 matches no picture, and such a clip counts as modified.
    return std::max<uint64_t>(hash, 1);
}

void vn_paintClipSetSavedPicture(vn_PaintClip &clip, vn_PaintPicture picture)
{
    // The hash has to be taken before the next line moves the pixels away.
    clip.saved = {hashOf(picture), picture.width, picture.height};
    clip.picture = std::move(picture);
}

bool vn_paintClipModified(const vn_PaintClip &clip)
{
    // Hashes the whole picture at each call, so the cost grows with its size. As contents are
    // compared, a clip whose changes are undone counts as unmodified again.
    return !clip.isDummy && clip.saved.state != hashOf(clip.picture);
}

bool vn_paintTextureLoad(const std::string &path, vn_PaintPicture *picture)
{
    const std::string picturePath = vn_picturePath(path);
    // Noted before reading, so a file that turns out to be missing or unreadable is noted as well.
    vn_notePictureFile(picturePath + ".pic");
    VN_PictureRGBA *read = VN_PictureRGBAAllocate(/*width=*/0, /*height=*/0);
    if (!read || !VN_pictureReadRGBA(picturePath.c_str(), read)) {
        VN_pictureDisposeRGBA(&read);
        return false;
    }
    *picture = vn_paintPictureTake(read);
    // A file that reads as an empty picture also counts as a failure. In that case the caller's
    // picture has been replaced by an empty one, while a failed read above leaves it untouched.
    return bool(*picture);
}

// ---- Making

static vn_PaintClip *add(__VN_LclMap *texture = nullptr, bool isGlobal = false)
{
    vn_PaintClip &clip = vn_paintSession->clips.emplace_back();
    clip.texture = texture;
    clip.isGlobal = isGlobal;
    clip.colours.palette = vn_defaultPalette();
    // Points into the clip itself, and callers keep pointers to clips too. Clips must therefore
    // stay at the same address while they are in the list.
    clip.colours.sharedUndoSteps = &clip.history;
    if (texture) {
        clip.name = texture->name ? texture->name : "";
        clip.formerCrop = vn_paintCropOf(*texture);
    }
    return &clip;
}

vn_PaintClip *vn_paintClipFromPicture(vn_PaintPicture picture, const std::string &name)
{
    if (!picture)
        return nullptr;
    vn_PaintClip *clip = add();
    clip->name = name;
    vn_paintClipSetSavedPicture(*clip, std::move(picture));
    return clip;
}

vn_PaintClip *vn_paintClipFromClipboard()
{
    const vn_PaintSession &session = *vn_paintSession;
    // Passes a copy, so the clipboard keeps its contents and can be used again.
    vn_PaintClip *clip = vn_paintClipFromPicture(session.clipboard, "Clip");
    if (!clip)
        return nullptr;
    clip->saved = {}; // no file may contain this piece
    clip->colours.palette = session.clip->colours.palette;
    if (!session.clipboardIndexes.pixels.empty()) {
        clip->mode = VN_PAINT_INDEXES;
        // updatePixels requires the unreduced picture, the indexes and the shown pixels to have
        // equal sizes, so all three are filled here. The indexes refer to the palette they were
        // copied with, which therefore replaces the current clip's palette.
        clip->unreduced = clip->picture;
        clip->colours.palette = session.clipboardPalette;
        clip->colours.picture = session.clipboardIndexes;
        clip->colours.countPixels();
    }
    return clip;
}

static vn_PaintPicture filled(int width, int height, uint32_t colour)
{
    vn_PaintPicture picture = {width, height, {}};
    picture.pixels.assign(size_t(width) * size_t(height), colour);
    return picture;
}

vn_PaintClip *vn_paintClipDummy()
{
    vn_PaintClip *clip = vn_paintClipFromPicture(filled(2, 2, 0x808080), "Dummy");
    clip->isDummy = true;
    return clip;
}

vn_PaintClip *vn_paintClipBlank(int width, int height)
{
    vn_PaintSession &session = *vn_paintSession;
    // Also covers a cancelled size dialog, which gives 0 for both sides.
    if (width < 1 || height < 1)
        return nullptr;
    // The session may have no current clip yet. The picture is filled with the colour of entry 0,
    // and that fill counts as saved, so the clip is unmodified until something is painted.
    const vn_Palette palette = session.clip ? session.clip->colours.palette : vn_defaultPalette();
    vn_PaintClip *clip = vn_paintClipFromPicture(filled(width, height, palette.shown(0)), "New clip");
    clip->colours.palette = palette;
    session.grid.columns = session.grid.rows = 16; // or less if the picture is smaller
    vn_paintClipActivate(clip);
    return clip;
}

// ---- Clips of the model's textures

vn_PaintClip *vn_paintClipWith(const __VN_LclMap *texture)
{
    for (vn_PaintClip &clip : vn_paintSession->clips)
        if (texture && clip.texture == texture)
            return &clip;
    return nullptr;
}

vn_PaintClip *vn_paintClipFromTexture(__VN_LclMap *texture, int material)
{
    if (!texture->fileName)
        VN_setFileName(texture, VN_frameCurrent);
    const std::string name = texture->fileName ? texture->fileName : "";
    vn_PaintPicture picture;
    if (name.empty() || name == vn_noPicture || !vn_paintTextureLoad(name, &picture)) {
        vn_printMessage(VN_SEVERITY_WARNING, "The picture of texture %s can't be read, nor painted",
                        texture->name ? texture->name : "");
        return nullptr;
    }
    // A negative material number marks a global texture. Being global and having a material thus
    // exclude each other.
    vn_PaintClip *clip = add(texture, material < 0);
    clip->material = material;
    vn_paintClipSetSavedPicture(*clip, std::move(picture));
    return clip;
}

vn_PaintClip *vn_paintClipsFromModel(__VN_Elem *element)
{
    const __VN_Model *model = vn_modelOf(element);
    if (!model)
        return nullptr;

    vn_PaintClip *first = nullptr, *global = nullptr, *local = nullptr;
    // Adds clips for the textures of one owner. A texture that already has a clip is skipped, so
    // one shared by two materials keeps the number of the first. currentClip is set only if the
    // current texture gets a new clip here.
    const auto addOf = [&](const __VN_Elem *owner, VN_RelationType relation, int material,
                           const __VN_LclMap *current, vn_PaintClip *&currentClip) {
        if (!owner)
            return;
        for (const __VN_Elem *elem :
             vn_relationTargets(vn_currentDict(), owner, VN_RELGR_RENDER, relation, chapters::textures2D)) {
            __VN_LclMap *texture = vn_texture2DOf(elem);
            const bool isNew = texture && !vn_paintClipWith(texture);
            vn_PaintClip *clip = isNew ? vn_paintClipFromTexture(texture, material) : nullptr;
            if (clip && !first)
                first = clip;
            if (clip && texture == current)
                currentClip = clip;
        }
    };
    addOf(element, VN_REL_GLOBAL_TEXTURE2D, /*material=*/-1, model->gTxt, global);
    for (int i = 0; i < model->nbMtrl; ++i)
        addOf(vn_elementOf(model->mtrl[i]), VN_REL_LOCAL_TEXTURE2D, i,
              i == model->curMtrl ? model->mtrl[i]->lastTexture2D : nullptr, local);

    // Prefers the kind of texture the user is working with, then falls back to the other kind.
    // With VN_globalTextures set and no global clip, the first two are null and the local one is
    // returned.
    for (vn_PaintClip *wanted : {VN_globalTextures ? global : local, global, local})
        if (wanted)
            return wanted;
    return first;
}

// ---- The list

bool vn_paintClipDelete(int position)
{
    vn_PaintSession &session = *vn_paintSession;
    // Position 0 is the second element of the list, because the dummy comes first. With three
    // elements, positions 0 and 1 are valid and 2 is refused.
    if (position < 0 || position + 1 >= int(session.clips.size()))
        return false;
    const auto clip = std::next(session.clips.begin(), position + 1);
    if (clip->texture)
        return false;
    if (session.clip == &*clip) { // the next clip becomes current, or else the previous one
        const auto next = std::next(clip);
        // std::prev is valid even for the first deletable clip, since the dummy stands before it.
        // Activating comes before erasing, or session.clip would point to a destroyed clip.
        vn_paintClipActivate(&*(next != session.clips.end() ? next : std::prev(clip)));
    }
    session.clips.erase(clip);
    return true;
}

std::string vn_paintClipInfo(const vn_PaintClip &clip)
{
    // Indexed by clip.mode, so the order must match the values of the mode's enumeration, and a
    // new mode needs a name here.
    static constexpr const char *modes[] = {"RGBA", "Alpha", "ColInd"};
    const char *name = clip.texture && clip.texture->name ? clip.texture->name : clip.name.c_str();
    const char *owner = !clip.texture ? "" : clip.isGlobal ? "Glb  " : "Loc  ";
    char line[120];
    snprintf(line, sizeof line, "%.20s  %s%d  %d  %s", name, owner, clip.picture.width, clip.picture.height,
             modes[clip.mode]);
    return line;
}

// Makes the clip's texture the one that the model shows.
static void makeCurrent(__VN_Model *model, const vn_PaintClip &clip)
{
    if (clip.isGlobal) {
        vn_texture2DgSetCurrent(model, clip.texture);
    } else if (clip.material >= 0 && clip.material < model->nbMtrl) {
        // The material is made current before its texture. A number outside the model's materials
        // changes nothing.
        vn_modelMakeMaterialCurrent(model, clip.material);
        vn_texture2DlSetCurrent(model->mtrl[clip.material], clip.texture);
    }
}

void vn_paintClipActivate(vn_PaintClip *clip)
{
    vn_PaintSession &session = *vn_paintSession;
    session.clip = clip;
    // Crops belong to textures, so cropping ends when a clip without one becomes current. The clip
    // must not be null.
    session.isCropping = session.isCropping && clip->texture;
    if (session.model && clip->texture)
        makeCurrent(session.model, *clip);
    vn_paintViewNewPicture();
}
