/*
 * Cuts sample patches along a line, joins the pieces again and compares the result with the
 * surface they came from. cutAt gives two pieces and maps from old to new point numbers; turn
 * reverses or exchanges the directions of a piece, and lineAt then finds the border to merge.
 * addClusters has to run before the merge, which renumbers the indexes of clusters, while their
 * names keep the old numbers for expectClustersAt. The other tests merge flat rows or tubes whose
 * coordinates can be worked out by hand.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

#include "core/construction/patch_merge.h"
#include "core/deform/cluster.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

static VN_Vector surfaceAt(VN_Patch *patch, float u, float v)
{
    VN_Vector point{};
    VN_patchValue(patch, u, v, &point);
    return point;
}

// Rows lie 10 apart in x and have three points each, at y = 0, 1 and 2. So points[3 * i].x tells
// where row i of a merged patch came from.
static PatchPtr makeRows(VN_SplineType type, int rows)
{
    return makePatch({type, VN_SPLINETYPE_LINEAR, rows, 3, false, false}, [](int u, int v) {
        return VN_Vector{10.0f * float(u), float(v), 0};
    });
}

// U is open in each of these, so that a cut across it gives two pieces. The types differ in how
// many rows a segment uses: 13 bezier rows make 4 segments, and 6 linear rows make 5.
static const PatchKind sheets[] = {{VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BSPLINE, 6, 5, false, false},
                                   {VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_LINEAR, 13, 4, false, false},
                                   {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BEZIER, 8, 6, false, true},
                                   {VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL, 9, 5, false, false}};

namespace
{
struct Pieces {
    PatchPtr a, b;
    int moved; // the result of VN_patchCut
    // One entry for each point of the patch that was cut: its number in the piece, or -1 if the
    // piece doesn't have it.
    std::vector<int> mapA, mapB;
};
} // namespace

// Cuts a patch along a V line with this number
static Pieces cutAt(const PatchPtr &patch, int line)
{
    const size_t count = size_t(patch->uNbPoints) * patch->vNbPoints;
    // Both pieces begin as whole copies, which VN_patchCut then reduces.
    Pieces pieces = {PatchPtr(VN_patchCopy(patch.get())), PatchPtr(VN_patchCopy(patch.get())), 0,
                     std::vector<int>(count, -1), std::vector<int>(count, -1)};
    int keepA = 1, keepB = 1;
    // The place of the cut is given as the number of a point on the drawn lines. The points of all
    // U lines come first, then those of the V lines; adding 2 takes the third point of the wanted
    // V line.
    pieces.moved = VN_patchCut(patch.get(), pieces.a.get(), pieces.b.get(), &keepA, &keepB,
                               patch->uLinePoints * patch->nbULines + line * patch->vLinePoints + 2,
                               pieces.mapA.data(), pieces.mapB.data());
    // A cleared flag means that this piece is not to be used. The copy is given up, so callers
    // only have to test for null.
    if (!keepA)
        pieces.a = nullptr;
    if (!keepB)
        pieces.b = nullptr;
    return pieces;
}

TEST(PatchCut, PiecesStayOnTheSurface)
{
    for (const PatchKind &kind : sheets) {
        SCOPED_TRACE(VN_splName[kind.uType]);
        PatchPtr patch = makePatch(kind);
        patch->capUStart = patch->capUEnd = 0;
        patch->vCurve = 2;
        VN_patchUpdateMatrix(patch.get());
        VN_patchUpdateSurface(patch.get());
        for (const int line : {3, 4}) { // a line in the segment before the border, and the border itself
            const Pieces cut = cutAt(patch, line);
            ASSERT_TRUE(cut.a && cut.b);
            // A cut inside a segment is moved to its border, from u = 1.5 to u = 2. Both lines
            // therefore give the same pieces, and only this result tells them apart.
            EXPECT_EQ(cut.moved, line == 3);
            // The first piece keeps the parameters of the patch, but the second begins at 0 where
            // the patch is at 2: its u = 0.2 is u = 2.2 there.
            for (float u = 0.2f; u < 2; u += 0.5f) {
                EXPECT_LT(apart(surfaceAt(cut.a.get(), u, 1.3f), surfaceAt(patch.get(), u, 1.3f)), 1e-4);
                EXPECT_LT(apart(surfaceAt(cut.b.get(), u, 1.3f), surfaceAt(patch.get(), u + 2, 1.3f)), 1e-4);
            }
            for (int i = 0; i < kind.uPoints * kind.vPoints; ++i) {
                if (cut.mapA[i] >= 0) {
                    EXPECT_EQ(cut.a->points[cut.mapA[i]].z, patch->points[i].z);
                }
                if (cut.mapB[i] >= 0) {
                    EXPECT_EQ(cut.b->points[cut.mapB[i]].z, patch->points[i].z);
                }
                // Points near the border may belong to both pieces, but none may be lost.
                EXPECT_TRUE(cut.mapA[i] >= 0 || cut.mapB[i] >= 0);
            }
        }
        // A cut along the first line leaves nothing on one side, so there are no pieces at all.
        const Pieces none = cutAt(patch, 0);
        EXPECT_FALSE(none.a || none.b);
    }
}

// Reverses the rows of a patch, exchanges U and V, or both
static void turn(VN_Patch *patch, bool reversed, bool exchanged)
{
    // The reversal has to come first: after an exchange, U would be the other direction, and the
    // border of the cut would stay where it was.
    if (reversed)
        VN_patchPerformControls(patch, VN_PATCH_REVERSE_U, nullptr);
    if (exchanged)
        VN_patchPerformControls(patch, VN_PATCH_SWAP_UV, nullptr);
}

// The number of the first or last line across U. `exchanged`: U and V were exchanged before
static int lineAt(const VN_Patch *patch, bool last, bool exchanged)
{
    // Lines are numbered through both directions, U lines first. An exchange makes the lines
    // across the old U into U lines, which count from 0; otherwise they follow the U lines. With 5
    // U lines and 6 V lines the last one is 5 + 6 - 1 = 10.
    if (exchanged)
        return last ? patch->nbULines - 1 : 0;
    return patch->nbULines + (last ? patch->nbVLines - 1 : 0);
}

// Puts every third point into a cluster of its own, which is named by the number of the point.
static void addClusters(__VN_Model *model)
{
    const auto *patch = static_cast<VN_Patch *>(model->definition);
    for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; i += 3) {
        kluster *cluster = VN_klusterAddToList(model, strdup(std::to_string(i).c_str()), /*makesElement=*/0);
        cluster->nbPoints = 1;
        cluster->indexes = static_cast<int32_t *>(malloc(sizeof(int32_t)));
        cluster->indexes[0] = i;
    }
}

