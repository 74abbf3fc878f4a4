/*
 * Parses Wavefront text and its material libraries into a WavefrontFile. Reader takes the text
 * line by line and passes each statement to a method for its kind. Statements with corners share
 * `cornerList`, and elementFor decides whether they continue the last element or begin another. An
 * element joins its groups when it is finished, so recordGroups has to run before the groups
 * change or a new element is added. Materials are copied from the library when a statement first
 * uses them. Objects are sorted out and materials renamed after the last line, since both steps
 * need the complete lists.
 */
#include "core/database/foreign_model/wavefront_file.h"

#include <ctype.h>
#include <errno.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/words.h"
#include "core/geometry/spline.h"
#include "core/matter/material.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/status.h"

// --- material libraries

static bool readColour(Words &words, VN_RGBA *colour)
{
    // Stops at the first missing number, when the colours before it are already written.
    // setMaterial therefore reads into a copy.
    return words.readNumber(&colour->red) && words.readNumber(&colour->green) &&
           words.readNumber(&colour->blue);
}

static int shadingOf(int illumination, const std::string &name)
{
    // These two models get a warning and then PHONG, like every value other than 0 and 1.
    constexpr int fresnelReflection = 5, fresnelRefraction = 7;
    if (illumination == fresnelReflection || illumination == fresnelRefraction)
        vn_printMessage(VN_SEVERITY_WARNING, "Incompatible shading models : '%s'. PHONG is used.",
                        name.c_str());

    return illumination == 0   ? VN_SHADING_CONSTANT
           : illumination == 1 ? VN_SHADING_LAMBERT
                               : VN_SHADING_PHONG;
}

// Tells the user which picture is left out. Options come before the name of the picture, and each begins with "-".
static void tellPicture(std::string_view line, const std::string &material)
{
    line = line.substr(0, line.find_first_of("\r\n"));
    // With options, the last word is the picture: "-s 1 1 1 wood.png" gives "wood.png". Without
    // them the whole text counts, so "old wood.png" keeps its blank.
    if (line.starts_with('-') || line.rfind(" -") != line.npos) // an option has up to three values
        line.remove_prefix(line.rfind(' ') + 1);
    line.remove_prefix(std::min(line.size(), line.find_first_not_of(" \t")));
    vn_printMessage(VN_SEVERITY_WARNING, "The picture %s of the material %s is left out.",
                    std::string(line).c_str(), material.c_str());
}

static std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && Words::isSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && Words::isSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

static std::string_view firstWord(std::string_view text)
{
    return Words(text).next();
}

// Some editors write a byte order mark before the first line.
static std::string_view withoutByteOrderMark(std::string_view text)
{
    constexpr std::string_view mark = "\xef\xbb\xbf";
    return text.starts_with(mark) ? text.substr(mark.size()) : text;
}

static bool namesPicture(std::string_view word)
{
    constexpr std::string_view others[] = {"bump", "disp", "decal", "refl", "norm"};
    return word.starts_with("map_") || std::ranges::find(others, word) != std::end(others);
}

// False: the statement has too few values, and the material is unchanged.
static bool setMaterial(WavefrontMaterial *material, std::string_view keyword, Words values)
{
    // A colour is replaced as a whole or not at all, so "Kd 1 0" doesn't leave a mixture of new
    // and old values.
    VN_RGBA *const colour = keyword == "Ka"   ? &material->ambient
                            : keyword == "Kd" ? &material->diffuse
                            : keyword == "Ks" ? &material->specular
                                              : nullptr;
    if (colour) {
        VN_RGBA read = *colour;
        const bool isWhole = readColour(values, &read);
        *colour = isWhole ? read : *colour;
        return isWhole;
    }
    if (keyword == "Ns" || keyword == "Ni")
        return values.readNumber(keyword == "Ns" ? &material->exponent : &material->refraction);
    if (keyword == "illum") {
        int illumination;
        const bool isWhole = values.readNumber(&illumination);
        if (isWhole)
            material->shadingModel = shadingOf(illumination, material->name);
        return isWhole;
    }
    if (VN_RGBA light; keyword == "Ke" && readColour(values, &light))
        material->glows = light.red > 0 || light.green > 0 || light.blue > 0;
    else if (float value; (keyword == "d" || keyword == "Tr") && values.readNumber(&value))
        material->isTransparent = keyword == "d" ? value < 1 : value > 0;
    else if (namesPicture(keyword))
        tellPicture(values.rest, material->name);
    return true;
}

