// Statements of the scene text about the shaders in use: the files that they are built from, and their parameters.

#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <set>

#include "core/dialog/value_dialog.h"
#include "core/matter/scene_text.h"
#include "core/matter/shader.h"
#include "core/matter/shader/shader_files.h"
#include "core/matter/udf.h"
#include "core/system/text.h"

// ---- Files

static std::string folderOf(const VN_CustomShader *shader)
{
    // A library name that leads to no folder falls back to the root for shaders without a library,
    // then to the working directory. The result is empty only if getcwd fails as well, for example
    // because the path doesn't fit into the buffer.
    std::string folder = vn_shaderFolder(shader->library);
    if (folder.empty() && shader->library)
        folder = vn_shaderFolder(nullptr);
    if (!folder.empty())
        return folder;

    char here[4096];
    return getcwd(here, sizeof here) ? here : "";
}

// Calls visit(shader, parameter) for each part that a shader, or all active shaders, are built
// from. Parts that several shaders share are passed only once.
template <typename Visit>
static void forEachBuild(VN_CustomShader *only, int kind, const Visit &visit)
{
    // The key includes the library, because the same file name in two libraries means two files. A
    // null library counts as "". Words for the compiler are compared the same way, so one flag can
    // still arrive once from each library.
    std::set<std::pair<std::string, std::string>> seen;
    // Shaders come in the order of their creation and their parts in file order. The list of parts
    // is filled when the description is read, so a shader that wasn't read yet contributes
    // nothing.
    for (VN_CustomShader *shader : only ? std::vector{only} : vn_activeShaders())
        for (const vn_ShaderBuild &build : shader->builds)
            if (build.kind == kind && !build.parameter.empty() &&
                seen.emplace(shader->library ? shader->library : "", build.parameter).second)
                visit(shader, build.parameter);
}

template <typename PathOf>
static bool writeFiles(VN_CustomShader *only, int kind, const char *title, const char *word,
                       const PathOf &pathOf)
{
    VN_mrpipeFPRINTF("\n\n#---- Generation of '%s' statements\n", title);

    bool isComplete = true;
    forEachBuild(only, kind, [&](const VN_CustomShader *shader, const std::string &file) {
        const std::string folder = folderOf(shader);
        // Only a missing folder makes the result 0. A file that is refused below, or for which
        // pathOf returns an empty path, is left out and the others are still written.
        isComplete = isComplete && !folder.empty();
        if (folder.empty() || !vn_isInsideLibrary(file)) {
            vn_cusTrace("\tNo part of a shader library: [%s]\n", file.c_str());
            return;
        }
        const std::string path = pathOf(folder, file);
        if (!path.empty())
            VN_mrpipeFPRINTF("%s %s\n", word, vn_sceneQuoted(path).c_str());
    });
    return isComplete;
}

int VN_shaderGenerateCodes(VN_CustomShader *shader)
{
    // With the folder "/s", the file "glow.c" becomes the line for "/s/src/glow.c". The path isn't
    // looked up on disk, unlike those of the link statements.
    return writeFiles(
        shader, VN_SHTOKEN_CODE, "CODE", "code",
        [](const std::string &folder, const std::string &file) { return folder + "/src/" + file; });
}

// Descriptions from other systems have other suffixes for libraries and object files.
static std::string withLocalSuffix(const std::string &path)
{
    static constexpr const char *suffixes[][2] = {{".dll", ".so"}, {".lib", ".a"}, {".obj", ".o"}};
    // The last dot may belong to a folder, as in "/s.1/obj/glow". Then the rest, ".1/obj/glow",
    // equals no suffix and the path stays as it is. Case is ignored, so "glow.DLL" becomes
    // "glow.so".
    const size_t dot = path.rfind('.');
    if (dot != path.npos)
        for (const auto &[there, here] : suffixes)
            if (strcasecmp(path.c_str() + dot, there) == 0)
                return path.substr(0, dot) + here;
    return path;
}

// Looks for the file under its given name, then with the suffix of this system.
static std::string findBuilt(const std::string &folder, const std::string &file)
{
    // The first readable path wins. For "glow.dll" in "/s" the order is /s/obj/glow.dll,
    // /s/obj/glow.so, /s/lib/glow.dll, /s/lib/glow.so. A name without a foreign suffix is just
    // tried twice in each folder.
    for (const char *subfolder : {"/obj/", "/lib/"})
        for (const std::string &path :
             {folder + subfolder + file, withLocalSuffix(folder + subfolder + file)})
            if (access(path.c_str(), R_OK) == 0)
                return path;

    // The message names only the last folder tried. The empty result makes writeFiles leave out
    // the statement.
    fprintf(stderr, "VN_shaderGenerateLinks: cannot find :[%s/lib/%s]\n", folder.c_str(), file.c_str());
    return "";
}

