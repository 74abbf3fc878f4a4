/*
 * Stores the settings of a custom effect in tagged blocks of its icon's user data, and reads them
 * back. Writing turns the effect's values, models, tags and curves into a script of padded lines,
 * binary curves and text for colours, with a second, simpler form of the keys beside the curves.
 * Reading goes through a cursor over the script, which yields values, models or tags, while curves
 * are first collected and then put in place of the present ones. The blocks can also be packed
 * into one string for undo, and their curves can be changed without an instance of the effect.
 * Views of a block point into the icon, so they end when the block is set again.
 */
#include "core/opensyst/custom_icon/user_data.h"

#include <arpa/inet.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <charconv>
#include <memory>
#include <span>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_icon.h"
#include "core/system/alloc.h"
#include "core/system/binary_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

// Sizes of the lines in the script, including the zeros that fill them up. They are part of the
// stored format: a change would put the reader out of step with saved scenes.
enum { LINE = 40, MODEL_LINE = 160 };

// ---- Blocks

// Header, settings as a script, keys as older versions read them, curves, colours, whether the effect is detached,
// and a mark that tells whether an older version has changed the keys
static constexpr const char *allBlocks[] = {"CUSA", "CUSB", "CUSC", "CUSD", "CUSE", "CUSF", "CUSG"};

// Returns a view of the first block with this tag, valid until the block is dropped or set. A
// missing block, one without data and one with a negative size all give an empty view, so callers
// can't tell them apart.
static std::string_view block(const __VN_Model *icon, const char *tag)
{
    for (const __VN_UserNode *node = icon->userData; node; node = node->next)
        if (vn_textsEqual(node->tag, tag))
            return {static_cast<const char *>(node->data), node->data ? size_t(std::max(node->size, 0)) : 0};
    return {};
}

static void dropBlock(__VN_Model *icon, const char *tag)
{
    // The pointer to the link, not to the node, is moved on, so that the first node needs no
    // special case. After a removal it stays where it is, because the link already leads to the
    // next node.
    for (__VN_UserNode **node = &icon->userData; *node;) {
        if (!vn_textsEqual((*node)->tag, tag)) {
            node = &(*node)->next;
            continue;
        }
        __VN_UserNode *dropped = std::exchange(*node, (*node)->next);
        // Cut off from the list first, so that disposing of the node doesn't reach the nodes
        // behind it.
        dropped->next = nullptr;
        VN_userDataDispose(&dropped);
    }
}

// Replaces the block, or just removes it if the data is empty. The data mustn't be a view of the
// same block of this icon, because the old block is freed before the data is copied.
static void setBlock(__VN_Model *icon, const char *tag, std::string_view data)
{
    dropBlock(icon, tag);
    auto *node = data.empty() ? nullptr : static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    if (!node)
        return;
    node->tag = stringCopy(tag);
    node->data = VN_malloc(data.size());
    // Without memory the size is 0, which makes the copy below do nothing and the block read as
    // empty.
    node->size = node->data ? int32_t(data.size()) : 0;
    std::copy_n(data.data(), node->size, static_cast<char *>(node->data));
    // New blocks go to the end. User data of other kinds keeps its order.
    __VN_UserNode **last = &icon->userData;
    while (*last)
        last = &(*last)->next;
    *last = node;
}

// ---- Writing

