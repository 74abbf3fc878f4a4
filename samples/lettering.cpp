// Makes a scene of words: the letters of an installed font become solids with bevelled edges, which come forward one
// after the other.
//
//     lettering DATABASE
//
// The font is DejaVu, or the first one in the folder that the variable VN_FONTS names. If the scene exists, a new
// version is saved.

#include "core/anim/updlist.h"
#include "core/construction/extrusion.h"
#include "core/construction/font.h"
#include "samples/scene_maker.h"

constexpr int frames = 96;

static fs::path findFont()
{
    const char *named = getenv("VN_FONTS");
    const fs::path folder = named ? named : "/usr/share/fonts/truetype/dejavu";
    if (fs::exists(folder / "DejaVuSerif-Bold.ttf"))
        return folder / "DejaVuSerif-Bold.ttf";
    if (fs::is_directory(folder))
        for (const fs::path &path : fs::directory_iterator(folder))
            if (path.extension() == ".ttf" || path.extension() == ".TTF")
                return path;
    throw std::runtime_error("no font in " + folder.string() +
                             ": install fonts-dejavu-core, or set VN_FONTS");
}

// Extrudes each face of the text to a solid, which follows the face.
static void addLine(FILE *font, const char *text, double height, VN_Vector colour)
{
    constexpr float size = 0.06f;

    __VN_Model *line = vn_string2modelFile(font, text, /*slant=*/0, VN_LETTERS_FACES);
    if (!line)
        throw std::runtime_error("the font can't be read");
    VN_Vector min, max;
    VN_modelHierarchyBounding(line, &min, &max);
    const VN_Vector scaling = {size, size, size}, rotation = {},
                    position = vector(-size * max.x / 2, height, 0);
    VN_modelSetState(line, &scaling, &rotation, &position);
    show(line);

    __VN_Material *paint = newMaterial("paint", colour, 0.9f, 0.1f);
    int start = frames / 2;
    for (__VN_Model *letter = line->son; letter; letter = letter->brother, start -= 3) {
        const VN_Vector middle = letter->trans;
        animate(letter, VN_FCV_MODEL_TRANSLATION_Z, VN_INTERP_SPLINE,
                {{std::max(1, start), -60}, {std::max(1, start) + 24, middle.z}});
        for (__VN_Model *part = letter; part; part = VN_modelNextSon(letter, part)) {
            if (part->type != VN_MODELTYPE_FACE)
                continue;
            VN_findGlData(vn_currentGrafList(), part, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;
            __VN_Model *solid = show(newModel("solid", VN_MODELTYPE_NULL, nullptr, {}), paint);
            __VN_ExtrusionData *data = VN_extrusionDataAllocate();
            data->DEPTH = 0.35f;
            data->STEP = 1;
            data->BEVEL = 1;
            data->BEVEL_SIDE = 0;
            data->RADIUS = 0.025f;
            data->NB_BEVEL = 2;
            VN_edModelSetExtrusion(solid, part, nullptr, data);
        }
    }
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);
    VN_uniqueNameFlag = 1; // several letters have the same name

    FILE *font = fopen(findFont().c_str(), "r");
    if (!font)
        throw std::runtime_error("can't open the font");
    addLine(font, "Lumacast", 1.1, vector(0.85, 0.62, 0.2));
    addLine(font, "Où brûle l’été ?", -1.1, vector(0.2, 0.45, 0.75));
    fclose(font);

    addLight("sun", VN_LIGHT_INFINITE, vector(0.4, 0.8, 0.9), vector(0.9, 0.87, 0.8), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(-0.8, 0.3, 0.6), vector(0.35, 0.38, 0.45), /*shadow=*/false);
    aim(vector(-2.3, 1.6, 17.5), vector(0, 0.4, 0));
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "lettering");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "lettering DATABASE\nMakes a database with a scene of words.",
                      [](int database, const fs::path &) { makeScene(database); });
}
