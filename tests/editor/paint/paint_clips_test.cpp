// The pictures of the paint tool: from the textures of a model to the files that the textures show afterwards

#include "core/geometry/mesh.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d_types.h"
#include "dialogs/convert_to_uv_mapping.h"
#include "dialogs/new_clip.h"
#include "dialogs/save.h"
#include "editor/paint/tools.h"
#include "samples/shapes.h"
#include "tests/editor/paint/paint_user.h"

using namespace dialogs;

using User = DialogUser;

// Drives the commands of the paint tool as a user would and looks at the clips, the files and the
// textures afterwards. The commands reach the session through a global pointer, so the fixture and
// the code under test share one session and its current clip. A test typically makes clips from
// the textures of a model, changes a pixel so that there is something to save, and then sets the
// answers of the user before it calls the command that asks. The answers must be set first,
// because the command returns only after its dialogs.
class PaintClips : public PaintUser
{
  protected:
    void SetUp() override
    {
        PaintUser::SetUp();
        // The pointer is set before the dummy is made, as the functions for clips work on the
        // current session. The dummy is the clip that clips() lists first.
        vn_paintSession = &session;
        session.clip = vn_paintClipDummy();
    }
    void TearDown() override
    {
        vn_paintMappingSnapshotFree();
        // The session is a member and ends with the fixture, so the global pointer must not
        // outlive it.
        vn_paintSession = nullptr;
        session.clips.clear();
        PaintUser::TearDown();
    }

    // Lists name and width of the clips in their order, for example "Dummy 2, wall 8, ".
    std::string clips() const
    {
        std::string all;
        for (const vn_PaintClip &clip : session.clips)
            all += clip.name + " " + std::to_string(clip.picture.width) + ", ";
        return all;
    }

    vn_PaintSession session;
};

TEST_F(PaintClips, ComeFromTheTexturesThatCanBeRead)
{
    __VN_Model *model = addModel("house");
    addTexture(model, "wall", writeSample("bricks"));
    addTexture(model, "roof", writeSample("tiles", 16, 16));
    // No file of this name is written, so this texture must give no clip and must not disturb the
    // others.
    addTexture(model, "door", folder / "gone");
    model->gTxt = model->txt;
    vn_PaintClip *current = vn_paintClipsFromModel(vn_elementOf(model));
    EXPECT_EQ("Dummy 2, wall 8, roof 16, ", clips());
    ASSERT_TRUE(current);
    EXPECT_EQ("wall", current->name);
    // The sample is 8 by 4 pixels unless a size is given, as for the roof.
    EXPECT_EQ("wall  Glb  8  4  RGBA", vn_paintClipInfo(*current));
    EXPECT_FALSE(vn_paintClipDelete(0)) << "a texture's";
}

TEST_F(PaintClips, OfAModelWithoutPicturesAreNone)
{
    __VN_Model *model = addModel("house");
    EXPECT_EQ(nullptr, vn_paintClipsFromModel(vn_elementOf(model)));
    // A texture without a readable file must count like no texture at all.
    addTexture(model, "door", folder / "gone");
    EXPECT_EQ(nullptr, vn_paintClipsFromModel(vn_elementOf(model)));
}

TEST_F(PaintClips, AnotherOneBecomesCurrentWhenOneIsDeleted)
{
    vn_PaintClip *blank = vn_paintClipBlank(40, 8);
    EXPECT_EQ(blank, session.clip);
    EXPECT_EQ(16, session.grid.columns);
    // The dummy isn't counted: 0 is the blank clip and 1 is already beyond the end. Once the blank
    // one is gone, only the dummy can become current.
    EXPECT_FALSE(vn_paintClipDelete(1));
    EXPECT_TRUE(vn_paintClipDelete(0));
    EXPECT_TRUE(session.clip->isDummy);
}