static float linearToSrgb(float light)
{
    // The usual sRGB curve, with a straight part near black. A linear 0.5 becomes about 0.735.
    return light <= 0.0031308f ? 12.92f * light : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}

// Adds a library in front of the others, so that its materials are found first.
static void readLibrary(const std::string &text, const char *path, std::vector<WavefrontMaterial> *library)
{
    const __VN_Material &defaults = VN_defaultMaterial;
    std::vector<WavefrontMaterial> materials;
    // A "newmtl" without a name also leads here. Otherwise the settings after it would overwrite
    // the material before.
    WavefrontMaterial nameless; // gets settings that come before the first material
    bool isNameless = true;
    std::string_view rest = withoutByteOrderMark(text);
    const bool isLinear = rest.starts_with("# Blender"); // its colours are linear, others use sRGB
    for (int number = 1; !rest.empty(); ++number) {
        // The last line may lack its line break. Then find() gives npos, and the smaller values
        // here and below keep the view within the text.
        const size_t end = std::min(rest.size(), rest.find('\n'));
        // `line` is trimmed and so begins with its keyword, which is why the size of the keyword
        // is enough to find the value.
        const std::string_view line = trimmed(rest.substr(0, end)), keyword = firstWord(line),
                               value = trimmed(line.substr(keyword.size()));
        rest.remove_prefix(std::min(rest.size(), end + 1));

        bool isWhole = true;
        if (keyword == "newmtl") {
            isWhole = !value.empty();
            isNameless = !isWhole;
            if (isWhole)
                materials.push_back({std::string(value), defaults.shadingModel, defaults.ambient,
                                     defaults.diffuse, defaults.specular, defaults.exponent,
                                     defaults.refraction});
        } else {
            isWhole = setMaterial(isNameless ? &nameless : &materials.back(), keyword, Words(value));
        }
        if (!isWhole)
            vn_printMessage(VN_SEVERITY_WARNING, "%s: line %d is skipped: \"%s\"", path, number,
                            std::string(line).c_str());
    }

    // Runs after the last line, because the settings of a material may come in any order and these
    // corrections compare several of them.
    for (WavefrontMaterial &material : materials) {
        // An exponent of 0 would spread the highlight everywhere. It stands for a dull material, which gets no
        // highlight.
        if (material.exponent <= 0) {
            material.specular = {};
            material.exponent = defaults.exponent;
        }
        if (isLinear)
            for (float *colour : {&material.diffuse.red, &material.diffuse.green, &material.diffuse.blue})
                *colour = linearToSrgb(*colour);
        // A widespread exporter writes white or the metallic value as ambient colour. Both would be much too bright.
        const VN_RGBA &ambient = material.ambient;
        // `ambient` refers to the material itself and the diffuse colour is already converted, so
        // the copy is in sRGB too. A linear ambient colour needs no conversion of its own, since
        // it is always replaced.
        if (isLinear || (ambient.red == 1 && ambient.green == 1 && ambient.blue == 1))
            material.ambient = material.diffuse;
    }
    // findMaterial takes the first match, so with this order a library that is read later wins
    // over earlier ones. Within one library the first material of a name wins.
    library->insert(library->begin(), materials.begin(), materials.end());
}

// Materials whose names only differ after the longest length, or in characters that elements can't have, get a number.
static void nameMaterials(std::vector<WavefrontMaterial> *materials)
{
    // The name field needs one byte for its terminator.
    constexpr size_t limit = sizeof __VN_Material::name - 1;
    std::unordered_set<std::string> taken;
    for (WavefrontMaterial &material : *materials) {
        const std::string fullName = vn_foreignElementName(material.name.c_str(), "material");
        std::string name = fullName.substr(0, limit);
        // Tries "_2", "_3" and so on until a name is free. The ending replaces the last characters
        // of a name that is too long instead of being cut off itself: with a limit of 8, a second
        // "Concrete" becomes "Concre_2".
        for (int number = 2; !taken.insert(name).second; ++number) {
            const std::string ending = "_" + std::to_string(number);
            name = fullName.substr(0, limit - ending.size()) + ending;
        }
        material.name = name;
    }
}

