/*
 * Turns a scene text into calls of a TracedPicture: begin for a view, draw for visible polygons
 * and surface nets, and end with the frame's counts. SceneReader descends from statements to their
 * parts, looking one word ahead to choose its way. Words that the picture doesn't need are still
 * read and checked, then dropped. Names gathered in maps and sets let later parts be checked
 * against earlier ones; they last for the text, a frame, an object or a group. The code after a
 * call of refuse relies on the exception, as it uses the checked value without another test.
 */
#pragma once

#include <fcntl.h>
#include <math.h>
#include <stdio.h>

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "samples/scene_text_words.h"

// Reads scenes for the external ray tracer strictly: statements must be in order, names defined before they are used,
// parameters declared by their shader, and counts correct. Commands and code in the text are never run. The first error
// is thrown with its line.

struct TracedView {
    struct Output {
        std::string type, file;
    };
    std::vector<Output> outputs;
    int width = 0, height = 0;
    int window[4] = {}; // left, bottom, right, top; empty: the whole picture
    double focal = 0;   // 0: parallel rays
    double aperture = 0, aspect = 0, near = 0;
};

using Polygon = std::vector<std::vector<VN_Vector>>; // outline and holes, in camera space

// Receives what the reader finds. The view and the polygons passed here are locals or temporaries
// of the reader, so an implementation must copy what it wants to keep after the call.
class TracedPicture
{
  public:
    virtual ~TracedPicture() = default;
    virtual void begin(const TracedView &view) = 0;
    virtual void draw(const Polygon &polygon, VN_Vector colour) = 0;
    // nbPolygons also counts polygons of invisible objects, and a square of a surface net counts
    // once though it is drawn as two triangles. It can therefore differ from the number of draw
    // calls.
    virtual void end(int frame, int nbObjects, int64_t nbPolygons) = 0;
};

class SceneReader
{
  public:
    // The picture is only borrowed and must outlive the reader. `words` starts at the main text
    // and points elsewhere while an included file is read.
    SceneReader(int descriptor, const std::string &name, TracedPicture *to)
        : source(descriptor, name), words(&source), picture(to)
    {
    }

    void read()
    {
        while (words->peek().kind != Word::END)
            readStatement();
        if (isInFrame)
            words->refuse("the text ends within a frame");
    }

  private:
    // ---- Words

    void expect(const char *expected)
    {
        if (!words->peek().is(expected))
            words->refuse(std::string("'") + expected + "' is missing before '" + words->peek().text + "'");
        words->next();
    }

    bool take(const char *expected)
    {
        // Moves on only if the word matches, so callers can try optional words one after another
        // without losing any.
        const bool found = words->peek().is(expected);
        if (found)
            words->next();
        return found;
    }

    std::string text()
    {
        if (words->peek().kind != Word::TEXT)
            words->refuse("a text in quotes is missing before '" + words->peek().text + "'");
        return words->next().text;
    }

    std::string name()
    {
        if (words->peek().kind != Word::NAME)
            words->refuse("a name is missing before '" + words->peek().text + "'");
        return words->next().text;
    }

    double number()
    {
        // Infinite values and NaN are refused here, so later comparisons and conversions needn't
        // deal with them.
        if (!words->peek().isNumber() || !std::isfinite(words->peek().number))
            words->refuse("a number is missing before '" + words->peek().text + "'");
        return words->next().number;
    }

    int integer()
    {
        if (words->peek().kind != Word::INTEGER)
            words->refuse("a whole number is missing before '" + words->peek().text + "'");
        return int(words->next().number);
    }

    void numbers(int count)
    {
        // The values are dropped, but each must still be a valid number.
        while (count-- > 0)
            number();
    }

    void onOrOff()
    {
        if (!take("on"))
            expect("off");
    }

    template <typename Set> void mustKnow(const Set &known, const std::string &key, const char *what)
    {
        if (!known.count(key))
            words->refuse(std::string(what) + " '" + key + "' isn't defined");
    }

    // ---- Parameters of shaders

    struct Type {
        std::string kind;
        bool isArray = false;
        std::map<std::string, Type> members;
    };

    Type readType()
    {
        Type type;
        type.isArray = take("array");
        type.kind = name();
        // Kinds such as "color texture" are two words in the text and are joined before the check.
        // That refuses pairs missing from the list, such as "string texture".
        if (words->peek().is("texture"))
            type.kind += " " + words->next().text;
        static const std::set<std::string> kinds = {
            "boolean", "integer",       "scalar",         "string",         "color", "vector", "transform",
            "light",   "color texture", "scalar texture", "vector texture", "struct"};
        mustKnow(kinds, type.kind, "the type");
        return type;
    }