// Returns the shortest text that is read back as the same number.
static std::string plain(float value)
{
    // std::to_chars() ignores the locale and writes no final 0, hence the string from two
    // pointers.
    char text[32];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

static void addLine(std::string *script, std::string line, size_t size)
{
    // Cut to one character less than the size, so that at least one 0 ends the text. "Size 2.5"
    // has 8 characters and gets 32 zeros in a line of 40.
    line.resize(std::min(line.size(), size - 1));
    line.resize(size);
    *script += line;
}

// Appends the line for one value. Colours and other types have no line here: colours go to the
// block CUSE.
static void addValue(std::string *script, const custom_value_struct &value)
{
    const std::string name = value.name ? value.name : "", text = value.text ? value.text : "";
    switch (value.type) {
    case VN_CUSTOM_TEXT:
        // The 2 stands for the blank and the final 0. A name of 6 characters and a text of 32 just
        // fit into 40, while a text of 33 takes the long form.
        if (name.size() + text.size() + 2 <= LINE) {
            addLine(script, name + " " + text, LINE);
        } else {
            const std::string line = " " + name + " " + std::to_string(text.size()) + " " + text;
            // Rounds up to whole lines and leaves at least one 0. The name "title" with a text of
            // 60 characters gives 70 characters and thus 80 bytes; 80 characters would give 120
            // bytes.
            addLine(script, line, line.size() / LINE * LINE + LINE);
        }
        break;
    case VN_CUSTOM_FLOAT:
        addLine(script, name + " " + plain(value.fvalue), LINE);
        break;
    case VN_CUSTOM_INTEGER:
        addLine(script, name + " " + std::to_string(value.ivalue), LINE);
        break;
    case VN_CUSTOM_STATE:
        addLine(script, name + " " + std::to_string(value.state), LINE);
        break;
    default:
        break;
    }
}

// The order of the lines is the order of the commands, because the replay in restore.cpp takes
// them one after the other. An effect in a shared object has just its values.
static std::string scriptOf(const custom_effect_list_struct &effect)
{
    std::string script;
    const auto addValues = [&] {
        for (const custom_value_struct *value = effect.dialog.values.next; value; value = value->next)
            addValue(&script, *value);
    };
    if (vn_cusIsDso(&effect))
        addValues();
    for (const custom_command_list_struct *command = vn_cusIsDso(&effect) ? nullptr : effect.commands.next;
         command; command = command->next) {
        // A command without a model still gets its line, with an empty name, so that later names
        // stay with their commands.
        if (command->type == VN_CUS_FIXED_MODEL || command->type == VN_CUS_FIXED_HIERARCHY)
            addLine(&script, std::string("Selected ") + (command->model ? command->model->name : ""),
                    MODEL_LINE);
        if (command->type == VN_CUS_KEPT_TAGS) {
            // The tags follow their line as bare bytes without filling. Eight tags take 40 + 8
            // bytes, and the next line begins right behind them.
            addLine(&script, "Tag " + std::to_string(command->nbTags), LINE);
            script.append(reinterpret_cast<const char *>(command->tags), size_t(command->nbTags));
        }
        if (command->type == VN_CUS_DATA)
            addValues();
    }
    return script;
}

// Returns the binary data written by write(out).
template <class Write>
static std::string binaryText(Write write)
{
    // open_memstream() sets the data and the size for good when the stream is closed, so both are
    // read after fclose(). The buffer is then ours to free.
    char *data = nullptr;
    size_t size = 0;
    FILE *stream = open_memstream(&data, &size);
    if (!stream)
        return {};
    write(BinaryWriter{stream, VN_versionOutput});
    fclose(stream);
    const std::string text(data, size);
    free(data);
    return text;
}

// For shared objects a curve without keys is kept too. For programs it counts as missing.
static bool isKept(const fcurve *curve, bool isDso)
{
    return curve && (isDso || curve->nbKeys > 0);
}

// Writes the name of each value with curves, the number of its curves, and the curves. A curve without keys takes the
// place of a missing one.
static std::string curvesOf(const custom_effect_list_struct &effect)
{
    const bool isDso = vn_cusIsDso(&effect);
    fcurve none = {};
    VN_fcurveInitialize(&none);
    return binaryText([&](BinaryWriter out) {
        for (const custom_value_struct *value = effect.dialog.values.next; value; value = value->next) {
            // Missing curves at the end aren't written, but gaps before them are. If only the
            // second of four curves exists, the count is 2 and the first is written as an empty
            // curve.
            int16_t count = 4;
            while (count > 0 && !isKept(value->fcv[count - 1], isDso))
                --count;
            if (count == 0)
                continue;
            VN_stringBinaryWrite(out.file, value->name);
            out.write<int16_t>(count);
            for (int i = 0; i < count; ++i) {
                fcurve *curve = value->fcv[i] ? value->fcv[i] : &none;
                // The type is 0 only while the curve is written, then the former one returns.
                // readCurves() chooses the type from the kind of effect.
                const TemporaryValue type(curve->type, 0); // the reader sets the type
                VN_fcurveBinaryWrite(out.file, curve);
            }
        }
    });
}

// Writes the keys as older versions read them: the times of the first curve, then the values of all curves. Returns ""
// unless all curves have the same number of keys.
static std::string keysOf(const custom_effect_list_struct &effect)
{
    // A value without a curve is put in as null, so that it fails the test below instead of being
    // left out. readKeys() expects values for every number of the effect.
    std::vector<const fcurve *> curves;
    for (const custom_value_struct *value = effect.dialog.values.next; value; value = value->next)
        if (value->type == VN_CUSTOM_FLOAT)
            curves.push_back(value->fcv[0]);
    const bool isKeyed =
        !curves.empty() && std::all_of(curves.begin(), curves.end(), [&](const fcurve *curve) {
            return curve && curve->nbKeys > 0 && curve->nbKeys == curves[0]->nbKeys;
        });
    return !isKeyed ? "" : binaryText([&](BinaryWriter out) {
        // Two curves with three keys give 3 times and 2 * 3 values, which is 9 numbers or 36
        // bytes. What this form can't express, such as the kind of interpolation, is in CUSD.
        for (int i = 0; i < curves[0]->nbKeys; ++i)
            out.write<float>(curves[0]->keys[i].time);
        for (const fcurve *curve : curves)
            for (int i = 0; i < curve->nbKeys; ++i)
                out.write<float>(curve->keys[i].value);
    });
}

// Writes a line "name r g b a" per colour. The animation of colours is in CUSD like that of other
// values.
static std::string coloursOf(const custom_effect_list_struct &effect)
{
    std::string text;
    for (const custom_value_struct *value = effect.dialog.values.next; value; value = value->next)
        if (value->type == VN_CUSTOM_COLOUR) {
            text += value->name;
            for (const float component : value->color)
                text += " " + plain(component);
            text += "\n";
        }
    return text;
}

// The block CUSG. It begins with the length of the curves, so that a part of them can't match by chance.
static std::string markOf(std::string_view keys, std::string_view curves)
{
    // With 12 bytes of keys and 200 bytes of curves, the result is "200 " and 212 bytes, 216 in
    // total. areKeysRenewed() takes it apart by comparing both ends.
    return std::to_string(curves.size()) + " " + std::string(keys).append(curves);
}

// Writes the blocks anew from the current state of the instance. Blocks for which there is no data
// now are removed by setBlock(), so nothing remains from an earlier state.
void VN_cusAddUserData(__VN_Model *icon)
{
    __VN_CustomStatus *module;
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!effect) // not installed: the icon keeps the settings that it was loaded with
        return;

    const std::string script = scriptOf(*effect);
    const bool isDso = vn_cusIsDso(effect);
    const std::string curves = curvesOf(*effect), keys = isDso ? "" : keysOf(*effect);
    VN_CustomHeader header = {};
    // The numbers in the header are stored in network byte order, whatever the machine.
    // vn_iconHeader() turns them back.
    header.version = htonl(2);
    int position = 0;
    // The position is the number of instances in front of this one in the module's list.
    for (const custom_effect_list_struct *one = module->sceneEffects->next; one != effect; one = one->next)
        ++position;
    header.position = int32_t(htonl(uint32_t(position)));
    header.scriptSize = int32_t(htonl(uint32_t(script.size())));
    // Tells the size of the block with the animation: CUSD for a shared object, CUSC for a
    // program.
    header.dataSize = int32_t(htonl(uint32_t((isDso ? curves : keys).size())));
    // Longer names are cut to the field, and a final 0 is included.
    snprintf(header.effectName, sizeof header.effectName, "%s", effect->name);
    snprintf(header.moduleName, sizeof header.moduleName, "%s", module->name);

    setBlock(icon, "CUSA", {reinterpret_cast<const char *>(&header), sizeof header});
    setBlock(icon, "CUSB", script);
    setBlock(icon, "CUSC", keys);
    setBlock(icon, "CUSD", curves);
    setBlock(icon, "CUSE", coloursOf(*effect));
    // Shared objects have no keys in CUSC, and without curves there is nothing to compare, so both
    // go without a mark.
    setBlock(icon, "CUSG", isDso || curves.empty() ? "" : markOf(keys, curves));
    if (!effect->disabled) // after a failure, the effect isn't active, but the user hasn't detached it
        setBlock(icon, "CUSF", effect->active ? "" : "detached");
}

