/*
 * Holds the table of effects with the limits and current values of their controls, and finds the
 * shared object that belongs to an entry. vn_paintEffectList() gives out the table itself, not a
 * copy, so a value that the dialog writes is the one the next run reads. For loading, path() asks
 * file() for a name made from volume and title and tries it in one folder after another. The
 * result isn't stored: each call looks at the file system again.
 */
#include <stdlib.h>
#include <unistd.h>

#include <iterator>
#include <sstream>
#include <string>

#include "core/system/installation.h"
#include "editor/paint/effects.h"

namespace
{
// The position in a list is the value that goes to the effect, so the order of the names is fixed.
// Emboss starts with 5, which is Top Right, and Plaster with 4, Top.
constexpr const char *lightPositions[] = {"Bottom", "Bottom Left", "Left",  "Top Left",
                                          "Top",    "Top Right",   "Right", "Bottom Right"};
// Graphic Pen and Sprayed Strokes share this list, so a change to it concerns both.
constexpr const char *strokeDirections[] = {"Right Diagonal", "Horizontal", "Left Diagonal", "Vertical"};
constexpr const char *grainTypes[] = {"Regular",  "Soft",     "Sprinkles",  "Clumped",  "Contrasty",
                                      "Enlarged", "Stippled", "Horizontal", "Vertical", "Speckle"};
constexpr const char *screenTypes[] = {"Circle", "Dot", "Line"};
constexpr const char *brushTypes[] = {"Simple",     "Light Rough", "Dark Rough",
                                      "Wide Sharp", "Wide Blurry", "Sparkle"};

// Makes a control that is a list. The compiler counts the names, so the greatest value follows the
// array: eight light positions give 0 to 7. The control keeps only a view of the array, which
// therefore has to live as long as the table.
template <size_t count>
vn_PaintControl choice(const char *label, const char *const (&choices)[count], int value)
{
    return {label, 0, int(count) - 1, value, choices};
}

// Each slider with its least, its greatest and its usual value
vn_PainterlyEffect effects[] = {
    {1,
     "Chalk & Charcoal",
     {{{"Charcoal Area", 0, 20, 6}, {"Chalk Area", 0, 20, 6}, {"Stroke Pressure", 0, 5, 1}}}},
    {1,
     "Charcoal",
     {{{"Charcoal Thickness", 1, 7, 1}, {"Detail", 0, 5, 5}, {"Light/Dark Balance", 0, 100, 50}}}},
    {1, "Chrome", {{{"Detail", 0, 10, 4}, {"Smoothness", 0, 10, 7}}}},
    {1,
     "Craquelure",
     {{{"Crack Spacing", 2, 100, 15}, {"Crack Width", 0, 10, 6}, {"Crack Brightness", 0, 10, 9}}}},
    {1,
     "Dark Strokes",
     {{{"Balance", 0, 10, 5}, {"Black Intensity", 0, 10, 6}, {"White Intensity", 0, 10, 2}}}},
    {1, "Dry Brush", {{{"Brush Size", 0, 10, 2}, {"Brush Detail", 0, 10, 8}, {"Texture", 1, 3, 1}}}},
    {1, "Emboss", {{{"Relief", 0, 25, 11}, choice("Light Position", lightPositions, 5)}}},
    {1,
     "Film Grain",
     {{{"Grain", 0, 20, 4}, {"Highlight Area", 0, 20, 0}, {"Highlight Intensity", 0, 10, 10}}}},
    {1, "Fresco", {{{"Brush Size", 0, 10, 2}, {"Brush Detail", 0, 10, 8}, {"Texture", 1, 3, 1}}}},
    {1,
     "Graphic Pen",
     {{{"Stroke Length", 1, 15, 15},
       choice("Stroke Direction", strokeDirections, 0),
       {"Light/Dark Balance", 0, 100, 50}}}},
    {1, "Mosaic", {{{"Tile Size", 2, 100, 12}, {"Grout Width", 1, 15, 3}, {"Lighten Grout", 0, 10, 9}}}},
    {1,
     "Poster Edges",
     {{{"Edge Thickness", 0, 10, 2}, {"Edge Intensity", 0, 10, 1}, {"Posterization", 0, 6, 2}}}},
    {1, "Ripple", {{{"Ripple Size", 1, 15, 9}, {"Ripple Magnitude", 0, 20, 9}}}},
    {1,
     "Smudge Stick",
     {{{"Stroke Length", 0, 10, 2}, {"Highlight Area", 0, 20, 0}, {"Highlight Intensity", 0, 10, 10}}}},
    {1, "Spatter", {{{"Spray Radius", 0, 25, 10}, {"Smoothness", 1, 15, 5}}}},
    {1, "Watercolor", {{{"Brush Detail", 1, 14, 9}, {"Shadow Intensity", 0, 10, 1}, {"Texture", 1, 3, 1}}}},
    {2,
     "Accented Edges",
     {{{"Edge Width", 1, 14, 2}, {"Edge Brightness", 0, 50, 38}, {"Smoothness", 1, 15, 5}}}},
    {2,
     "Angled Strokes",
     {{{"Direction Balance", 0, 100, 50}, {"Stroke Length", 3, 50, 15}, {"Sharpness", 0, 10, 3}}}},
    {2,
     "Bas Relief",
     {{{"Detail", 1, 15, 13}, choice("Light Position", lightPositions, 0), {"Smoothness", 1, 15, 3}}}},
    {2,
     "Colored Pencil",
     {{{"Pencil Width", 1, 24, 4}, {"Stroke Pressure", 0, 15, 8}, {"Paper Brightness", 0, 50, 25}}}},
    {2,
     "Diffuse Glow",
     {{{"Graininess", 0, 10, 6}, {"Glow Amount", 0, 20, 10}, {"Clear Amount", 0, 20, 15}}}},
    {2,
     "Glowing Edges",
     {{{"Edge Width", 1, 14, 2}, {"Edge Brightness", 0, 20, 6}, {"Smoothness", 1, 15, 5}}}},
    {2,
     "Grain",
     {{{"Graininess", 0, 100, 40}, choice("Grain Type", grainTypes, 0), {"Contrast", 0, 100, 50}}}},
    {2, "Note Paper", {{{"Image Balance", 0, 50, 25}, {"Graininess", 0, 20, 10}, {"Relief", 0, 25, 11}}}},
    {2, "Palette Knife", {{{"Stroke Size", 1, 50, 25}, {"Stroke Detail", 1, 3, 3}, {"Softness", 0, 10, 0}}}},
    {2, "Patchwork", {{{"Square Size", 0, 10, 4}, {"Relief", 0, 25, 8}}}},
    {2, "Photocopy", {{{"Detail", 1, 24, 7}, {"Darkness", 1, 50, 8}}}},
    {2,
     "Sprayed Strokes",
     {{{"Stroke Length", 0, 20, 12},
       choice("Stroke Direction", strokeDirections, 0),
       {"Spray Radius", 0, 25, 7}}}},
    {2, "Stamp", {{{"Light/Dark Balance", 0, 50, 25}, {"Smoothness", 1, 50, 5}}}},
    {3, "Crosshatch", {{{"Stroke Length", 3, 50, 9}, {"Sharpness", 0, 20, 6}, {"Strength", 1, 3, 1}}}},
    {3, "Cutout", {{{"No. of Levels", 2, 8, 4}, {"Edge Simplicity", 0, 10, 4}, {"Edge Fidelity", 1, 3, 2}}}},
    {3,
     "Halftone Screen",
     {{{"Size", 1, 12, 1}, choice("Screen Type", screenTypes, 1), {"Contrast", 0, 50, 5}}}},
    {3,
     "Ink Outlines",
     {{{"Stroke Length", 1, 50, 4}, {"Dark Intensity", 0, 50, 20}, {"Light Intensity", 0, 50, 10}}}},
    {3,
     "Paint Daubs",
     {{{"Brush Size", 1, 50, 8}, choice("Brush Type", brushTypes, 0), {"Sharpness", 0, 40, 7}}}},
    {3,
     "Plaster",
     {{{"Image Balance", 0, 50, 20}, choice("Light Position", lightPositions, 4), {"Smoothness", 1, 15, 2}}}},
    {3,
     "Plastic Wrap",
     {{{"Highlight Strength", 0, 20, 15}, {"Detail", 1, 15, 9}, {"Smoothness", 1, 15, 7}}}},
    {3, "Reticulation", {{{"Density", 0, 50, 12}, {"Black Level", 0, 50, 40}, {"White Level", 0, 50, 5}}}},
    {3, "Sponge", {{{"Brush Size", 0, 10, 2}, {"Definition", 0, 25, 12}, {"Smoothness", 1, 15, 5}}}},
    {3,
     "Stained Glass",
     {{{"Cell Size", 1, 50, 10}, {"Border Thickness", 1, 20, 4}, {"Light Intensity", 0, 10, 3}}}},
    {3, "Sumi-e", {{{"Stroke Width", 3, 15, 10}, {"Stroke Pressure", 0, 15, 2}, {"Contrast", 0, 40, 16}}}},
    {3, "Torn Edges", {{{"Image Balance", 0, 50, 25}, {"Smoothness", 1, 15, 11}, {"Contrast", 1, 25, 17}}}},
    {3, "Water Paper", {{{"Fiber Length", 3, 50, 15}, {"Brightness", 0, 100, 60}, {"Contrast", 0, 100, 80}}}},
};
} // namespace

