// Reads the section in a shader's description that changes the shader ball:
//
//     SPHERE SIZE 4  MATERIAL DIFFUSE 1 0 0
//     PLANE CHECKER SQUARE1 1 1 1
//
// Sections contain settings, and blocks with their own settings. Characters that are part of no word or number are
// separators.

#include <ctype.h>
#include <string.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

#include "core/matter/material.h"
#include "core/system/tokens.h"
#include "editor/render/shader_preview/preview_scene.h"

namespace
{

// Turns the section's text into changes to a scene and a ball material. Reader splits the text
// into tokens and looks up the keywords in the settings table, where a setting has its block, its
// word, a count of values and a function that stores them. The open block decides which setting a
// word means, so DIFFUSE can belong to the ball, to the plane's plain material or to its checker.
// The values go into a Target, a copy that vn_readPreviewSettings() hands back only if there were
// no faults, so a half-read section never reaches the caller.
enum Block : int {
    TOP,
    SPHERE,
    PLANE,
    CUTPLANE,
    LIGHT,
    WINDOW,
    RENDER,
    SPHERE_MATERIAL,
    PLANE_MATERIAL,
    CHECKER
};

// Returns the section that contains a block, or TOP.
Block sectionAround(Block block)
{
    // find() climbs outwards this way. A new nested block needs a case here, or words of the
    // section around it can't be reached from inside it.
    return block == SPHERE_MATERIAL ? SPHERE : block == PLANE_MATERIAL || block == CHECKER ? PLANE : TOP;
}

struct Target {
    vn_PreviewScene scene;
    __VN_Material ball;
};

// Negative, so that it can't be mistaken for a count of values and the loop in readValues() does
// nothing for it.
constexpr int SWITCH = -1; // ON or OFF, stored as 1 or 0

// One word of the language. Several blocks may use the same word, but within a block the first
// match wins. nbValues can be 3 at most, because read() has room for three values.
struct Setting {
    Block block;
    const char *word;
    int nbValues;
    void (*apply)(Target &to, const float *v);
    Block opens = TOP; // the section or block that starts here
};

VN_Vector vectorOf(const float *v)
{
    return {v[0], v[1], v[2]};
}

VN_RGBA colourOf(const float *v)
{
    return {v[0], v[1], v[2], 0};
}

// The last kind of material that is mentioned applies to the plane. A change of kind resets its settings.
void chooseChecker(Target &to, bool isCheckered)
{
    // Naming the current kind again keeps what was set: after PLANE MATERIAL SHINY 10 PLANE
    // MATERIAL REFLECT 1, shiny is still 10.
    if (to.scene.isCheckered == isCheckered)
        return;
    to.scene.isCheckered = isCheckered;
    isCheckered ? void(to.scene.checker = {}) : void(to.scene.plain = {});
}

constexpr Setting settings[] = {
    {TOP, "SPHERE", 0, [](Target &, const float *) {}, SPHERE},
    {TOP, "PLANE", 0, [](Target &to, const float *) { to.scene.hasPlane = true; }, PLANE},
    {TOP, "CUTPLANE", 0,
     [](Target &to, const float *) {
         // CUTPLANE alone cuts through the default point. A cut that was chosen earlier is kept;
         // of ZPOS, DIST and POINT, the last one read decides.
         if (to.scene.cut == vn_PreviewScene::NONE)
             to.scene.cut = vn_PreviewScene::AT_POINT;
     },
     CUTPLANE},
    {TOP, "LIGHT", 0, [](Target &, const float *) {}, LIGHT},
    {TOP, "WINDOW", 0, [](Target &, const float *) {}, WINDOW},
    {TOP, "RENDER", 0, [](Target &, const float *) {}, RENDER},

    {SPHERE, "ZPOS", 1, [](Target &to, const float *v) { to.scene.ballZ = v[0]; }},
    {SPHERE, "SIZE", 1, [](Target &to, const float *v) { to.scene.ballSize = v[0]; }},
    {SPHERE, "MATERIAL", 0, [](Target &, const float *) {}, SPHERE_MATERIAL},
    {SPHERE_MATERIAL, "TRANSP", 1, [](Target &to, const float *v) { to.ball.transp = v[0]; }},
    {SPHERE_MATERIAL, "REFLECT", 1, [](Target &to, const float *v) { to.ball.reflect = v[0]; }},
    {SPHERE_MATERIAL, "SHINY", 1, [](Target &to, const float *v) { to.ball.exponent = v[0]; }},
    {SPHERE_MATERIAL, "AMBIENT", 3, [](Target &to, const float *v) { to.ball.ambient = colourOf(v); }},
    {SPHERE_MATERIAL, "DIFFUSE", 3, [](Target &to, const float *v) { to.ball.diffuse = colourOf(v); }},
    {SPHERE_MATERIAL, "SPECULAR", 3, [](Target &to, const float *v) { to.ball.specular = colourOf(v); }},

    {PLANE, "ZPOS", 1, [](Target &to, const float *v) { to.scene.planeZ = v[0]; }},
    {PLANE, "SIZE", 2,
     [](Target &to, const float *v) {
         to.scene.planeWidth = v[0];
         to.scene.planeHeight = v[1];
     }},
    {PLANE, "MATERIAL", 0, [](Target &to, const float *) { chooseChecker(to, /*isCheckered=*/false); },
     PLANE_MATERIAL},
    {PLANE_MATERIAL, "TRANSP", 1, [](Target &to, const float *v) { to.scene.plain.transp = v[0]; }},
    {PLANE_MATERIAL, "REFLECT", 1, [](Target &to, const float *v) { to.scene.plain.reflect = v[0]; }},
    {PLANE_MATERIAL, "SHINY", 1, [](Target &to, const float *v) { to.scene.plain.shiny = v[0]; }},
    {PLANE_MATERIAL, "AMBIENT", 3, [](Target &to, const float *v) { to.scene.plain.ambient = vectorOf(v); }},
    {PLANE_MATERIAL, "DIFFUSE", 3, [](Target &to, const float *v) { to.scene.plain.diffuse = vectorOf(v); }},
    {PLANE_MATERIAL, "SPECULAR", 3,
     [](Target &to, const float *v) { to.scene.plain.specular = vectorOf(v); }},
    {PLANE, "CHECKER", 0, [](Target &to, const float *) { chooseChecker(to, /*isCheckered=*/true); },
     CHECKER},
    {CHECKER, "SQUARE1", 3, [](Target &to, const float *v) { to.scene.checker.square1 = vectorOf(v); }},
    {CHECKER, "SQUARE2", 3, [](Target &to, const float *v) { to.scene.checker.square2 = vectorOf(v); }},
    {CHECKER, "LINE", 3, [](Target &to, const float *v) { to.scene.checker.line = vectorOf(v); }},
    {CHECKER, "SIZE_SQUARE1", 1, [](Target &to, const float *v) { to.scene.checker.size1 = v[0]; }},
    {CHECKER, "SIZE_SQUARE2", 1, [](Target &to, const float *v) { to.scene.checker.size2 = v[0]; }},
    {CHECKER, "DIFFUSE", 3, [](Target &to, const float *v) { to.scene.checker.diffuse = vectorOf(v); }},

    {CUTPLANE, "ZPOS", 1,
     [](Target &to, const float *v) {
         to.scene.cut = vn_PreviewScene::AT_Z;
         to.scene.cutZ = v[0];
     }},
    {CUTPLANE, "DIST", 1,
     [](Target &to, const float *v) {
         to.scene.cut = vn_PreviewScene::AT_DISTANCE;
         to.scene.cutDistance = v[0];
     }},
    {CUTPLANE, "NORMAL", 3, [](Target &to, const float *v) { to.scene.cutNormal = vectorOf(v); }},
    {CUTPLANE, "POINT", 3,
     [](Target &to, const float *v) {
         to.scene.cut = vn_PreviewScene::AT_POINT;
         to.scene.cutPoint = vectorOf(v);
     }},

    {LIGHT, "POS", 3, [](Target &to, const float *v) { to.scene.lampPosition = vectorOf(v); }},
    {LIGHT, "COLOR", 3, [](Target &to, const float *v) { to.scene.lampColour = vectorOf(v); }},
    {LIGHT, "SHADOW", SWITCH, [](Target &to, const float *v) { to.scene.lampCastsShadows = v[0] != 0; }},

    {WINDOW, "POS", 2,
     [](Target &to, const float *v) {
         to.scene.windowX = int(v[0]);
         to.scene.windowY = int(v[1]);
     }},
    {WINDOW, "SIZE", 2,
     [](Target &to, const float *v) {
         // Fractions are cut off before the limits apply: SIZE 0.5 4000 gives 1 by 2048.
         to.scene.xres = std::clamp(int(v[0]), 1, 2048);
         to.scene.yres = std::clamp(int(v[1]), 1, 2048);
     }},

    {RENDER, "MIN_SAMPLES", 1, [](Target &to, const float *v) { to.scene.minSamples = int(v[0]); }},
    {RENDER, "MAX_SAMPLES", 1, [](Target &to, const float *v) { to.scene.maxSamples = int(v[0]); }},
    {RENDER, "FRAMECOUNTER", SWITCH, [](Target &to, const float *v) { to.scene.countsFrames = v[0] != 0; }},
    {RENDER, "VERBOSE", SWITCH, [](Target &to, const float *v) { to.scene.isVerbose = v[0] != 0; }},
};

class Reader
{
  public:
    // Fetches the first token, since read() expects one to be waiting. The text isn't copied: rest
    // and token point into it, so it has to outlive the reader.
    Reader(const char *text, std::vector<std::string> *messages) : rest(text), faults(messages) { advance(); }

