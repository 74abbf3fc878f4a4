// The f-curve type table chooses the types that operations on whole elements work on. It is filled by chapter, or by
// the commands of the animation menus.

#include "core/anim/fcurve.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"

namespace
{
struct Types {
    int choice; // in the command's submenu, 0 for all
    int first, last = first;
};

struct Row {
    std::vector<int> commands; // to select, copy and reset the curves
    std::vector<Types> types;
    std::optional<VN_ChapKind> all =
        {}; // has what the choice "All" means: every parameter that the user can animate
};
} // namespace

static const std::vector<Row> &rows()
{
    static const std::vector<Row> table = {
        // model
        {{701, 743, 731},
         {{0, VN_FCV_MODEL_SCALING_X, VN_FCV_SHAPE_INTERPOLATION},
          {0, VN_FCV_NODE_LATTICE_KEYS, VN_FCV_BRANCH_LATTICE_KEYS},
          {0, VN_FCV_NODE_CURVE_FITTING_SCALING_X, VN_FCV_MODEL_TRANSLATION_Z},
          {0, VN_FCV_SHAPE_WEIGHTS},
          {0, VN_FCV_NODE_VISIBLE},
          {0, VN_FCV_CLUSTER_INTERPOLATION, VN_FCV_CLUSTER_WEIGHTS},
          {0, 190, 195},
          {0, VN_FCV_LINEAR_VELOCITY_X, VN_FCV_ANGULAR_ACCEL_Z},
          {0, VN_FCV_BRANCH_VISIBLE},
          {0, VN_FCV_NODE_MATTE, VN_FCV_BRANCH_MATTE},
          {3, VN_FCV_MODEL_PATH},
          {9, VN_FCV_NODE_LATTICE_KEYS},
          {12, VN_FCV_BRANCH_LATTICE_KEYS},
          {15, VN_FCV_NODE_VISIBLE},
          {16, VN_FCV_BRANCH_VISIBLE},
          {17, VN_FCV_LINEAR_VELOCITY_X, VN_FCV_LINEAR_VELOCITY_Z},
          {17, VN_FCV_ANGULAR_VELOCITY_X, VN_FCV_ANGULAR_VELOCITY_Z},
          {18, VN_FCV_LINEAR_ACCEL_X, VN_FCV_LINEAR_ACCEL_Z},
          {18, VN_FCV_ANGULAR_ACCEL_X, VN_FCV_ANGULAR_ACCEL_Z},
          {19, VN_FCV_BRANCH_MATTE},
          {20, VN_FCV_NODE_MATTE}}},
        {{701},
         {{5, VN_FCV_SHAPE_INTERPOLATION},
          {6, VN_FCV_SHAPE_WEIGHTS},
          {7, VN_FCV_CLUSTER_INTERPOLATION},
          {8, VN_FCV_CLUSTER_WEIGHTS}}},
        {{743, 731},
         {{5, VN_FCV_SHAPE_INTERPOLATION},
          {5, VN_FCV_SHAPE_WEIGHTS},
          {6, VN_FCV_SHAPE_INTERPOLATION},
          {6, VN_FCV_SHAPE_WEIGHTS},
          {7, VN_FCV_CLUSTER_INTERPOLATION, VN_FCV_CLUSTER_WEIGHTS},
          {8, VN_FCV_CLUSTER_INTERPOLATION, VN_FCV_CLUSTER_WEIGHTS}}},
        {{785, 755, 715},
         {{0, VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Z},
          {1, VN_FCV_MODEL_SCALING_X},
          {2, VN_FCV_MODEL_SCALING_Y},
          {3, VN_FCV_MODEL_SCALING_Z}}},
        {{786, 756, 716},
         {{0, VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_ROTATION_Z},
          {1, VN_FCV_MODEL_ROTATION_X},
          {2, VN_FCV_MODEL_ROTATION_Y},
          {3, VN_FCV_MODEL_ROTATION_Z}}},
        {{787, 757, 717},
         {{0, VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Z},
          {1, VN_FCV_MODEL_TRANSLATION_X},
          {2, VN_FCV_MODEL_TRANSLATION_Y},
          {3, VN_FCV_MODEL_TRANSLATION_Z}}},

        // deformations by curves and surfaces, and quick-stretch
        {{791, 768, 793},
         {{0, VN_FCV_NODE_CURVE_FITTING_SCALING_X, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Z},
          {1, VN_FCV_NODE_CURVE_FITTING_SCALING_X, VN_FCV_NODE_CURVE_FITTING_SCALING_Z},
          {2, VN_FCV_NODE_CURVE_FITTING_ROLL},
          {3, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_X, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Z}}},
        {{790, 769, 792},
         {{0, VN_FCV_BRANCH_CURVE_FITTING_SCALING_X, VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_Z},
          {1, VN_FCV_BRANCH_CURVE_FITTING_SCALING_X, VN_FCV_BRANCH_CURVE_FITTING_SCALING_Z},
          {2, VN_FCV_BRANCH_CURVE_FITTING_ROLL},
          {3, VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_X, VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_Z}}},
        {{761, 764, 763},
         {{0, VN_FCV_NODE_SURFACE_FITTING_SCALING_X, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_Z},
          {1, VN_FCV_NODE_SURFACE_FITTING_SCALING_X, VN_FCV_NODE_SURFACE_FITTING_SCALING_Z},
          {2, VN_FCV_NODE_SURFACE_FITTING_ROTATION_X, VN_FCV_NODE_SURFACE_FITTING_ROTATION_Z},
          {3, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_X, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_Z}}},
        {{760, 765, 762},
         {{0, VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X, VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Z},
          {1, VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X, VN_FCV_BRANCH_SURFACE_FITTING_SCALING_Z},
          {2, VN_FCV_BRANCH_SURFACE_FITTING_ROTATION_X, VN_FCV_BRANCH_SURFACE_FITTING_ROTATION_Z},
          {3, VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_X, VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Z}}},
        {{850, 851, 852},
         {{0, VN_FCV_QUICK_STRETCH_DEFORM1, VN_FCV_QUICK_STRETCH_DEFORM12},
          {1, VN_FCV_QUICK_STRETCH_DEFORM1, VN_FCV_QUICK_STRETCH_DEFORM3},
          {2, VN_FCV_QUICK_STRETCH_DEFORM4, VN_FCV_QUICK_STRETCH_DEFORM6},
          {3, VN_FCV_QUICK_STRETCH_DEFORM7, VN_FCV_QUICK_STRETCH_DEFORM9},
          {4, VN_FCV_QUICK_STRETCH_DEFORM10, VN_FCV_QUICK_STRETCH_DEFORM12}}},
        {{860, 861, 862},
         {{0, VN_FCV_QUICK_STRETCH_SENSITIVITY1, VN_FCV_QUICK_STRETCH_SENSITIVITY12},
          {1, VN_FCV_QUICK_STRETCH_SENSITIVITY1, VN_FCV_QUICK_STRETCH_SENSITIVITY3},
          {2, VN_FCV_QUICK_STRETCH_SENSITIVITY4, VN_FCV_QUICK_STRETCH_SENSITIVITY6},
          {3, VN_FCV_QUICK_STRETCH_SENSITIVITY7, VN_FCV_QUICK_STRETCH_SENSITIVITY9},
          {4, VN_FCV_QUICK_STRETCH_SENSITIVITY10, VN_FCV_QUICK_STRETCH_SENSITIVITY12}}},
        {{840, 841, 842}, {{0, VN_FCV_QUICK_STRETCH_DEFORM1, VN_FCV_QUICK_STRETCH_SENSITIVITY12}}},

        // metaballs and dynamics; the dynamics commands count their choices differently
        {{427, 428, 429},
         {{0, VN_FCV_METABALL_WEIGHT, VN_FCV_METABALL_FIELD3},
          {1, VN_FCV_METABALL_WEIGHT},
          {2, VN_FCV_METABALL_FIELD1, VN_FCV_METABALL_FIELD3}}},
        {{820},
         {{0, VN_FCV_MODEL_ALGORITHM, VN_FCV_ROOT_ATTACHED},
          {1, VN_FCV_MODEL_ALGORITHM},
          {2, VN_FCV_ROOT_ATTACHED},
          {3, VN_FCV_MODEL_ELASTICITY},
          {4, VN_FCV_STATIC_FRICTION},
          {5, VN_FCV_KINETIC_FRICTION}}},
        {{821},
         {{0, VN_FCV_MODEL_ALGORITHM},
          {1, VN_FCV_ROOT_ATTACHED},
          {2, VN_FCV_MODEL_ELASTICITY},
          {3, VN_FCV_STATIC_FRICTION},
          {4, VN_FCV_KINETIC_FRICTION}}},
        {{822},
         {{0, VN_FCV_MODEL_ALGORITHM, VN_FCV_ROOT_ATTACHED},
          {1, VN_FCV_ROOT_ATTACHED},
          {2, VN_FCV_MODEL_ELASTICITY},
          {3, VN_FCV_STATIC_FRICTION},
          {4, VN_FCV_KINETIC_FRICTION}}},

        // camera: all, position, interest, projection plane
        {{702, 744, 732},
         {{0, VN_FCV_CAMERA_PATH, VN_FCV_CONFUSION_CIRCLE},
          {0, VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_INTEREST_Z},
          {0, VN_FCV_CAMERA_VISIBLE},
          {0, VN_FCV_PLANE_DISTANCE, VN_FCV_PLANE_OFFSET_Y},
          {3, VN_FCV_CAMERA_ROLL},
          {4, VN_FCV_FIELD_OF_VIEW},
          {5, VN_FCV_CAMERA_NEAR},
          {6, VN_FCV_CAMERA_FAR},
          {7, VN_FCV_FOCAL_LENGTH, VN_FCV_FOCUS_DISTANCE},
          {8, VN_FCV_NEAR_FOCUS, VN_FCV_CONFUSION_CIRCLE},
          {9, VN_FCV_CAMERA_VISIBLE}}},
        {{782, 788, 779},
         {{0, VN_FCV_CAMERA_PATH},
          {1, VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_POSITION_Z},
          {2, VN_FCV_CAMERA_POSITION_X},
          {3, VN_FCV_CAMERA_POSITION_Y},
          {4, VN_FCV_CAMERA_POSITION_Z}}},
        {{772, 770, 758},
         {{0, VN_FCV_INTEREST_PATH},
          {1, VN_FCV_CAMERA_INTEREST_X, VN_FCV_CAMERA_INTEREST_Z},
          {2, VN_FCV_CAMERA_INTEREST_X},
          {3, VN_FCV_CAMERA_INTEREST_Y},
          {4, VN_FCV_CAMERA_INTEREST_Z}}},
        {{815, 814, 813},
         {{0, VN_FCV_PLANE_DISTANCE, VN_FCV_PLANE_OFFSET_Y},
          {1, VN_FCV_PLANE_DISTANCE},
          {2, VN_FCV_PLANE_SIZE_X},
          {3, VN_FCV_PLANE_SIZE_Y},
          {4, VN_FCV_PLANE_OFFSET_X},
          {5, VN_FCV_PLANE_OFFSET_Y}}},

        // light: all, position with the time of the sun, interest
        {{703, 745, 733},
         {{0, VN_FCV_LIGHT_COLOUR_RED, VN_FCV_SPOT_SPREAD},
          {0, VN_FCV_LIGHT_START, VN_FCV_LIGHT_INTEREST_PATH},
          {0, VN_FCV_LIGHT_POSITION_X, VN_FCV_LIGHT_INTEREST_Z},
          {0, VN_FCV_LIGHT_VISIBLE},
          {0, VN_FCV_SUN_TIME},
          {0, VN_FCV_AREA_ROTATION_X, VN_FCV_AREA_SCALING_Z},
          {3, VN_FCV_SPOT_CONE},
          {4, VN_FCV_SPOT_SPREAD},
          {5, VN_FCV_LIGHT_COLOUR_RED, VN_FCV_LIGHT_COLOUR_BLUE},
          {6, VN_FCV_LIGHT_START},
          {7, VN_FCV_LIGHT_END},
          {8, VN_FCV_LIGHT_UMBRA},
          {9, VN_FCV_LIGHT_VISIBLE},
          {10, VN_FCV_AREA_ROTATION_X, VN_FCV_AREA_ROTATION_Z},
          {11, VN_FCV_AREA_SCALING_X, VN_FCV_AREA_SCALING_Z}}},
        {{783, 789, 780},
         {{0, VN_FCV_LIGHT_PATH},
          {0, VN_FCV_SUN_TIME},
          {1, VN_FCV_LIGHT_POSITION_X, VN_FCV_LIGHT_POSITION_Z},
          {1, VN_FCV_SUN_TIME},
          {2, VN_FCV_LIGHT_POSITION_X},
          {3, VN_FCV_LIGHT_POSITION_Y},
          {4, VN_FCV_LIGHT_POSITION_Z}}},
        {{771, 759, 754},
         {{0, VN_FCV_LIGHT_INTEREST_PATH},
          {1, VN_FCV_LIGHT_INTEREST_X, VN_FCV_LIGHT_INTEREST_Z},
          {2, VN_FCV_LIGHT_INTEREST_X},
          {3, VN_FCV_LIGHT_INTEREST_Y},
          {4, VN_FCV_LIGHT_INTEREST_Z}}},

        // wave: all, scaling, rotation, translation
        {{809, 812, 811},
         {{0, VN_FCV_WAVE_SCALING_X, VN_FCV_WAVE_SPREAD},
          {3, VN_FCV_WAVE_PATH},
          {5, VN_FCV_WAVE_DECAY},
          {6, VN_FCV_WAVE_SPREAD}}},
        {{728, 748, 729},
         {{0, VN_FCV_WAVE_SCALING_X, VN_FCV_WAVE_SCALING_Z},
          {1, VN_FCV_WAVE_SCALING_X},
          {2, VN_FCV_WAVE_SCALING_Y},
          {3, VN_FCV_WAVE_SCALING_Z}}},
        {{751, 749, 738},
         {{0, VN_FCV_WAVE_ROTATION_X, VN_FCV_WAVE_ROTATION_Z},
          {1, VN_FCV_WAVE_ROTATION_X},
          {2, VN_FCV_WAVE_ROTATION_Y},
          {3, VN_FCV_WAVE_ROTATION_Z}}},
        {{784, 774, 781},
         {{0, VN_FCV_WAVE_TRANSLATION_X, VN_FCV_WAVE_TRANSLATION_Z},
          {1, VN_FCV_WAVE_TRANSLATION_X},
          {2, VN_FCV_WAVE_TRANSLATION_Y},
          {3, VN_FCV_WAVE_TRANSLATION_Z}}},

        // material, and the textures of the model and of its current material
        {{704, 746, 1795},
         {{1, VN_FCV_MATERIAL_AMBIENT_RED, VN_FCV_MATERIAL_AMBIENT_BLUE},
          {2, VN_FCV_MATERIAL_DIFFUSE_RED, VN_FCV_MATERIAL_DIFFUSE_BLUE},
          {3, VN_FCV_MATERIAL_SPECULAR_RED, VN_FCV_MATERIAL_SPECULAR_BLUE},
          {4, VN_FCV_MATERIAL_EXPONENT},
          {5, VN_FCV_MATERIAL_REFLECTION},
          {6, VN_FCV_MATERIAL_TRANSPARENCY},
          {7, VN_FCV_MATERIAL_REFRACTION},
          {8, VN_FCV_MATERIAL_BLUR_WIDTH, VN_FCV_MATERIAL_BLUR_DECAY}},
         VN_CHAP_MATERIALS},
        {{799, 798, 1796, 802, 800, 1797},
         {{1, VN_FCV_TEXTURE2D_BLENDING},
          {2, VN_FCV_TEXTURE2D_AMBIENT},
          {3, VN_FCV_TEXTURE2D_DIFFUSE},
          {4, VN_FCV_TEXTURE2D_SPECULAR},
          {5, VN_FCV_TEXTURE2D_REFLECTION},
          {6, VN_FCV_TEXTURE2D_TRANSPARENCY},
          {7, VN_FCV_TEXTURE2D_ROUGHNESS},
          {8, VN_FCV_TEXTURE2D_REFLECT_MAP},
          {9, VN_FCV_TEXTURE2D_ROTATION},
          {10, VN_FCV_TEXTURE2D_U_SCALE},
          {11, VN_FCV_TEXTURE2D_V_SCALE},
          {12, VN_FCV_TEXTURE2D_U_OFFSET},
          {13, VN_FCV_TEXTURE2D_V_OFFSET},
          {14, VN_FCV_TEXTURE2D_SUPPORT_ROTATION_X, VN_FCV_TEXTURE2D_SUPPORT_ROTATION_Z},
          {15, VN_FCV_TEXTURE2D_SUPPORT_SCALING_X, VN_FCV_TEXTURE2D_SUPPORT_SCALING_Z},
          {16, VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_X, VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_Z}},
         VN_CHAP_TEXTURES2D},
        {{794, 747, 1798, 803, 801, 1799},
         {{1, VN_FCV_TEXTURE3D_FREQUENCY},
          {2, VN_FCV_TEXTURE3D_ANGLE},
          {3, VN_FCV_TEXTURE3D_TURBULENCE},
          {4, VN_FCV_TEXTURE3D_EXPONENT},
          {5, VN_FCV_TEXTURE3D_BLENDING},
          {6, VN_FCV_TEXTURE3D_AMBIENT},
          {7, VN_FCV_TEXTURE3D_DIFFUSE},
          {8, VN_FCV_TEXTURE3D_SPECULAR},
          {9, VN_FCV_TEXTURE3D_REFLECTION},
          {10, VN_FCV_TEXTURE3D_TRANSPARENCY},
          {11, VN_FCV_TEXTURE3D_ROUGHNESS},
          {12, VN_FCV_TEXTURE3D_RAMP1},
          {13, VN_FCV_TEXTURE3D_RAMP2},
          {14, VN_FCV_TEXTURE3D_RAMP3},
          {15, VN_FCV_TEXTURE3D_COLOUR1_RED, VN_FCV_TEXTURE3D_COLOUR1_BLUE},
          {15, VN_FCV_TEXTURE3D_COLOUR1_ALPHA},
          {16, VN_FCV_TEXTURE3D_COLOUR2_RED, VN_FCV_TEXTURE3D_COLOUR2_BLUE},
          {16, VN_FCV_TEXTURE3D_COLOUR2_ALPHA},
          {17, VN_FCV_TEXTURE3D_COLOUR3_RED, VN_FCV_TEXTURE3D_COLOUR3_BLUE},
          {17, VN_FCV_TEXTURE3D_COLOUR3_ALPHA},
          {18, VN_FCV_TEXTURE3D_COLOUR4_RED, VN_FCV_TEXTURE3D_COLOUR4_BLUE},
          {18, VN_FCV_TEXTURE3D_COLOUR4_ALPHA},
          {19, VN_FCV_TEXTURE3D_COLOUR5_RED, VN_FCV_TEXTURE3D_COLOUR5_BLUE},
          {19, VN_FCV_TEXTURE3D_COLOUR5_ALPHA},
          {20, VN_FCV_TEXTURE3D_SCALING_X, VN_FCV_TEXTURE3D_SCALING_Z},
          {21, VN_FCV_TEXTURE3D_ROTATION_X, VN_FCV_TEXTURE3D_ROTATION_Z},
          {22, VN_FCV_TEXTURE3D_TRANSLATION_X, VN_FCV_TEXTURE3D_TRANSLATION_Z}},
         VN_CHAP_TEXTURES3D},

        // scene: depth fading, fog
        {{795, 1800},
         {{0, VN_FCV_FADE_START, VN_FCV_FADE_TRANSPARENCY},
          {1, VN_FCV_FADE_START},
          {2, VN_FCV_FADE_STOP},
          {3, VN_FCV_FADE_COLOUR_RED, VN_FCV_FADE_COLOUR_BLUE},
          {4, VN_FCV_FADE_TRANSPARENCY}}},
        {{775, 1830},
         {{0, VN_FCV_FOG_START, VN_FCV_FOG_THICKNESS},
          {1, VN_FCV_FOG_START},
          {2, VN_FCV_FOG_STOP},
          {3, VN_FCV_FOG_COLOUR_RED, VN_FCV_FOG_COLOUR_BLUE},
          {4, VN_FCV_FOG_DENSITY},
          {5, VN_FCV_FOG_BASE},
          {6, VN_FCV_FOG_THICKNESS}}},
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
    const auto isBefore = [](const VN_FcvIndexEntry &entry, int id) { return entry.id < id; };
    VN_FcvIndexEntry *const end = VN_ATD.fcvIndex + VN_ATD.nbFcvs;
    VN_FcvIndexEntry *entry = std::lower_bound(VN_ATD.fcvIndex, end, first, isBefore);
    for (; entry < end && entry->id <= last; ++entry)
        entry->flag = 1;
}

static void switchOnAllOf(std::initializer_list<VN_ChapKind> chapters)
{
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const VN_Attribute &attribute = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib];
        for (const VN_ChapKind chapter : chapters)
            if (vn_userAnimates(attribute, chapter))
                VN_ATD.fcvIndex[i].flag = 1;
    }
}

