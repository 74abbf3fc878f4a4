// The f-curve type table chooses the types that operations on whole elements work on. It is filled by chapter, or by
// the commands of the animation menus.

#include "core/anim/fcurve.h"

#include <algorithm>
#include <vector>

#include "core/database/attdict.h"
#include "core/database/chapters.h"

namespace
{
struct Types {
    int choice; // in the command's submenu, 0 for all
    int first, last;
};

struct Row {
    std::vector<int> commands; // to select, copy and reset the curves
    std::vector<Types> types;
};
} // namespace

static const std::vector<Row> &rows()
{
    static const std::vector<Row> table = {
        // model
        {{701, 743, 731},
         {{0, 1, 8},      {0, 66, 67},    {0, 107, 141},  {0, 154, 154},  {0, 175, 175},  {0, 183, 184},
          {0, 190, 195},  {0, 221, 232},  {0, 273, 273},  {0, 371, 372},  {3, 7, 7},      {9, 66, 66},
          {12, 67, 67},   {15, 175, 175}, {16, 273, 273}, {17, 221, 223}, {17, 227, 229}, {18, 224, 226},
          {18, 230, 232}, {19, 372, 372}, {20, 371, 371}}},
        {{701}, {{5, 8, 8}, {6, 154, 154}, {7, 183, 183}, {8, 184, 184}}},
        {{743, 731}, {{5, 8, 8}, {5, 154, 154}, {6, 8, 8}, {6, 154, 154}, {7, 183, 184}, {8, 183, 184}}},
        {{785, 755, 715}, {{0, 1, 3}, {1, 1, 1}, {2, 2, 2}, {3, 3, 3}}},
        {{786, 756, 716}, {{0, 4, 6}, {1, 4, 4}, {2, 5, 5}, {3, 6, 6}}},
        {{787, 757, 717}, {{0, 139, 141}, {1, 139, 139}, {2, 140, 140}, {3, 141, 141}}},

        // deformations by curves and surfaces, and quick-stretch
        {{791, 768, 793}, {{0, 107, 113}, {1, 107, 109}, {2, 110, 110}, {3, 111, 113}}},
        {{790, 769, 792}, {{0, 114, 120}, {1, 114, 116}, {2, 117, 117}, {3, 118, 120}}},
        {{761, 764, 763}, {{0, 121, 129}, {1, 121, 123}, {2, 124, 126}, {3, 127, 129}}},
        {{760, 765, 762}, {{0, 130, 138}, {1, 130, 132}, {2, 133, 135}, {3, 136, 138}}},
        {{850, 851, 852}, {{0, 233, 244}, {1, 233, 235}, {2, 236, 238}, {3, 239, 241}, {4, 242, 244}}},
        {{860, 861, 862}, {{0, 245, 256}, {1, 245, 247}, {2, 248, 250}, {3, 251, 253}, {4, 254, 256}}},
        {{840, 841, 842}, {{0, 233, 256}}},

        // metaballs and dynamics; the dynamics commands count their choices differently
        {{427, 428, 429}, {{0, 185, 188}, {1, 185, 185}, {2, 186, 188}}},
        {{820}, {{0, 178, 182}, {1, 178, 178}, {2, 182, 182}, {3, 179, 179}, {4, 180, 180}, {5, 181, 181}}},
        {{821}, {{0, 178, 178}, {1, 182, 182}, {2, 179, 179}, {3, 180, 180}, {4, 181, 181}}},
        {{822}, {{0, 178, 182}, {1, 182, 182}, {2, 179, 179}, {3, 180, 180}, {4, 181, 181}}},

        // camera: all, position, interest, projection plane
        {{702, 744, 732},
         {{0, 9, 21},
          {0, 142, 147},
          {0, 177, 177},
          {0, 373, 377},
          {3, 11, 11},
          {4, 12, 12},
          {5, 13, 13},
          {6, 14, 14},
          {7, 15, 17},
          {8, 18, 21},
          {9, 177, 177}}},
        {{782, 788, 779}, {{0, 9, 9}, {1, 142, 144}, {2, 142, 142}, {3, 143, 143}, {4, 144, 144}}},
        {{772, 770, 758}, {{0, 10, 10}, {1, 145, 147}, {2, 145, 145}, {3, 146, 146}, {4, 147, 147}}},
        {{815, 814, 813},
         {{0, 373, 377}, {1, 373, 373}, {2, 374, 374}, {3, 375, 375}, {4, 376, 376}, {5, 377, 377}}},

        // light: all, position with the time of the sun, interest
        {{703, 745, 733},
         {{0, 22, 26},
          {0, 28, 32},
          {0, 148, 153},
          {0, 176, 176},
          {0, 189, 189},
          {0, 215, 220},
          {3, 25, 25},
          {4, 26, 26},
          {5, 22, 24},
          {6, 28, 28},
          {7, 29, 29},
          {8, 30, 30},
          {9, 176, 176},
          {10, 215, 217},
          {11, 218, 220}}},
        {{783, 789, 780},
         {{0, 31, 31},
          {0, 189, 189},
          {1, 148, 150},
          {1, 189, 189},
          {2, 148, 148},
          {3, 149, 149},
          {4, 150, 150}}},
        {{771, 759, 754}, {{0, 32, 32}, {1, 151, 153}, {2, 151, 151}, {3, 152, 152}, {4, 153, 153}}},

        // wave: all, scaling, rotation, translation
        {{809, 812, 811}, {{0, 163, 174}, {3, 172, 172}, {5, 173, 173}, {6, 174, 174}}},
        {{728, 748, 729}, {{0, 163, 165}, {1, 163, 163}, {2, 164, 164}, {3, 165, 165}}},
        {{751, 749, 738}, {{0, 166, 168}, {1, 166, 166}, {2, 167, 167}, {3, 168, 168}}},
        {{784, 774, 781}, {{0, 169, 171}, {1, 169, 169}, {2, 170, 170}, {3, 171, 171}}},

        // material, and the textures of the model and of its current material
        {{704, 746, 1795},
         {{0, 45, 55},
          {0, 57, 57},
          {0, 59, 59},
          {0, 257, 258},
          {1, 45, 47},
          {2, 48, 50},
          {3, 51, 53},
          {4, 54, 54},
          {5, 55, 55},
          {6, 57, 57},
          {7, 59, 59},
          {8, 257, 258}}},
        {{799, 798, 1796, 802, 800, 1797},
         {{0, 33, 41},  {0, 43, 44},  {0, 161, 162},  {0, 206, 214},  {1, 161, 161},
          {2, 37, 37},  {3, 38, 38},  {4, 39, 39},    {5, 162, 162},  {6, 41, 41},
          {7, 43, 43},  {8, 40, 40},  {9, 44, 44},    {10, 33, 33},   {11, 34, 34},
          {12, 35, 35}, {13, 36, 36}, {14, 206, 208}, {15, 209, 211}, {16, 212, 214}}},
        {{794, 747, 1798, 803, 801, 1799},
         {{0, 68, 70},   {0, 72, 104},   {0, 106, 106},  {0, 155, 160},  {1, 69, 69},   {2, 72, 72},
          {3, 68, 68},   {4, 70, 70},    {5, 155, 155},  {6, 100, 100},  {7, 101, 101}, {8, 102, 102},
          {9, 103, 103}, {10, 104, 104}, {11, 106, 106}, {12, 73, 73},   {13, 74, 74},  {14, 75, 75},
          {15, 76, 78},  {15, 156, 156}, {16, 79, 81},   {16, 157, 157}, {17, 82, 84},  {17, 158, 158},
          {18, 85, 87},  {18, 159, 159}, {19, 88, 90},   {19, 160, 160}, {20, 91, 93},  {21, 94, 96},
          {22, 97, 99}}},

        // scene: depth fading, fog
        {{795, 1800}, {{0, 60, 65}, {1, 60, 60}, {2, 61, 61}, {3, 62, 64}, {4, 65, 65}}},
        {{775, 1830},
         {{0, 198, 205},
          {1, 198, 198},
          {2, 199, 199},
          {3, 200, 202},
          {4, 203, 203},
          {5, 204, 204},
          {6, 205, 205}}},
    };
    return table;
}