void vn_iconCopyUserData(const __VN_Model *icon, __VN_Model *copy)
{
    // Blocks that the source lacks are removed from the copy. The two icons must differ, since the
    // views point into the source while the copy is changed.
    for (const char *tag : allBlocks)
        setBlock(copy, tag, block(icon, tag));
}

// ---- Reading

// Returns the text before the first 0.
static std::string textIn(std::string_view field)
{
    // A field that is filled to its end without a 0 is taken as a whole.
    return std::string(field.substr(0, field.find('\0')));
}

std::optional<vn_IconHeader> vn_iconHeader(const __VN_Model *icon)
{
    const std::string_view data = block(icon, "CUSA");
    VN_CustomHeader header = {};
    // A shorter header that ends before scriptSize is accepted. The fields that it lacks remain 0
    // from the initialisation above.
    if (data.size() < offsetof(VN_CustomHeader, scriptSize))
        return {};
    memcpy(&header, data.data(), std::min(data.size(), sizeof header));
    // Only version 2 has a module name. Otherwise it is left empty, and VN_cusPrepareEffect() then
    // searches by the effect's name alone.
    const bool hasModule = ntohl(uint32_t(header.version)) == 2;
    return vn_IconHeader{hasModule ? textIn({header.moduleName, sizeof header.moduleName}) : "",
                         textIn({header.effectName, sizeof header.effectName}),
                         int(ntohl(uint32_t(header.position)))};
}

