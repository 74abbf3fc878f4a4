// Memory allocations that fail: the picture must be complete, or there must be none.
#ifndef LUMACAST_CHECKS // the sanitizers have an allocator of their own

#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/trim/trim.h"
#include "core/matter/render/rendertri.h"
#include "core/model/graflist.h"
#include "core/model/transform.h"
#include "core/system/temporary_value.h"
#include "samples/shapes.h"
#include "tests/refused_memory.h"
#include "tests/render/rendered_scene.h"

// Builds scenes from models of several kinds and renders them while chosen allocations are
// refused. The tests arm the refusal through untilRefusal, leastRefused and refusesAllAfter,
// render, and disarm it before they check anything, because these settings outlast a test and the
// checks need memory too.
class LackingMemory : public RenderedScene
{
  protected:
    void addModel(const char *name, VN_ModelType type, void *geometry, VN_Vector position,
                  __VN_Material *material)
    {
        __VN_Model *model = newModel(name);
        VN_modelAddDefinition(model, type, geometry);
        const VN_Vector scaling = {1, 1, 1}, rotation = {};
        VN_modelSetState(model, &scaling, &rotation, &position);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, material);
    }

    static VN_NurbsSrf *trimmedSheet()
    {
        VN_NurbsSrf *sheet = VN_nurbsSrfAllocate();
        sheet->uDir.noPoints = sheet->vDir.noPoints = 5;
        sheet->noPoints = 25;
        sheet->points = VN_nurbsPointsAllocate(sheet->noPoints);
        // The column runs fastest: i = 7 gives x = 7 % 5 - 2 = 0 and y = 7 / 5 - 2 = -1, so the
        // sheet spans -2 to 2 both ways.
        for (int i = 0; i < 25; ++i)
            sheet->points[i] = {float(i % 5) - 2, float(i / 5) - 2, 0, 1, 0};
        sheet->uNoStep = sheet->vNoStep = 8;
        VN_knotsSrfReparametrization(sheet);
        // ASSERT_TRUE would return without a value, which a function returning a pointer cannot
        // do.
        EXPECT_TRUE(
            vn_nurbsTrimByLines(sheet, {{{.4, .4}, {.6, .4}, {.6, .6}, {.4, .6}}}, trimOpIntersection));
        return sheet;
    }
};

TEST_F(LackingMemory, GivesTheWholePictureOrNone)
{
    addSphere("mesh", paint("red", 1, 0, 0), {-2, 1, 0}, 1, 96);
    addModel("patch", VN_MODELTYPE_PATCH,
             patchRound(8, 6, [](double u, double v) { return onSphere(u, v, 1); }), {2, 1, 0},
             paint("green", 0, 1, 0));
    addModel("trimmed", VN_MODELTYPE_NURBS_SURFACE, trimmedSheet(), {0, -1.5f, 0}, paint("blue", 0, 0, 1));
    const VN_Picture &fullPicture = render();
    const std::vector<int> red = at(fullPicture, 16, 24), green = at(fullPicture, 48, 24),
                           blue = at(fullPicture, 32, 45);
    const size_t size = size_t(fullPicture.width) * size_t(fullPicture.height);

    const TemporaryValue comparison(onPictureRead, nullptr); // the pictures differ from run to run
    int number = 0, failed = 0;
    // Run n lets n allocations pass and refuses the next, so that each gets its turn. The first
    // run that needs no more than n ends the loop.
    for (bool wasRefused = true; wasRefused; ++number) {
        SCOPED_TRACE(number);
        // Arrays kept from the run before would spare this one their allocations, and those would
        // no longer be put to the test.
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL)
                vn_freeRenderArrays(vn_modelOf(node));
        // Otherwise the file of an earlier run could pass for the result of one that wrote
        // nothing.
        std::filesystem::remove(pictureName() + ".pic");
        untilRefusal = number;
        const int isDone = VN_sequenceRender();
        // The counter is below zero only if a refusal took place; the exchange also disarms it
        // before the checks.
        wasRefused = untilRefusal.exchange(-1) < 0;
        failed += !isDone;
        // A run may also succeed despite a refusal, but then its picture must match in every
        // pixel.
        if (!isDone)
            continue;
        const VN_Picture &made = picture(pictureName());
        ASSERT_TRUE(made.red && std::equal(made.red, made.red + size, fullPicture.red) &&
                    std::equal(made.green, made.green + size, fullPicture.green) &&
                    std::equal(made.blue, made.blue + size, fullPicture.blue));
    }
    // Guards against a loop that ends early because hardly anything was refused.
    EXPECT_GT(failed, 10);
    // A blank picture would equal itself in every run, so the models must show different colours.
    EXPECT_NE(red, green);
    EXPECT_NE(blue, green);
}

// All samples of this picture together would take 290 MB.
TEST_F(LackingMemory, LargePicturesAskForTheSamplesInHandAlone)
{
    addSquare("wall", paint("red", 1, 0, 0), 8, 0);
    VN_defaultControl.xres = 800;
    VN_defaultControl.yres = 600;
    VN_defaultControl.sampling = 5;
    // Requests from 64 MiB (67108864 bytes) upwards fail from the first one on, while smaller ones
    // still pass.
    leastRefused = 64 << 20;
    refusesAllAfter = true;
    untilRefusal = 0;
    const int isDone = VN_sequenceRender();
    refusesAllAfter = false;
    untilRefusal = -1;
    leastRefused = 64;
    ASSERT_TRUE(isDone);
    EXPECT_EQ(255, at(picture(pictureName()), 400, 300)[0]);
}

// Cleaning up after a failure must not need memory, either.
TEST_F(LackingMemory, EndsInOrderWhenNothingIsLeft)
{
    addSphere("ball", paint("red", 1, 0, 0), {0, 0, 2}, 1);
    ASSERT_TRUE(VN_sequenceRender()); // makes what a thread keeps until its end: without memory for that, glibc aborts
    leastRefused = 1;
    int number = 0, failed = 0;
    // Here everything after the first n allocations fails, the cleanup included. Steps of 5 save
    // time; more than 10 failures mean that at least the runs from 0 to 50 failed.
    for (int isDone = 0; !isDone; number += 5) {
        // What the previous run kept would lower the number of allocations in this one.
        vn_keptForNextFrame.reset();
        refusesAllAfter = true;
        untilRefusal = number;
        try {
            // If this throws, isDone stays 0 and the run counts as failed.
            isDone = VN_sequenceRender();
        } catch (const std::bad_alloc &) { // reported by the caller
        }
        refusesAllAfter = false;
        untilRefusal = -1;
        failed += !isDone;
    }
    leastRefused = 64;
    EXPECT_GT(failed, 10);
}

#endif
