/*
 * Lets pictures from the host replace those of a scene's textures. An input pairs a texture with
 * the picture that it had in the scene, and its position is the number of its leg in the tool, so
 * both sequences have to stay in step. GetTextures, which init calls, matches saved inputs to the
 * textures and creates the legs. For a frame, SetupTextures writes the pictures of connected legs
 * to a folder and points the textures at them. The saved picture name is the way back when a leg
 * is disconnected or removed.
 */
#include "plugin/texture_inputs.h"

#include <stddef.h>
#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "core/matter/picture_path.h"
#include "core/matter/texture2d_types.h"
#include "core/system/frame_file.h"
#include "platform/hostkit/message.h"
#include "plugin/lumacast.h"
#include "plugin/settings_text.h"
#include "sceneapi/scene.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"

namespace fs = std::filesystem;

// Part of the file names of the pictures written here, so those of two users differ even for the
// same texture and frame.
static const std::string userId = std::to_string(getuid());

LumacastTex::LumacastTex()
{
    const char *chosen = getenv("TMPDIR");
    _outputDir = chosen ? chosen : "/var/tmp";
}

// Has to run before the methods that use the tool or its scene. Both are kept as plain pointers,
// so the tool has to exist as long as they are used.
void LumacastTex::init(Lumacast *tool)
{
    _tool = tool;
    _toolScene = &tool->_scene;
    GetTextures();
}

// Without a slash, rfind returns npos, and npos + 1 is 0, so the whole path is the name.
static std::string fileName(const std::string &path)
{
    return path.substr(path.rfind('/') + 1);
}

static bool asksForInput(const std::string &name, const std::string &picture)
{
    const std::string base = fileName(picture);
    return name.starts_with("pellorleg") || base.starts_with("noIcon") || base.starts_with("NO_NAME");
}

// Returns 0 if the textures, or the names that AddAskedInputs needs, can't be read. The list is
// emptied first, so after a failed query isTexture refuses every index and no outdated element is
// used.
int LumacastTex::GetTextures()
{
    _texElems.clear();
    int count = 0;
    if (QLN_sceneGetNbTexture2D(_toolScene, &count) != 0)
        return 0;

    std::vector<QLN_Elem> elems(std::max(count, 0));
    if (!elems.empty() && QLN_sceneGetTexture2D(_toolScene, count, elems.data()) != 0)
        return 0;
    _texElems = std::move(elems);
    _animations.assign(_texElems.size(), VN_T2D_STILL);
    for (size_t texture = 0; texture < _texElems.size(); texture++)
        QLN_texture2DGetAnim(_toolScene, &_texElems[texture], &_animations[texture]);

    // The order matters: saved inputs are matched first, so that AddAskedInputs sees which
    // textures already have one. The legs come last, when the number of inputs is final.
    FindTexturesOfInputs();
    const int complete = AddAskedInputs();
    CreateMissingLegs();

    return complete;
}

// Assigns the inputs of a project to textures. Textures may have been added, deleted or reordered since it was saved,
// so an input belongs to the texture that still has its picture; among several, the number decides. If the database was
// moved, only the file names are compared. Inputs without a texture are removed.
void LumacastTex::FindTexturesOfInputs()
{
    // An entry without a value marks a texture that can't be matched: its picture couldn't be
    // read, or an input already has it.
    std::vector<std::optional<std::string>> pictures; // of textures without an input
    for (int texture = 0; texture < count(); texture++)
        pictures.push_back(GetTexPicName(texture));

    std::vector<std::optional<TexAssoc>> textures(_numTextureLegs);
    const auto find = [&](size_t leg, bool inAnyFolder, bool withAnyNumber) {
        const TexAssoc &input = _assoc[leg];
        for (int texture = 0; texture < count() && !textures[leg]; texture++) {
            std::optional<std::string> &picture = pictures[texture];
            if (!picture || (texture != input.index && !withAnyNumber))
                continue;
            if (*picture == input.origFileName ||
                (inAnyFolder && fileName(*picture) == fileName(input.origFileName))) {
                textures[leg] = {texture, *picture};
                picture.reset();
            }
        }
    };
    // Four passes go from strict to loose: same path and number, same path, same file name and
    // number, same file name. Each covers all inputs before the next begins, so a loose match
    // can't take a texture that another input matches more strictly. If /a/wood.pic was on texture
    // 2 and is now only on texture 3, the second pass finds it.
    for (const bool inAnyFolder : {false, true})
        for (const bool withAnyNumber : {false, true})
            for (size_t leg = 0; leg < textures.size(); leg++)
                find(leg, inAnyFolder, withAnyNumber);

    _assoc = {};
    _numTextureLegs = 0;
    // Closes the gaps but keeps the order of the remaining inputs.
    for (const auto &input : textures)
        if (input)
            _assoc[_numTextureLegs++] = *input;
    if (_numTextureLegs < static_cast<int>(textures.size()))
        _tool->deleteAllLegs(); // the legs behind would belong to the wrong textures
}