TEST_F(PaintClips, TheClipboardTakesWhatLiesInsideThePicture)
{
    EXPECT_EQ(nullptr, vn_paintClipFromClipboard());
    session.clip = vn_paintClipFromPicture(sample(8, 4), "sample");
    vn_paintClipboardCopy({20, 2, 6, -5}); // corners in any order
    // The corners span 6 to 20 and -5 to 2. Inside a picture of 8 by 4 this leaves the columns 6
    // and 7 and the rows 0 to 2.
    ASSERT_EQ(2, session.clipboard.width);
    ASSERT_EQ(3, session.clipboard.height);
    EXPECT_EQ(0xFF000006u, session.clipboard.at(0, 0));
    // The sample numbers its pixels row by row. Column 7 of row 2 is 2 * 8 + 7 = 23, or 0x17.
    EXPECT_EQ(0xFF000017u, session.clipboard.at(1, 2));
    // An area wholly outside empties the clipboard instead of leaving the older content in it.
    vn_paintClipboardCopy({9, 9, 12, 12});
    EXPECT_FALSE(session.clipboard);
}

// Meanwhile another palette may have become current.
TEST_F(PaintClips, ColourIndexesKeepTheColoursOfTheirPalette)
{
    session.clip = vn_paintClipFromPicture(sample(2, 1), "sample");
    session.clip->mode = VN_PAINT_INDEXES;
    // The first channel is the lowest byte of a shown colour, so these four read as 0x04030201
    // below.
    session.clip->colours.palette.entries[7].channels = {1, 2, 3, 4};
    session.clip->colours.picture = {2, 1, {7, 8}};
    vn_paintClipboardCopy({0, 0, 0, 0});
    // Makes the dummy current, so the new clip can get the right colour only from the clipboard.
    session.clip = &session.clips.front();
    vn_PaintClip *made = vn_paintClipFromClipboard();
    ASSERT_TRUE(made);
    // The number stays 7 and isn't replaced by the position of the colour among those in use.
    EXPECT_EQ(std::vector<uint16_t>{7}, made->colours.picture.pixels);
    EXPECT_EQ(0x04030201u, made->colours.palette.shown(7));
}

TEST_F(PaintClips, PreviewOfTheClipboardLiesInTheMiddle)
{
    // The larger side fills the view: 200 by 100 shrinks to 100 by 50, which leaves 25 above and
    // below. In the next case the free space is at the sides.
    EXPECT_EQ((vn_PaintArea{0, 25, 100, 75}), vn_paintPreviewArea({200, 100, {}}, 100, 100));
    EXPECT_EQ((vn_PaintArea{25, 0, 75, 100}), vn_paintPreviewArea({50, 100, {}}, 100, 100));
}

TEST_F(PaintClips, ResamplingMixesNeighboursOnlyWhenItFilters)
{
    const vn_PaintPicture two = {2, 1, {0x00000000, 0xFF646464}};
    EXPECT_EQ((std::vector<uint32_t>{0, 0, 0xFF646464, 0xFF646464}),
              vn_paintPictureResample(two, 4, 1, /*filters=*/false).pixels);
    // The centres of the four new pixels lie at -0.25, 0.25, 0.75 and 1.25 of the old ones. The
    // inner two thus take a quarter and three quarters: 100 becomes 25 (0x19) and 75 (0x4B), and
    // the alpha of 255 becomes 64 and 191. The outer two have no neighbour beyond the edge and
    // keep their colour.
    EXPECT_EQ((std::vector<uint32_t>{0, 0x40191919, 0xBF4B4B4B, 0xFF646464}),
              vn_paintPictureResample(two, 4, 1, /*filters=*/true).pixels);
    EXPECT_FALSE(vn_paintPictureResample(two, 0, 1, /*filters=*/true));
}