int VN_shaderGenerateLinks(VN_CustomShader *shader)
{
    return writeFiles(shader, VN_SHTOKEN_LINK, "LINK", "link", findBuilt);
}

int VN_shaderGenerateIncludes(FILE *stream)
{
    // Writes to the caller's stream and not through VN_mrpipeFPRINTF, so the state of that stream
    // is checked first.
    if (!stream || ferror(stream))
        return 0;

    fputs("\n\n#---- Generation of 'INCLUDE' statements\n", stream);
    return 1;
}

// ---- Words for the compiler and linker

static std::vector<std::string> wordsOf(int kind)
{
    std::vector<std::string> words;
    forEachBuild(/*only=*/nullptr, kind,
                 [&](const VN_CustomShader *, const std::string &word) { words.push_back(word); });
    return words;
}

static bool append(const char *option, const std::vector<std::string> &values, char ***words, int *count)
{
    // Without values the option is left out too, as it would otherwise stand in the list with
    // nothing after it. That counts as success.
    if (values.empty())
        return true;

    // The pointers are borrowed from `option` and `values`. The callers pass lists that end with
    // their return statement, so the merged list must not depend on these addresses afterwards.
    std::vector<char *> optionAndValues = {const_cast<char *>(option)};
    for (const std::string &value : values)
        optionAndValues.push_back(const_cast<char *>(value.c_str()));
    return VN_strListMerge(words, count, optionAndValues.data(), int(optionAndValues.size()));
}

int VN_shaderGenerateCflags(char ***words, int *count)
{
    return append("-c_flags", wordsOf(VN_SHTOKEN_CFLAGS), words, count);
}

int VN_shaderGenerateLDflags(char ***words, int *count)
{
    return append("-ld_flags", wordsOf(VN_SHTOKEN_LDFLAGS), words, count);
}

int VN_shaderGenerateCcomp(char ***words, int *count)
{
    // The same compiler can appear twice if two libraries name it, and that isn't reported. Only a
    // name that differs from the first one is.
    std::vector<std::string> compilers = wordsOf(VN_SHTOKEN_CCOMP);
    for (const std::string &other : compilers)
        if (other != compilers[0])
            fprintf(stderr, "ERROR: Two compiler references given: [%s] [%s]\n", other.c_str(),
                    compilers[0].c_str());
    // The first compiler wins, in the order of the active shaders. An empty list stays empty, so
    // no option is added.
    compilers.resize(std::min<size_t>(compilers.size(), 1));
    return append("-c_compiler", compilers, words, count);
}

// ---- Parameters

// The kind of default parameters for a type of shader, -1: none
static int defaultsOf(int shaderType)
{
    switch (shaderType) {
    case VN_SHADERTYPE_MATERIAL:
        return VN_MIPARM_MATERIAL;
    case VN_SHADERTYPE_LIGHT:
        return VN_MIPARM_LIGHT;
    case VN_SHADERTYPE_CAMERA:
        return VN_MIPARM_LENS;
    case VN_SHADERTYPE_VOLUME:
        return VN_MIPARM_VOLUME;
    case VN_SHADERTYPE_ENVIRON:
        return VN_MIPARM_TEXTURE_LIST;
    case VN_SHADERTYPE_TEXTURE2D:
        return VN_MIPARM_TEXTURE2D;
    case VN_SHADERTYPE_TEXTURE3D:
        return VN_MIPARM_TEXTURE3D;
    }
    // Shaders of other types have no standard block, so their declaration begins with their own
    // parameters even if useDefault is set.
    return -1;
}

// The tracer's type name for simple parameters, else null
static const char *typeWord(int kind)
{
    switch (kind) {
    case VN_SHTOKEN_BOOLEAN:
        return "boolean";
    case VN_SHTOKEN_INTEGER:
        return "integer";
    case VN_SHTOKEN_SCALAR:
        return "scalar";
    case VN_SHTOKEN_STRING:
        return "string";
    case VN_SHTOKEN_VECTOR:
        return "vector";
    case VN_SHTOKEN_COLOR:
    case VN_SHTOKEN_RGBA:
        return "color";
    case VN_SHTOKEN_TRANSFORM:
        return "transform";
    case VN_SHTOKEN_SCALAR_TEXTURE:
        return "scalar texture";
    case VN_SHTOKEN_VECTOR_TEXTURE:
        return "vector texture";
    case VN_SHTOKEN_COLOR_TEXTURE:
    case VN_SHTOKEN_IMAGE_MAP:
    case VN_SHTOKEN_IMAGE_SEQ:
        return "color texture";
    case VN_SHTOKEN_LIGHT:
        return "light";
    }
    // Null leaves the line to the branches of vn_shaderGenerateDeclare. The lines that begin or
    // end abstract structures and default blocks have no branch there and write nothing, while the
    // parameters between them are written like others.
    return nullptr;
}