// The presence of the block decides, not its text.
bool vn_iconIsDetached(const __VN_Model *icon)
{
    return !block(icon, "CUSF").empty();
}

vn_IconScript::vn_IconScript(const __VN_Model *icon) : rest(block(icon, "CUSB")) {}

// Near the end it returns what is left, possibly nothing, so callers needn't check the length
// first.
std::string_view vn_IconScript::take(size_t size)
{
    const std::string_view taken = rest.substr(0, size);
    rest.remove_prefix(taken.size());
    return taken;
}

// Returns 0 if no tags follow. Tags are bytes of 0 and 1, which don't occur in text, so a value named Tag isn't
// mistaken for them.
size_t vn_IconScript::nbTags() const
{
    // Looks ahead without taking anything. "Tag 8" needs 48 bytes, the line and eight tags; with
    // fewer bytes left, it is treated as a value.
    int count = 0;
    if (sscanf(textIn(rest.substr(0, LINE)).c_str(), "Tag %d", &count) != 1 || count <= 0 ||
        rest.size() < LINE + size_t(count))
        return 0;
    const std::string_view tags = rest.substr(LINE, size_t(count));
    return std::all_of(tags.begin(), tags.end(), [](char tag) { return tag == 0 || tag == 1; }) ? tags.size()
                                                                                                : 0;
}

// A model's line is also recognised by its length: after a value named Selected, the next line follows sooner.
vn_IconScript::Line vn_IconScript::next() const
{
    // Behind the first 0, a model's line has nothing but zeros up to byte 160. After a value
    // "Selected 3" another line starts at byte 40, so it is a value. At the end of the script
    // nothing is found, and npos also counts as far enough.
    if (rest.starts_with("Selected ") && rest.size() >= MODEL_LINE &&
        rest.find_first_not_of('\0', rest.find('\0')) >= MODEL_LINE)
        return MODEL;
    return nbTags() > 0 ? TAGS : VALUE;
}

// Stops at a model, at tags or at the end. The commands can thus find their own lines without
// knowing how many values were stored between them.
void vn_IconScript::stepOverValues()
{
    while (!rest.empty() && next() == VALUE)
        takeValue();
}

std::string vn_IconScript::nextModel()
{
    stepOverValues();
    // For the line "Selected cube1" the result is "cube1". A name may contain blanks, because only
    // the first one separates. At the end of the script the result is empty.
    const std::string line = textIn(take(MODEL_LINE));
    const size_t blank = line.find(' ');
    return blank == line.npos ? "" : line.substr(blank + 1);
}

void vn_IconScript::nextTags(custom_command_list_struct *to)
{
    stepOverValues();
    // Counted before the line is taken, because nbTags() looks at the line itself. If no tags
    // follow, nothing is taken, and the command gets an empty array.
    const size_t count = nbTags();
    take(count > 0 ? LINE : 0);
    const std::string_view tags = take(count);
    // The command owns its tags, so the former array is freed before a new one is stored.
    free(std::exchange(to->tags, nullptr));
    to->tags = static_cast<uint8_t *>(VN_malloc(tags.size()));
    to->nbTags = to->tags ? int32_t(tags.size()) : 0;
    std::copy_n(tags.data(), to->nbTags, reinterpret_cast<char *>(to->tags));
}