TEST_F(PaintClips, NewOnesHaveASizeThatAPictureCanHave)
{
    using enum dialogs::new_clip::Item;
    const auto size = [&](const char *width, const char *height) {
        user.readsMessages = true;
        // A refused size brings the dialog up again, so a second one is prepared that cancels.
        user.dialogs = {{User::typed(WIDTH, width), User::typed(HEIGHT, height), {OK}}, {{CANCEL}}};
        // The size starts above zero, so the comparison below holds for a refusal only if the call
        // has overwritten it.
        int w = 7, h = 7;
        const bool isMade = vn_paintNewClipSize(&w, &h);
        EXPECT_EQ(isMade, w > 0);
        return isMade;
    };
    // 4096 * 4096 is exactly the maximum of 16777216 and still allowed. One more column gives
    // 16781312.
    EXPECT_TRUE(size("4096", "4096"));
    EXPECT_FALSE(size("4097", "4096"));
    EXPECT_FALSE(size("0", "100"));
    // The product of two negative sides is positive, so a check of the number of pixels alone
    // would accept them.
    EXPECT_FALSE(size("-5", "-5"));
    // These are only 200000 pixels, so a single side must have a limit of its own.
    EXPECT_FALSE(size("100000", "2"));
    EXPECT_EQ(
        "The specified image has 16781312 pixels.|The maximum is 16777216 pixels, equivalent to a 4096 by "
        "4096 bitmap.|",
        user.asked.at(0));
}

TEST_F(PaintClips, ATextureShowsTheFileThatItsPictureWasSavedIn)
{
    using enum dialogs::save::Item;
    __VN_Model *model = addModel("house");
    const std::string bricks = writeSample("bricks");
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    session.clip = vn_paintClipsFromModel(vn_elementOf(model));
    ASSERT_TRUE(session.clip);

    EXPECT_TRUE(vn_paintClipsSave()) << "nothing was painted, so nobody is asked";
    EXPECT_EQ(bricks, wall->picName);

    session.clip->picture.pixels[0] = 0xFF123456;
    user.dialogs = {{{SAVE}}};
    EXPECT_TRUE(vn_paintClipsSave());
    // The picture came from outside the database. Saving puts it there under the same name and
    // lets the texture show the new file.
    const std::string saved = folder / "db/PICTURES/bricks";
    EXPECT_EQ(saved, wall->picName);
    EXPECT_EQ(0xFF123456u, firstPixelOf(saved));
    EXPECT_EQ(0xFF000000u, firstPixelOf(bricks)) << "the picture from elsewhere stays";
    EXPECT_FALSE(vn_paintClipModified(*session.clip));

    // Views must read the changed file again, also for other textures that show it.
    __VN_LclMap *other = addTexture(addModel("shed"), "fence", saved);
    // Cleared so that the flags found below can only come from the second save.
    for (__VN_LclMap *texture : {wall, other})
        texture->glUpdate = 0;
    session.clip->picture.pixels[0] = 0xFF654321;
    user.dialogs = {{{SAVE}}, {{SAVE}}}; // replaces the older one
    EXPECT_TRUE(vn_paintClipsSave());
    const int toRead = VN_UPDATE_PICTURE | VN_UPDATE_DEFINITION;
    // Both flags must be set, whatever others are set along with them.
    for (const __VN_LclMap *texture : {wall, other})
        EXPECT_EQ(toRead, texture->glUpdate & toRead) << texture->name;
}

TEST_F(PaintClips, ADyingProcessLeavesWhatIsPaintedBesideItsFiles)
{
    const std::string bricks = writeSample("bricks"), rescued = folder / "db/PICTURES";
    __VN_LclMap *const walls[] = {addTexture(addModel("house"), "wall", bricks),
                                  addTexture(addModel("shed"), "wall", bricks)};
    EXPECT_FALSE(vn_paintIsUnsaved());
    uint32_t colour = 0xFF000001;
    // Both textures show the same file, but each has a clip of its own. The two colours tell
    // afterwards which one was written where.
    for (__VN_LclMap *wall : walls)
        vn_paintClipFromTexture(wall)->picture.pixels[0] = colour++;

    EXPECT_TRUE(vn_paintIsUnsaved());
    // Nobody can be asked at this point, so no dialogs are prepared. The two pictures have the
    // same name and must still end up in different files, neither of them the original.
    EXPECT_TRUE(vn_paintClipsRescue(rescued));
    EXPECT_EQ(0xFF000000u, firstPixelOf(bricks));
    EXPECT_EQ(0xFF000001u, firstPixelOf(walls[0]->picName));
    EXPECT_EQ(0xFF000002u, firstPixelOf(walls[1]->picName));
    // What was rescued no longer counts as unsaved.
    EXPECT_FALSE(vn_paintIsUnsaved());
}