// Returns 0 if a texture can't be read.
int LumacastTex::AddAskedInputs()
{
    for (int texture = 0; texture < std::min<int>(count(), _assoc.size()); texture++) {
        const auto name = GetTexName(texture), picture = GetTexPicName(texture);
        // An unreadable texture ends the search, but the inputs added before it stay, and
        // GetTextures still creates their legs.
        if (!name || !picture)
            return 0;
        if (asksForInput(*name, *picture) && !HasInput(texture) &&
            _numTextureLegs < static_cast<int>(_assoc.size()))
            _assoc[_numTextureLegs++] = {texture, *picture};
    }
    return 1;
}

// The host may have restored the legs of a project itself.
void LumacastTex::CreateMissingLegs()
{
    // Starts behind the legs that exist: with two legs and three inputs, only leg 2 is created.
    for (int leg = static_cast<int>(_tool->numLegs()); leg < _numTextureLegs; leg++)
        _tool->createLeg(GetTexName(_assoc[leg].index).value_or("texture").c_str(), DK_LEG_PICTURE,
                         /*unused=*/0, /*unused=*/0);
}

bool LumacastTex::HasInput(int texture) const
{
    // Only the first _numTextureLegs entries are in use; what lies behind them must not count as
    // an input.
    return std::any_of(_assoc.begin(), _assoc.begin() + _numTextureLegs,
                       [=](const TexAssoc &input) { return input.index == texture; });
}

int LumacastTex::CreateLegForTexElemIndex(int texture)
{
    // If all places are taken, slot is the end of the array, so the test has to come before the
    // assignment. The result is 0 then, as it is for a texture that already has an input or can't
    // be read.
    const auto slot = _assoc.begin() + _numTextureLegs;
    const auto picture = GetTexPicName(texture);
    if (HasInput(texture) || slot == _assoc.end() || !GetTexName(texture) || !picture)
        return 0;

    *slot = {texture, *picture};
    _numTextureLegs++;
    CreateMissingLegs();

    return 1;
}

// Returns 1 as well if the texture already has an input, so a call can be repeated. Of several
// textures with this name, the first counts. A name that can't be read equals none.
int LumacastTex::AddInput(const std::string &name)
{
    for (int texture = 0; isTexture(texture); texture++)
        if (GetTexName(texture) == name)
            return HasInput(texture) || CreateLegForTexElemIndex(texture);
    return 0;
}

// Indexes in a project can be out of date.
bool LumacastTex::isTexture(int texture) const
{
    return texture >= 0 && texture < static_cast<int>(_texElems.size());
}

using LengthOf = int (*)(const QLN_Scene *, const QLN_Elem *, int *);
using TextOf = int (*)(const QLN_Scene *, const QLN_Elem *, int, char *);

// An empty text is a valid result; no value means that a call failed or gave a negative length.
static std::optional<std::string> elementText(const QLN_Scene *scene, const QLN_Elem &elem,
                                              LengthOf getLength, TextOf getText)
{
    int length = 0;
    if (getLength(scene, &elem, &length) != 0 || length < 0)
        return {};

    // One byte more than the length leaves room for the closing zero: 4 characters need 5 bytes.
    // Returning c_str() then drops that zero and whatever follows it.
    std::string text(length + 1, 0);
    if (length > 0 && getText(scene, &elem, length + 1, text.data()) != 0)
        return {};

    return text.c_str();
}

std::optional<std::string> LumacastTex::GetTexName(int texture) const
{
    if (!isTexture(texture))
        return {};
    return elementText(_toolScene, _texElems[texture], QLN_elementGetNameLength, QLN_elementGetName);
}

std::optional<std::string> LumacastTex::GetTexPicName(int texture) const
{
    if (!isTexture(texture))
        return {};
    return elementText(_toolScene, _texElems[texture], QLN_texture2DGetPicNameLength,
                       QLN_texture2DGetPicName);
}

// While a host's picture is shown, the texture itself names a file in the folder for inputs, so
// the name saved with the input goes first.
std::optional<std::string> LumacastTex::OwnPicName(int texture) const
{
    for (int leg = 0; leg < _numTextureLegs; leg++)
        if (_assoc[leg].index == texture)
            return _assoc[leg].origFileName;
    return GetTexPicName(texture);
}