// A long text has a line that begins with a blank and gives the length of the text: " name 60 text". The line is as
// long as necessary.
std::string_view vn_IconScript::takeValue()
{
    // A line without a leading blank is a short one of fixed size. An empty view may result here
    // too, if the line has only zeros.
    if (rest.empty() || rest[0] != ' ') {
        const std::string_view line = take(LINE);
        return line.substr(0, line.find('\0'));
    }
    const size_t nameEnd = rest.find(' ', 1);
    const size_t lengthEnd = nameEnd == rest.npos ? rest.npos : rest.find(' ', nameEnd + 1);
    size_t length = 0;
    // If the length isn't a number, it stays 0 and the value has an empty text.
    if (lengthEnd != rest.npos)
        std::from_chars(rest.data() + nameEnd + 1, rest.data() + lengthEnd, length);
    // A length beyond the end means that the script is damaged. The remainder is given up, since
    // the start of the next line can't be found; this also ends the loops of the callers.
    if (lengthEnd == rest.npos || length > rest.size() - lengthEnd - 1) {
        rest = {};
        return {};
    }
    // For " title 60 " and its text, the second blank is at 6 and the third at 9. That gives 9 + 1
    // + 60 = 70 characters, and 80 bytes are taken, the same rounding as in addValue().
    const size_t fullLength = lengthEnd + 1 + length;
    return take(fullLength / LINE * LINE + LINE).substr(0, fullLength);
}

std::vector<std::string_view> vn_IconScript::values()
{
    std::vector<std::string_view> lines;
    // Every pass takes something or empties the rest, so the loop ends. Models and tags are
    // stepped over, and empty lines are left out because setFromLine() looks at the first
    // character.
    while (!rest.empty())
        if (const Line line = next(); line != VALUE)
            take(line == MODEL ? size_t(MODEL_LINE) : LINE + nbTags());
        else if (const std::string_view value = takeValue(); !value.empty())
            lines.push_back(value);
    return lines;
}

// Converts the text according to the type that the value has now, not the one it had when it was
// stored. Text that isn't a number makes an integer or a state 0.
static void setValue(custom_value_struct *value, std::string text)
{
    if (value->type == VN_CUSTOM_TEXT)
        VN_strSet(&value->text, text.c_str());
    else if (value->type == VN_CUSTOM_FLOAT)
        value->fvalue = vn_textToFloat(text.c_str());
    else if (value->type == VN_CUSTOM_INTEGER)
        value->ivalue = atoi(text.c_str());
    else if (value->type == VN_CUSTOM_STATE)
        value->state = int16_t(atoi(text.c_str()));
}

// Sets a value from a line "name value" or " name length text".
static bool setFromLine(custom_value_struct *first, std::string_view line)
{
    // "size 2.5" is split into "size" and "2.5". " title 60 text" loses its first blank and is
    // split into "title" and "60 text", from which the length is removed below.
    const bool isLong = line[0] == ' ';
    line.remove_prefix(isLong);
    const size_t nameEnd = std::min(line.find(' '), line.size());
    const std::string_view name = line.substr(0, nameEnd);
    std::string_view text = line.substr(std::min(nameEnd + 1, line.size()));
    // Without a blank, the whole text goes. If the text is empty, size() - 1 wraps around to the
    // highest number and the + 1 leads back to 0, so nothing is removed.
    if (isLong)
        text.remove_prefix(std::min(text.find(' '), text.size() - 1) + 1);
    for (custom_value_struct *value = first; value; value = value->next)
        if (value->name && name == value->name) {
            setValue(value, std::string(text));
            return true;
        }
    // The effect has no value of this name. vn_iconReadValues() counts such lines.
    return false;
}