    void readMembers(std::map<std::string, Type> *members, const char *close)
    {
        // Testing for the closing sign at the top allows an empty list, and also a comma just
        // before the closing sign.
        while (!take(close)) {
            Type type = readType();
            const std::string key = text();
            if (type.kind == "struct") {
                expect("{");
                // The members must be complete before the type is put into the map, since emplace
                // stores a copy.
                readMembers(&type.members, "}");
            }
            if (!members->emplace(key, type).second)
                words->refuse("the parameter '" + key + "' is declared twice");
            if (!words->peek().is(close))
                expect(",");
        }
    }

    void readDeclaration()
    {
        const std::string shader = text();
        expect("(");
        std::map<std::string, Type> members;
        readMembers(&members, ")");
        // Shaders are kept for the whole text, not for one frame, so a second declaration is
        // refused even in a later frame.
        if (!shaders.emplace(shader, std::move(members)).second)
            words->refuse("the shader '" + shader + "' is declared twice");
    }

    // The parts of a material that are used for pictures and checks
    struct Material {
        VN_Vector colour = {0.7f, 0.7f, 0.7f};
        // This is the highest value of a "space" parameter plus one: spaces 0 and 2 require 3,
        // even if 1 isn't used.
        int nbSpaces = 0; // texture spaces that corners must have
    };

    void readValue(const std::string &key, const Type &type, Material *material)
    {
        if (type.isArray) {
            // The elements are read as the same type without the array mark, under the same key,
            // so an array of "space" values also counts. At least one element is needed: "[ ]" is
            // refused.
            Type one = type;
            one.isArray = false;
            expect("[");
            do
                readValue(key, one, material);
            while (take(","));
            expect("]");
        } else if (type.kind == "struct") {
            expect("{");
            readValues(type.members, "}", material);
        } else if (type.kind == "boolean") {
            onOrOff();
        } else if (type.kind == "integer") {
            const int value = integer();
            if (key == "space")
                material->nbSpaces = std::max(material->nbSpaces, value + 1);
        } else if (type.kind == "string") {
            text();
        } else if (type.kind == "light") {
            mustKnow(lights, text(), "the light");
        } else if (type.kind.ends_with("texture")) {
            // Textures can be defined by a bare or a quoted name, so a reference may have either
            // form too.
            mustKnow(textures, words->peek().kind == Word::NAME ? name() : text(), "the texture");
        } else if (type.kind == "transform") {
            numbers(16);
        } else if (type.kind == "scalar") {
            number();
        } else {
            // The braces matter: they guarantee that the three calls run from left to right, which
            // the arguments of a function call would not.
            const VN_Vector value = {float(number()), float(number()), float(number())};
            // A colour may have a fourth number, which is dropped. A vector may not, so there a
            // fourth number is refused by whoever reads the next word.
            if (type.kind == "color" && words->peek().isNumber())
                number();
            if (key == "diffuse")
                material->colour = value;
        }
    }

    void readValues(const std::map<std::string, Type> &members, const char *close, Material *material)
    {
        // Catches parameters given twice. Parameters that are left out aren't an error; a material
        // then keeps its defaults, such as the grey colour.
        std::set<std::string> given;
        while (!take(close)) {
            const std::string key = text();
            const auto member = members.find(key);
            if (member == members.end())
                words->refuse("the shader has no parameter '" + key + "'");
            if (!given.insert(key).second)
                words->refuse("the parameter '" + key + "' is given twice");
            readValue(key, member->second, material);
            if (!words->peek().is(close))
                expect(",");
        }
    }

    void readShader(const std::string &shader, Material *material = nullptr)
    {
        mustKnow(shaders, shader, "the shader");
        Material ignored;
        expect("(");
        // Because of the check above, the brackets find an existing entry and don't add an empty
        // shader. Without a material, the colour and spaces go to `ignored`.
        readValues(shaders[shader], ")", material ? material : &ignored);
    }

    // ---- Statements

    void include()
    {
        const std::string file = words->peek().kind == Word::TEXT ? text() : name();
        const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
        if (descriptor < 0)
            words->refuse("the file " + file + " can't be read");
        // From here all methods read from the included file, while the frame, its stage and all
        // known names carry on. A file can therefore hold just a part of a frame. Each nested call
        // keeps its own `before`, so files can include others.
        SceneWords included(descriptor, file), *const before = std::exchange(words, &included);
        while (words->peek().kind != Word::END)
            readStatement();
        // Must happen before `included` goes out of scope, as `words` points to it.
        words = before;
        close(descriptor);
    }