// Checks that the clusters hold the same positions in the merged patch. Returns the number of clusters
static int expectClustersAt(const __VN_Model *model, const VN_Patch *merged)
{
    int left = 0;
    for (const kluster *cluster = model->klusters; cluster; cluster = cluster->next, ++left) {
        // The name holds the number from before the merge, and indexes[0] the one after it. Only
        // the shift in z is added, because the callers set nothing else in the matrix.
        const VN_Hvector &before = static_cast<VN_Patch *>(model->definition)->points[atoi(cluster->name)];
        const VN_Hvector &after = merged->points[cluster->indexes[0]];
        EXPECT_NEAR(before.x, after.x, 1e-4) << cluster->name;
        EXPECT_NEAR(before.y, after.y, 1e-4) << cluster->name;
        EXPECT_NEAR(before.z + model->gmat[3][2], after.z, 1e-4) << cluster->name;
    }
    return left;
}

TEST(PatchMerge, PiecesBecomeTheSurfaceAgain)
{
    for (const PatchKind &kind : sheets)
        for (int turns = 0; turns < 16; ++turns) {
            SCOPED_TRACE(std::string(VN_splName[kind.uType]) + ", turns " + std::to_string(turns));
            // The four bits give each combination once: turns = 5 reverses both pieces and
            // exchanges neither.
            const bool reverseA = turns & 1, exchangeA = turns & 2, reverseB = turns & 4,
                       exchangeB = turns & 8;
            const PatchPtr patch = makePatch(kind);
            Pieces cut = cutAt(patch, 2);
            ASSERT_TRUE(cut.a && cut.b);

            // One of the models has another position.
            __VN_Model *models[] = {VN_modelAllocate("a"), VN_modelAllocate("b")};
            // The second piece is moved by -5 in z and its model by 5, so in the world it stays
            // where it was. The surfaces agree only if the merge applies the matrix of the model.
            float away[4][4];
            VN_matrixCopy(VN_identite, away);
            away[3][2] = -5;
            VN_patchTransform(cut.b.get(), away);
            for (__VN_Model *model : models)
                VN_matrixCopy(VN_identite, model->gmat);
            models[1]->gmat[3][2] = 5;
            turn(cut.a.get(), reverseA, exchangeA);
            turn(cut.b.get(), reverseB, exchangeB);
            VN_modelAddDefinition(models[0], VN_MODELTYPE_PATCH, cut.a.release());
            VN_modelAddDefinition(models[1], VN_MODELTYPE_PATCH, cut.b.release());

            const auto *a = static_cast<VN_Patch *>(models[0]->definition),
                       *b = static_cast<VN_Patch *>(models[1]->definition);
            // Next to a border, both pieces of a b-spline or cardinal patch have the same three
            // rows: rows 2, 3 and 4 for a cut at u = 2. These are laid over each other. The
            // comparison relies on the order of the spline types.
            const bool hasOuterRows = kind.uType >= VN_SPLINETYPE_BSPLINE;
            addClusters(models[0]);
            addClusters(models[1]);
            // The cut is at the end of the first piece and at the start of the second, and a
            // reversal puts it at the other end. The direction is 1 while the border is still a V
            // line.
            PatchPtr merged(VN_mergeTwoPatchs(models, !exchangeA, lineAt(a, !reverseA, exchangeA), !exchangeB,
                                              lineAt(b, reverseB, exchangeB), /*dropBorder=*/0,
                                              hasOuterRows ? 3 : 0, /*weight=*/0.5f));
            ASSERT_TRUE(merged);
            // Every third point has a cluster, rounded up: 20 points give (20 + 2) / 3 = 7. The
            // first model has to keep all of them; for the second, three are enough.
            EXPECT_EQ(expectClustersAt(models[0], merged.get()), (a->uNbPoints * a->vNbPoints + 2) / 3);
            EXPECT_GE(expectClustersAt(models[1], merged.get()), 3);
            // The merged patch has the directions of the first piece, so its exchange must be
            // undone before values are compared. A reversal needs no such step.
            if (exchangeA)
                VN_patchPerformControls(merged.get(), VN_PATCH_SWAP_UV, nullptr);

            // The borders of linear and bezier patches both stay, with a segment between them.
            for (float u = 0.2f; u < 4; u += 0.3f) {
                // For instance, u = 2.3 of the patch is u = 3.3 here, behind the added segment
                // from 2 to 3.
                const float uOfMerged = u > 2 && !hasOuterRows ? u + 1 : u;
                EXPECT_LT(apart(surfaceAt(merged.get(), uOfMerged, 1.3f), surfaceAt(patch.get(), u, 1.3f)),
                          1e-3)
                    << u;
            }
            for (__VN_Model *model : models)
                VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        }
}