static void tellLeftOut(const std::vector<WavefrontMaterial> &materials)
{
    // Pointers to members let one loop serve both features. Each feature gets a single message
    // with the names of all its materials.
    const std::pair<const char *, bool WavefrontMaterial::*> features[] = {
        {"transparency", &WavefrontMaterial::isTransparent}, {"glow", &WavefrontMaterial::glows}};
    for (const auto &[what, has] : features) {
        std::string names;
        for (const WavefrontMaterial &material : materials)
            if (material.*has)
                names += (names.empty() ? "" : ", ") + material.name;
        if (!names.empty())
            vn_printMessage(VN_SEVERITY_WARNING, "The %s of materials is left out: %s", what, names.c_str());
    }
}

// --- object files

namespace
{
// Holds the state of one pass over a file. `rest` is a view, so the text must outlive the reader,
// and results go straight into the caller's WavefrontFile, which stays partly filled if read()
// fails.
class Reader
{
  public:
    Reader(std::string_view text, std::string folder, WavefrontFile *file)
        : rest(withoutByteOrderMark(text)), folder(std::move(folder)), file(*file)
    {
    }

    bool read();
    // Open to readWavefrontFile, which puts the usual library here before read() starts.
    std::vector<WavefrontMaterial> library;

  private:
    std::string_view nextLine();
    bool readStatement(std::string_view keyword, std::string_view text);
    void readCorners(std::string_view text); // reads corners into `cornerList`
    int toIndex(std::string_view digits, size_t count, bool *isNumber) const; // isNumber may be null
    // Readable values for the last argument of elementFor.
    enum Sharing : bool { JOINED, ALONE };
    WavefrontElement &elementFor(WavefrontKind kind, bool alone);
    void recordGroups();
    void beginObject(std::string_view name);
    void endObjects();
    const WavefrontMaterial *findMaterial(std::string_view name) const;
    void readFace(std::string_view text);
    void readLine(std::string_view text);
    void readFreeForm(std::string_view keyword, std::string_view text);
    void readPoints(std::string_view text);
    void useMaterial(std::string_view name);
    void useLibraries(std::string_view names);
    bool haveVertices(const char *what) const;

    std::string_view rest;
    std::vector<WavefrontCorner> cornerList; // corners of the current statement
    const std::string folder;
    WavefrontFile &file;
    int lineNumber = 0;
    // Index in `file.materials`; -1 means that no material is set.
    int material = -1;
    std::vector<std::string> names; // current groups
    // Index in `file.groups` for each name from a "g" statement. Objects aren't entered, so an
    // object and a group of the same name stay apart. The indexes hold until endObjects erases
    // groups.
    std::unordered_map<std::string, size_t> groupOf;
    std::unordered_map<std::string, int> smoothing; // indexes of all smoothing groups
    int smoothingGroup = -1;
    int object = -1; // index of its group
    // `groupChanged` is set by "g" and "o" and cleared when the next element starts. The others
    // keep a warning from being repeated for each statement.
    bool groupChanged = false, toldResolution = false, toldColours = false, toldNurbs = false;
    int recorded = 0;                    // number of elements that were added to their groups
    int nbInvalid = 0, firstInvalid = 0; // number of invalid polygons, and the line of the first one
};
} // namespace

std::string_view Reader::nextLine()
{
    size_t end = std::min(rest.size(), rest.find('\n'));
    // A form feed ends a line as well. The search is limited to the part before the line break, so
    // the rest of the text isn't scanned again for each line.
    end = std::min(end, rest.substr(0, end).find('\f'));
    std::string_view line = rest.substr(0, end);
    rest.remove_prefix(std::min(rest.size(), end + 1));
    ++lineNumber;
    if (!line.empty() && line.back() == '\r')
        line.remove_suffix(1);

    return line;
}