    // Statements of a frame must be in this order, as later ones refer to earlier ones.
    void enter(int newStage)
    {
        if (!isInFrame)
            words->refuse("this belongs into a frame");
        // The stages are 0 for textures and lights, 1 for the view, 2 for materials and 3 for
        // objects. An equal stage is fine, so several lights can follow each other, but a light
        // after an object is refused as 0 < 3.
        if (newStage < stage)
            words->refuse("this comes too late in its frame");
        stage = newStage;
    }

    void readStatement()
    {
        const std::string keyword = name();
        if (keyword == "verbose") {
            onOrOff();
        } else if (keyword == "$include") {
            include();
        } else if (keyword == "declare") {
            readDeclaration();
        } else if (keyword == "code" || keyword == "link" || keyword == "system") {
            text();
        } else if (keyword == "local") {
            expect("color");
            readTexture();
        } else if (keyword == "color") {
            readTexture();
        } else if (keyword == "frame") {
            if (isInFrame)
                words->refuse("a frame within another");
            frame = integer();
            number();
            isInFrame = true;
            stage = 0;
            nbObjects = 0;
            nbPolygons = 0;
        } else if (keyword == "light") {
            enter(0);
            readLight();
        } else if (keyword == "view") {
            enter(1);
            // Raising the stage past 1 makes a second view fail in enter, while materials can
            // still follow.
            stage = 2; // only one view
            readView();
        } else if (keyword == "material") {
            enter(2);
            readMaterial();
        } else if (keyword == "object") {
            enter(3);
            readObject();
        } else if (keyword == "end") {
            expect("frame");
            if (!isInFrame || stage < 2)
                words->refuse("the end of a frame without a view");
            picture->end(frame, nbObjects, nbPolygons);
            isInFrame = false;
            // These names belong to one frame, so the next one can define them again. Shaders and
            // textures stay known.
            lights.clear();
            materials.clear();
            objects.clear();
        } else {
            words->refuse("no statement begins with '" + keyword + "'");
        }
    }

    void readTexture()
    {
        // Outside a frame textures can be defined at any point; within one they must come before
        // the view.
        if (isInFrame)
            enter(0);
        expect("texture");
        const std::string key = words->peek().kind == Word::NAME ? name() : text();
        const std::string fileOrShader = text();
        // Only the parenthesis tells a shader from a picture file. The file's name is neither
        // opened nor checked.
        if (words->peek().is("("))
            readShader(fileOrShader);
        // Added last, so a texture's own shader can't refer to it unless the name was known
        // before. Unlike lights and materials, a texture may be defined again.
        textures.insert(key);
    }

    void readLight()
    {
        const std::string key = text();
        readShader(text());
        // A light may have an area: the shape's numbers, 6, 1 or 4 of them, are followed by two
        // whole numbers. Without a shape, the loop takes nothing.
        for (const auto &[shape, count] : {std::pair("rectangle", 6), std::pair("sphere", 1), std::pair("disc", 4)})
            if (take(shape)) {
                numbers(count);
                integer();
                integer();
            }
        const std::string keyword = name();
        if (keyword != "origin" && keyword != "direction")
            words->refuse("a light has an origin or a direction, and no '" + keyword + "'");
        numbers(3);
        expect("end");
        expect("light");
        if (!lights.insert(key).second)
            words->refuse("the light '" + key + "' is defined twice");
    }

    void readMaterial()
    {
        const std::string key = text();
        take("opaque");
        Material material;
        readShader(text(), &material);
        // Each of these shaders is optional, but they must come in this order. Only displace gets
        // the material, so its "space" values add to what corners must have; values of the others
        // are ignored.
        for (const char *keyword : {"displace", "shadow", "volume", "environment"})
            if (take(keyword))
                readShader(text(), strcmp(keyword, "displace") == 0 ? &material : nullptr);
        expect("end");
        expect("material");
        if (!materials.emplace(key, material).second)
            words->refuse("the material '" + key + "' is defined twice");
    }

    // ---- The view

