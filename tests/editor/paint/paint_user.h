/*
 * Prepares a folder, an open database and textures on the models of a scene, so that tests can
 * work with real picture files. A test usually writes a sample picture, links it to a model as a
 * texture and later compares the first pixel of a file. The database directory and the current
 * database are globals, so they are set up after the base class and emptied before its teardown.
 * Textures leave the models first, then the databases go.
 */
#pragma once

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/matter/texture2d.h"
#include "core/picture/picture.h"
#include "editor/paint/clips.h"
#include "tests/editor/database/scene_user.h"

// A simulated user in a scene with textured models, and a database for the pictures
class PaintUser : public SceneUser
{
  protected:
    void SetUp() override
    {
        SceneUser::SetUp();
        std::filesystem::create_directories(folder / "elsewhere");
        VN_dbDatabaseDirPrepare(&VN_dbdir);
        EXPECT_EQ(VN_DBM_DATABASE_CREATED,
                  VN_dbCreateDatabase(dict, &VN_dbdir, &VN_pDbiout, &VN_cid, "db", (folder / "db").c_str(),
                                      folder.c_str(), /*writeList=*/0));
    }
    void TearDown() override
    {
        for (__VN_Model *model : models) {
            // The selected texture and the count are reset along with the chain, or the model
            // would keep a pointer to a link that is gone.
            vn_textureChainDispose(&model->txt);
            model->gTxt = nullptr;
            model->nbTxt = 0;
        }
        // Each deletion must shorten the list, as the loop always takes the first database. The
        // files themselves stay on the disk.
        while (VN_dbdir.count > 0)
            VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                                /*writeList=*/0,
                                /*listDir=*/nullptr);
        free(VN_dbdir.dbs);
        // Makes the directory empty again after its array was freed, so that the next test doesn't
        // find the old pointer.
        VN_dbDatabaseDirPrepare(&VN_dbdir);
        VN_pDbiout = nullptr;
        SceneUser::TearDown();
    }

    // Returns a picture in which all pixels differ.
    static vn_PaintPicture sample(int width, int height)
    {
        vn_PaintPicture picture = {width, height, {}};
        // Opaque pixels that count upwards: an 8 x 4 picture runs from 0xFF000000 to 0xFF00001F.
        for (int i = 0; i < width * height; ++i)
            picture.pixels.push_back(0xFF000000u + uint32_t(i));
        return picture;
    }

    std::string writeSample(const std::string &name, int width = 8, int height = 4)
    {
        const std::string path = folder / "elsewhere" / name;
        const vn_PaintPicture picture = sample(width, height);
        VN_PictureRGBA pixels = vn_paintPixels(picture);
        EXPECT_EQ(1, VN_pictureRGBAWrite(path.c_str(), &pixels, /*comment=*/nullptr));
        return path;
    }

    __VN_LclMap *addTexture(__VN_Model *model, const char *name, const std::string &picture)
    {
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->picName, picture.c_str());
        VN_strSet(&texture->fileName, picture.c_str());
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, texture);
        VN_edModelSetGTexture2D(model, texture);
        VN_strSet(&texture->name, name);
        return texture;
    }

    static uint32_t firstPixelOf(const std::string &path)
    {
        vn_PaintPicture picture;
        // Returns 0 for a file that can't be read. No sample begins with 0, since its pixels are
        // opaque.
        return vn_paintTextureLoad(path, &picture) ? picture.pixels[0] : 0;
    }
};