// The dialog counts menu entries from the first effect of a volume, so the effects of one volume
// have to stay together, and in the order of its menu.
std::span<vn_PainterlyEffect> vn_paintEffectList()
{
    return effects;
}

// The file name is the title without spaces.
std::string vn_PainterlyEffect::file() const
{
    std::string name = "PainterlyEffectsVolume" + std::to_string(volume) + "/";
    // Chalk & Charcoal of volume 1 becomes PainterlyEffectsVolume1/ChalkandCharcoal.so. Other
    // characters are kept, like the hyphen of Sumi-e. A new wording of a title also changes the
    // file that is looked for.
    for (const char *letter = title; *letter; ++letter)
        if (*letter == '&')
            name += "and";
        else if (*letter != ' ')
            name += *letter;
    return name + ".so";
}

// Finds the first readable file; being readable doesn't mean that it can be loaded, which shows
// only at dlopen().
std::string vn_PainterlyEffect::path() const
{
    // getenv() gives null for a variable that isn't set, and a std::string can't be made from
    // null, hence the test below.
    const char *chosen = getenv("VN_PAINTERLY_FX");
    // Folders of the variable come first, so an effect there hides an installed one with the same
    // file name. The variable can itself hold several folders: /a:/b is searched as /a, then /b,
    // then the installed folders.
    std::istringstream folders((chosen ? std::string(chosen) + ":" : "") +
                               vn_installedFolders("/3D/painterly"));
    for (std::string folder; std::getline(folders, folder, ':');)
        if (const std::string result = folder + "/" + file(); access(result.c_str(), R_OK) == 0)
            return result;
    // The dialog greys out an effect with this result, and vn_paintFXApply() returns
    // VN_FX_NO_LIBRARY.
    return "";
}