TEST(PatchMerge, BridgesDropsAndBlendsBorders)
{
    const struct {
        VN_SplineType type;
        // With 4 rows in each patch, an overlap of 2 leaves 4 + 4 - 2 = 6 rows. Dropping the
        // borders takes one row from each patch, which leaves 6 as well.
        int rows, dropped, overlap;
        // The share of the second patch in rows that overlap: 1 takes its rows, 0 those of the
        // first.
        float weight;
        // A bezier merge adds two rows to make a segment, at 0.3333 and 0.6666 of the gap from 30
        // to 100: 53.331 and 76.662.
        std::vector<float> after; // x of the rows of the merged patch
        const char *guards;
    } cases[] = {
        {VN_SPLINETYPE_LINEAR, 3, 0, 0, 0, {0, 10, 20, 100, 110, 120}, "side by side"},
        {VN_SPLINETYPE_BEZIER,
         4,
         0,
         0,
         0,
         {0, 10, 20, 30, 53.331f, 76.662f, 100, 110, 120, 130},
         "a straight segment"},
        {VN_SPLINETYPE_BSPLINE, 4, 1, 0, 0, {0, 10, 20, 110, 120, 130}, "without borders"},
        {VN_SPLINETYPE_BSPLINE, 4, 0, 2, 1, {0, 10, 100, 110, 120, 130}, "the second one's rows win"},
        {VN_SPLINETYPE_CARDINAL, 4, 0, 2, 0, {0, 10, 20, 30, 120, 130}, "the first one's do"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.guards);
        __VN_Model *models[] = {VN_modelAllocate("a"), VN_modelAllocate("b")};
        for (__VN_Model *model : models) {
            VN_modelAddDefinition(model, VN_MODELTYPE_PATCH, makeRows(c.type, c.rows).release());
            VN_matrixCopy(VN_identite, model->gmat);
        }
        models[1]->gmat[3][0] = 100;
        const auto *a = static_cast<VN_Patch *>(models[0]->definition);
        const PatchPtr merged(VN_mergeTwoPatchs(
            models, /*direction1=*/1, lineAt(a, /*last=*/true, /*exchanged=*/false), /*direction2=*/1,
            lineAt(a, /*last=*/false, /*exchanged=*/false), c.dropped, c.overlap, c.weight));
        ASSERT_TRUE(merged);
        ASSERT_EQ(merged->uNbPoints, int(c.after.size()));
        for (size_t i = 0; i < c.after.size(); ++i)
            EXPECT_NEAR(merged->points[3 * i].x, c.after[i], 1e-3) << i;
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
}

// The second model is turned by half a turn, so that its border runs against that of the first.
TEST(PatchMerge, BordersAreJoinedWhereTheyLie)
{
    __VN_Model *models[] = {VN_modelAllocate("a"), VN_modelAllocate("b")};
    for (__VN_Model *model : models) {
        VN_modelAddDefinition(model, VN_MODELTYPE_PATCH, makeRows(VN_SPLINETYPE_LINEAR, 3).release());
        VN_matrixCopy(VN_identite, model->gmat);
    }
    // This maps x to 50 - x and y to 2 - y. The rows at 0, 10 and 20 come to 50, 40 and 30, so the
    // last row is the one beside the first model's border at 20.
    models[1]->gmat[0][0] = models[1]->gmat[1][1] = -1;
    models[1]->gmat[3][0] = 50;
    models[1]->gmat[3][1] = 2;
    addClusters(models[1]);
    const auto *a = static_cast<VN_Patch *>(models[0]->definition);
    const int border = lineAt(a, /*last=*/true, /*exchanged=*/false);
    const PatchPtr merged(VN_mergeTwoPatchs(models, /*direction1=*/1, border, /*direction2=*/1, border,
                                            /*dropBorder=*/0, /*overlap=*/0, /*weight=*/0));
    ASSERT_TRUE(merged);
    ASSERT_EQ(merged->uNbPoints, 6);
    for (int i = 0; i < 18; ++i) {
        EXPECT_NEAR(merged->points[i].x, 10 * float(i / 3), 1e-4) << i;
        EXPECT_NEAR(merged->points[i].y, float(i % 3), 1e-4) << i;
    }
    // Both directions of the second patch are reversed. Its point 0 lies at x = 50, y = 2 and
    // becomes the last of the 18 points, number 17.
    for (const kluster *cluster = models[1]->klusters; cluster; cluster = cluster->next)
        EXPECT_EQ(cluster->indexes[0], 17 - atoi(cluster->name));
    for (__VN_Model *model : models)
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// Tubes may begin at any angle. The surface between two tubes must not be turned inside out if one is turned about the
// axis.
TEST(PatchMerge, TubesGoOnTheSameWayRound)
{
    constexpr int around = 8;
    __VN_Model *models[] = {VN_modelAllocate("a"), VN_modelAllocate("b")};
    for (__VN_Model *model : models) {
        // 2 radians are about 2.5 steps between the 8 points, so the points of the two tubes don't
        // face each other.
        const float turn = model == models[1] ? 2 : 0;
        const PatchKind tube = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR, 3, around, false, true};
        VN_modelAddDefinition(model, VN_MODELTYPE_PATCH,
                              makePatch(tube, [=](int u, int v) {
                                  const float angle = turn + float(2 * M_PI) * float(v) / around;
                                  return VN_Vector{float(u), 5 * std::cos(angle), 5 * std::sin(angle)};
                              }).release());
        VN_matrixCopy(VN_identite, model->gmat);
    }
    models[1]->gmat[3][0] = 4;
    const auto *a = static_cast<VN_Patch *>(models[0]->definition);
    const PatchPtr merged(VN_mergeTwoPatchs(
        models, /*direction1=*/1, lineAt(a, /*last=*/true, /*exchanged=*/false), /*direction2=*/1,
        lineAt(a, /*last=*/false, /*exchanged=*/false), /*dropBorder=*/0, /*overlap=*/0, /*weight=*/0));
    ASSERT_TRUE(merged);
    ASSERT_EQ(merged->uNbPoints, 6);
    for (int row = 0; row < 6; ++row) {
        const VN_Hvector &from = merged->points[row * around], &to = merged->points[row * around + 1];
        // The cross product of neighbouring points, seen along the X axis, is positive while a row
        // goes round from Y to Z. A row joined the wrong way round would make it negative.
        EXPECT_GT(from.y * to.z - from.z * to.y, 0) << row;
    }
    for (__VN_Model *model : models)
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
