/*
 * Keeps former shaders so that undo and redo can swap them with those in the scene. The functions
 * at the end wrap what is there in a State; its exchange puts the kept content into the scene and
 * keeps what it replaces, so one state serves both directions. A single shader is found again
 * through its owner, the lists directly in VN_defaultControl, and keys through the shader's
 * chapter and name. Saving has to come before the edit, because the constructors copy what they
 * find at that moment.
 */
#include "core/model/history/shaders.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/history/curve_copy.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/system/caught_files.h"
#include "core/system/fileheader.h"
#include "core/system/text.h"

using namespace history;

namespace
{

// A copy of a shader that isn't in the scene; may be empty
class ShaderCopy
{
  public:
    explicit ShaderCopy(const __VN_UDF *shader) : copy(VN_udfCopy(const_cast<__VN_UDF *>(shader))) {}
    ShaderCopy(ShaderCopy &&other) noexcept : copy(std::exchange(other.copy, nullptr)) {}
    // Swapping hands the former copy to `other`, whose destructor disposes of it, so no copy is
    // lost or disposed of twice.
    ShaderCopy &operator=(ShaderCopy &&other) noexcept
    {
        std::swap(copy, other.copy);
        return *this;
    }
    ~ShaderCopy()
    {
        if (copy)
            VN_udfDispose(copy);
    }

    // An empty copy stands both for no shader and for an internal one, so an internal shader
    // matches exactly when the copy is empty. Others are compared by their text, because a copy
    // never has the address of the shader in the scene.
    bool isOf(__VN_UDF *shader) const
    {
        return VN_udfIsInternal(shader) ? !copy : textOf(copy) == textOf(shader);
    }
    __VN_UDF *release() { return std::exchange(copy, nullptr); }

  private:
    // The shader as its file stores it, with its name and switch, which the file of its owner stores
    static std::string textOf(__VN_UDF *shader)
    {
        if (!shader)
            return "";
        // Must exist before VN_udfWrite runs, since it collects the output that the comparison
        // needs.
        CaughtFiles written;
        __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), shader->chapterId, shader->elemIndex);
        // Writing can change these marks, so both are noted first and put back afterwards.
        // Otherwise a mere comparison could make an edited shader look saved.
        const int32_t dirty = shader->dirty, dirtyElem = elem ? elem->dirty : 0;
        VN_udfWrite(shader, "", shader->chapterId, VN_versionOutput);
        shader->dirty = dirty; // still unsaved: nothing was written to a file
        if (elem)
            elem->dirty = dirtyElem;
        // With the name and switch added, renaming or switching counts as a difference too: an
        // active shader named "glow" ends in "glow|on", and in "glow|off" once it is switched off.
        return written.bytes + (shader->name ? shader->name : "") + (shader->active ? "|on" : "|off");
    }

    __VN_UDF *copy;
};

// The shader that an owner has in one place
class Shader : public State
{
  public:
    Shader(void *owner, int ofChapter, int shaders, const __VN_UDF *former)
        : owner(owner), ownerChapter(ofChapter), chapter(shaders), saved(former)
    {
    }

    bool isIdle() const override
    {
        __VN_UDF **slot = find();
        return !slot || saved.isOf(*slot);
    }

    bool exchange(Changes &) override
    {
        __VN_UDF **slot = find();
        if (!slot)
            return true;
        __VN_UDF *present = *slot;
        // The copy is made before vn_udfReplace gets the present shader, so it doesn't depend on
        // what becomes of the original. The slot already holds the saved shader by then, or null
        // if there was none.
        ShaderCopy copy(present);
        *slot = saved.release();
        vn_udfReplace(owner, ownerChapter, present, *slot);
        saved = std::move(copy);
        return true;
    }