    // An unknown word between settings is reported and skipped, so one pass can report several. A
    // keyword that doesn't fit the open blocks, or a missing value, ends the reading at once.
    void read(Target *to)
    {
        Block block = TOP;
        while (kind != END) {
            if (kind == WORD) {
                complain("Unrecognized token <" + std::string(token) + ">");
                advance();
                continue;
            }
            const Setting *setting = find(&block);
            float values[3] = {};
            if (!setting || !readValues(setting->nbValues, values)) {
                complain("syntax error");
                return;
            }
            setting->apply(*to, values);
            if (setting->opens != TOP)
                block = setting->opens;
        }
    }

  private:
    enum Kind { END, KEYWORD, NUMBER, WORD };

    void complain(const std::string &fault)
    {
        // The line is that of the waiting token, so a missing value is reported where the token
        // that stands in its place is.
        faults->push_back(fault + " at line " + std::to_string(line) + " of _SHADER_PREVIEWER section");
    }

    // Looks for the keyword in the current block, then in its section, then among the sections. Updates *block.
    const Setting *find(Block *block)
    {
        if (kind != KEYWORD)
            return nullptr;
        // Climbing changes the caller's block for good. In SPHERE MATERIAL SHINY 5 SIZE 4, SIZE is
        // found in SPHERE; a SHINY after that is an error unless MATERIAL comes first.
        for (;; *block = sectionAround(*block)) {
            for (const Setting &setting : settings)
                if (setting.block == *block && token == setting.word) {
                    advance();
                    return &setting;
                }
            if (*block == TOP)
                return nullptr;
        }
    }

