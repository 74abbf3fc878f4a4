// Imports balls from ".med" files: ten header lines, then eight lines for each ball. The third to the sixth line are
// its translation, scaling, rotation in degrees and weight, as in "scale = 1 2 1"; the others aren't used.

#include <math.h>
#include <stdio.h>

#include <string>
#include <vector>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball_engine.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/line_reader.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/tokens.h"
#include "core/system/vector_operators.h"

struct BallLines {
    VN_Vector translation = {0, 0, 0}, scaling = {1, 1, 1}, angles = {0, 0, 0};
    float weight = 2;
};

// Reads the numbers after a word and one more character. Missing numbers keep their values.
static void readNumbers(const std::string &line, float *values, int count)
{
    size_t position = line.find_first_not_of(" \t");
    position = line.find_first_of(" \t", position);
    position = line.find_first_not_of(" \t", position);
    if (position == line.npos)
        return;

    const char *text = line.c_str() + position + 1;
    for (int i = 0; i < count; ++i) {
        const char *end;
        const float value = vn_textToFloat(text, &end);
        if (end == text)
            return;
        values[i] = value;
        text = end;
    }
}

static std::vector<BallLines> readBalls(FILE *file)
{
    std::vector<BallLines> balls;
    LineReader lines(file);
    std::string_view line;
    for (int number = 0; lines.next(&line); ++number) {
        if (number < 10)
            continue;
        if (number % 8 == 2) // the first line of a ball, since ten lines come before the balls
            balls.emplace_back();
        BallLines &ball = balls.back();
        const std::string text(line);
        switch ((number - 10) % 8) {
        case 2:
            readNumbers(text, &ball.translation.x, 3);
            break;
        case 3:
            readNumbers(text, &ball.scaling.x, 3);
            break;
        case 4:
            readNumbers(text, &ball.angles.x, 3);
            break;
        case 5:
            readNumbers(text, &ball.weight, 1);
            break;
        }
    }
    return balls;
}

void VN_readRuzaVaze(const char *path)
{
    FILE *file = vn_openToRead((std::string(path) + ".med").c_str());
    const std::vector<BallLines> balls = file ? readBalls(file) : std::vector<BallLines>();
    if (file)
        fclose(file);
    if (balls.empty())
        return vn_printMessage(VN_SEVERITY_ERROR, "No metaballs in %s.med", path);

    // The last ball in the file becomes the first child of the system.
    __VN_Model *system = vn_newMetaSystemModel();
    for (auto lines = balls.rbegin(); system && lines != balls.rend(); ++lines) {
        __VN_Model *model = vn_newMetaballModel();
        if (!model)
            break;
        auto *ball = static_cast<VN_Metaball *>(model->definition);
        ball->weight = lines->weight;
        ball->ratio = VC_ratioFromWeight(ball->weight);
        VN_modelCreateParentship(system, model);
        const VN_Vector angles = lines->angles * float(M_PI / 180);
        VN_modelSetState(model, &lines->scaling, &angles, &lines->translation);
    }
    if (!system)
        return;

    VN_graflistAddData(vn_currentGrafList(), system, VN_GRAF_MODEL, VN_ADD_SELECTED);
}