  private:
    // Null: the owner isn't in the scene
    __VN_UDF **find() const
    {
        if (ownerChapter == chapters::scenes)
            return &VN_defaultControl.tracer.mratmshd;
        // The owner is looked up by its address on each call, as it may have left the scene since
        // the state was saved. The chapter then tells which kind of owner has the slot.
        const __VN_Elem *elem = VN_elemdictGetElemFromData(vn_currentDict(), ownerChapter, owner, nullptr);
        if (__VN_LclMap *texture = vn_texture2DOf(elem, ownerChapter))
            return &texture->shader;
        if (__VN_Texture3D *texture = vn_texture3DOf(elem, ownerChapter))
            return &texture->udf;
        if (light *lamp = vn_lightOf(elem, ownerChapter))
            return &lamp->shader;
        __VN_Material *material = vn_materialOf(elem, ownerChapter);
        if (!material)
            return nullptr;
        // A material has three slots, so here the chapter of the shader decides. Whatever is
        // neither a volume nor a shadow shader belongs in the slot for the material shader.
        return chapter == chapters::volumeShaders   ? &material->volumeShader
               : chapter == chapters::shadowShaders ? &material->shadowShader
                                                    : &material->materialShader;
    }

    void *owner;
    int ownerChapter, chapter;
    ShaderCopy saved;
};

// The list of output shaders of the scene's pictures, or of lens shaders of its cameras
class ShaderList : public State
{
  public:
    // Pointers to members let one class serve both lists. The array and the number must belong to
    // the same list.
    ShaderList(__VN_UDF **VN_MentalRay::*shaders, int32_t VN_MentalRay::*number)
        : array(shaders), count(number), saved(copies())
    {
    }

    bool isIdle() const override
    {
        const std::vector<__VN_UDF *> now = present();
        // Compares length and order as well, so the same shaders in another order aren't idle.
        return std::ranges::equal(saved, now,
                                  [](const ShaderCopy &copy, __VN_UDF *shader) { return copy.isOf(shader); });
    }

    bool exchange(Changes &) override
    {
        std::deque<__VN_UDF *> former, internal; // `internal` are never copied and always stay
        for (__VN_UDF *shader : present())
            (VN_udfIsInternal(shader) ? internal : former).push_back(shader);
        const auto next = [](std::deque<__VN_UDF *> &list) {
            __VN_UDF *first = list.empty() ? nullptr : list.front();
            if (first)
                list.pop_front();
            return first;
        };

        // copies() runs before `saved` is overwritten and before the list is emptied below, so it
        // still sees all present shaders for the way back.
        std::vector<ShaderCopy> wanted = std::exchange(saved, copies());
        VN_MentalRay &tracer = VN_defaultControl.tracer;
        while (tracer.*count > 0)
            VN_udflistDelete(&(tracer.*array), &(tracer.*count), tracer.*count - 1);
        for (ShaderCopy &copy : wanted) {
            __VN_UDF *newShader = copy.release();
            if (newShader)
                vn_udfReplace(/*owner=*/nullptr, chapters::scenes, next(former), newShader);
            else
                newShader = next(internal);
            if (newShader)
                VN_udflistAdd(&(tracer.*array), &(tracer.*count), newShader);
        }
        // Present shaders that found no counterpart are replaced by nothing: with three present
        // and one saved, two are left over here.
        while (!former.empty())
            vn_udfReplace(/*owner=*/nullptr, chapters::scenes, next(former), nullptr);
        VN_udflistReorder(tracer.*array, tracer.*count);
        return true;
    }

  private:
    std::vector<__VN_UDF *> present() const
    {
        const VN_MentalRay &tracer = VN_defaultControl.tracer;
        return {tracer.*array, tracer.*array + tracer.*count};
    }
    std::vector<ShaderCopy> copies() const
    {
        std::vector<ShaderCopy> all;
        for (const __VN_UDF *shader : present())
            all.emplace_back(shader);
        return all;
    }

    __VN_UDF **VN_MentalRay::*array;
    int32_t VN_MentalRay::*count;
    std::vector<ShaderCopy> saved;
};

// The keys of a shader's values, or its text if the shader isn't installed. The shader is found by its name, since undo
// may have made it anew.
class ShaderKeys : public State
{
  public:
    explicit ShaderKeys(const __VN_UDF *shader)
        : chapter(shader->chapterId), name(shader->name), text(textOf(shader))
    {
        for (const fcurve *curve : curvesOf(shader))
            saved.emplace_back(curve);
    }