std::vector<std::string> LumacastTex::picturesInUse() const
{
    std::vector<std::string> files;
    if (_texElems.empty() || QLN_sceneSetCurrent(_toolScene) != 0)
        return files;
    for (const glb_map *map = VN_getMapsList(); map; map = map->next) {
        const std::string name = map->name ? map->name : "";
        // The empty path has to be ruled out: the prefix would then be a single slash, and every
        // absolute path would be taken for an input's picture.
        const bool isOfInput = !_pictures.path().empty() && name.starts_with(_pictures.path() + "/");
        if (name.empty() || name == vn_noPicture || isOfInput)
            continue;
        // Frames can have four digits as long as there is no file without leading zeros, so both are returned.
        const std::string path = vn_picturePath(name) + ".pic", shown = vn_frameFile(path);
        files.push_back(path);
        if (shown != path)
            files.push_back(shown);
    }
    return files;
}

std::vector<std::string> LumacastTex::names() const
{
    std::vector<std::string> all;
    // Textures without a readable name are left out, so a position in the result need not be the
    // index of the texture.
    for (int texture = 0; texture < count(); texture++)
        if (const auto name = GetTexName(texture))
            all.push_back(*name);
    return all;
}

// Sets the animation first, as the meaning of the name depends on it. The suffix keeps the name unchanged; without it,
// foreign pictures would be copied to the database.
void LumacastTex::ShowPicture(int texture, const std::string &name, int animation)
{
    if (!isTexture(texture))
        return;
    QLN_texture2DSetAnim(_toolScene, &_texElems[texture], animation);
    QLN_texture2DSetPicName(_toolScene, &_texElems[texture], (name + ".pic").c_str());
}

// Does nothing if the texture already has this name. Otherwise its stored animation returns along
// with the picture, since UseHostPicture has set VN_T2D_STILL.
void LumacastTex::ShowOwnPicture(const TexAssoc &input)
{
    if (isTexture(input.index) && GetTexPicName(input.index) != input.origFileName)
        ShowPicture(input.index, input.origFileName, _animations[input.index]);
}

// Uses the first folder with room for all pictures. The folder in a project can be from another machine.
int LumacastTex::SetupTextures(float time)
{
    // After a failure, the next folder starts again with the first leg, so all pictures of a frame
    // end up in one folder. If no leg is connected, the first folder succeeds without a picture
    // being written.
    const char *temporary = getenv("TMPDIR");
    std::error_code ignored;
    for (const std::string &folder : {_outputDir, std::string(temporary ? temporary : "/var/tmp"),
                                      std::string("/var/tmp"), fs::current_path(ignored).string()})
        if (SetupTexturesIn(folder, time))
            return 1;

    const std::string text = "The pictures of the inputs can't be written to " + _outputDir;
    DK_WarningMsg(text.c_str(), nullptr).show();
    return 0;
}

bool LumacastTex::SetupTexturesIn(const std::string &folder, float time)
{
    // Only a change of folder discards all earlier pictures. For further frames in the same
    // folder, UseHostPicture replaces them leg by leg.
    if (_picturesIn != folder)
        _pictures.remove();
    _picturesIn = folder;

    for (int leg = 0; leg < _numTextureLegs; leg++) {
        const TexAssoc &input = _assoc[leg];
        if (!isTexture(input.index))
            continue;
        if (!_tool->isConnected(leg)) {
            ShowOwnPicture(input);
        } else if (!UseHostPicture(leg, time)) {
            _pictures.remove(); // the folder may be gone, or full
            return false;
        }
    }
    return true;
}

// Returns false if the folder has no room.
bool LumacastTex::UseHostPicture(int leg, float time)
{
    // There are three cases: the host's picture is used if it has data, otherwise the texture's
    // own. If there is no own picture either, an image made with the current camera is written in
    // its place.
    const TexAssoc &input = _assoc[leg];
    DK_Image image = _tool->getChildImage(time, leg);
    if (!image.getDataPtr() && !input.origFileName.empty()) {
        ShowOwnPicture(input);
        return true;
    }
    if (!image.getDataPtr())
        image = DK_Image({{0, 0}, _tool->getCurrentCamera()});

    // Otherwise the pictures of a long render would fill the disk.
    CleanupTextureFilesForLeg(leg);
    // The folder is made only when the first picture needs it. This has to come before
    // PictureStem, which starts the name with the folder's path.
    if (_pictures.path().empty() && !_pictures.make(_picturesIn))
        return false;

    // The time is cut to a whole number: at 12.7, a texture wood of user 1001 gets
    // wood-1001.12.pic, provided that asFileName keeps the name as it is. The name stays without
    // its suffix here because ShowPicture adds it, too.
    const std::string name = PictureStem(input.index) + std::to_string(static_cast<int>(time));
    if (!image.write((name + ".pic").c_str(), "vantor"))
        return false;
    ShowPicture(input.index, name, VN_T2D_STILL); // the host's picture is already that of the frame
    return true;
}