static bool isOf(const Row &row, int command)
{
    return std::find(row.commands.begin(), row.commands.end(), command) != row.commands.end();
}

static std::vector<Types> typesOf(std::initializer_list<int> commands, int choice)
{
    std::vector<Types> found;
    for (const int command : commands)
        for (const Row &row : rows())
            if (isOf(row, command))
                std::copy_if(row.types.begin(), row.types.end(), std::back_inserter(found),
                             [=](const Types &types) { return types.choice == choice; });
    return found;
}

void vn_setFcvTableFromMenu(int command, int choice)
{
    for (const Types &types : typesOf({command}, choice))
        switchOn(types.first, types.last);
    for (const Row &row : rows())
        if (choice == 0 && row.all && isOf(row, command))
            switchOnAllOf({*row.all});
}

void VN_setFcvTableEntriesFromChap(int chapter)
{
    // Scenes ask for thousands of elements in turn.
    static const struct {
        VN_ChapKind chapter;
        std::vector<Types> types;
    } chapters[] = {
        {VN_CHAP_MODELS, typesOf({701, 427, 820, 840}, 0)},
        {VN_CHAP_CAMERAS, typesOf({702}, 0)},
        {VN_CHAP_LIGHTS, typesOf({703}, 0)},
        {VN_CHAP_SCENES, typesOf({795, 775}, 0)},
        {VN_CHAP_WAVES, typesOf({809}, 0)},
    };

    VN_fcvTableSet(0);
    for (const auto &known : chapters)
        if (VN_cid.id[known.chapter] == chapter)
            for (const Types &types : known.types)
                switchOn(types.first, types.last);

    if (chapter == VN_cid.id[VN_CHAP_MODELS])
        switchOnAllOf({VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D});
    for (const VN_ChapKind look : {VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D})
        if (chapter == VN_cid.id[look])
            switchOnAllOf({look});

    // These belong to a model, so no command is theirs alone.
    if (chapter == VN_cid.id[VN_CHAP_SHAPES]) {
        switchOn(VN_FCV_SHAPE_INTERPOLATION, VN_FCV_SHAPE_INTERPOLATION);
        switchOn(VN_FCV_SHAPE_WEIGHTS, VN_FCV_SHAPE_WEIGHTS);
    } else if (chapter == VN_cid.id[VN_CHAP_CLUSTERS]) {
        switchOn(VN_FCV_CLUSTER_INTERPOLATION, VN_FCV_CLUSTER_WEIGHTS);
    } else if (chapter == VN_cid.id[VN_CHAP_LATTICES]) {
        switchOn(VN_FCV_NODE_LATTICE_KEYS, VN_FCV_BRANCH_LATTICE_KEYS);
    }
}
