/*
 * Prepares the renderer's global state for a test and puts it back afterwards. SetUp points the
 * paths at the fixture's own folder and fills VN_defaultControl, then copies it to VN_ren, which
 * holds the state of the current render. The helpers write pictures into that folder and make
 * textures that find them by name. Textures made here are remembered, so that TearDown can unlink
 * and dispose of them before the base class takes down the rest.
 */
#pragma once

#include <filesystem>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/picture/picture.h"
#include "core/system/chunk.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "tests/folder.h"
#include "tests/matter/material_scene.h"

// A scene with the settings of a new render, and a folder for pictures. The renderer runs as within a host, without a
// display.
class RenderScene : public MaterialScene
{
  protected:
    void SetUp() override
    {
        MaterialScene::SetUp();
        VN_standaloneRenderer = 1;
        VN_texturePath = VN_picturePath = folder.data();
        VN_resdir = resources;
        vn_makeRenderArena();
        VN_renControlInit(&VN_defaultControl);
        VN_defaultControl.zinfo = 0; // the initialiser leaves it as it was
        VN_fadeInit(&VN_defaultControl.fade);
        VN_fogInit(&VN_defaultControl.fog);
        // A copy, made once the defaults are complete: later changes to one of the two don't reach
        // the other. The fields below are set in the copy alone.
        VN_ren = VN_defaultControl;
        VN_ren.rtflags = 0;
        VN_ren.curfield = 0;
        VN_ren.rcurfrm = 1;
        VN_ren.resume = 0;
    }

    void TearDown() override
    {
        // Materials give up their links to textures first, so that none points to a texture
        // disposed of below.
        for (__VN_Material *material : materials)
            vn_materialCopyTextureLinks(nullptr, material);
        for (__VN_LclMap *texture : textures) {
            // The map entry lies inside the texture, so it has to leave the global list before
            // that memory goes.
            VN_global2dMapRemove(&texture->mapEntry);
            VN_txt2dDispose(nullptr, &texture);
        }
        VN_chunkFreeAll(VN_renChunk);
        VN_standaloneRenderer = 0;
        // The globals point into members of this fixture, which are about to be destroyed.
        VN_texturePath = formerTexturePath;
        VN_picturePath = formerPicturePath;
        VN_resdir = formerResources;
        MaterialScene::TearDown();
    }

    std::string path(const std::string &name) const { return folder + "/" + name; }

    // Makes a texture that shows the picture of this name, for materials or models.
    __VN_LclMap *newTexture(const char *name)
    {
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->picName, name);
        add(VN_CHAP_TEXTURES2D, name, texture);
        textures.push_back(texture);
        return texture;
    }

    __VN_LclMap *addTexture(__VN_Material *material, const char *name)
    {
        // Appended through the first link, the last link and the count, which have to agree.
        __VN_LclMap *texture = newTexture(name);
        vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture);
        return texture;
    }

    // Writes a picture whose pixel (x, y), from the top left, has red 10 x, green 10 y and blue 100.
    void writePicture(const char *name, int width, int height, bool withAlpha = false) const
    {
        std::vector<uint8_t> planes[4];
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const int values[] = {10 * x, 10 * y, 100, 200};
                for (int k = 0; k < 4; ++k)
                    planes[k].push_back(uint8_t(values[k]));
            }
        VN_Picture picture = {int16_t(width),
                              int16_t(height),
                              1,
                              VN_FIELD_BOTH,
                              0,
                              planes[0].data(),
                              planes[1].data(),
                              planes[2].data(),
                              withAlpha ? planes[3].data() : nullptr};
        // A failed assertion leaves this helper but not the test that called it.
        ASSERT_EQ(1, VN_pictureWrite(path(name).c_str(), &picture, nullptr));
    }

    const OwnFolder own;
    // Declared after own, from which it is initialised. It is a string of its own because the
    // paths need writable characters.
    std::string folder = own;
    std::vector<__VN_LclMap *> textures;

  private:
    // Read when the fixture is constructed, before SetUp changes the globals.
    char *formerTexturePath = VN_texturePath, *formerPicturePath = VN_picturePath,
         *formerResources = VN_resdir;
    char resources[5] = "rsrc";
};