// Indexes below 0 count back from the last item.
int Reader::toIndex(std::string_view digits, size_t count, bool *isNumber) const
{
    // from_chars leaves the value alone if it fails, so an empty, unreadable or overflowing index
    // becomes 0, which no item has.
    int value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    if (isNumber)
        *isNumber = error == std::errc();

    // With 8 items, -1 gives 8 and -8 gives 1, while -9 gives 0. Positive indexes are returned as
    // they are, even beyond the count.
    return value < 0 ? int(count) + value + 1 : value;
}

constexpr const char *blanks = " \t";

// Corners have the form vertex, vertex/texture, vertex/texture/normal or vertex//normal, separated by blanks. A
// backslash continues the statement in the next line, and a comment ends it.
void Reader::readCorners(std::string_view text)
{
    cornerList.clear();
    for (;;) {
        text.remove_prefix(std::min(text.size(), text.find_first_not_of(blanks)));
        if (text.starts_with('#'))
            return;
        // A backslash continues the statement if it begins a word. nextLine also moves `rest`, so
        // read() goes on after the continued lines.
        if (!text.empty() && text[0] == '\\' && !rest.empty()) {
            text = nextLine();
            continue;
        }
        size_t length = 0;
        while (length < text.size() && uint8_t(text[length]) > ' ')
            ++length;
        if (length == 0)
            return;

        const std::string_view word = text.substr(0, length);
        // A missing slash is set to the end of the word, and `after` then returns an empty text,
        // which toIndex turns into 0. In "7//3" the slashes are at 1 and 2: the texture is empty
        // and the normal is 3.
        const size_t first = std::min(length, word.find('/')),
                     second = std::min(length, word.find('/', first + 1));
        const auto after = [&](size_t slash, size_t end) {
            return slash < length ? word.substr(slash + 1, end - slash - 1) : std::string_view();
        };
        bool isNumber;
        const int vertex = toIndex(word.substr(0, first), file.vertices.size(), &isNumber);
        // A word that isn't a number still adds a corner with vertex 0, which haveVertices
        // refuses, and it ends the statement.
        cornerList.push_back({isNumber ? vertex : 0,
                              toIndex(after(first, second), file.textures.size(), nullptr),
                              toIndex(after(second, length), file.normals.size(), nullptr)});
        if (!isNumber)
            return;
        text.remove_prefix(length);
    }
}

void Reader::recordGroups()
{
    // At most the last element can be unrecorded, since elementFor calls this before it adds
    // another. With no elements both numbers are 0, and the return comes before back() would touch
    // an empty list.
    const int last = int(file.elements.size());
    if (last == recorded || file.elements.back().kind == WF_NONE)
        return;

    for (const std::string &name : names) {
        const auto [known, isNew] = groupOf.try_emplace(name, file.groups.size());
        if (isNew)
            file.groups.push_back({name, {}});
        std::vector<int> &elements = file.groups[known->second].elements;
        // A name that occurs twice in one "g" statement must not enter the element twice.
        if (elements.empty() || elements.back() != last - 1)
            elements.push_back(last - 1);
    }
    if (object >= 0)
        file.groups[object].elements.push_back(last - 1);
    recorded = last;
}

// Several objects may have the same name. Groups that were named before don't include the new object.
void Reader::beginObject(std::string_view name)
{
    // The last element still belongs to the former object and groups, so it is recorded before
    // they change.
    recordGroups();
    // If an element has started since the last "g", its groups belong to the former object and are
    // dropped. If "g" comes directly before "o", nothing has used its names yet, and they also
    // apply to the new object.
    if (!groupChanged)
        names.clear();
    groupChanged = true;
    // Each "o" adds a group of its own, even for a repeated name. It stays empty if no element
    // follows.
    object = int(file.groups.size());
    file.groups.push_back({std::string(name), {}, true});
}

