#pragma once

#include <array>
#include <climits>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/gl/gl.h"
#include "platform/gl/matrix.h"

namespace irix
{
class ThreadTeam;
}

// What the drawing layer keeps: the screen with its windows, and what each thread is about.
//
// One lock guards everything here. A public function takes it once, by Held or Settled below, and calls no
// other public function before it lets go.
namespace gl
{

struct Texture {
    int width = 0, height = 0;
    bool bilinear = false; // else the nearest pixel
    // Across and up
    int wrap[2] = {};  // TX_REPEAT and the like; 0: it repeats
    float end[2] = {}; // it covers from 0 to there; 0: everything
    std::vector<uint32_t> pixels;
};

struct Material {
    float ambient[3] = {0.2f, 0.2f, 0.2f};
    float diffuse[3] = {0.8f, 0.8f, 0.8f};
    float specular[3] = {0, 0, 0};
    float shininess = 0, alpha = 1;
    std::vector<float> gloss; // (n / (size - 1)) to the power of the shininess
};

struct Light {
    float colour[3] = {1, 1, 1};
    float position[4] = {0, 0, 1, 0}; // in eye coordinates once it is bound
    float direction[3] = {0, 0, -1};
    float exponent = 0, spread = 180;
};

struct LightModel {
    float ambient[3] = {0.2f, 0.2f, 0.2f};
    bool localViewer = false, twoSided = false;
};

// One kind of planes. A buffer is made when it is first drawn into; till then it is all 0.
struct Planes {
    std::vector<uint32_t> front, back;
    bool twice = false, twiceNext = false; // double-buffered; from the next gconfig
    uint32_t colour[2] = {0, 0xff000000};  // as an index, in RGB
    uint32_t mask[2] = {~0u, ~0u};
};
enum PlaneKind { NORMAL, OVERLAY, POPUP };
inline constexpr uint32_t INDEX_BITS[] = {0xfff, 0xff, 3};

// The attributes that a vertex takes from the calls before it.
struct VertexState {
    float normal[3] = {0, 0, 1};
    float texture[2] = {0, 0};
    uint32_t colour = 0;
    bool lit = false; // a normal came after the last colour
};

struct GivenVertex {
    float x, y, z;
    VertexState state;
};

// A vertex in clip space. Colour components go to 255; `place` is where the caller put it.
struct Vertex {
    Point at;
    float colour[4];
    uint32_t index;
    float texture[2];
    float fog; // 1: clear
    float place[3];
};

enum ShapeKind { NONE, LINE, CLOSED_LINE, POLYGON, STRIP };

// What a thread has begun and not ended. Vertices are only collected, without the lock, until the shape ends
// or any other call needs them settled.
struct Shape {
    ShapeKind kind = NONE;
    bool rgb = false; // which colour its vertices take
    VertexState next;
    std::vector<GivenVertex> given;
    std::vector<Vertex> vertices;
    size_t drawn = 0; // vertices of a line that are drawn already, as the names changed
};

struct Picking {
    short *buffer = nullptr; // null: not picking
    int size = 0, used = 0, records = 0;
    bool overflow = false;
    bool region = false; // only round the pointer
    Box box;
    bool hit = false; // since the names last changed
    std::vector<short> names;
};

struct StencilTest {
    bool on = false;
    int ref = 0, function = 7, mask = 0, fail = 0, zFail = 0, pass = 0;
};

// The polygon last seen on a pixel, of those that sink (sinkpolygon). Two of these are compared by their depths before they sank:
// steep ones sink deeper, and would let show what lies behind them, along their edges
struct Sunk {
    int32_t left = -1; // the pixel's depth after it; another one means that something else was drawn there
    int32_t depth = 0; // its own, before it sank
    float sink = 0;
    float step = 0;  // depth of one of its steps
    int surface = 0; // as Window::surface
};

struct Waiting;
class Extent;

struct Window {
    int number = 0, parent = 0;
    int x = 0, y = 0, width = 0, height = 0; // from the parent's corner
    bool hidden = false, border = true;
    bool onScreen = true; // else a canvas, or one without pixels
    bool pixels = true;
    int detail = 1;         // stored pixels along the side of one of the normal planes (detail.h)
    bool fineLines = false; // all lines use them
    std::string title;
    std::vector<int> children; // lowest first

    Planes planes[3];
    PlaneKind drawn = NORMAL;
    bool rgb = false, rgbNext = false;
    int buffers = BCKBUFFER;
    bool readFront = false;
    std::vector<int32_t> depth; // made when first needed
    std::vector<Sunk> sunk;     // by pixel, likewise
    std::vector<uint8_t> stencilled;
    std::vector<float> accumulated; // four for each pixel

    Box viewport, clip;
    std::vector<std::pair<Box, Box>> viewports;
    int matrixMode = MSINGLE;
    bool viewing = false; // the last mode but that for textures was MVIEWING
    std::vector<Matrix> stack{IDENTITY};
    Matrix projection = IDENTITY, textureMatrix = IDENTITY;

    VertexState next;      // its colour is unused: that of the planes holds
    float pen[3] = {};     // of move and draw
    Vertex penVertex = {}; // the same in clip space
    bool penFresh = true;  // nothing was drawn from it yet
    unsigned stipple = 0;  // pixels of the present line so far

    int font = 1;
    int textX = 0, textY = 0, textZ = 0; // window pixel and depth
    bool textPlaced = true;