void VN_fcvTableSet(int flag)
{
    for (int i = 0; i < VN_ATD.nbFcvs; ++i)
        VN_ATD.fcvIndex[i].flag = flag;
}

static void switchOn(int first, int last)
{
    for (int type = first; type <= last; ++type)
        VN_attdictSetFcurveFlag(&VN_ATD, type, 1);
}

void vn_setFcvTableFromMenu(int command, int choice)
{
    for (const Row &row : rows())
        if (std::find(row.commands.begin(), row.commands.end(), command) != row.commands.end())
            for (const Types &types : row.types)
                if (types.choice == choice)
                    switchOn(types.first, types.last);
}

void VN_setFcvTableEntriesFromChap(int chapter)
{
    static const struct {
        VN_ChapKind chapter;
        std::vector<int> commands;
    } chapters[] = {
        {VN_CHAP_MODELS, {701, 427, 820, 840, 704, 799, 794}},
        {VN_CHAP_CAMERAS, {702}},
        {VN_CHAP_LIGHTS, {703}},
        {VN_CHAP_MATERIALS, {704}},
        {VN_CHAP_TEXTURES2D, {799}},
        {VN_CHAP_TEXTURES3D, {794}},
        {VN_CHAP_SCENES, {795, 775}},
        {VN_CHAP_WAVES, {809}},
    };

    VN_fcvTableSet(0);
    for (const auto &known : chapters)
        if (VN_cid.id[known.chapter] == chapter)
            for (int command : known.commands)
                vn_setFcvTableFromMenu(command, 0);

    // These belong to a model, so no command is theirs alone.
    if (chapter == VN_cid.id[VN_CHAP_SHAPES]) {
        switchOn(8, 8);
        switchOn(154, 154);
    } else if (chapter == VN_cid.id[VN_CHAP_CLUSTERS]) {
        switchOn(183, 184);
    } else if (chapter == VN_cid.id[VN_CHAP_LATTICES]) {
        switchOn(66, 67);
    }
}
