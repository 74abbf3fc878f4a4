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

// The state of the drawing layer: the screen with its windows, and the state of each thread.
//
// One lock guards everything here. A public function takes the lock once, by LockedWindow or FlushedWindow below, and
// must not call another public function while it holds the lock.
namespace gl
{

struct Texture {
    int width = 0, height = 0;
    bool bilinear = false; // false: the nearest pixel
    // Index 0: across, index 1: upwards
    int wrap[2] = {};  // TX_REPEAT and the like; 0: repeats
    float end[2] = {}; // the texture covers 0 to this coordinate; 0: everything
    std::vector<uint32_t> pixels;
};

struct Material {
    float ambient[3] = {0.2f, 0.2f, 0.2f};
    float diffuse[3] = {0.8f, 0.8f, 0.8f};
    float specular[3] = {0, 0, 0};
    float shininess = 0, alpha = 1;
    std::vector<float> gloss; // entry n is (n / (size - 1)) to the power of the shininess
};

struct Light {
    float colour[3] = {1, 1, 1};
    float position[4] = {0, 0, 1, 0}; // in eye coordinates once the light is bound
    float direction[3] = {0, 0, -1};
    float exponent = 0, spread = 180;
};

struct LightModel {
    float ambient[3] = {0.2f, 0.2f, 0.2f};
    bool localViewer = false, twoSided = false;
};

// One kind of planes. A buffer is allocated when it is first drawn into, and counts as all 0 before.
struct Planes {
    std::vector<uint32_t> front, back;
    bool isDouble = false, isDoubleNext = false; // double-buffered: now, and from the next gconfig on
    uint32_t colour[2] = {0, 0xff000000};        // index 0: a colour index, index 1: an RGB colour
    uint32_t mask[2] = {~0u, ~0u};
};
enum PlaneKind { NORMAL, OVERLAY, POPUP };
inline constexpr uint32_t INDEX_BITS[] = {0xfff, 0xff, 3};

// The attributes that a vertex takes from earlier calls.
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

// A vertex in clip space. Colour components are from 0 to 255; `position` has the caller's coordinates.
struct Vertex {
    Point at;
    float colour[4];
    uint32_t index;
    float texture[2];
    float fog; // 1: no fog
    float position[3];
};

enum ShapeKind { NONE, LINE, CLOSED_LINE, POLYGON, STRIP };

// A shape that a thread has begun and not ended. Vertices are only collected, without the lock, until the shape ends or
// another call needs them transformed.
struct Shape {
    ShapeKind kind = NONE;
    bool rgb = false; // whether vertices take the RGB colour, or the index
    VertexState next;
    std::vector<GivenVertex> given;
    std::vector<Vertex> vertices;
    size_t drawn = 0; // vertices of a line that are already drawn, since names changed during picking
};

struct Picking {
    short *buffer = nullptr; // null: not picking
    int size = 0, used = 0, records = 0;
    bool overflow = false;
    bool region = false; // only the region round the pointer counts
    Box box;
    bool hit = false; // since the last change of names
    std::vector<short> names;
};

struct StencilTest {
    bool on = false;
    int ref = 0, function = PASS_ALWAYS, mask = 0, fail = 0, zFail = 0, pass = 0;
};

// For each pixel, the sinking polygon last seen there (sinkpolygon). Two such polygons are compared by their depths
// before they sank. Steep polygons sink deeper, so the depths afterwards would show what lies behind along their edges
struct SinkingPolygon {
    int32_t depthAfter =
        -1;               // the pixel's depth after this polygon; if it has changed, something else was drawn
    int32_t depth = 0;    // depth of the polygon before it sank
    float step = 0;       // depth of one step of this polygon
    uint16_t sink = 0;    // in 1/64 steps
    uint16_t surface = 0; // as Window::surface
};

struct PendingDraws;
class MeasuredDrawing;

struct Window {
    int number = 0, parent = 0;
    int x = 0, y = 0, width = 0, height = 0; // relative to the parent's corner
    bool hidden = false, border = true;
    bool onScreen = true; // false: a canvas, or a window without pixels
    bool pixels = true;
    int detail = 1;         // stored pixels along the side of a pixel, in the normal planes (detail.h)
    bool fineLines = false; // all lines use every stored pixel
    std::string title;
    std::vector<int> children; // lowest first

    Planes planes[3];
    PlaneKind drawn = NORMAL;
    bool rgb = false, rgbNext = false;
    int buffers = BCKBUFFER;
    bool readFront = false;
    std::vector<int32_t> depth;       // allocated when first needed
    std::vector<SinkingPolygon> sunk; // for each pixel, allocated when first needed
    std::vector<uint8_t> stencilled;
    std::vector<float> accumulated; // four numbers for each pixel

    Box viewport, clip;
    std::vector<std::pair<Box, Box>> viewports;
    int matrixMode = MSINGLE;
    bool viewing = false; // the last mode other than MTEXTURE was MVIEWING
    std::vector<Matrix> stack{IDENTITY};
    Matrix projection = IDENTITY, textureMatrix = IDENTITY;

    VertexState next;        // its colour is unused: the planes have the present colour
    float pen[3] = {};       // the position of move and draw
    Vertex penVertex = {};   // the same position in clip space
    bool penFresh = true;    // no line was drawn from this position yet
    unsigned lineLength = 0; // length of the present line so far, in pixels
    bool steep = false;      // isSteep() of its last segment
    bool steepStart = false; // and of its first one

    int font = INTERFACE_FONT;
    int textX = 0, textY = 0, textZ = 0; // in window pixels, and depth
    bool textPlaced = true;