// If an object contains the whole file, the file gets its name. Other objects become groups, unless a group has the
// same elements.
void Reader::endObjects()
{
    const auto last =
        std::ranges::find_if(file.groups.rbegin(), file.groups.rend(), &WavefrontGroup::isObject);
    if (last == file.groups.rend())
        return;
    // Copied before anything is erased, because erasing makes `last` invalid. This name remains if
    // no object has an element.
    file.object = last->name;
    // From here on the indexes in `groupOf` and `object` no longer fit, so no statement may be
    // read afterwards.
    std::erase_if(file.groups, [](const WavefrontGroup &group) { return group.elements.empty(); });
    if (std::ranges::none_of(file.groups, &WavefrontGroup::isObject))
        return;

    const auto count = std::ranges::count_if(
        file.elements, [](const WavefrontElement &element) { return element.kind != WF_NONE; });
    // An element enters an object once, so equal counts mean that the object holds everything.
    // Such an object gives the file its name and is no longer needed as a group. If none does, the
    // file has no object name.
    const auto match = std::ranges::find_if(file.groups, [count](const WavefrontGroup &group) {
        return group.isObject && std::ssize(group.elements) == count;
    });
    file.object = match == file.groups.end() ? "" : match->name;
    if (match != file.groups.end())
        file.groups.erase(match);

    // Elements are added in rising order, so two groups with the same elements have equal lists.
    std::set<std::vector<int>> named;
    for (const WavefrontGroup &group : file.groups)
        if (!group.isObject)
            named.insert(group.elements);
    std::erase_if(file.groups, [&](const WavefrontGroup &group) {
        return group.isObject && named.contains(group.elements);
    });
}

// The element to which a statement adds its corners. `alone`: each statement has its own element.
WavefrontElement &Reader::elementFor(WavefrontKind kind, bool alone)
{
    if (file.elements.empty())
        file.elements.emplace_back();
    // A new element begins when the kind differs, when groups or object have changed, or when the
    // caller wants one of its own. The finished element is recorded first, because recordGroups
    // looks at the last one. After "g a", two faces and a line, the faces share element 0, which
    // enters "a" when the line opens element 1. Use the returned reference only until the next
    // call.
    const WavefrontKind old = file.elements.back().kind;
    if (old != WF_NONE && (old != kind || groupChanged || alone)) {
        recordGroups();
        file.elements.emplace_back();
    }

    WavefrontElement &current = file.elements.back();
    if (current.kind == WF_NONE) {
        current.kind = kind;
        // The material at the start of the element. A later "usemtl" doesn't split polygons into
        // another element, so each face also stores its own.
        current.material = material;
        groupChanged = false;
    }

    return current;
}

bool Reader::haveVertices(const char *what) const
{
    // Compares with the vertices read so far, so a statement can't refer to vertices that come
    // after it.
    for (const WavefrontCorner &corner : cornerList)
        if (corner.vertex < 1 || size_t(corner.vertex) > file.vertices.size()) {
            vn_printMessage(VN_SEVERITY_ERROR, "vertex #%d not found.%s", corner.vertex, what);
            return false;
        }

    return true;
}

void Reader::readFace(std::string_view text)
{
    readCorners(text);
    WavefrontElement &element = elementFor(WF_POLYGONS, JOINED);
    // Invalid polygons are counted, and read() reports them in one message at the end. The element
    // from the call above exists even if its polygon is dropped.
    if (cornerList.size() < 3) {
        if (nbInvalid++ == 0)
            firstInvalid = lineNumber;
        return;
    }

    // Polygons without a material get that of the polygon before, unless they are the first in their element.
    const int ownMaterial = material >= 0 || element.faces.empty() ? material : element.faces.back().material;
    // A face refers to a range in the shared corners: after a quadrangle, a triangle gets start 4
    // and count 3. The start is the size before the insertion, so the face has to be added first.
    element.faces.push_back(
        {int(element.corners.size()), int(cornerList.size()), ownMaterial, smoothingGroup});
    element.corners.insert(element.corners.end(), cornerList.begin(), cornerList.end());
}