    int lineStyle = 0, lineWidth = 1, pattern = 0, cursor = 0;
    bool cursorShown = true;
    int logic = 3;
    bool zTest = false;
    int zFunction = 3, zNear = 0, zFar = Z_FAR;
    StencilTest stencil;
    int blendSource = BF_ONE, blendDestination = BF_ZERO;
    uint32_t blendColour = 0;
    bool smoothLines = false;
    bool depthCue = false;
    int cue[8] = {0, 0, 0, 255, 255, 255, 0, Z_FAR}; // as lRGBrange takes them
    float zoomX = 1, zoomY = 1;
    float displace = 0, sink = 0;
    int surface = 0; // number of the last sinkpolygon: polygons that follow it belong together

    std::map<int, std::shared_ptr<const Material>> materials;
    std::map<int, Light> lights;
    std::map<int, LightModel> models;
    std::map<int, std::shared_ptr<const Texture>> textures;
    std::map<int, bool> decals; // texture environments
    int material = 0, model = 0, texture = 0, environment = 0;
    float round[2] = {}; // texround
    int lightSlots[8] = {};
    Light placed[8]; // what the slots hold
    bool sphere[2] = {}, sphereChosen[2] = {};
    bool fog = false;
    float fogStart = 0, fogEnd = 1;
    uint32_t fogColour = 0;

    // Triangles wait until there are enough to share between the processors, or until their pixels matter.
    std::unique_ptr<Waiting> waiting;
    bool stale = true;                               // the state changed since the last target
    mutable unsigned changes = 0;                    // of pixels
    mutable int differLow = 0, differHigh = INT_MAX; // rows in which the two buffers may differ

    Window();
    ~Window();

    Planes &current() { return planes[drawn]; }
    bool rgbDrawn() const { return rgb && drawn == NORMAL; }
    uint32_t &colour() { return current().colour[rgbDrawn()]; }
    uint32_t &mask() { return current().mask[rgbDrawn()]; }
    Matrix &top() { return matrixMode == MTEXTURE ? textureMatrix : stack.back(); }
    int grain() const { return drawn == NORMAL ? detail : 1; } // the detail of the planes drawn into
    size_t pixelCount() const { return static_cast<size_t>(width) * height * grain() * grain(); }
    Box bounds() const { return pixels ? Box{0, width - 1, 0, height - 1} : Box{}; }
};

struct Font {
    int height = 0, descender = 0;
    std::vector<Fontchar> glyphs;
    std::vector<uint16_t> raster;
};

struct CursorShape {
    int size = 16;
    std::vector<uint16_t> rows;
    int x = 0, y = 0;
};

using Command = std::function<void()>;

struct Screen {
    int width = SCREEN_WIDTH, height = SCREEN_HEIGHT;
    int detail = 1; // pixels of the display along the side of one

    std::map<int, std::unique_ptr<Window>> windows;
    std::vector<int> order; // those without a parent, lowest first
    int lastNumber = 0;
    std::shared_ptr<irix::ThreadTeam> team;    // while there are windows
    int changedLow = 0, changedHigh = INT_MAX; // rows that may have changed since it was last shown

    std::array<uint32_t, 4096> colours; // of the normal planes
    std::array<uint32_t, 256> overlayColours;
    std::array<uint32_t, 4> popupColours;
    std::map<int, uint16_t> lineStyles;
    std::map<int, std::array<uint16_t, 16>> patterns;
    std::map<int, Font> fonts;
    std::map<int, CursorShape> cursors;
    int cursorSize = 16;
    bool isPainted = true; // tests that look at no pixels do without
    std::map<int, std::shared_ptr<const std::vector<Command>>> objects;

    struct {
        bool placed = false, border = true, port = true;
        int x = 0, y = 0, width = 0, height = 0;
    } next; // window

    Screen();
    bool isChanged() const { return changedLow <= changedHigh; }
    void changeAll() { changedLow = 0, changedHigh = INT_MAX; }
    Window *find(int number);
    uint32_t *colourMap(PlaneKind kind);
};
Screen &screen(); // under the lock

// What the calling thread is about. `watched`: its calls go into an object or a test's log.
struct Thread {
    int window = 0;
    Shape shape;
    Picking picking;
    int object = 0; // being recorded
    int calls = 0;  // of objects, one within the other
    std::vector<Command> commands;
    std::vector<std::string> *log = nullptr;
    bool watched = false;
    void (*later)() = nullptr; // drawlater
    Extent *extent = nullptr;  // that measures in place of drawing
};
Thread &thread();

// The lock and the current window, which may be null. For calls that only change state.
class Held
{
  public:
    Held();
    Window *operator->() const { return window; }
    Window &operator*() const { return *window; }
    explicit operator bool() const { return window; }

  protected:
    std::unique_lock<std::mutex> lock;
    Window *window;
};

// For calls that change where and how pixels are written.
class Restyled : public Held
{
  public:
    Restyled();
};

// With all that was drawn before in its pixels: for calls that read or write them. What a call changes is the whole window,
// unless it tells the rows itself.
enum Changes { CHANGES_ALL, TELLS_CHANGES };
class Settled : public Held
{
  public:
    explicit Settled(Changes changes = CHANGES_ALL);
};
void changeRows(const Window &window, int low, int high);

std::unique_lock<std::mutex> lockScreen(); // for calls that concern no current window

void wrongUse(const char *what); // says it once; under the lock or not

// Where a window lies on the screen; false when it or a parent is hidden or off the screen.
bool screenPlace(const Window &window, int &x, int &y);
Window *windowAt(int x, int y); // topmost with input, or null

// One of the rows that the display has for a row of the screen, with as many pixels for each of it. At first: all in one
struct FineRow {
    int detail = 1, number = 0;
};
void compose(const Window &window, int y, int left, int count, uint32_t *row,
             FineRow fine = {}); // what is seen of it
void composeScreen(int y, uint32_t *row, FineRow fine = {});
bool isFine(int y); // whether its rows on the display may differ
inline constexpr int TITLE_HEIGHT = 20;

} // namespace gl
