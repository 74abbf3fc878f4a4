/*
 * Finds the file and size of each picture that a needed texture uses, and writes a numbered
 * definition for it. Both public methods collect pictures with addPicture(), which gives textures
 * with the same picture name the same number, and then write the new part of the list.
 * defineStill() sets nbStill, the border between lasting pictures and those of one frame, so it
 * has to run before the frames. If it isn't called, the border stays 0 and defineFrame() defines
 * every picture anew.
 */
#include "core/mrTrans/translation/pictures.h"

#include <sys/stat.h>
#include <unistd.h>

#include "core/database/elemdict.h"
#include "core/matter/picture_path.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/scene_text.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/texture_effects.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/picture/picture.h"
#include "core/system/frame_file.h"
#include "core/system/process.h"

static bool isAnyOn(const int32_t *switches)
{
    for (const int effect : {VN_EFFECT_AMBIENT, VN_EFFECT_DIFFUSE, VN_EFFECT_SPECULAR, VN_EFFECT_REFLECTION,
                             VN_EFFECT_TRANSPARENCY, VN_EFFECT_REFRACTION, VN_EFFECT_BUMP_SWITCH})
        if (switches[effect])
            return true;
    return false;
}

bool vn_isTextureNeeded(const __VN_LclMap *texture)
{
    // A reflection map counts even if its effect switches are off.
    return isAnyOn(texture->effectOn) || vn_isReflectionMap(texture);
}

bool vn_isTextureNeeded(const __VN_Texture3D *texture)
{
    return isAnyOn(texture->effectFlags);
}

static bool readSize(const std::string &file, vn_TracedPictures::Picture *picture)
{
    struct stat status;
    if (stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || access(file.c_str(), R_OK) != 0 ||
        VN_pictureGetDimensions(file.c_str(), &picture->width, &picture->height) != 0)
        return false;
    // Set only on success, so a failed try leaves no file name behind.
    picture->file = file;
    return true;
}

static vn_TracedPictures::Picture findPicture(const std::string &name)
{
    vn_TracedPictures::Picture picture;
    const std::string path = vn_picturePath(name);
    if (name != vn_noPicture) {
        // The first readable file wins: for wood, the tries are wood, wood.pic and wood.1.pic.
        for (const char *suffix : {"", ".pic", ".1.pic"})
            if (readSize(vn_frameFile(path + suffix), &picture))
                return picture;
        swarning("The picture %s can't be shown: a default one takes its place", name.c_str());
    }
    if (!readSize(std::string(VN_resdir ? VN_resdir : ".") + "/noIcon.pic", &picture))
        sfatal("cannot read texture file %s.pic or %s.1.pic", name.c_str(), name.c_str());
    return picture;
}

int vn_TracedPictures::addPicture(__VN_LclMap *texture, int frame)
{
    VN_setFileName(texture, frame);
    const std::string name = texture->fileName ? texture->fileName : vn_noPicture;
    // A number is the index in pictures: with 3 entries, a new name gets 3 and its picture is
    // appended there. A known name adds nothing.
    const auto [entry, isNew] = known.try_emplace(name, int(pictures.size()));
    if (isNew)
        pictures.push_back(findPicture(name));
    return entry->second;
}

void vn_TracedPictures::write(size_t first) const
{
    for (size_t i = first; i < pictures.size(); ++i)
        VN_mrpipeFPRINTF("%scolor texture \"tex_%zu\" %s\n", vn_miText.localMaps ? "local " : "", i,
                         vn_sceneQuoted(pictures[i].file).c_str());
    vn_mrpipeWrite("\n");
}

// The texture, if it has an effect in this render; else null
static __VN_LclMap *neededTexture(const vn_TracedTexture &traced)
{
    if (!VN_ren.do2dtxt || !traced.elem || traced.isSolid)
        return nullptr;
    __VN_LclMap *texture = vn_texture2DOf(traced.elem);
    return vn_isTextureNeeded(texture) ? texture : nullptr;
}

void vn_TracedPictures::defineStill(const vn_TracedScene &scene)
{
    for (const vn_TracedTexture &traced : scene.textures)
        if (__VN_LclMap *texture = neededTexture(traced); texture && texture->anim == VN_T2D_STILL)
            addPicture(texture, /*frame=*/0);
    nbStill = pictures.size();
    write(0);
}

void vn_TracedPictures::defineFrame(vn_TracedScene *scene, int frame)
{
    pictures.resize(nbStill);
    // Names must go together with their pictures, or they would lead to numbers that are gone or
    // belong to another picture.
    std::erase_if(known, [this](const auto &entry) { return entry.second >= int(nbStill); });
    for (vn_TracedTexture &traced : scene->textures)
        if (__VN_LclMap *texture = neededTexture(traced)) {
            // Still textures pass here too. Their names are known by now, so they get number and
            // size without a new definition.
            traced.picture = addPicture(texture, frame);
            traced.width = pictures[size_t(traced.picture)].width;
            traced.height = pictures[size_t(traced.picture)].height;
        }
    write(nbStill);
}
