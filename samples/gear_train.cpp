// Makes a scene that only formulas move: a gear train with a piston, a pendulum and a lamp that follows.
//
//     gear_train DATABASE
//
// If the scene exists, a new version is saved.

#include <math.h>

#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"
#include "core/anim/updlist.h"
#include "core/system/plain_numbers.h"
#include "samples/scene_maker.h"

// ---- Formulas

// Writes the number with a decimal point, whatever the locale is, as formulas need it.
static std::string text(double number)
{
    const PlainNumbers plain;
    char digits[32];
    snprintf(digits, sizeof digits, "%.4f", number);
    return digits;
}

static void drive(const std::string &formula)
{
    if (VN_validCustomExpress(formula.c_str(), /*vars=*/nullptr, /*nbVars=*/0, /*failed=*/nullptr,
                              /*elementsMustExist=*/1))
        throw std::runtime_error(formula + ": " + VN_expGetParsingErrorMsg());
    VN_Expression *expression;
    VN_genCusExprParsingTree(formula.c_str(), /*vars=*/nullptr, /*nbVars=*/0, &expression,
                             /*elementsMustExist=*/1, /*argNames=*/nullptr);
    if (!VN_edElementSetExpression(expression, /*name=*/nullptr, /*index=*/-1))
        throw std::runtime_error(formula + ": drives nothing");
}

// ---- Gears

struct Gear {
    std::string name;
    int teeth;
    VN_Vector centre;
};

constexpr double radiusPerTooth = 0.1, thickness = 0.25;

// At angle 0, a tooth points to the right.
static VN_Mesh *gearMesh(int teeth)
{
    const double radius = teeth * radiusPerTooth, hole = 0.25;
    std::vector<VN_Vector> outline;
    for (int i = 0; i < teeth; ++i)
        for (const auto &[side, height] :
             {std::pair(-0.34, -0.12), {-0.13, 0.1}, {0.13, 0.1}, {0.34, -0.12}}) {
            const double angle = 2 * M_PI * (i + side) / teeth;
            outline.push_back(vector((radius + height) * cos(angle), (radius + height) * sin(angle), 0));
        }

    Faces faces;
    for (size_t i = 0; i < outline.size(); ++i) {
        const VN_Vector a = outline[i], b = outline[(i + 1) % outline.size()];
        const VN_Vector inA = a * float(hole / length(a)), inB = b * float(hole / length(b));
        const VN_Vector front = vector(0, 0, thickness), back = vector(0, 0, -thickness);
        faces.push_back({inA + front, a + front, b + front, inB + front});
        faces.push_back({inB + back, b + back, a + back, inA + back});
        faces.push_back({a + back, b + back, b + front, a + front});
        faces.push_back({inB + back, inA + back, inA + front, inB + front});
    }
    return meshOfFaces(faces);
}

static Gear addGear(const char *name, int teeth, VN_Vector centre, VN_Vector colour)
{
    show(newModel(name, VN_MODELTYPE_MESH, gearMesh(teeth), centre), newMaterial(name, colour, 0.8f, 0.1f));
    return {name, teeth, centre};
}

// Adds a gear next to another one, at an angle in degrees. It turns in the opposite direction, and its teeth mesh with
// the other's.
static Gear addNext(const Gear &driver, const char *name, int teeth, double direction, VN_Vector colour)
{
    const double distance = (driver.teeth + teeth) * radiusPerTooth, angle = direction * M_PI / 180;
    const VN_Vector towards = vector(distance * cos(angle), distance * sin(angle), 0);
    const Gear gear = addGear(name, teeth, driver.centre + towards, colour);

    const double ratio = double(driver.teeth) / teeth;
    const double start = direction * (1 + ratio) + 180 - 180.0 / teeth;
    drive(gear.name + ".rotz = " + text(start) + " - " + driver.name + ".rotz * " +
          std::to_string(driver.teeth) + " / " + std::to_string(teeth));
    return gear;
}

// ---- Driven parts

// A pin on the gear moves in the slot of a frame, which can only slide to the left and right.
static void addPiston(const Gear &gear)
{
    const double crank = 2.2;
    __VN_Material *steel = newMaterial("steel", vector(0.6, 0.62, 0.66), 1, 0.2f);
    Faces pin, frame, cylinder;
    addBox(pin, vector(crank, 0, 0.6), vector(0.16, 0.16, 0.4));
    for (const int side : {-1, 1}) {
        addBox(frame, vector(side * 0.36, 0, 0), vector(0.14, crank + 0.5, 0.12));
        addBox(frame, vector(0, side * (crank + 0.4), 0), vector(0.3, 0.14, 0.12));
        addBox(cylinder, vector(0, side * 0.75, 0), vector(2.6, 0.12, 0.6));
    }
    addBox(frame, vector(3.2, 0, 0), vector(2.8, 0.12, 0.12));
    addBox(frame, vector(6.3, 0, 0), vector(0.35, 0.6, 0.5));

    const VN_Vector position = gear.centre + vector(0, 0, 0.75);
    show(newModel("pin", VN_MODELTYPE_MESH, meshOfFaces(pin), gear.centre), steel);
    show(newModel("piston", VN_MODELTYPE_MESH, meshOfFaces(frame), position), steel);
    show(newModel("cylinder", VN_MODELTYPE_MESH, meshOfFaces(cylinder), position + vector(6.3, 0, 0)),
         newMaterial("iron", vector(0.25, 0.27, 0.3), 0.6f));
    drive("pin.rotz = " + gear.name + ".rotz");
    drive("piston.etrnx = " + text(gear.centre.x) + " + " + text(crank) + " * cos( pin.rotz )");
}

static void addPendulum()
{
    Faces faces;
    addBox(faces, vector(0, -2.2, 0), vector(0.05, 2.2, 0.05));
    addBox(faces, vector(0, -4.6, 0), vector(0.45, 0.45, 0.12));
    show(newModel("pendulum", VN_MODELTYPE_MESH, meshOfFaces(faces), vector(-7.2, 7, 0.3)),
         newMaterial("brass", vector(0.85, 0.65, 0.25), 1, 0.15f));
    drive("pendulum.rotz = sinus( 48, 22, 0 )");
}

// ---- The scene

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(96);
    setSize(960, 540);

    const auto wall = [](double x, double y) { return vector(40 * x - 20, 24 * y - 8, -1.2); };
    show(newModel("wall", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, wall), {}),
         newMaterial("plaster", vector(0.42, 0.47, 0.5), 0));

    const Gear first = addGear("motor", 24, vector(-3.5, 3.2, 0), vector(0.8, 0.3, 0.2));
    drive("motor.rotz = 3.75 * ( Fc - Fs )");
    const Gear second = addNext(first, "small", 12, -30, vector(0.9, 0.7, 0.2));
    const Gear third = addNext(second, "large", 36, 40, vector(0.25, 0.5, 0.75));
    addNext(third, "last", 16, -75, vector(0.3, 0.65, 0.4));
    addPiston(third);
    addPendulum();

    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.6, 0.8), vector(0.35, 0.36, 0.4), /*shadow=*/false);
    const light *lamp =
        addLight("lamp", VN_LIGHT_POINT, vector(0, 6, 6), vector(0.75, 0.7, 0.6), /*shadow=*/true);
    drive("LIG " + std::string(lamp->name) + ".lgetnx = piston.etrnx"); // its name got a number
    aim(vector(1.5, 3.5, 26), vector(2, 2.8, 0));
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "gear_train");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments,
                      "gear_train DATABASE\nMakes a database with a scene that only formulas move.",
                      [](int database, const fs::path &) { makeScene(database); });
}