// Returns the start of the name of all pictures for this texture.
std::string LumacastTex::PictureStem(int texture) const
{
    const std::string name = asFileName(GetTexName(texture).value_or(""));
    return _pictures.path() + "/" + name + "-" + userId + ".";
}

void LumacastTex::CleanupTextureFilesForLeg(int leg)
{
    const TexAssoc &input = _assoc[leg];
    // A texture that shows its own picture is taken to have none from the host, so there is
    // nothing to delete.
    if (_pictures.path().empty() || GetTexPicName(input.index) == input.origFileName)
        return;

    const std::string stem = PictureStem(input.index);
    std::error_code ignored;
    for (const fs::directory_entry &file : fs::directory_iterator(_pictures.path(), ignored)) {
        const std::string path = file.path();
        const size_t numberStart = stem.size();
        // The first character after the stem that is neither a digit nor a minus has to be the dot
        // of the suffix: wood-1001.12.pic is deleted, wood-1001.a.pic stays.
        if (path.starts_with(stem) && path.find_first_not_of("-0123456789", numberStart) == path.size() - 4 &&
            path.ends_with(".pic"))
            fs::remove(file.path(), ignored);
    }
}

// The files are deleted before the own picture returns, because CleanupTextureFilesForLeg skips
// textures that already show theirs. If no textures are known, as after ForgetScene, the legs of
// the tool stay, but the inputs are still emptied.
void LumacastTex::DeleteAllLegs()
{
    if (!_texElems.empty())
        _tool->deleteAllLegs();
    for (int leg = 0; leg < _numTextureLegs; leg++) {
        CleanupTextureFilesForLeg(leg);
        if (!_assoc[leg].origFileName.empty())
            ShowOwnPicture(_assoc[leg]);
        _assoc[leg].Reset();
    }
    _numTextureLegs = 0;
}

// Drops the elements without calling the scene. From then on isTexture refuses every index, so the
// methods that check it leave the scene alone. The inputs stay and can be matched by the next
// GetTextures.
void LumacastTex::ForgetScene()
{
    _texElems.clear();
}

// The elements are cleared only after DeleteAllLegs, which needs them to give the textures their
// own pictures back. The folder goes last, when the textures no longer have to point into it.
void LumacastTex::CleanupTextures()
{
    DeleteAllLegs();
    _texElems.clear();
    _pictures.remove();
}

// Copies just what a project stores. The tool, the elements and the folder with pictures stay
// those of this object, so the copied indexes fit its scene only after GetTextures has matched
// them.
void LumacastTex::copyGuts(const LumacastTex &other)
{
    _outputDir = other._outputDir;
    _numTextureLegs = other._numTextureLegs;
    _assoc = other._assoc;
}

void LumacastTex::Write(FILE *project) const
{
    // The number of inputs precedes them, as Read needs it to know how many pairs of lines follow.
    // The saved name is written instead of the shown one, which can be that of a host's picture.
    writeLine(project, "_outputDir", _outputDir);
    writeLine(project, "_numTextureLegs", long{_numTextureLegs});
    for (int leg = 0; leg < _numTextureLegs; leg++) {
        writeLine(project, "index", long{_assoc[leg].index});
        writeLine(project, "origFileName", _assoc[leg].origFileName);
    }
}

void LumacastTex::Read(FILE *project)
{
    // Stays 0 if the line is missing or invalid, which means no inputs. Otherwise the number from
    // the file drives the loop, while the clamped one limits what is stored, and feof ends the
    // loop if the file is shorter than promised.
    int count = 0;
    readLine(project, _outputDir);
    readLine(project, count);
    _numTextureLegs = std::clamp<int>(count, 0, _assoc.size());

    // Inputs beyond the maximum are read, too, as more lines follow.
    for (int i = 0; i < count && !feof(project); i++) {
        TexAssoc input;
        readLine(project, input.index);
        readLine(project, input.origFileName);
        if (i < _numTextureLegs)
            _assoc[i] = input;
    }
}
