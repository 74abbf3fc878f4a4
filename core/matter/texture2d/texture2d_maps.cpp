// The pictures that the textures of a scene show. Textures with the same picture and crop window share an entry, which
// holds the texels.

#include "core/matter/texture2d.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

glb_map *VN_getMapsList()
{
    const VN_GrafList *list = vn_currentGrafList();
    return list ? list->mapList : nullptr;
}

// A texture without cropping matches an entry on file name alone, whatever its cropU and cropV
// hold. With cropping, all four limits must be equal. The crop flags are compared as zero or
// nonzero, so the values 1 and 2 count as the same.
static bool shows(const glb_map &entry, const __VN_LclMap &texture)
{
    if (strcmp(entry.name, texture.fileName) != 0 || (entry.crop != 0) != (texture.cropOn != 0))
        return false;

    return !entry.crop || (entry.cropUMin == texture.cropU[0] && entry.cropUMax == texture.cropU[1] &&
                           entry.cropVMin == texture.cropV[0] && entry.cropVMax == texture.cropV[1]);
}

// The entry starts zeroed, so it has no texels and no users; findOrMakeEntry counts the first
// user. The name is a copy of its own, which freeEntry releases.
static glb_map *newEntry(const __VN_LclMap &texture)
{
    auto *entry = static_cast<glb_map *>(VN_calloc(1, sizeof(glb_map)));
    if (!entry)
        return nullptr;
    entry->name = stringCopy(texture.fileName);
    if (!entry->name) {
        free(entry);
        return nullptr;
    }

    entry->crop = texture.cropOn;
    entry->cropUMin = texture.cropU[0];
    entry->cropUMax = texture.cropU[1];
    entry->cropVMin = texture.cropV[0];
    entry->cropVMax = texture.cropV[1];
    return entry;
}

// Finds or makes the entry for the texture's `fileName`.
static bool findOrMakeEntry(__VN_LclMap *texture)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || !texture->fileName)
        return false;

    glb_map *entry = list->mapList;
    while (entry && !shows(*entry, *texture))
        entry = entry->next;

    if (!entry) {
        entry = newEntry(*texture);
        if (!entry)
            return false;
        entry->next = list->mapList;
        list->mapList = entry;
        VN_elemdictAddPicture(vn_currentDict(), texture->fileName, entry, /*oncePerFile=*/0);
    }
    // Found and new entries both come through here, so a new one leaves with nbUsers 1.
    ++entry->nbUsers;
    texture->mapEntry = entry;
    return true;
}

// Doesn't release an entry that the texture already holds, so it is for textures without one.
// vn_global2dMapUpdate handles the others.
int VN_global2dMapInsert(__VN_LclMap *texture, int frame)
{
    VN_setFileName(texture, frame);
    return findOrMakeEntry(texture);
}

bool vn_global2dMapUpdate(__VN_LclMap *texture, int frame)
{
    VN_setFileName(texture, frame);
    if (texture->mapEntry && texture->fileName && shows(*texture->mapEntry, *texture))
        return true;

    // The old entry is released before the search. If the search then fails, mapEntry is null
    // instead of pointing to a picture that the texture no longer shows.
    VN_global2dMapRemove(&texture->mapEntry);
    return findOrMakeEntry(texture);
}

static void freeEntry(glb_map *entry)
{
    if (entry->texels)
        free(entry->texels - 5 * (size_t(entry->width) + 4)); // the block begins with a border of one texel
    free(entry->name);
    free(entry);
}

// Clears the user's pointer in any case, but frees the entry only with its last user. With nbUsers
// 3, two calls just count down, and the third removes the entry from the dictionary and the list.
void VN_global2dMapRemove(glb_map **mapEntry)
{
    glb_map *entry = mapEntry ? *mapEntry : nullptr;
    if (!entry)
        return;

    *mapEntry = nullptr;
    if (--entry->nbUsers > 0)
        return;

    VN_elemdictPictureElemRemove(vn_currentDict(), entry);
    if (VN_GrafList *list = vn_currentGrafList()) {
        // `link` points to the pointer that leads to the entry, so the head of the list needs no
        // case of its own.
        glb_map **link = &list->mapList;
        while (*link && *link != entry)
            link = &(*link)->next;
        if (*link)
            *link = entry->next;
    }
    freeEntry(entry);
}

// Calls apply(texture) for the live 2D textures of the scene.
template <class Apply>
static void forTextures(Apply apply)
{
    const VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    const VN_ElemList &chapter = dict->chapters[chapters::textures2D];
    for (__VN_Elem *elem : vn_liveElements(chapter)) {
        __VN_LclMap *texture = vn_texture2DOf(elem);
        if (texture)
            apply(texture);
    }
}

void VN_globalMapListBuild()
{
    forTextures([](__VN_LclMap *texture) { vn_global2dMapUpdate(texture, VN_frameCurrent); });
}

// Frees the entries whatever their nbUsers. Therefore the pointers of the picture elements and of
// the textures must be cleared too, or a later VN_global2dMapRemove would count down in freed
// memory.
void VN_globalMapListDelete()
{
    // The elements of the picture files stay, and are used for the next entries.
    if (const VN_ElemDict *dict = vn_currentDict()) {
        const VN_ElemList &pictures = dict->chapters[chapters::pictures];
        for (int i = 0; i < pictures.nbElems; ++i)
            if (pictures.elems[i]->data)
                pictures.elems[i]->data = nullptr;
    }

    if (VN_GrafList *list = vn_currentGrafList())
        while (glb_map *entry = list->mapList) {
            // The head moves on first, since `next` can't be read after the entry is freed.
            list->mapList = entry->next;
            freeEntry(entry);
        }
    forTextures([](__VN_LclMap *texture) { texture->mapEntry = nullptr; });
}