TEST_F(PaintClips, AFrameOfASequenceGoesBackToItsPlace)
{
    __VN_Model *model = addModel("house");
    const std::string third = writeSample("walk.3"), sequence = folder / "elsewhere/walk";
    __VN_LclMap *wall = addTexture(model, "wall", third);
    // For a numbered sequence the texture holds the name without the number, so its frame is read
    // from walk.3 although no file is called walk.
    wall->anim = VN_T2D_NUMBERED;
    VN_strSet(&wall->picName, sequence.c_str());
    session.clip = vn_paintClipsFromModel(vn_elementOf(model));
    ASSERT_TRUE(session.clip);
    session.clip->picture.pixels[0] = 0xFF123456;
    user.answers = {0};
    EXPECT_TRUE(vn_paintClipsSave());
    EXPECT_EQ(0xFF123456u, firstPixelOf(third));
    // With the name of a single frame, the texture would no longer show the sequence.
    EXPECT_EQ(sequence, wall->picName);
}

TEST_F(PaintClips, NoPictureIsLostByASaveThatFailsOrMeetsAnotherOne)
{
    using enum dialogs::save::Item;
    __VN_Model *model = addModel("house");
    const std::string bricks = writeSample("bricks"), other = folder / "db/PICTURES/bricks";
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    session.clip = vn_paintClipsFromModel(vn_elementOf(model));
    ASSERT_TRUE(session.clip);
    // Now the database has a picture of the same name, so the save must ask before it replaces it.
    std::filesystem::copy(bricks + ".pic", other + ".pic");

    session.clip->picture.pixels[0] = 0xFF123456;
    user.dialogs = {{{SAVE}}};
    user.answers = {3}; // "Cancel All"
    EXPECT_FALSE(vn_paintClipsSave());
    EXPECT_EQ(0xFF000000u, firstPixelOf(other));
    EXPECT_EQ("New PICTURES bricks|exists in database...|Change Name or Replace It?", user.asked.at(0));

    // Someone else saves a picture that was loaded from the same file.
    vn_PaintPicture loaded;
    ASSERT_TRUE(vn_paintTextureLoad(other, &loaded));
    vn_PaintClip *clip = vn_paintClipFromPicture(std::move(loaded), "bricks.pic");
    clip->picture.pixels[0] = 0xFF123456;
    vn_PaintPicture theirs = session.clip->picture;
    // The file changes after the clip was loaded from it, so a plain save would destroy the other
    // user's work without a word.
    theirs.pixels[0] = 0xFF111111;
    VN_PictureRGBA pixels = vn_paintPixels(theirs);
    ASSERT_TRUE(VN_pictureRGBAWrite(other.c_str(), &pixels, "bricks"));
    // With or without its ending, the name means the same file and must lead to the same question.
    for (const char *typed : {"bricks", "bricks.pic"}) {
        // The first dialog is for the wall, which is still unsaved, and is cancelled. The second
        // is for the clip that was loaded from the changed file.
        user.dialogs = {{{CANCEL}}, {User::typedThen(NAME, typed, SAVE)}};
        user.answers = {3}; // "Cancel All"
        user.asked.clear();
        EXPECT_FALSE(vn_paintClipsSave());
        ASSERT_EQ(1u, user.asked.size()) << typed;
        EXPECT_NE(user.asked[0].find("after you loaded it"), std::string::npos)
            << typed << ": " << user.asked[0];
    }
    EXPECT_EQ(0xFF111111u, firstPixelOf(other));
    // Without this clip, the last save has only the wall to ask about.
    vn_paintSession->clips.pop_back();

    std::filesystem::remove(other + ".pic");
    // A directory that isn't empty can't be written or replaced like a file, so the save fails
    // after the user has agreed to it.
    std::filesystem::create_directories(other + ".pic/inside");
    user.dialogs = {{{SAVE}}};
    user.answers = {1}; // "Replace"
    EXPECT_FALSE(vn_paintClipsSave()) << "it can't be written";
    // The texture must keep the file that exists, and the clip must stay modified so that it can
    // be saved again.
    EXPECT_EQ(bricks, wall->picName);
    EXPECT_TRUE(vn_paintClipModified(*session.clip));
}