    int lineStyle = 0, lineWidth = 1, pattern = 0, cursor = 0;
    bool cursorShown = true;
    int logic = LOGIC_SOURCE;
    bool zTest = false;
    int zFunction = PASS_LESS_OR_EQUAL, zNear = 0, zFar = Z_FAR;
    StencilTest stencil;
    int blendSource = BF_ONE, blendDestination = BF_ZERO;
    uint32_t blendColour = 0;
    bool smoothLines = false;
    bool depthCue = false;
    int cue[8] = {0, 0, 0, 255, 255, 255, 0, Z_FAR}; // in the order of the arguments of lRGBrange
    float zoomX = 1, zoomY = 1;
    float displace = 0, sink = 0;
    // Counts the calls of sinkpolygon: polygons drawn after the same call belong together. After 65,536 calls, numbers
    // are used again, which matters only for surfaces in one place within a picture.
    uint16_t surface = 0;

    std::map<int, std::shared_ptr<const Material>> materials;
    std::map<int, Light> lights;
    std::map<int, LightModel> models;
    std::map<int, std::shared_ptr<const Texture>> textures;
    std::map<int, bool> decals; // by number of the texture environment
    int material = 0, model = 0, texture = 0, environment = 0;
    float texturePeriod[2] = {}; // set by texperiod
    int lightSlots[8] = {};
    Light placed[8]; // the lights bound to the slots, in eye coordinates
    bool sphere[2] = {}, sphereChosen[2] = {};
    bool fog = false;
    float fogStart = 0, fogEnd = 1;
    uint32_t fogColour = 0;

    // Triangles wait until there are enough to share among the processors, or until their pixels are needed.
    std::unique_ptr<PendingDraws> waiting;
    bool stale = true;                               // the state has changed since the last target was made
    mutable unsigned changes = 0;                    // counts changes of pixels
    mutable int differLow = 0, differHigh = INT_MAX; // rows in which the front and back buffer may differ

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
    int detail = 1; // display pixels along the side of a screen pixel

    std::map<int, std::unique_ptr<Window>> windows;
    std::vector<int> order; // windows without a parent, lowest first
    int lastNumber = 0;
    std::shared_ptr<irix::ThreadTeam> team;    // exists while there are windows
    int changedLow = 0, changedHigh = INT_MAX; // rows that may have changed since the screen was last shown

    std::array<uint32_t, 4096> colours; // colour map of the normal planes
    std::array<uint32_t, 256> overlayColours;
    std::array<uint32_t, 4> popupColours;
    std::map<int, uint16_t> lineStyles;
    std::map<int, std::array<uint16_t, 16>> patterns;
    std::map<int, Font> fonts;
    std::map<int, CursorShape> cursors;
    int cursorSize = 16;
    bool isPainted = true; // false for tests that look at no pixels
    std::map<int, std::shared_ptr<const std::vector<Command>>> objects;

    struct {
        bool placed = false, border = true, port = true;
        int x = 0, y = 0, width = 0, height = 0;
    } next; // settings of the next window

    Screen();
    bool isChanged() const { return changedLow <= changedHigh; }
    void noteAllChanged() { changedLow = 0, changedHigh = INT_MAX; }
    Window *find(int number);
    uint32_t *colourMap(PlaneKind kind);
};
Screen &screen(); // call under the lock

// The state of the calling thread. `watched`: calls are recorded into an object or a test's log.
struct Thread {
    int window = 0;
    Shape shape;
    Picking picking;
    int object = 0; // the object that is being recorded
    int calls = 0;  // depth of nested object calls
    std::vector<Command> commands;
    std::vector<std::string> *log = nullptr;
    bool watched = false;
    void (*later)() = nullptr;         // the function given to drawlater
    MeasuredDrawing *extent = nullptr; // measures drawing; null: pixels are drawn
};
Thread &thread();

// Takes the lock, and finds the current window, which may be null. For calls that only change state.
class LockedWindow
{
  public:
    LockedWindow();
    Window *operator->() const { return window; }
    Window &operator*() const { return *window; }
    explicit operator bool() const { return window; }

  protected:
    std::unique_lock<std::mutex> lock;
    Window *window;
};

// For calls that change where or how pixels are written: what was prepared for drawing is marked as stale.
class RestyledWindow : public LockedWindow
{
  public:
    RestyledWindow();
};

// Draws everything that waits, so that its pixels are there: for calls that read or write pixels. Such a call counts as
// changing the whole window, unless it notes the changed rows itself (noteChangedRows).
enum Changes { CHANGES_ALL, TELLS_CHANGES };
class FlushedWindow : public LockedWindow
{
  public:
    explicit FlushedWindow(Changes changes = CHANGES_ALL);
};
void noteChangedRows(const Window &window, int low, int high);

std::unique_lock<std::mutex> lockScreen(); // for calls that need no current window

void wrongUse(const char *what); // reports each misuse once; works with or without the lock

// The position of a window on the screen. Returns false if the window or a parent is hidden or not on the screen.
bool screenPosition(const Window &window, int &x, int &y);
Window *windowAt(int x, int y); // the topmost visible window there; null: none

// One of the display rows that make up a screen row, and the display pixels across each screen pixel. By default the
// screen row itself
struct FineRow {
    int detail = 1, number = 0;
};

// Finds the visible pixels of a row
void compose(const Window &window, int y, int left, int count, uint32_t *row, FineRow fine = {});
void composeScreen(int y, uint32_t *row, FineRow fine = {});
bool isFine(int y); // whether the display rows of this screen row may differ
inline constexpr int TITLE_HEIGHT = 20;

} // namespace gl