    bool isIdle() const override
    {
        const __VN_UDF *shader = find();
        // If no shader has the name any more, its text and curves count as empty, so the state is
        // idle only if it holds neither.
        return text == textOf(shader) &&
               std::ranges::equal(saved, curvesOf(shader),
                                  [](const CurveCopy &copy, fcurve *curve) { return copy.isOf(curve); });
    }

    bool exchange(Changes &) override
    {
        __VN_UDF *shader = find();
        const std::vector<fcurve *> curves = curvesOf(shader);
        // Copies and curves are matched by position, which only makes sense while their numbers
        // agree. With any other number no key is touched.
        for (size_t i = 0; curves.size() == saved.size() && i < curves.size(); ++i)
            saved[i].exchange(curves[i]);
        // Both texts must be there before they are swapped. This also covers a shader that wasn't
        // found: its text is empty, so the null pointer is never used.
        if (std::string present = textOf(shader); !present.empty() && !text.empty()) {
            VN_strSet(&shader->valuesText, text.c_str());
            text = std::move(present);
        }
        return true;
    }

  private:
    static std::vector<fcurve *> curvesOf(const __VN_UDF *shader)
    {
        std::vector<fcurve *> curves;
        // Takes the curves value by value and leaves out null entries, so a position in the result
        // counts existing curves and not components.
        for (auto *value = shader ? shader->values : nullptr; value; value = value->next)
            std::ranges::copy_if(value->fcv, std::back_inserter(curves), [](fcurve *curve) { return curve; });
        return curves;
    }

    static std::string textOf(const __VN_UDF *shader)
    {
        return shader && shader->valuesText ? shader->valuesText : "";
    }

    __VN_UDF *find() const
    {
        for (const __VN_Elem *elem : vn_liveElements(vn_currentDict()->chapters[chapter]))
            if (__VN_UDF *shader = vn_shaderOf(elem); shader && shader->name && shader->name == name)
                return shader;
        return nullptr;
    }

    int chapter;
    std::string name, text;
    std::vector<CurveCopy> saved;
};

} // namespace

void vn_shaderSaveHistoryKeys(const __VN_UDF *shader)
{
    // A shader without a name couldn't be found again by ShaderKeys, which also builds a string
    // from the name and so needs it to be non-null.
    if (!shader->name || !commandIsOpen() || !records())
        return;
    const auto hasKeys = [](const fcurve *curve) { return curve && curve->nbKeys > 0; };
    bool isKeyed = shader->valuesText != nullptr;
    for (const custom_value_struct *value = shader->values; value && !isKeyed; value = value->next)
        isKeyed = std::ranges::any_of(value->fcv, hasKeys);
    if (isKeyed)
        save(std::make_unique<ShaderKeys>(shader));
}

void vn_shaderSaveHistory(void *owner, int ownerChapter, const __VN_UDF *former, const __VN_UDF *edited)
{
    // Where a shader is added there is no former one, so the edited one gives the chapter. The
    // state then holds an empty copy, and undo clears the slot. With neither shader the chapter is
    // -1 and nothing is saved.
    const int chapter = former ? former->chapterId : edited ? edited->chapterId : -1;
    // Shaders of these two chapters are kept in lists, which vn_sceneSaveHistoryShaders saves as a
    // whole.
    const bool isListed = chapter == chapters::outputShaders || chapter == chapters::cameraShaders;
    // An internal shader isn't copied, so a state made from it would be empty and undo would put
    // null into the slot.
    const bool isInternal = VN_udfIsInternal(const_cast<__VN_UDF *>(former)) != 0;
    if (commandIsOpen() && records() && chapter >= 0 && !isListed && !isInternal && !isNewObject(owner))
        save(std::make_unique<Shader>(owner, ownerChapter, chapter, former));
}

void vn_sceneSaveHistoryShaders()
{
    if (!commandIsOpen() || !records())
        return;
    save(std::make_unique<ShaderList>(&VN_MentalRay::mroutshd, &VN_MentalRay::mrnotshd));
    save(std::make_unique<ShaderList>(&VN_MentalRay::mrlenshd, &VN_MentalRay::mrnlnshd));
}