TEST_F(PaintClips, TheCropStaysOnTheSamePartOfThePicture)
{
    using enum dialogs::save::Item;
    // The corners belong to the area, so 0 to 127 are 128 pixels, half of 256. Half of 512 by 128
    // is 256 by 64, which ends at 255 and 63.
    EXPECT_EQ((vn_PaintArea{0, 0, 255, 63}), vn_paintAreaScaled({0, 0, 127, 127}, 256, 256, 512, 128));
    EXPECT_EQ((vn_PaintArea{0, 0, 511, 511}), vn_paintAreaScaled({0, 0, 255, 255}, 256, 256, 512, 512));

    __VN_Model *model = addModel("house");
    __VN_LclMap *wall = addTexture(model, "wall", writeSample("bricks"));
    wall->cropOn = 1;
    wall->cropU[0] = 2, wall->cropU[1] = 5;
    wall->cropV[0] = 0, wall->cropV[1] = 1; // the two upper rows
    session.clip = vn_paintClipsFromModel(vn_elementOf(model));
    // The texture counts its rows from the top and the picture from the bottom. Of four rows, 0
    // and 1 become 3 and 2.
    EXPECT_EQ((vn_PaintArea{2, 2, 5, 3}), vn_paintCroppedArea(*session.clip));

    const uint32_t corner = session.clip->picture.at(2, 2);
    vn_paintRotateCommand(/*counterClockwise=*/false);
    // A clockwise turn takes column x and row y to column y and row 7 - x. The corner (2, 2) thus
    // goes to (2, 5), which is the left end of the highest row of the crop.
    const vn_PaintArea turned = vn_paintCroppedArea(*session.clip);
    EXPECT_EQ((vn_PaintArea{2, 2, 3, 5}), turned);
    EXPECT_EQ(corner, session.clip->picture.at(turned.x0, turned.y1));
    // The picture is left out, so the texture goes on showing the file, which isn't turned. Its
    // crop must therefore be given in the coordinates of the file again.
    user.dialogs = {{{CANCEL}}};
    EXPECT_TRUE(vn_paintClipsSave()) << "without this picture";
    EXPECT_EQ(2, wall->cropU[0]) << "in that of the file";
    EXPECT_EQ(5, wall->cropU[1]);
    vn_paintClipCrop(*session.clip, turned);
    // After one undo the crop lies where it was before the turn.
    VN_gamesUndo(&session.clip->history);
    EXPECT_EQ((vn_PaintArea{2, 2, 5, 3}), vn_paintCroppedArea(*session.clip));

    // A crop to the whole picture is the same as none, so it is switched off.
    vn_paintClipCrop(*session.clip, session.clip->picture.area());
    EXPECT_EQ(0, wall->cropOn);
    vn_paintClipCropsRestore();
    // The crop that the texture had at first is back, although it was switched off in between.
    EXPECT_EQ((vn_PaintArea{2, 2, 5, 3}), vn_paintCroppedArea(*session.clip));
}