// Lines that share an end are joined.
void Reader::readLine(std::string_view text)
{
    readCorners(text);
    if (cornerList.size() < 2) {
        vn_printMessage(VN_SEVERITY_WARNING, "Line %d invalid. Need at least two nodes.", lineNumber);
        return;
    }
    if (!haveVertices(""))
        return;

    // The chain is that of the last element, so lines are joined with the latest chain and not
    // with earlier ones.
    std::vector<WavefrontCorner> &chain = elementFor(WF_POLYLINE, JOINED).corners;
    const int first = cornerList.front().vertex, last = cornerList.back().vertex;
    if (chain.empty()) {
        chain = cornerList;
    } else if (chain.back().vertex == first || chain.back().vertex == last) {
        if (chain.back().vertex != first)
            std::reverse(cornerList.begin(), cornerList.end());
        chain.insert(chain.end(), cornerList.begin() + 1, cornerList.end());
    } else if (chain.front().vertex == first || chain.front().vertex == last) {
        if (chain.front().vertex != last)
            std::reverse(cornerList.begin(), cornerList.end());
        chain.insert(chain.begin(), cornerList.begin(), cornerList.end() - 1);
    } else {
        elementFor(WF_POLYLINE, ALONE).corners = cornerList;
    }
}

void Reader::readFreeForm(std::string_view keyword, std::string_view text)
{
    const bool isPatch = keyword != "cdc";
    readCorners(text);
    // "cdc" is a curve with 4 or more vertices; the other keywords are patches with exactly 16.
    // The checks come before elementFor, so a bad statement leaves no empty element behind.
    if (isPatch ? cornerList.size() != 16 : cornerList.size() < 4) {
        vn_printMessage(VN_SEVERITY_WARNING,
                        isPatch ? "line %d: Invalid patch. Need 16 vertices."
                                : "line %d: Invalid spline. Need at least 4 vertices.",
                        lineNumber);
        return;
    }
    if (!haveVertices(isPatch ? " Invalid patch." : " Invalid spline."))
        return;

    WavefrontElement &element = elementFor(isPatch ? WF_PATCH : WF_CURVE, ALONE);
    element.basis = keyword == "bzp"   ? VN_SPLINETYPE_BEZIER
                    : keyword == "bsp" ? VN_SPLINETYPE_BSPLINE
                                       : VN_SPLINETYPE_CARDINAL;
    element.corners = cornerList;
}

void Reader::readPoints(std::string_view text)
{
    readCorners(text);
    if (cornerList.empty())
        vn_printMessage(VN_SEVERITY_WARNING, "line %d: No point.", lineNumber);
    else if (haveVertices("")) {
        // Successive "p" statements add to one element until the kind or the groups change.
        std::vector<WavefrontCorner> &points = elementFor(WF_POINTS, JOINED).corners;
        points.insert(points.end(), cornerList.begin(), cornerList.end());
    }
}

// Searches for the whole name and then for its first word, since one of the files may have a comment after it.
const WavefrontMaterial *Reader::findMaterial(std::string_view name) const
{
    const auto find = [this](auto isMeant) {
        const auto material = std::ranges::find_if(library, isMeant, &WavefrontMaterial::name);
        return material == library.end() ? nullptr : &*material;
    };
    // The exact search goes through the whole library first, so that "Red Wood" isn't taken for
    // "Red". In the second search "Steel" finds "Steel # matt" and the reverse. The pointer is
    // valid until another library is added.
    const WavefrontMaterial *exact = find([name](std::string_view known) { return known == name; });
    return exact ? exact : find([name](std::string_view known) {
        return known == firstWord(name) || firstWord(known) == name;
    });
}

void Reader::useMaterial(std::string_view name)
{
    // Reset first, so that every early return leaves the following polygons without a material of
    // their own.
    material = -1;
    if (name.empty() || name == "default_white")
        return;

    const WavefrontMaterial *const known = findMaterial(name);
    if (!known) {
        vn_printMessage(VN_SEVERITY_ERROR, "Material %s not found in material library.%s",
                        std::string(name).c_str(), "Assuming default_white.");
        return;
    }
    // The search relies on the names as the library has them, so nameMaterials must not run before
    // the last statement. The index is taken before push_back, which may invalidate `used`; for a
    // new material it equals the old size, its place after the insertion.
    const auto used = std::ranges::find(file.materials, known->name, &WavefrontMaterial::name);
    material = int(used - file.materials.begin());
    if (used == file.materials.end())
        file.materials.push_back(*known);
}