    bool readValues(int count, float *values)
    {
        if (count == SWITCH) {
            if (token != "ON" && token != "OFF")
                return false;
            // The comparison has to come before advance(), which replaces the token.
            values[0] = token == "ON";
            advance();
        }
        for (int i = 0; i < count; ++i) {
            if (kind != NUMBER)
                return false;
            values[i] = number;
            advance();
        }
        return true;
    }

    // Returns the length of the longest keyword at the start of the text.
    static size_t keywordLength(std::string_view text)
    {
        // ON and OFF have no entry in the table, so they are tested here; where no switch expects
        // them, find() rejects them.
        size_t length = text.starts_with("OFF") ? 3 : text.starts_with("ON") ? 2 : 0;
        // The longest match counts because a word can begin with another one: SIZE_SQUARE1 starts
        // with SIZE.
        for (const Setting &setting : settings)
            if (text.starts_with(setting.word))
                length = std::max(length, strlen(setting.word));
        return length;
    }

    void setToken(Kind what, size_t length)
    {
        kind = what;
        token = rest.substr(0, length);
        rest.remove_prefix(length);
    }

    // Moves to the next token. At the end of the text it sets END, however often it is called.
    void advance()
    {
        for (; !rest.empty(); rest.remove_prefix(1)) {
            const size_t keyword = keywordLength(rest);
            size_t letters = 0;
            while (letters < rest.size() && isalpha(static_cast<unsigned char>(rest[letters])))
                ++letters;
            // A keyword wins unless the run of letters is longer. SIZE4 is SIZE and then the
            // number 4, SPHERES is an unknown word (7 letters against 6), and SQUARE1 is a keyword
            // although its letters stop after 6.
            if (letters > 0 || keyword > 0)
                return setToken(keyword >= letters ? KEYWORD : WORD, std::max(keyword, letters));

            // A # hides the rest of its line. The newline itself stays, so that it is counted
            // below; without one, nothing remains of the text.
            if (rest[0] == '#')
                rest.remove_prefix(std::min(rest.find('\n'), rest.size()));
            if (rest.empty())
                break;
            line += rest[0] == '\n';
            if (strchr("+-.0123456789", rest[0])) {
                // The conversion takes a terminated string, which a view doesn't promise. Copying
                // only a piece keeps the cost independent of the length of the text.
                const std::string here(rest.substr(0, 64));
                const char *end = nullptr;
                number = vn_textToFloat(here.c_str(), &end);
                // If nothing was converted, the character is skipped as a separator.
                if (end != here.c_str())
                    return setToken(NUMBER, size_t(end - here.c_str()));
            }
        }
        setToken(END, 0);
    }

    std::string_view rest, token;
    std::vector<std::string> *faults;
    Kind kind = END;
    float number = 0;
    int line = 1;
};

} // namespace

bool vn_readPreviewSettings(const char *text, vn_PreviewScene *scene, __VN_Material *ball,
                            std::vector<std::string> *faults)
{
    faults->clear();
    Target target = {*scene, *ball};
    // A null text is read as an empty one, which has no faults and changes nothing.
    Reader(text ? text : "", faults).read(&target);
    if (!faults->empty())
        return false;

    *scene = target.scene;
    *ball = target.ball;
    return true;
}