// Two mirrors are half a turn, for the crop, too.
TEST_F(PaintClips, TheCropFollowsMirrorsAndTurnsAlike)
{
    using enum dialogs::save::Item;
    __VN_LclMap *wall = addTexture(addModel("house"), "wall", writeSample("bricks"));
    wall->cropOn = 1;
    wall->cropU[0] = 2, wall->cropU[1] = 3;
    wall->cropV[0] = 0, wall->cropV[1] = 0;
    session.clip = vn_paintClipsFromModel(vn_elementOf(models.back()));
    // A reference, so the pixels read below are those after each change.
    const vn_PaintPicture &picture = session.clip->picture;
    const uint32_t left = picture.at(2, 3), right = picture.at(3, 3);

    vn_paintMirrorCommand(/*leftRight=*/true);
    // In a picture 8 wide, column x goes to 7 - x, so 2 and 3 become 5 and 4. The next mirror
    // takes row 3 to 0 in the same way.
    EXPECT_EQ((vn_PaintArea{4, 3, 5, 3}), vn_paintCroppedArea(*session.clip));
    vn_paintMirrorCommand(/*leftRight=*/false);
    EXPECT_EQ((vn_PaintArea{4, 0, 5, 0}), vn_paintCroppedArea(*session.clip));
    EXPECT_EQ(right, picture.at(4, 0));
    vn_paintRotateCommand(/*counterClockwise=*/true);
    vn_paintRotateCommand(/*counterClockwise=*/true);
    // Half a turn takes both x to 7 - x and y to 3 - y, which undoes the two mirrors.
    EXPECT_EQ((vn_PaintArea{2, 3, 3, 3}), vn_paintCroppedArea(*session.clip));
    EXPECT_EQ(left, picture.at(2, 3));

    // With the two calls below these are three quarter turns and two mirrors, after which the
    // picture is 4 by 8. The texture's crop must still come out as it fits the upright file.
    for (void (*change)(bool) : {vn_paintRotateCommand, vn_paintMirrorCommand, vn_paintRotateCommand})
        change(true);
    vn_paintMirrorCommand(/*leftRight=*/false);
    vn_paintRotateCommand(/*counterClockwise=*/true);
    user.dialogs = {{{CANCEL}}};
    EXPECT_TRUE(vn_paintClipsSave()) << "without this picture";
    EXPECT_EQ(2, wall->cropU[0]) << "in that of the file";
    EXPECT_EQ(3, wall->cropU[1]);
    EXPECT_EQ(0, wall->cropV[0]);
}

// Makes a tent of two triangles that goes once around the vertical axis.
static VN_Mesh *tent()
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = 4;
    mesh->vertices = VN_vertexAllocate(4);
    // Around the vertical axis the corners lie at 0, 180, 90 and 270 degrees. Each triangle covers
    // one half, so one of them reaches the place where the picture ends and begins again.
    const VN_Vector positions[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 1, -1}};
    for (int i = 0; i < 4; ++i)
        mesh->vertices[i].position = positions[i];
    mesh->nbPolygons = 2;
    mesh->polygons = VN_polygonAllocate(2);
    VN_polygonInitialize(&mesh->polygons[0], 3, 0, 1, 2);
    VN_polygonInitialize(&mesh->polygons[1], 3, 1, 0, 3);
    VN_meshUpdate(mesh);
    // A coordinate that no conversion would leave by chance, by which the test of restoring
    // recognizes the old ones.
    mesh->polygons[0].nodes[1].u = 0.25f;
    return mesh;
}

// Pictures around a model have a seam, where the coordinates must continue beyond the end of the picture.
TEST_F(PaintClips, ConvertingAPictureRoundTheModelCanBeRestored)
{
    __VN_Model *model = addModel("house");
    VN_Mesh *mesh = tent();
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    const std::string bricks = writeSample("bricks");
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    wall->method = VN_T2D_CYLINDRICAL;
    wall->uOffset = 0.1f;
    session.clip = vn_paintClipsFromModel(vn_elementOf(model));
    ASSERT_TRUE(session.clip);
    session.model = model;
    // Must come before the conversion, as this is the state that is restored below.
    vn_paintMappingSnapshot(vn_elementOf(model));

    user.dialogs = {{{convert_to_uv_mapping::CANCEL}}};
    EXPECT_FALSE(vn_paintConvertToUVMapping(wall));
    user.dialogs = {{{convert_to_uv_mapping::OK}}};
    EXPECT_TRUE(vn_paintConvertToUVMapping(wall));
    EXPECT_EQ(VN_T2D_UV, wall->method);
    EXPECT_EQ(0.1f, wall->uOffset) << "keys may drive it";
    // The coordinates run beyond 1 behind the seam, and a second repetition lets the picture
    // continue there.
    EXPECT_EQ(2, wall->uRepeat);
    EXPECT_EQ(8, session.clip->picture.width);
    float last = 0;
    // Goes through the three corners of both triangles: i / 3 is the triangle and i % 3 its
    // corner.
    for (int i = 0; i < 6; ++i)
        last = std::max(last, mesh->polygons[i / 3].nodes[i % 3].u);
    EXPECT_GT(last, 1) << "behind the seam";

    // Brings back the mapping and also the coordinates in the mesh, which the conversion has
    // overwritten.
    vn_paintMappingRestore(vn_elementOf(model));
    vn_paintClipCropsRestore();
    EXPECT_EQ(bricks, wall->picName);
    EXPECT_EQ(VN_T2D_CYLINDRICAL, wall->method);
    EXPECT_EQ(1, wall->uRepeat);
    EXPECT_EQ(0.25f, mesh->polygons[0].nodes[1].u);
    EXPECT_EQ(0, wall->cropOn);
}