    void readView()
    {
        // n number, i integer, b on or off, w word
        static const std::map<std::string, const char *> settings = {
            {"shutter", "n"},           {"acceleration ray classification", ""},
            {"subdivision", "ii"},      {"acceleration spatial subdivision", ""},
            {"subdivision memory", "i"}, {"max size", "i"},
            {"max depth", "i"},         {"max samples", "i"},
            {"min samples", "i"},       {"samples", "i"},
            {"filter", "wnn"},          {"recursive", "b"},
            {"adaptive", "b"},          {"gamma", "n"},
            {"contrast", "nnn"},        {"trace depth", "ii"},
            {"trace", "b"},             {"face", "w"},
            {"shadow", "b"},            {"desaturate", "b"},
            {"dither", "b"},            {"contour", "b"},
            {"contour line width", "n"}, {"contour depth", "n"},
            {"transform", "nnnnnnnnnnnnnnnn"}};
        TracedView view;
        while (!take("end")) {
            std::string setting = name();
            if (readShape(setting, &view))
                continue;

            // Setting names can have several words: takes the longest name that matches.
            const auto goesOn = [&] {
                const std::string longer = setting + " " + words->peek().text;
                // Names with a common beginning are neighbours in the map, so the first one not
                // below `longer` is enough to test. After "trace", the word "depth" finds "trace
                // depth"; the word "on" leads to "transform", which doesn't match, and is left as
                // the value.
                const auto next = settings.lower_bound(longer);
                return words->peek().kind == Word::NAME && next != settings.end() && next->first.starts_with(longer);
            };
            while (goesOn())
                setting += " " + words->next().text;
            // Needed although each step matched: "contour line" is the beginning of a name but no
            // setting by itself.
            mustKnow(settings, setting, "the setting");
            // One letter stands for one value, so "filter" takes a word and two numbers. The
            // values are only checked.
            for (const char *value = settings.at(setting); *value; ++value)
                *value == 'n' ? void(number()) : *value == 'i' ? void(integer()) : *value == 'b' ? onOrOff() : void(name());
        }
        expect("view");
        // Runs before begin, so the picture gets a positive size, aperture and aspect and at least
        // one output. Outputs that go to a shader aren't in the list and don't count.
        if (view.width < 1 || view.height < 1 || !(view.aperture > 0) || !(view.aspect > 0) || view.outputs.empty())
            words->refuse("the view lacks its size or its output");
        picture->begin(view);
    }

    bool readShape(const std::string &setting, TracedView *view)
    {
        // Handles the settings that are stored or have a form of their own. If it returns false,
        // no word has been taken, and readView looks the name up in its table.
        if (setting == "output") {
            readOutput(view);
        } else if (setting == "lens" || setting == "volume") {
            readShader(text());
        } else if (setting == "focal") {
            view->focal = take("infinity") ? 0 : number();
        } else if (setting == "aperture") {
            view->aperture = number();
        } else if (setting == "aspect") {
            view->aspect = number();
        } else if (setting == "resolution") {
            view->width = integer();
            view->height = integer();
        } else if (setting == "window") {
            for (int &edge : view->window)
                edge = integer();
        } else if (setting == "clip") {
            // Only the near distance is kept; the far one is read and dropped.
            view->near = number();
            number();
        } else {
            return false;
        }
        return true;
    }

    // Either a type and a file, or the channels for a shader and the shader
    void readOutput(TracedView *view)
    {
        const std::string type = text();
        std::string last = text();
        // Both forms begin alike, so the last text is held until the next word shows whether it is
        // a file or a shader.
        while (words->peek().kind == Word::TEXT)
            last = text();
        if (words->peek().is("("))
            readShader(last);
        else
            view->outputs.push_back({type, last});
    }

    // ---- Objects

    struct Basis {
        bool isRational, isBezier;
        int degree;
    };
    struct Vertex {
        // An index into `vectors`, checked when the vertex is read, so polygons and nets use it
        // without another check.
        int vector;
        int nbTextures;
    };
    // The knots in one direction, and the number of control points that they need
    struct Knots {
        Basis basis;
        std::vector<double> values;

        int64_t nbPoints() const
        {
            // Signed, so that too few knots give zero or less instead of a huge number, and
            // readKnots can refuse them. Degree 3 needs 3 * 2 + 1 = 7 points for 3 Bezier values,
            // and 8 - 3 - 1 = 4 points for 8 B-spline knots.
            const int64_t count = int64_t(values.size());
            return basis.isBezier ? basis.degree * (count - 1) + 1 : count - basis.degree - 1;
        }
    };