// Some programs write a folder of another machine, with backslashes. Then the library is searched next to the model.
static bool findLibrary(const std::string &folder, std::string_view name, std::string *path,
                        std::string *text)
{
    *path = VN_diskPath(folder + std::string(name));
    // With "D:\lib\a.mtl" the second attempt is "a.mtl", which has no backslash left and ends the
    // recursion. `path` keeps the last attempt, which the caller names in its message.
    const size_t slash = name.rfind('\\');
    return vn_readLines(*path, text) ||
           (slash != name.npos && findLibrary(folder, name.substr(slash + 1), path, text));
}

void Reader::useLibraries(std::string_view names)
{
    std::string path, text;
    Words words(names);
    // Called for its effect on `rest`, which should begin with the first name.
    words.atEnd();
    const size_t slash = words.rest.rfind('\\');
    const std::string_view folders = words.rest.substr(0, slash == names.npos ? 0 : slash);
    const auto isSame = [](char a, char b) { return tolower(uint8_t(a)) == b; };
    // A blank may be part of a single file name, such as "my colours.mtl", so the whole text is
    // tried first. But in "a\x.mtl b\y.mtl" the part before the last backslash contains ".mtl",
    // which shows that there are several names. The comparison ignores case.
    const bool isOneName = words.rest.find(' ') != names.npos &&
                           std::ranges::search(folders, std::string_view(".mtl"), isSame).empty();
    if (isOneName && findLibrary(folder, words.rest, &path, &text))
        return readLibrary(text, path.c_str(), &library);

    while (!words.atEnd()) {
        // Each library goes in front of those before it, so the last name in the statement takes
        // precedence.
        if (findLibrary(folder, words.next(), &path, &text))
            readLibrary(text, path.c_str(), &library);
        else
            vn_printMessage(VN_SEVERITY_WARNING, "line %d: material file: %s not found.", lineNumber,
                            path.c_str());
    }
}

// False: nothing in the file can be used.
bool Reader::readStatement(std::string_view keyword, std::string_view text)
{
    Words words(text);
    if (keyword == "v" || keyword == "vn") {
        const bool isVertex = keyword == "v";
        VN_Vector value;
        // A bad vertex or normal ends the reading, since leaving it out would shift the indexes of
        // all that follow.
        if (!words.readNumber(&value.x) || !words.readNumber(&value.y) || !words.readNumber(&value.z) ||
            (isVertex && words.isBeyondFloats)) {
            vn_printMessage(VN_SEVERITY_ERROR,
                            isVertex ? "line %d: invalid vertex." : "line %d: invalid normal.", lineNumber);
            return false;
        }
        (isVertex ? file.vertices : file.normals).push_back(value);
        // Three more numbers after the position are a colour. A single fourth number isn't.
        if (VN_Vector colour; isVertex && !toldColours && words.readNumber(&colour.x) &&
                              words.readNumber(&colour.y) && words.readNumber(&colour.z)) {
            vn_printMessage(VN_SEVERITY_WARNING, "The colours of vertices are left out.");
            toldColours = true;
        }
    } else if (keyword == "vt") {
        VN_Fcoor2D position = {};
        // A position with missing numbers is stored as well, so that later texture indexes stay
        // right.
        words.readNumber(&position.x) && words.readNumber(&position.y);
        file.textures.push_back(position);
    } else if (keyword == "f" || keyword == "fo") {
        readFace(text);
    } else if (keyword == "g") {
        // The last element belongs to the former groups, so it is recorded before the names are
        // cleared.
        recordGroups();
        groupChanged = true;
        names.clear();
        while (!words.atEnd())
            names.emplace_back(words.next());
        if (names.empty())
            names.emplace_back("<default>");
    } else if (keyword == "s") {
        const std::string name(words.next());
        if (name.empty()) {
            vn_printMessage(VN_SEVERITY_ERROR, "line %d: invalid smoothing group.", lineNumber);
        } else if (name == "off" || name == "0") {
            smoothingGroup = -1;
        } else {
            // Names get indexes in order of appearance: "5", "2" and "5" give 0, 1 and 0. The size
            // is taken before the insertion, so a new name gets the next free index.
            smoothingGroup = smoothing.try_emplace(name, int(smoothing.size())).first->second;
        }
    } else if (keyword == "mtllib") {
        useLibraries(text);
    } else if (keyword == "usemtl") {
        useMaterial(trimmed(text));
    } else if (keyword == "o") {
        beginObject(trimmed(text));
    } else if (keyword == "l") {
        readLine(text);
    } else if (keyword == "bzp" || keyword == "bsp" || keyword == "cdp" || keyword == "cdc") {
        readFreeForm(keyword, text);
    } else if (keyword == "p") {
        readPoints(text);
    } else if ((keyword == "curv" || keyword == "surf") && !toldNurbs) {
        vn_printMessage(VN_SEVERITY_WARNING, "NURBS curves and surfaces are left out.");
        toldNurbs = true;
    } else if (keyword.starts_with('r') && !toldResolution) { // files have such a statement for each patch
        vn_printMessage(VN_SEVERITY_WARNING, "Skipping resolution line %d: \"%s\" !", lineNumber,
                        std::string(text).c_str());
        VN_pause(2);
        toldResolution = true;
    }

    return true;
}