// Declares the members that a shader gets of each model; `members` names them, as "name.pos.size"
static std::string memberDeclarations(const std::string &members)
{
    static constexpr const char *known[][2] = {
        {"name", "string \t\"name\""},
        {"pos", "vector \t\"pos\""},
        {"size", "vector \t\"size\""},
        {"bound", "vector \t\"bound_min\",\n\t\tvector \t\"bound_max\""},
        {"rot", "transform \t\"rot\""},
        {"transform", "transform \t\"transform\""},
        {"inv_transform", "transform \t\"inv_transform\""},
        {"tag", "integer \t\"tag\""},
    };
    if (members.empty())
        return "string \t \"name\"";

    std::string text;
    // The end of the text closes the last word like a dot. "name.pos" gives the ranges 0 to 4 and
    // 5 to 8; then start is 9, beyond the size of 8, and the loop ends.
    for (size_t start = 0, end; start <= members.size(); start = end + 1) {
        end = std::min(members.find('.', start), members.size());
        // A word that isn't in the table adds nothing, not even a comma, because the comma depends
        // on the text gathered so far.
        for (const auto &[name, declaration] : known)
            if (members.compare(start, end - start, name) == 0)
                text += std::string(text.empty() ? "" : ",\n") + "\t\t" + declaration;
    }
    return text;
}

void vn_shaderGenerateDeclare(VN_CustomShader *shader)
{
    // A comma is written before an item and not after it, so the last one before a closing bracket
    // has none. `needsComma` says whether the former item was complete.
    bool needsComma = false;
    int former = 0;
    for (const vn_ShaderDecl &line : shader->declarations) {
        const std::string name = vn_sceneQuoted(line.name), indent(size_t(line.level) + 1, '\t');
        // After "array" the type follows on the same line.
        const bool continues =
            former == VN_SHTOKEN_ARRAY && (line.kind == VN_SHTOKEN_LIGHT || line.kind == VN_SHTOKEN_MODEL ||
                                           line.kind == VN_SHTOKEN_STRUCT_BEGIN);
        // For "scalar a", "array", "light l" this gives the scalar, then a comma, a new line and
        // "array ", and then "light" directly behind it, since both parts of `start` are empty.
        const std::string start = (needsComma ? ",\n" : "") + (continues ? "" : indent);
        const char *word = typeWord(line.kind);
        former = line.kind;

        if (word) {
            VN_mrpipeFPRINTF("%s%s\t%s", start.c_str(), word, name.c_str());
            needsComma = true;
        } else if (line.kind == VN_SHTOKEN_DECLARE) {
            // The standard parameters are printed only if the header of the description asks for
            // them and the chapter has a type with such a block.
            const int defaults = shader->useDefault ? defaultsOf(VN_shaderGetType(shader)) : -1;
            VN_mrpipeFPRINTF("declare %s (\n", name.c_str());
            if (defaults >= 0)
                VN_mentalPrintDefaultDeclare(VN_miDefParmType(defaults));
            // If the standard block was printed, the first parameter of the shader needs a comma
            // before it. Otherwise it follows the opening bracket directly.
            needsComma = defaults >= 0;
        } else if (line.kind == VN_SHTOKEN_MODEL) {
            VN_mrpipeFPRINTF("%sstruct %s\n\t{\n%s\n\t}", start.c_str(), name.c_str(),
                             memberDeclarations(line.second).c_str());
            needsComma = true;
        } else if (line.kind == VN_SHTOKEN_ARRAY || line.kind == VN_SHTOKEN_STRUCT_BEGIN) {
            // The composed text is a temporary that lives until the call has returned, so its
            // c_str() may be passed here.
            VN_mrpipeFPRINTF("%s%s", start.c_str(),
                             line.kind == VN_SHTOKEN_ARRAY ? "array " : ("struct\t" + name + " {\n").c_str());
            // Both leave something open: an array waits for its type and a structure for its first
            // member, so no comma may come next.
            needsComma = false;
        } else if (line.kind == VN_SHTOKEN_STRUCT_END) {
            // The last line of a structure has the level of its surroundings, so the bracket is
            // indented like the neighbours of the structure. A comma has to follow before the next
            // item.
            VN_mrpipeFPRINTF("%s}", indent.c_str());
            needsComma = true;
        }
    }
    VN_mrpipeFPRINTF("\t\t)\n\n");
}

int VN_shaderGenerateDeclares()
{
    // Active shaders have had their file read, as VN_shaderSetActive refuses the others, so their
    // declarations are there.
    VN_mrpipeFPRINTF("\n\n#---- Generation of 'DECLARE' statements\n");
    for (VN_CustomShader *shader : vn_activeShaders())
        vn_shaderGenerateDeclare(shader);
    return 1;
}