    void readObject()
    {
        const std::string key = text();
        if (!objects.insert(key).second)
            words->refuse("the object '" + key + "' is defined twice");
        // An object without this word is checked and counted in full, but not drawn.
        isVisible = take("visible");
        take("shadow");
        take("trace");
        expect("tag");
        integer();
        expect("transform");
        // The matrix is dropped: the vectors are drawn as they stand in the text.
        numbers(16);
        bases.clear();
        while (take("basis")) {
            const std::string basis = name();
            const bool isRational = take("rational"), isBezier = take("bezier");
            if (!isBezier)
                expect("bspline");
            bases[basis] = {isRational, isBezier, integer()};
        }
        expect("group");
        name();
        readGroup();
        expect("end");
        expect("object");
        ++nbObjects;
    }

    size_t readIndex(size_t count, const char *what)
    {
        const int index = integer();
        // Numbers start at 0, so with 4 entries the last valid one is 3, and an empty list refuses
        // every number. The negative case is tested first, as the conversion to size_t would make
        // it huge.
        if (index < 0 || size_t(index) >= count)
            words->refuse("there are " + std::to_string(count) + " " + what + ", and none is number " +
                          std::to_string(index));
        return size_t(index);
    }

    void readGroup()
    {
        // Vertex and vector numbers start again in each group, and a curve can only be used by
        // surfaces of its own group.
        vectors.clear();
        vertices.clear();
        curves.clear();
        while (words->peek().kind == Word::VECTOR || words->peek().isNumber())
            vectors.push_back(words->peek().kind == Word::VECTOR
                                  ? words->next().vector
                                  : VN_Vector{float(number()), float(number()), float(number())});
        while (take("v")) {
            Vertex vertex = {int(readIndex(vectors.size(), "vectors")), 0};
            if (take("n"))
                readIndex(vectors.size(), "vectors");
            // Only the number of "t" entries is kept, for the comparison with the material's
            // spaces. The indices after n, t and m are checked and dropped.
            for (; take("t"); ++vertex.nbTextures)
                readIndex(vectors.size(), "vectors");
            if (take("m"))
                readIndex(vectors.size(), "vectors");
            vertices.push_back(vertex);
        }

        while (!take("end")) {
            const std::string keyword = name();
            if (keyword == "p" || keyword == "cp")
                readPolygon();
            else if (keyword == "curve")
                readCurve();
            else if (keyword == "surface")
                readSurface();
            else
                words->refuse("no part of a group begins with '" + keyword + "'");
        }
        expect("group");
    }

    const Material &material()
    {
        const std::string key = text();
        mustKnow(materials, key, "the material");
        // The reference stays valid while the object is read: map entries don't move, and
        // materials are added or cleared only between objects.
        return materials[key];
    }

    void readPolygon()
    {
        const Material &look = material();
        Polygon polygon;
        // The first round reads the outline, and each "hole" starts another ring, which also needs
        // three corners.
        do {
            polygon.emplace_back();
            while (words->peek().kind == Word::INTEGER) {
                const Vertex &vertex = vertices[readIndex(vertices.size(), "vertices")];
                // With spaces 0 and 1 the material wants 2, so a corner with a single "t" is
                // refused. More than needed is fine.
                if (vertex.nbTextures < look.nbSpaces)
                    words->refuse("a corner has " + std::to_string(vertex.nbTextures) + " coordinates of the " +
                                  std::to_string(look.nbSpaces) + " that its material wants");
                polygon.back().push_back(vectors[size_t(vertex.vector)]);
            }
            if (polygon.back().size() < 3)
                words->refuse("a polygon with less than three corners");
        } while (take("hole"));
        ++nbPolygons;
        if (isVisible)
            picture->draw(polygon, look.colour);
    }

    Knots readKnots(int nbRange)
    {
        const std::string basis = name();
        mustKnow(bases, basis, "the basis");
        numbers(nbRange);
        Knots knots = {bases[basis], {}};
        // Knots must be written as real numbers. The first whole number ends the list, because the
        // point numbers follow directly; a knot written as 1 instead of 1.0 would be taken for a
        // point.
        while (words->peek().kind == Word::REAL)
            knots.values.push_back(number());
        // Equal neighbours are allowed, so knots can be repeated.
        if (!std::is_sorted(knots.values.begin(), knots.values.end()))
            words->refuse("the knots go down");
        if (knots.nbPoints() < 1)
            words->refuse("there are too few knots");
        return knots;
    }

