#include "core/render/sequence.h"
#include "tests/render/rendered_scene.h"

// A batch has no display, so the pictures must be written into files, whatever the settings say.
TEST_F(RenderedScene, IsRenderedIntoFilesByABatch)
{
    addSurface("sheet", addMaterial("white"), {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}},
               {{0, 1, 2, 3}});
    VN_defaultControl.outtofil = 0;
    VN_defaultControl.output = VN_RENDER_GHOST;
    EXPECT_NE(0, VN_callRender());
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.pic")));
    VN_defaultControl.output = VN_RENDER_BUILT_IN;
    EXPECT_EQ(0, VN_callRender());
    EXPECT_TRUE(std::filesystem::exists(path("shot.1.pic")));
}