static void readColours(std::string_view text, custom_value_struct *first)
{
    // plain() wrote the numbers with a decimal point, but sscanf() follows the locale, so this has
    // to last until the loop is done.
    const PlainNumbers point;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        char name[256];
        float c[4];
        // The width of 255 leaves room for the final 0 in the name. A line that doesn't yield all
        // five fields is passed over, and the colour stays as it is.
        if (sscanf(std::string(text.substr(0, end)).c_str(), "%255s %f %f %f %f", name, &c[0], &c[1], &c[2],
                   &c[3]) == 5)
            for (custom_value_struct *value = first; value; value = value->next)
                if (value->type == VN_CUSTOM_COLOUR && vn_textsEqual(value->name, name))
                    std::copy(c, c + 4, value->color);
        // Removes the line with its line end. The last line may lack one.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

// Sets the values that are stored and leaves the others alone, so those keep their defaults or
// present state. Returns the number of script lines without a matching value; unknown colours
// aren't counted. If a name occurs twice, the later line wins.
int vn_iconReadValues(const __VN_Model *icon, custom_effect_list_struct *instance)
{
    int nbUnknown = 0;
    for (const std::string_view line : vn_IconScript(icon).values())
        nbUnknown += !setFromLine(instance->dialog.values.next, line);
    readColours(block(icon, "CUSE"), instance->dialog.values.next);
    return nbUnknown;
}

// Calls work(in, size) for a block of binary data.
template <class Work>
static bool readBlock(std::string_view data, Work work)
{
    // A missing block isn't an error: there was simply nothing to store.
    if (data.empty())
        return true;
    // The cast is harmless because the stream is opened for reading only. No copy is made, so the
    // block has to stay in place until the work is done.
    const std::unique_ptr<FILE, int (*)(FILE *)> file(
        fmemopen(const_cast<char *>(data.data()), data.size(), "rb"), fclose);
    BinaryReader in{file.get(), VN_versionInput};
    // Reading past the end counts as a failure even if the work itself noticed nothing.
    return file && work(in, long(data.size())) && !in.ended;
}

namespace
{
// A curve that has been read but not yet given to its value. It is disposed of with this object
// unless replaceCurve() passes it on, and the address of the slot shows later which curves were
// stored.
struct KeptCurve {
    fcurve **slot; // in the curve's value
    std::unique_ptr<fcurve, decltype([](fcurve *curve) { VN_fcurveDispose(&curve); })> curve;
};
} // namespace

static bool readKeys(BinaryReader &in, long size, custom_value_struct *first, std::vector<KeptCurve> *kept)
{
    std::vector<custom_value_struct *> values;
    for (custom_value_struct *value = first; value; value = value->next)
        if (value->type == VN_CUSTOM_FLOAT)
            values.push_back(value);
    // A row is one time and a value for each number of the effect. With two numbers it has 12
    // bytes, so 36 bytes mean 3 keys. If the size isn't a multiple, the effect had other numbers
    // then and nothing can be assigned.
    const size_t row = (values.size() + 1) * sizeof(float);
    if (values.empty() || size_t(size) % row != 0)
        return false;

    const std::vector<float> times = in.array<float>(int64_t(size_t(size) / row));
    for (custom_value_struct *value : values) {
        // Handed to the list at once, so that the curve has an owner while its keys are added.
        fcurve *curve = VN_fcurveAllocate(/*type=*/0, value);
        kept->push_back({&value->fcv[0], {curve, {}}});
        // The values of one curve stand together, so this loop reads them in the order in which
        // keysOf() wrote them. The interpolation isn't stored in this form, and spline is used
        // throughout.
        for (const float time : times)
            if (VN_Fcvkey *key = vn_newKey(time, in.next<float>(), VN_INTERP_SPLINE))
                VN_fcurveAddKey(curve, key);
    }
    return true;
}

static bool readCurves(BinaryReader &in, long size, custom_effect_list_struct *instance,
                       std::vector<KeptCurve> *kept)
{
    const bool isDso = vn_cusIsDso(instance);
    while (ftell(in.file) < size && !in.ended) {
        const std::unique_ptr<char, void (*)(void *)> name(VN_stringBinaryRead(in.file), free);
        const int count = in.next<int16_t>();
        // A value has at most four curves, and curvesOf() writes none for a count of 0. Another
        // count means that the data is out of step. The curves read before remain in the list.
        if (count < 1 || count > 4)
            return false;
        // If the effect no longer has this value, the pointer ends up null. The curves are read
        // nevertheless, to reach the next name, and then disposed of.
        custom_value_struct *value = instance->dialog.values.next;
        while (value && !vn_textsEqual(value->name, name.get()))
            value = value->next;
        for (int i = 0; i < count; ++i) {
            fcurve *curve = nullptr;
            VN_fcurveBinaryRead(in.file, &curve, isDso ? static_cast<void *>(instance) : value);
            if (curve)
                curve->type = isDso ? VN_FCV_CUSTOM_VALUE : 0;
            // An empty curve that filled a gap is dropped here for a program, but kept for a
            // shared object, as isKept() decides in writing too.
            if (value && isKept(curve, isDso))
                kept->push_back({&value->fcv[i], {curve, {}}});
            else
                VN_fcurveDispose(&curve);
        }
    }
    return true;
}

// Returns whether an older version has changed the keys in CUSC. Newer versions write both blocks, and CUSD is then
// complete.
static bool areKeysRenewed(const __VN_Model *icon)
{
    // The mark holds the keys and curves as they were written together. If its end still matches
    // CUSD but its middle differs from CUSC, then CUSC was changed alone. Without a mark, or with
    // one that doesn't fit CUSD, the result is false and CUSD is trusted to be current.
    const std::string_view curves = block(icon, "CUSD"), mark = block(icon, "CUSG");
    return mark.starts_with(std::to_string(curves.size()) + " ") && mark.ends_with(curves) &&
           mark != markOf(block(icon, "CUSC"), curves);
}

// For effects with a program, older files have no curves in CUSD, only the keys in CUSC.
static bool readKeptCurves(const __VN_Model *icon, custom_effect_list_struct *instance,
                           std::vector<KeptCurve> *kept)
{
    const std::string_view curves = block(icon, "CUSD");
    // For a shared object CUSD is read in any case, even if it is empty, because CUSC isn't
    // written for it.
    if ((!curves.empty() && !areKeysRenewed(icon)) || vn_cusIsDso(instance))
        return readBlock(curves,
                         [=](BinaryReader &in, long size) { return readCurves(in, size, instance, kept); });
    return readBlock(block(icon, "CUSC"), [=](BinaryReader &in, long size) {
        return readKeys(in, size, instance->dialog.values.next, kept);
    });
}

// Replaces the contents of a curve, but not the curve itself or its name, because the f-curve editor may show it.
static void replaceCurve(KeptCurve &kept)
{
    // Without a present curve there is nothing to preserve, and the value becomes the owner of the
    // new one.
    fcurve *own = *kept.slot;
    if (!own) {
        *kept.slot = kept.curve.release();
        return;
    }
    // The name and the display state are put into the new curve first, because the transfer then
    // carries them back with the rest.
    std::copy(std::begin(own->name), std::end(own->name), kept.curve->name);
    kept.curve->shown = own->shown;
    // Hides aux from the transfer and puts it back at the end of the function, so it stays with
    // the present curve.
    const TemporaryValue snapshot(own->aux, nullptr);
    VN_fcurveTransfer(kept.curve.get(), own);
}

// Curves that were read before a damaged part are still used, and the result false reports the
// loss. Present curves without a stored counterpart stay, unlike in vn_iconSetSettings().
bool vn_iconReadCurves(const __VN_Model *icon, custom_effect_list_struct *instance)
{
    std::vector<KeptCurve> kept;
    const bool isWhole = readKeptCurves(icon, instance, &kept);
    std::ranges::for_each(kept, replaceCurve);
    return isWhole;
}

// ---- Effects that aren't installed

static std::string timesOf(const fcurve &curve)
{
    // Gives the times in the same binary form as the beginning of CUSC, so that both can be
    // compared byte by byte.
    return binaryText([&](BinaryWriter out) {
        for (int i = 0; i < curve.nbKeys; ++i)
            out.write<float>(curve.keys[i].time);
    });
}

void vn_iconEachCurve(__VN_Model *icon, const std::function<void(fcurve *)> &work)
{
    // These are copies and not views, because setBlock() frees the blocks at the end while their
    // former contents are still needed.
    const std::string former(block(icon, "CUSD"));
    const std::string mark(block(icon, "CUSG"));
    std::string keys(block(icon, "CUSC"));
    const bool areRenewed = areKeysRenewed(icon);
    bool hasTimes = !keys.empty(), isWhole = false; // whether CUSC still begins with the key times of a curve
    const std::string curves = binaryText([&](BinaryWriter out) {
        // Each curve is read, changed by work() and written again, so CUSD is rebuilt in the same
        // order. Names and counts are passed through unchanged.
        isWhole = readBlock(former, [&](BinaryReader &in, long size) {
            while (ftell(in.file) < size && !in.ended) {
                const std::unique_ptr<char, void (*)(void *)> name(VN_stringBinaryRead(in.file), free);
                const int16_t count = in.next<int16_t>();
                VN_stringBinaryWrite(out.file, name.get());
                out.write<int16_t>(count);
                for (int i = 0; i < count; ++i) {
                    fcurve *curve = nullptr;
                    VN_fcurveBinaryRead(in.file, &curve, /*owner=*/nullptr);
                    // Gives up the whole rewriting: isWhole becomes false, and the icon's blocks
                    // stay as they are.
                    if (!curve)
                        return false;
                    // Taken before work() changes the curve, because CUSC still has the old times.
                    const std::string times = timesOf(*curve);
                    work(curve);
                    // The first curve whose old times open CUSC passes on its new times, and the
                    // flag prevents a second replacement. The values behind the times aren't
                    // touched.
                    if (hasTimes && !times.empty() && keys.starts_with(times)) {
                        keys.replace(0, times.size(), timesOf(*curve));
                        hasTimes = false;
                    }
                    VN_fcurveBinaryWrite(out.file, curve);
                    VN_fcurveDispose(&curve);
                }
            }
            return true;
        });
    });
    // Also ends here if the icon has no curves, since both texts are then empty.
    if (!isWhole || curves == former)
        return;
    if (areRenewed) {
        // Cuts the former keys out of the mark. With "200 " in front, 216 bytes in total and 200
        // bytes of curves, they start at 4 and have 216 - 4 - 200 = 12 bytes. The mark keeps them
        // beside the new curves, so that CUSC goes on counting as changed by an older version.
        const size_t start = mark.find(' ') + 1;
        setBlock(icon, "CUSG", markOf(mark.substr(start, mark.size() - start - former.size()), curves));
    } else if (!mark.empty()) {
        // The mark has to follow the new blocks. Otherwise the renewed times in CUSC could pass
        // for a change by an older version. Icons without a mark don't get one.
        setBlock(icon, "CUSG", markOf(keys, curves));
    }
    setBlock(icon, "CUSC", keys);
    setBlock(icon, "CUSD", curves);
}

// ---- Settings for undo, without the name and the position of the effect

static constexpr std::span ownSettings = std::span(allBlocks).subspan(1);

std::string vn_iconSettings(__VN_Model *icon)
{
    const vn_WithUsersValues users(vn_currentDict(), icon);
    // For an effect that isn't installed this does nothing, and the blocks are packed as they were
    // loaded.
    VN_cusAddUserData(icon);
    std::string settings;
    // Blocks may contain arbitrary bytes, so each is preceded by its size and a blank instead of
    // being ended by a sign. An empty block gives "0 ", so the result isn't empty even for an icon
    // without settings.
    for (const char *tag : ownSettings) {
        const std::string_view data = block(icon, tag);
        settings += std::to_string(data.size()) + " ";
        settings += data;
    }
    return settings;
}

std::string vn_iconSettingsAt(__VN_Model *icon, int frame)
{
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    // The numbers that are overwritten for the moment, with their present values.
    std::vector<std::pair<float *, float>> present;
    for (custom_value_struct *value = effect ? effect->dialog.values.next : nullptr; value;
         value = value->next)
        for (int i = 0; i < (value->type == VN_CUSTOM_COLOUR ? 4 : 1); ++i)
            if (value->fcv[i] && value->fcv[i]->nbKeys > 0) {
                float &number = value->type == VN_CUSTOM_COLOUR ? value->color[i] : value->fvalue;
                fcurve probe = *value->fcv[i]; // a copy, because evaluation changes it
                present.emplace_back(&number, number);
                // Has to follow the line above, which remembers the present number. Values without
                // keys are the same at every frame and keep what they have.
                number = VN_fcurveValue(&probe, VN_frameToSec(frame), VN_READ_ANY_TIME);
            }
    std::string settings = vn_iconSettings(icon);
    // The settings now contain the numbers of the other frame, so the effect gets its own back.
    for (const auto &[number, value] : present)
        *number = value;
    return settings;
}

void vn_iconSetSettings(__VN_Model *icon, const std::string &settings)
{
    // An empty text means that no settings were kept, as vn_iconSettings() gives at least the
    // sizes.
    if (settings.empty())
        return;

    std::string_view rest = settings;
    for (const char *tag : ownSettings) {
        size_t size = 0;
        // Reads the size up to the blank, which the + 1 below steps over. Sizes and blocks must
        // come in the order of ownSettings, as they carry no tags.
        const char *end = std::from_chars(rest.data(), rest.data() + rest.size(), size).ptr;
        rest.remove_prefix(size_t(end - rest.data()) + 1);
        // A block of size 0 is removed from the icon, so that it doesn't outlast the state in
        // which it didn't exist.
        setBlock(icon, tag, rest.substr(0, size));
        rest.remove_prefix(size);
    }
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!effect) // not installed
        return;
    // The blocks are in place now, and the instance is brought in line with them. The curves are
    // collected before one is removed or replaced.
    std::vector<KeptCurve> kept;
    readKeptCurves(icon, effect, &kept);
    // Removes the curves that the kept settings don't have, for example one added since then. The
    // address of the slot identifies a curve, and slots with a stored curve are left to
    // replaceCurve(), which preserves the object itself.
    for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
        for (fcurve *&curve : value->fcv)
            if (std::ranges::find(kept, &curve, &KeptCurve::slot) == kept.end())
                VN_fcurveRemove(&curve);
    std::ranges::for_each(kept, replaceCurve);
    // The values come from the new CUSB and CUSE. Stored names that the effect doesn't know are
    // passed over without a message here.
    vn_iconReadValues(icon, effect);
    effect->active = !vn_iconIsDetached(icon);
}