    // Returns the numbers of the vertices.
    std::vector<size_t> readPoints(int64_t count, bool areWeighted)
    {
        std::vector<size_t> points;
        for (int64_t i = 0; i < count; ++i) {
            points.push_back(readIndex(vertices.size(), "vertices"));
            if (areWeighted)
                number();
        }
        // The loop takes exactly the points that the knots need, so another whole number here
        // means that the counts disagree. Too few points fail earlier, in readIndex.
        if (words->peek().kind == Word::INTEGER)
            words->refuse("there are more points than the knots need");
        return points;
    }

    void readCurve()
    {
        curves.insert(name());
        const Knots knots = readKnots(/*nbRange=*/0);
        readPoints(knots.nbPoints(), knots.basis.isRational);
    }

    void readSurface()
    {
        const std::string key = name();
        const Material &look = material();
        const Knots u = readKnots(/*nbRange=*/2), v = readKnots(/*nbRange=*/2);
        // The basis in the u direction alone decides whether weights follow the points. Two cubic
        // directions with 8 knots each need 4 * 4 = 16 points.
        const std::vector<size_t> points = readPoints(u.nbPoints() * v.nbPoints(), u.basis.isRational);

        int nbTextures = 0;
        for (; words->peek().is("texture") || words->peek().is("volume"); ++nbTextures) {
            take("volume");
            expect("texture");
            // A texture has knots and points of its own, so its net can differ in size from the
            // surface's.
            const Knots along = readKnots(/*nbRange=*/0), across = readKnots(/*nbRange=*/0);
            readPoints(along.nbPoints() * across.nbPoints(), /*areWeighted=*/false);
        }
        if (nbTextures < look.nbSpaces)
            words->refuse("the surface has fewer textures than its material wants");
        while (take("trim") || take("hole"))
            while (words->peek().kind == Word::NAME && curves.count(words->peek().text)) {
                name();
                numbers(2);
            }
        while (take("approximate"))
            readApproximation(key);

        drawNet(points, size_t(u.nbPoints()), size_t(v.nbPoints()), look.colour);
    }

    void readApproximation(const std::string &surface)
    {
        const bool isTrim = take("trim");
        if (!isTrim)
            expect("surface");
        const std::string method = name();
        if (method != "parametric" && method != "spatial" && method != "curvature")
            words->refuse("surfaces aren't approximated by '" + method + "'");
        take("view");
        // The spatial method and all trims have one number, the others have two. A pair of whole
        // numbers can follow.
        numbers(method == "spatial" || isTrim ? 1 : 2);
        if (words->peek().kind == Word::INTEGER) {
            integer();
            integer();
        }
        // An approximation ends with the name of its surface, which must be the one just read.
        if (name() != surface)
            words->refuse("the approximation of another surface");
    }

    // Draws a surface as the net of its control points.
    void drawNet(const std::vector<size_t> &points, size_t nU, size_t nV, VN_Vector colour)
    {
        // Points are stored with u running fastest: with nU = 4, the point i = 1, j = 2 is number
        // 2 * 4 + 1 = 9.
        const auto at = [&](size_t i, size_t j) { return vectors[size_t(vertices[points[j * nU + i]].vector)]; };
        // Adding 1 on the left avoids nV - 1, which would wrap round for 0. A net that is one
        // point wide has no squares and draws nothing.
        for (size_t j = 0; j + 1 < nV; ++j)
            for (size_t i = 0; i + 1 < nU; ++i) {
                ++nbPolygons;
                if (!isVisible)
                    continue;
                // Split into two triangles along one diagonal, because the four corners needn't
                // lie in a plane.
                picture->draw({{at(i, j), at(i + 1, j), at(i + 1, j + 1)}}, colour);
                picture->draw({{at(i, j), at(i + 1, j + 1), at(i, j + 1)}}, colour);
            }
    }

    SceneWords source, *words;
    TracedPicture *picture;

    // Shaders and textures last for the whole text, including its included files.
    std::map<std::string, std::map<std::string, Type>> shaders;
    std::set<std::string> textures;

    // State of the current frame
    bool isInFrame = false;
    // `stage` is the latest one reached in the current frame; it only means something while
    // isInFrame is true.
    int frame = 0, stage = 0, nbObjects = 0;
    int64_t nbPolygons = 0;
    std::set<std::string> lights, objects;
    std::map<std::string, Material> materials;

    // State of the current object
    bool isVisible = false;
    std::map<std::string, Basis> bases;
    std::vector<VN_Vector> vectors;
    std::vector<Vertex> vertices;
    std::set<std::string> curves;
};