TEST_F(PaintClips, ASurfaceShowsTheWholePictureByItsOwnCoordinates)
{
    __VN_Model *model = addModel("vase");
    VN_modelAddDefinition(model, VN_MODELTYPE_PATCH, patchRound(8, 7, [](double round, double up) {
                              return turned(round, 1 + up, 2 * up);
                          }));
    __VN_LclMap *wall = addTexture(model, "wall", writeSample("bricks"));
    wall->method = VN_T2D_XY;
    // Unlike for the mesh above, the offset and scale must be reset here, or the surface would
    // show only a shifted part of the picture.
    wall->uOffset = 0.1f;
    wall->vScale = 0.5f;
    session.clip = vn_paintClipsFromModel(vn_elementOf(model));
    session.model = model;
    user.dialogs = {{{convert_to_uv_mapping::OK}}};
    ASSERT_TRUE(vn_paintConvertToUVMapping(wall));
    EXPECT_EQ(VN_T2D_UV, wall->method);
    EXPECT_EQ(std::pair(0.0f, 0.0f), std::pair(wall->uOffset, wall->vOffset));
    EXPECT_EQ(std::pair(1.0f, 1.0f), std::pair(wall->uScale, wall->vScale));
    // Only the direction round the vase is closed. Upwards the surface has two ends that must not
    // meet in the picture.
    EXPECT_TRUE(wall->uWrap && !wall->vWrap) << "it goes round the vase";
}

// A model that can't follow gets a copy of the picture, as bumps look different by texture coordinates.
TEST_F(PaintClips, ADiscardedConversionGivesOtherModelsTheirMaterialBack)
{
    __VN_Model *house = addModel("house"), *shed = addModel("shed"), *barn = addModel("barn");
    for (__VN_Model *model : {house, shed, barn})
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, tent());
    VN_mdlAddDefaultMaterial(house);
    __VN_Material *brick = house->mtrl[0];
    // All three models now share the material, so a change of its texture for the house would show
    // on the other two.
    for (__VN_Model *model : {shed, barn})
        VN_materialAssociate(model, brick, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    __VN_LclMap *wall = VN_textureAllocate();
    VN_strSet(&wall->picName, writeSample("bricks").c_str());
    VN_graflistAddData(list, wall, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    vn_materialAddTexture(brick, wall);
    // The texture also acts as a bump here, which is the case where the others can't simply follow
    // the conversion.
    wall->roughness = 1;
    session.clip = vn_paintClipsFromModel(vn_elementOf(house));
    ASSERT_TRUE(session.clip);
    session.model = house;
    vn_paintMappingSnapshot(vn_elementOf(house));
    // Recorded before the conversion, so that a material left over after the restoring is noticed.
    const std::string before = names(VN_CHAP_MATERIALS);

    user.dialogs = {{{convert_to_uv_mapping::OK}}};
    EXPECT_TRUE(vn_paintConvertToUVMapping(wall));
    // The shed has left the shared material, which now fits only the house.
    EXPECT_NE(brick, shed->mtrl[0]);
    vn_paintMappingRestore(vn_elementOf(house));
    EXPECT_EQ(brick, shed->mtrl[0]);
    EXPECT_EQ(brick, barn->mtrl[0]);
    EXPECT_EQ(before + " -", names(VN_CHAP_MATERIALS)) << "the copy is gone";
}