bool Reader::read()
{
    while (!rest.empty()) {
        vn_throwIfStopped();
        std::string_view text = nextLine();
        text.remove_prefix(std::min(text.size(), text.find_first_not_of(blanks)));
        // Declared outside of the loop below, because `text` refers to it until the statement has
        // been read. The right side of the assignment is complete before the old contents go, so
        // several continued lines can be joined.
        std::string joined; // positions and normals may continue in the next line, like corners
        while (text.starts_with('v') && text.ends_with('\\') && !rest.empty()) {
            text.remove_suffix(1);
            joined = std::string(text) + " " + std::string(nextLine());
            text = joined;
        }
        size_t length = 0;
        // The cast keeps bytes above 127 positive, so that they count as part of a word.
        while (length < text.size() && uint8_t(text[length]) > ' ')
            ++length;
        if (!readStatement(text.substr(0, length), text.substr(length)))
            return false;
    }
    if (nbInvalid)
        vn_printMessage(VN_SEVERITY_WARNING, "line %d%s: invalid polygon. Need at least three nodes.",
                        firstInvalid, vn_andMore(nbInvalid).c_str());
    // No statement follows that would record the last element, and endObjects needs complete
    // groups. Renaming comes next, so that tellLeftOut shows the final names.
    if (!file.elements.empty())
        recordGroups();
    endObjects();
    nameMaterials(&file.materials);
    tellLeftOut(file.materials);

    return true;
}

bool readWavefrontFile(const std::string &path, WavefrontFile *file)
{
    std::string text, libraryText;
    if (!vn_readModelFile(path, VN_MODEL_FILE_WAVEFRONT, &text)) {
        vn_printMessage(VN_SEVERITY_ERROR, "%s : %s.", strerror(errno),
                        vn_withModelSuffix(path, VN_MODEL_FILE_WAVEFRONT).c_str());
        return false;
    }

    // The folder keeps its slash: "a/b/c.obj" gives "a/b/". Without a slash, npos + 1 is 0 and the
    // folder is empty.
    Reader reader(text, path.substr(0, path.rfind('/') + 1), file);
    // Read before the file, so that the libraries which the file names are put in front and win.
    // If this one can't be opened, an error is shown and reading goes on.
    if (const char *usual = getenv("WF_MTL_LIB")) {
        if (vn_readLines(usual, &libraryText))
            readLibrary(libraryText, usual, &reader.library);
        else
            vn_printMessage(VN_SEVERITY_ERROR, "Cannot open default material file: %s.", usual);
    }

    return reader.read();
}
